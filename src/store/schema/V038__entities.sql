-- The names that pages are about, in lower case.
CREATE TABLE entities (
  id           BLOB PRIMARY KEY NOT NULL,
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  name         TEXT NOT NULL CHECK (length(name) BETWEEN 1 AND 64),
  created_at   INTEGER NOT NULL,
  UNIQUE (workspace_id, project_id, name)
);

-- Finds the words inside names: "session cookie" by cookie. Names never change.
CREATE VIRTUAL TABLE entities_fts USING fts5(
  name,
  content='entities', content_rowid='rowid',
  tokenize='unicode61 remove_diacritics 2'
);

CREATE TRIGGER entities_fts_ai
AFTER INSERT ON entities
BEGIN
  INSERT INTO entities_fts(rowid, name) VALUES (NEW.rowid, NEW.name);
END;

CREATE TRIGGER entities_fts_ad
AFTER DELETE ON entities
BEGIN
  INSERT INTO entities_fts(entities_fts, rowid, name) VALUES ('delete', OLD.rowid, OLD.name);
END;

CREATE TRIGGER entities_ws_proj_pairing_ai
BEFORE INSERT ON entities
WHEN NOT EXISTS (
  SELECT 1 FROM projects WHERE id = NEW.project_id AND workspace_id = NEW.workspace_id)
BEGIN
  SELECT RAISE(ABORT, 'entities workspace/project mismatch');
END;

CREATE TABLE entity_page_links (
  entity_id     BLOB NOT NULL REFERENCES entities(id) ON DELETE CASCADE,
  page_id       BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  -- While the page version was the latest.
  valid_from    INTEGER,
  superseded_at INTEGER,
  PRIMARY KEY (entity_id, page_id)
);

CREATE INDEX idx_entity_page_links_page ON entity_page_links(page_id);
CREATE INDEX idx_entity_page_links_validity ON entity_page_links(entity_id, valid_from, superseded_at);

CREATE TRIGGER entity_page_links_scope_pairing_ai
BEFORE INSERT ON entity_page_links
WHEN NOT EXISTS (
  SELECT 1
  FROM entities
  JOIN pages USING (workspace_id, project_id)
  WHERE entities.id = NEW.entity_id AND pages.id = NEW.page_id)
BEGIN
  SELECT RAISE(ABORT, 'entity/page scope mismatch');
END;
