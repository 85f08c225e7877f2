-- Tokens that a session has used, as its client last counted them.
CREATE TABLE session_usage (
  session_id         BLOB PRIMARY KEY NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
  input_tokens       INTEGER NOT NULL DEFAULT 0,  -- without those read from the cache
  output_tokens      INTEGER NOT NULL DEFAULT 0,
  cache_write_tokens INTEGER NOT NULL DEFAULT 0,
  cache_read_tokens  INTEGER NOT NULL DEFAULT 0,
  model              TEXT,
  updated_at         INTEGER NOT NULL
) WITHOUT ROWID;
