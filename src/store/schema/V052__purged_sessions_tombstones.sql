-- Events of a purged session may still be on their way; they must not bring it back.
CREATE TABLE purged_sessions (
  session_id   BLOB PRIMARY KEY NOT NULL,
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  purged_at    INTEGER NOT NULL
);

CREATE INDEX idx_purged_sessions_at ON purged_sessions(purged_at);
