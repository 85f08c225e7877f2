-- Vectors of page bodies: 32-bit floats in the machine's byte order.
CREATE TABLE page_embeddings (
  page_id    BLOB PRIMARY KEY NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  vector     BLOB NOT NULL,
  provider   TEXT NOT NULL,
  model      TEXT NOT NULL,
  dim        INTEGER NOT NULL CHECK (dim > 0),
  created_at INTEGER NOT NULL
);

CREATE INDEX idx_page_embeddings_provider ON page_embeddings(provider, model, dim);
