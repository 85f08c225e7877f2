-- People look through the mail of a project in all its states, the latest first.
CREATE INDEX idx_agent_messages_received ON agent_messages(to_workspace_id, to_project_id, created_at);
CREATE INDEX idx_agent_messages_sent ON agent_messages(from_workspace_id, from_project_id, created_at);
