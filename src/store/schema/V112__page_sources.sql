-- The observations that a page version was made from. Observations are pruned before pages, hence no
-- reference.
CREATE TABLE page_sources (
  workspace_id   BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id     BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  page_id        BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  observation_id BLOB NOT NULL,
  created_at     INTEGER NOT NULL,
  PRIMARY KEY (page_id, observation_id)
) WITHOUT ROWID;

CREATE INDEX idx_page_sources_observation ON page_sources(workspace_id, project_id, observation_id);
