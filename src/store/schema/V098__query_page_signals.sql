-- Pages that were found by a search and then used: they rank higher when the search comes again.
CREATE TABLE query_page_signals (
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  query_hash   BLOB NOT NULL,  -- the first 16 bytes of the normalised query's SHA-256
  page_id      BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  query_text   TEXT NOT NULL,
  signal_count INTEGER NOT NULL DEFAULT 1 CHECK (signal_count >= 1),
  last_session TEXT,  -- a session counts once in a row
  last_seen    INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, project_id, query_hash, page_id)
) WITHOUT ROWID;

CREATE INDEX idx_query_page_signals_page ON query_page_signals(workspace_id, project_id, page_id);
CREATE INDEX idx_query_page_signals_page_alone ON query_page_signals(page_id);
