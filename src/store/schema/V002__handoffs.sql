-- Where one agent stopped, for the next one that starts in the project. Only one may accept it.
CREATE TABLE handoffs (
  id                  BLOB PRIMARY KEY NOT NULL,
  workspace_id        BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id          BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  from_session_id     BLOB REFERENCES sessions(id) ON DELETE SET NULL,
  from_agent          TEXT NOT NULL,
  to_agent            TEXT,
  cwd                 TEXT,
  summary             TEXT NOT NULL,
  -- JSON arrays of texts
  open_questions      TEXT NOT NULL DEFAULT '[]',
  next_steps          TEXT NOT NULL DEFAULT '[]',
  files_touched       TEXT NOT NULL DEFAULT '[]',
  state               TEXT NOT NULL DEFAULT 'open' CHECK (state IN ('open', 'accepted', 'expired')),
  created_at          INTEGER NOT NULL,
  accepted_by         TEXT,  -- the agent
  accepted_at         INTEGER,
  accepted_by_session BLOB REFERENCES sessions(id) ON DELETE SET NULL,
  owner_user          TEXT,  -- null is shared
  accepted_by_user    TEXT,
  manual              INTEGER NOT NULL DEFAULT 0 CHECK (manual IN (0, 1))
);

CREATE INDEX idx_handoffs_open_recent ON handoffs(workspace_id, project_id, created_at DESC)
  WHERE state = 'open';
CREATE INDEX idx_handoffs_cwd_open ON handoffs(workspace_id, project_id, cwd, created_at DESC)
  WHERE state = 'open';
CREATE INDEX idx_handoffs_project ON handoffs(project_id);
CREATE INDEX idx_handoffs_open_owner ON handoffs(workspace_id, project_id, owner_user, created_at DESC)
  WHERE state = 'open';
CREATE INDEX idx_handoffs_project_recent ON handoffs(workspace_id, project_id, created_at DESC);
CREATE INDEX idx_handoffs_project_owner_recent
  ON handoffs(workspace_id, project_id, owner_user, created_at DESC);
CREATE INDEX idx_handoffs_accepted_session ON handoffs(accepted_by_session, accepted_at DESC)
  WHERE state = 'accepted' AND accepted_by_session IS NOT NULL;
CREATE INDEX idx_handoffs_from_session
  ON handoffs(workspace_id, project_id, created_at DESC, from_session_id)
  WHERE from_session_id IS NOT NULL;
CREATE INDEX idx_handoffs_source ON handoffs(from_session_id) WHERE from_session_id IS NOT NULL;
CREATE INDEX idx_handoffs_receiver ON handoffs(accepted_by_session)
  WHERE accepted_by_session IS NOT NULL;
