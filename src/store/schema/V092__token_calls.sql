-- Tokens of each call of a model, by the agent's own id of the call.
CREATE TABLE token_calls (
  session_id         BLOB NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
  call_id            TEXT NOT NULL,
  model              TEXT,
  input_tokens       INTEGER NOT NULL,
  output_tokens      INTEGER NOT NULL,
  cache_write_tokens INTEGER NOT NULL,
  cache_read_tokens  INTEGER NOT NULL,
  observed_at        INTEGER NOT NULL,
  turn_id            TEXT,
  native_response_id TEXT,
  response_at        INTEGER,
  PRIMARY KEY (session_id, call_id)
) WITHOUT ROWID;

CREATE INDEX idx_token_calls_time ON token_calls(COALESCE(response_at, observed_at), session_id);
CREATE INDEX idx_token_calls_turn ON token_calls(session_id, turn_id);

CREATE TABLE token_call_tools (
  session_id BLOB NOT NULL,
  call_id    TEXT NOT NULL,
  tool_id    TEXT NOT NULL,
  tool_name  TEXT NOT NULL,
  relation   TEXT NOT NULL CHECK (relation IN ('requested', 'input', 'turn')),
  is_error   INTEGER CHECK (is_error IN (0, 1)),  -- null while unknown
  PRIMARY KEY (session_id, call_id, tool_id, relation),
  FOREIGN KEY (session_id, call_id) REFERENCES token_calls(session_id, call_id) ON DELETE CASCADE
) WITHOUT ROWID;
