-- Events that have arrived, by the key that the client gave them: it sends an event again until it is
-- sure. Without completed_at, the event is stored but its consequences are not all done.
CREATE TABLE ingest_keys (
  project_id        BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  key               TEXT NOT NULL,
  seen_at           INTEGER NOT NULL,
  completed_at      INTEGER,
  session_id        BLOB REFERENCES sessions(id) ON DELETE CASCADE,
  agent_kind        TEXT,
  observation_kind  TEXT,
  event_identity    TEXT,
  recovery_retained INTEGER NOT NULL DEFAULT 0 CHECK (recovery_retained IN (0, 1)),
  PRIMARY KEY (project_id, key)
) WITHOUT ROWID;

CREATE INDEX idx_ingest_keys_seen_at ON ingest_keys(seen_at);
CREATE INDEX idx_ingest_keys_session ON ingest_keys(session_id);
