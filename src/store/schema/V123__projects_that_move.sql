-- What projects were called, and where they were, before they were renamed, moved or merged. Whoever still says so
-- means the project that has their pages now. Workspaces stand here by name, because they may be gone.
CREATE TABLE project_traces (
  workspace  TEXT NOT NULL,  -- '' for places
  kind       TEXT NOT NULL CHECK (kind IN ('name', 'folder', 'repository', 'place')),
  value      TEXT NOT NULL,  -- a place is "<workspace id>/<project id>", as in the wiki's files
  project_id BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  PRIMARY KEY (workspace, kind, value)
) WITHOUT ROWID;
CREATE INDEX idx_project_traces_project ON project_traces(project_id);

-- Moves of files whose rows have followed. A start after a kill takes back those that are not here.
CREATE TABLE wiki_moves (id BLOB PRIMARY KEY NOT NULL) WITHOUT ROWID;

-- Purged sessions used to be known to one project alone, and only as long as that was there.
ALTER TABLE purged_sessions RENAME TO former_purged_sessions;
DROP INDEX idx_purged_sessions_at;
CREATE TABLE purged_sessions (
  session_id BLOB PRIMARY KEY NOT NULL,
  purged_at  INTEGER NOT NULL
) WITHOUT ROWID;
CREATE TABLE sessions_kept_out (
  session_id BLOB NOT NULL,
  project_id BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  PRIMARY KEY (session_id, project_id)
) WITHOUT ROWID;
CREATE INDEX idx_sessions_kept_out_project ON sessions_kept_out(project_id);
INSERT INTO sessions_kept_out SELECT session_id, project_id FROM former_purged_sessions;
DROP TABLE former_purged_sessions;

-- The project may move, with its sessions and their names.
DROP TRIGGER sessions_clear_display_name_on_scope_change;
CREATE TRIGGER sessions_clear_display_name_on_scope_change
AFTER UPDATE OF project_id ON sessions
WHEN OLD.project_id IS NOT NEW.project_id
BEGIN
  UPDATE sessions SET display_name = NULL, display_name_updated_ns = NULL WHERE id = NEW.id;
END;

-- A project that moves to another workspace takes its observations along without indexing them again.
DROP TRIGGER observations_fts_au;
CREATE TRIGGER observations_fts_au
AFTER UPDATE OF title, body, project_id ON observations
BEGIN
  INSERT INTO observations_fts(observations_fts, rowid, title, body, title_parts, body_parts, project_word)
  VALUES ('delete', OLD.rowid, OLD.title, OLD.body, OLD.title_parts, OLD.body_parts,
          OLD.project_word);
  INSERT INTO observations_fts(rowid, title, body, title_parts, body_parts, project_word)
  VALUES (NEW.rowid, NEW.title, NEW.body, NEW.title_parts, NEW.body_parts,
          NEW.project_word);
END;
