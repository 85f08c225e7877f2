-- Like page_embeddings, of the pages' abstracts.
CREATE TABLE page_abstract_embeddings (
  page_id    BLOB PRIMARY KEY NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  vector     BLOB NOT NULL,
  provider   TEXT NOT NULL,
  model      TEXT NOT NULL,
  dim        INTEGER NOT NULL CHECK (dim > 0),
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_page_abstract_embeddings_provider ON page_abstract_embeddings(provider, model, dim);
