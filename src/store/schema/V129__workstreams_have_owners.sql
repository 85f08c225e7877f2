-- In containers the checkouts of all people have the same path, so a workstream belongs to whoever works in it.
-- Nothing was kept in these tables until now.
DROP TABLE workstreams;
CREATE TABLE workstreams (
  id                   BLOB PRIMARY KEY NOT NULL,
  workspace_id         BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id           BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  repo_fingerprint     TEXT NOT NULL,
  worktree_fingerprint TEXT NOT NULL,
  owner_user           TEXT,  -- null is shared
  name                 TEXT NOT NULL,
  cwd                  TEXT NOT NULL,
  created_at           INTEGER NOT NULL,
  selected_at          INTEGER NOT NULL,
  updated_at           INTEGER NOT NULL
);

CREATE UNIQUE INDEX idx_workstreams_name
  ON workstreams(workspace_id, project_id, repo_fingerprint, worktree_fingerprint, COALESCE(owner_user, ''), name);
CREATE INDEX idx_workstreams_selected
  ON workstreams(workspace_id, project_id, repo_fingerprint, worktree_fingerprint, selected_at DESC);

CREATE TRIGGER workstreams_ws_proj_pairing_ai
BEFORE INSERT ON workstreams
WHEN NEW.workspace_id IS NOT (SELECT workspace_id FROM projects WHERE id = NEW.project_id)
BEGIN
  SELECT RAISE(ABORT, 'workstreams.workspace_id does not match the project''s workspace');
END;
