-- The projects in which a session did something without having begun there. To find these sessions by their
-- observations takes a thousand times as long in a busy project. A row may outlast what it tells of: whoever
-- reads it looks whether an observation is still there.
CREATE TABLE session_visits (
  project_id BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  session_id BLOB NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
  PRIMARY KEY (project_id, session_id)
) WITHOUT ROWID;
CREATE INDEX idx_session_visits_session ON session_visits(session_id);

INSERT INTO session_visits
SELECT DISTINCT o.project_id, o.session_id FROM observations o JOIN sessions s ON s.id = o.session_id
WHERE o.project_id <> s.project_id;

CREATE TRIGGER session_visits_begin AFTER INSERT ON observations
WHEN NEW.project_id <> (SELECT project_id FROM sessions WHERE id = NEW.session_id)
BEGIN
  INSERT OR IGNORE INTO session_visits VALUES (NEW.project_id, NEW.session_id);
END;
CREATE TRIGGER session_visits_move AFTER UPDATE OF project_id ON observations
WHEN NEW.project_id <> (SELECT project_id FROM sessions WHERE id = NEW.session_id)
BEGIN
  INSERT OR IGNORE INTO session_visits VALUES (NEW.project_id, NEW.session_id);
END;
CREATE TRIGGER session_visits_leave AFTER UPDATE OF project_id ON sessions
WHEN NEW.project_id <> OLD.project_id
BEGIN
  INSERT OR IGNORE INTO session_visits VALUES (OLD.project_id, NEW.id);
END;
