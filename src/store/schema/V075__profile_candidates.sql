-- Preferences that the user showed in a project. What several projects agree on becomes an entry of the
-- user's profile. The key lets a source be read again without counting twice.
CREATE TABLE profile_candidates (
  id           INTEGER PRIMARY KEY AUTOINCREMENT,
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  source_kind  TEXT NOT NULL CHECK (source_kind IN ('prompt', 'page', 'stack')),
  source_ref   TEXT NOT NULL,
  topic_key    TEXT NOT NULL,
  category     TEXT NOT NULL,
  statement    TEXT NOT NULL,
  quote        TEXT NOT NULL,
  applies_to   TEXT NOT NULL DEFAULT '[]',  -- JSON array
  observed_at  INTEGER NOT NULL,
  contributor  TEXT,  -- null is shared
  generality   TEXT NOT NULL CHECK (generality IN ('project', 'general')),
  confidence   REAL NOT NULL DEFAULT 0.5,
  UNIQUE (workspace_id, project_id, source_kind, source_ref, topic_key)
);

CREATE INDEX idx_profile_candidates_observed ON profile_candidates(observed_at DESC);

-- Profile pages that the program wrote. One that is gone was removed by the user, and is not written
-- again until the user says the same anew.
CREATE TABLE profile_entry_ledger (
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  path         TEXT NOT NULL,
  topic_key    TEXT NOT NULL,
  written_at   INTEGER NOT NULL,
  PRIMARY KEY (workspace_id, project_id, path)
);

-- The newest prompt and page of each project that was searched for preferences.
CREATE TABLE profile_harvest_marks (
  workspace_id       BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id         BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  observations_until INTEGER NOT NULL DEFAULT 0,
  pages_until        INTEGER NOT NULL DEFAULT 0,
  PRIMARY KEY (workspace_id, project_id)
);
