-- Purged projects, which wiki files left behind must not bring back. 16 zero bytes in place of the
-- project stand for the whole workspace. The rows named here are gone, hence no references.
CREATE TABLE purged_scopes (
  workspace_id BLOB NOT NULL,
  project_id   BLOB NOT NULL,
  purged_at    INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, project_id)
);

CREATE INDEX idx_purged_scopes_at ON purged_scopes(purged_at);
