-- Work for language models that has failed or has to wait, whatever pass it belongs to: reviews of sessions,
-- comparisons of several. Pages of sessions have their own queue.
CREATE TABLE model_work (
  pass            TEXT NOT NULL CHECK (pass IN ('review', 'comparison')),
  subject         BLOB NOT NULL,  -- the session, or the project
  workspace_id    BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id      BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  attempts        INTEGER NOT NULL CHECK (attempts >= 0),
  failed_at       INTEGER NOT NULL,
  next_attempt_at INTEGER,        -- null: given up
  last_error      TEXT NOT NULL,
  PRIMARY KEY (pass, subject)
) WITHOUT ROWID;

CREATE INDEX idx_model_work_project ON model_work(project_id);

CREATE TRIGGER model_work_session_ad AFTER DELETE ON sessions
BEGIN
  DELETE FROM model_work WHERE subject = OLD.id;
END;
