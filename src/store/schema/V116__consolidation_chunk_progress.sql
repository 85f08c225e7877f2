-- What a model made of each part of a long session, kept until the session's pages are written.
CREATE TABLE consolidation_chunk_progress (
  workspace_id      BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id        BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  session_id        BLOB NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
  chunk_fingerprint TEXT NOT NULL,
  extraction_json   TEXT NOT NULL,
  created_at        INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, project_id, session_id, chunk_fingerprint)
);

CREATE INDEX idx_consolidation_chunk_progress_at ON consolidation_chunk_progress(created_at);
CREATE INDEX idx_consolidation_chunk_progress_project ON consolidation_chunk_progress(project_id);
CREATE INDEX idx_consolidation_chunk_progress_session ON consolidation_chunk_progress(session_id);
