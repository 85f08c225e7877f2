-- What led to a page version or confirmed it.
CREATE TABLE page_evidence (
  page_id     BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  source_kind TEXT NOT NULL
                CHECK (source_kind IN ('session', 'observation', 'feedback', 'reconsolidation')),
  source_id   TEXT NOT NULL,
  created_at  INTEGER NOT NULL,
  PRIMARY KEY (page_id, source_kind, source_id)
) WITHOUT ROWID;
