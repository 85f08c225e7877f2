-- Where somebody works now is told by where their sessions were so far, also after their repository's folder was renamed.
ALTER TABLE sessions ADD COLUMN repository_id TEXT;  -- of the folder itself, whatever it is called; null where none is known
CREATE INDEX idx_sessions_repository ON sessions(repository_id, actor_user, project_id) WHERE repository_id IS NOT NULL;
CREATE INDEX idx_sessions_folder ON sessions(actor_user, cwd, project_id);
-- Letter case means nothing on some systems.
CREATE INDEX idx_projects_folder ON projects(workspace_id, repo_path COLLATE NOCASE) WHERE repo_path IS NOT NULL;
