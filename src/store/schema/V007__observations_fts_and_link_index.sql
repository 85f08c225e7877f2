-- Built like pages_fts.
CREATE VIRTUAL TABLE observations_fts USING fts5(
  title, body, title_parts, body_parts, project_word,
  content='observations', content_rowid='rowid',
  tokenize="unicode61 remove_diacritics 2 tokenchars '_-'"
);

CREATE TRIGGER observations_fts_ai
AFTER INSERT ON observations
BEGIN
  INSERT INTO observations_fts(rowid, title, body, title_parts, body_parts, project_word)
  VALUES (NEW.rowid, NEW.title, NEW.body, NEW.title_parts, NEW.body_parts,
          NEW.project_word);
END;

CREATE TRIGGER observations_fts_ad
AFTER DELETE ON observations
BEGIN
  INSERT INTO observations_fts(observations_fts, rowid, title, body, title_parts, body_parts, project_word)
  VALUES ('delete', OLD.rowid, OLD.title, OLD.body, OLD.title_parts, OLD.body_parts,
          OLD.project_word);
END;

CREATE TRIGGER observations_fts_au
AFTER UPDATE ON observations
BEGIN
  INSERT INTO observations_fts(observations_fts, rowid, title, body, title_parts, body_parts, project_word)
  VALUES ('delete', OLD.rowid, OLD.title, OLD.body, OLD.title_parts, OLD.body_parts,
          OLD.project_word);
  INSERT INTO observations_fts(rowid, title, body, title_parts, body_parts, project_word)
  VALUES (NEW.rowid, NEW.title, NEW.body, NEW.title_parts, NEW.body_parts,
          NEW.project_word);
END;
