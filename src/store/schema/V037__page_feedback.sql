-- What agents and people said of a page version; pages.salience follows from it.
CREATE TABLE page_feedback (
  id             BLOB PRIMARY KEY NOT NULL,
  page_id        BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  workspace_id   BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id     BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  kind           TEXT NOT NULL CHECK (kind IN ('helpful', 'not_helpful', 'stale', 'wrong')),
  reason         TEXT,
  salience_after REAL NOT NULL CHECK (salience_after BETWEEN 0.25 AND 2.0),
  author_id      BLOB REFERENCES users(id) ON DELETE SET NULL,
  created_at     INTEGER NOT NULL
);

CREATE INDEX idx_page_feedback_page ON page_feedback(page_id, created_at DESC);
CREATE INDEX idx_page_feedback_scope ON page_feedback(workspace_id, project_id, created_at DESC);
