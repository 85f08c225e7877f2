-- People signed in with a browser. Only hashes of their tokens are kept.
CREATE TABLE web_sessions (
  id           BLOB PRIMARY KEY NOT NULL,
  session_hash BLOB NOT NULL UNIQUE CHECK (length(session_hash) = 32),
  user_id      BLOB NOT NULL REFERENCES users(id) ON DELETE CASCADE,
  csrf_hash    BLOB NOT NULL CHECK (length(csrf_hash) = 32),
  created_at   INTEGER NOT NULL,
  last_used_at INTEGER NOT NULL,
  expires_at   INTEGER NOT NULL,
  revoked_at   INTEGER
);

CREATE INDEX idx_web_sessions_user ON web_sessions(user_id);
CREATE INDEX idx_web_sessions_expires ON web_sessions(expires_at);

-- One row: whether the first root account has been set up.
CREATE TABLE human_auth_state (
  id                  INTEGER PRIMARY KEY NOT NULL CHECK (id = 1),
  bootstrap_completed INTEGER NOT NULL DEFAULT 0 CHECK (bootstrap_completed IN (0, 1))
);

INSERT INTO human_auth_state (id, bootstrap_completed) VALUES (1, 0);
