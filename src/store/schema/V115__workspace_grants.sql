-- For all projects that the workspace has at the time of asking. Of two grants the higher counts.
CREATE TABLE workspace_grants (
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  user_id      BLOB NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  level        TEXT NOT NULL CHECK (level IN ('read', 'write')),
  granted_by   BLOB REFERENCES users(id) ON DELETE SET NULL,
  granted_at   INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, user_id)
) WITHOUT ROWID;

CREATE INDEX idx_workspace_grants_user ON workspace_grants(user_id);
