-- Searches and what they gave, kept only where the configuration says so. The session may be unknown to
-- `sessions`, hence no reference.
CREATE TABLE retrieval_history (
  id            BLOB PRIMARY KEY NOT NULL,
  workspace_id  BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id    BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  session_id    BLOB NOT NULL,
  created_at    INTEGER NOT NULL,
  query         TEXT NOT NULL,
  scope_kind    TEXT NOT NULL,
  source        TEXT NOT NULL,  -- what took part: "fts,entity,vector,rerank"
  result_limit  INTEGER,
  min_relevance REAL,
  filters       TEXT,  -- JSON
  duration_us   INTEGER NOT NULL,
  result_count  INTEGER NOT NULL,
  notice        TEXT
);

CREATE INDEX idx_retrieval_history_session
  ON retrieval_history(workspace_id, project_id, session_id, created_at DESC);

CREATE TABLE retrieval_history_hits (
  history_id   BLOB NOT NULL REFERENCES retrieval_history(id) ON DELETE CASCADE,
  position     INTEGER NOT NULL,  -- from 0
  page_path    TEXT NOT NULL,
  page_version TEXT,
  relevance    REAL,
  explanation  TEXT,  -- JSON
  PRIMARY KEY (history_id, position)
);
