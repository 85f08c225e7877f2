-- What a model made of each part of a repository, so that an interrupted bootstrap goes on where it was.
CREATE TABLE bootstrap_chunk_progress (
  fingerprint TEXT NOT NULL,  -- of everything that the run reads
  chunk_index INTEGER NOT NULL,
  pages_json  TEXT NOT NULL,
  rationale   TEXT NOT NULL,
  created_at  INTEGER NOT NULL,
  PRIMARY KEY (fingerprint, chunk_index)
);

CREATE INDEX idx_bootstrap_chunk_progress_at ON bootstrap_chunk_progress(created_at);
