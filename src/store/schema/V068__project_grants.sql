CREATE TABLE project_grants (
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  user_id      BLOB NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  level        TEXT NOT NULL CHECK (level IN ('read', 'write')),
  granted_by   BLOB REFERENCES users(id) ON DELETE SET NULL,
  granted_at   INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, project_id, user_id)
) WITHOUT ROWID;
