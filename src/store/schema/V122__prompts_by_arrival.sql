-- Whoever looks for what people said since last time reads these alone.
CREATE INDEX idx_observations_prompts ON observations(project_id, id) WHERE kind = 'user-prompt';
