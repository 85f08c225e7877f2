-- Rows carry the workspace beside the project, which spares reads a join. An insert that names another
-- workspace than the project's own is refused; so are those of later tables, by triggers beside them.
-- Updates are free: moving a project rewrites one table after the other.

CREATE TRIGGER pages_ws_proj_pairing_ai
BEFORE INSERT ON pages
WHEN NEW.workspace_id IS NOT (SELECT workspace_id FROM projects WHERE id = NEW.project_id)
BEGIN
  SELECT RAISE(ABORT, 'pages.workspace_id does not match the project''s workspace');
END;

CREATE TRIGGER sessions_ws_proj_pairing_ai
BEFORE INSERT ON sessions
WHEN NEW.workspace_id IS NOT (SELECT workspace_id FROM projects WHERE id = NEW.project_id)
BEGIN
  SELECT RAISE(ABORT, 'sessions.workspace_id does not match the project''s workspace');
END;

CREATE TRIGGER observations_ws_proj_pairing_ai
BEFORE INSERT ON observations
WHEN NEW.workspace_id IS NOT (SELECT workspace_id FROM projects WHERE id = NEW.project_id)
BEGIN
  SELECT RAISE(ABORT, 'observations.workspace_id does not match the project''s workspace');
END;

CREATE TRIGGER handoffs_ws_proj_pairing_ai
BEFORE INSERT ON handoffs
WHEN NEW.workspace_id IS NOT (SELECT workspace_id FROM projects WHERE id = NEW.project_id)
BEGIN
  SELECT RAISE(ABORT, 'handoffs.workspace_id does not match the project''s workspace');
END;
