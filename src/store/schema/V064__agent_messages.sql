-- Messages from one project's agents to another's: the only memory that crosses projects. Each is taken
-- once. A message in 'editing' keeps its place in the queue, which goes by created_at.
CREATE TABLE agent_messages (
  id                 BLOB PRIMARY KEY NOT NULL,
  from_workspace_id  BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  from_project_id    BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  from_agent         TEXT NOT NULL,
  from_session_id    BLOB REFERENCES sessions(id) ON DELETE SET NULL,
  from_owner_user    TEXT,
  to_workspace_id    BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  to_project_id      BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  subject            TEXT,
  body               TEXT NOT NULL,
  state              TEXT NOT NULL DEFAULT 'pending'
                       CHECK (state IN ('pending', 'claimed', 'cancelled', 'editing')),
  created_at         INTEGER NOT NULL,
  claimed_at         INTEGER,
  claimed_by_session BLOB REFERENCES sessions(id) ON DELETE SET NULL,
  claimed_by_agent   TEXT,
  claimed_by_user    TEXT,
  nature             TEXT CHECK (nature IN ('unknown', 'measured', 'reported', 'inferred')),
  evidence           TEXT,
  to_agent           TEXT,  -- null is any agent of the project
  edited_at          INTEGER
);

CREATE INDEX idx_agent_messages_inbox ON agent_messages(to_workspace_id, to_project_id, created_at)
  WHERE state = 'pending';
CREATE INDEX idx_agent_messages_outbox ON agent_messages(from_workspace_id, from_project_id, created_at)
  WHERE state = 'pending';
CREATE INDEX idx_messages_agent_inbox
  ON agent_messages(to_workspace_id, to_project_id, state, to_agent, created_at);
CREATE INDEX idx_agent_messages_from_session ON agent_messages(from_session_id)
  WHERE from_session_id IS NOT NULL;
CREATE INDEX idx_agent_messages_claimed_by_session ON agent_messages(claimed_by_session)
  WHERE claimed_by_session IS NOT NULL;
