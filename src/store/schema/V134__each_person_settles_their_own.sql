-- Whose words a message has since somebody corrected it while it waited.
ALTER TABLE agent_messages ADD COLUMN edited_by TEXT;

-- People whom a proxy signs in have no row in `users`, and may be let in, too.
ALTER TABLE project_grants RENAME TO former_project_grants;
CREATE TABLE project_grants (
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  user_id      BLOB NOT NULL,
  level        TEXT NOT NULL CHECK (level IN ('read', 'write')),
  granted_by   BLOB REFERENCES users(id) ON DELETE SET NULL,
  granted_at   INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, project_id, user_id)
) WITHOUT ROWID;
INSERT INTO project_grants SELECT * FROM former_project_grants;
DROP TABLE former_project_grants;

CREATE TRIGGER users_project_grants_ad AFTER DELETE ON users
BEGIN
  DELETE FROM project_grants WHERE user_id = OLD.id;
END;

-- What the marker file of somebody's checkout says of the project. Where people are told apart, it counts for that one
-- alone; else it stands in `projects`.
CREATE TABLE checkout_settings (
  project_id           BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  owner_user           TEXT NOT NULL,
  profile_contribute   INTEGER NOT NULL DEFAULT 1,
  profile_consume      INTEGER NOT NULL DEFAULT 1,
  default_result_limit INTEGER,
  min_relevance        REAL,
  PRIMARY KEY (project_id, owner_user)
) WITHOUT ROWID;

-- Of the key before it was rotated: what waits under that is the same person's.
ALTER TABLE api_credentials ADD COLUMN former_hash BLOB;
