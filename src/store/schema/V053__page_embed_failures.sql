-- The last attempt that gave a page no vector. A later success leaves it.
CREATE TABLE page_embed_failures (
  page_id BLOB PRIMARY KEY NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  at      INTEGER NOT NULL,
  outcome TEXT NOT NULL CHECK (outcome IN ('failed', 'unreadable', 'skipped_empty')),
  detail  TEXT
);

CREATE INDEX idx_page_embed_failures_at ON page_embed_failures(at DESC);
