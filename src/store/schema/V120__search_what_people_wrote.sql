-- The words of a search are compared with what people wrote, and with the present pages alone. Until now each
-- page also had words like "kind_fact" and "md" among its own, so that a question about some kind of thing found
-- all pages; and a hundred earlier versions of a page were read on the way to the one that counts.

DROP TRIGGER pages_fts_ai;
DROP TRIGGER pages_fts_ad;
DROP TRIGGER pages_fts_au;
DROP TRIGGER pages_cjk_fts_au;
DROP TABLE pages_fts;
ALTER TABLE pages DROP COLUMN path_search;
ALTER TABLE pages DROP COLUMN filter_words;

-- notes/foo-bar.md is "foo-bar foo bar": folders that say what kind of page lies there tell nothing about it,
-- nor does the ending.
ALTER TABLE pages ADD COLUMN path_name TEXT GENERATED ALWAYS AS (
  trim(replace(replace(
    CASE WHEN substr(path, 1, instr(path, '/')) IN (
           '_rules/', '_slots/', 'sessions/', 'decisions/', 'gotchas/', 'concepts/', 'procedures/', 'notes/',
           'profile/')
         THEN substr(path, instr(path, '/') + 1) ELSE path END || '/',
    '.md/', ' '), '/', ' '))
) VIRTUAL;
ALTER TABLE pages ADD COLUMN path_search TEXT GENERATED ALWAYS AS (
  path_name || ' ' || replace(replace(path_name, '-', ' '), '_', ' ')
) VIRTUAL;
ALTER TABLE pages ADD COLUMN tags TEXT GENERATED ALWAYS AS (
  COALESCE(json_extract(frontmatter_json, '$.tags'), '')
) VIRTUAL;
-- What a search can be narrowed to (see pages::filter_expressions). Nobody looks for words like these.
ALTER TABLE pages ADD COLUMN filter_words TEXT GENERATED ALWAYS AS (
  '_kind_' || hex(lower(kind)) || ' _tier_' || tier || ' _in_' || hex(substr(path, 1, instr(path, '/')))
) VIRTUAL;

CREATE VIEW latest_page_words AS
SELECT rowid AS page, title, body, path_search, title_parts, body_parts, tags, project_word, filter_words
FROM pages WHERE is_latest = 1;

CREATE VIEW earlier_page_words AS
SELECT rowid AS page, title, body, path_search, title_parts, body_parts, tags, project_word, filter_words
FROM pages WHERE is_latest = 0;

-- The tokenizer and the prefixes as they were before.
CREATE VIRTUAL TABLE pages_fts USING fts5(
  title, body, path_search, title_parts, body_parts, tags, project_word, filter_words,
  content='latest_page_words', content_rowid='page', prefix='4 5',
  tokenize="unicode61 remove_diacritics 2 tokenchars '_-'"
);

-- For searches that look back.
CREATE VIRTUAL TABLE earlier_pages_fts USING fts5(
  title, body, path_search, title_parts, body_parts, tags, project_word, filter_words,
  content='earlier_page_words', content_rowid='page', prefix='4 5',
  tokenize="unicode61 remove_diacritics 2 tokenchars '_-'"
);

CREATE TRIGGER pages_fts_ai
AFTER INSERT ON pages
BEGIN
  INSERT INTO pages_fts(rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT * FROM latest_page_words WHERE page = NEW.rowid;
  INSERT INTO earlier_pages_fts(rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT * FROM earlier_page_words WHERE page = NEW.rowid;
END;

CREATE TRIGGER pages_fts_bd
BEFORE DELETE ON pages
BEGIN
  INSERT INTO pages_fts(pages_fts, rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT 'delete', * FROM latest_page_words WHERE page = OLD.rowid;
  INSERT INTO earlier_pages_fts(earlier_pages_fts, rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT 'delete', * FROM earlier_page_words WHERE page = OLD.rowid;
END;

CREATE TRIGGER pages_fts_bu
BEFORE UPDATE OF title, body, path, project_id, tier, frontmatter_json, is_latest ON pages
BEGIN
  INSERT INTO pages_fts(pages_fts, rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT 'delete', * FROM latest_page_words WHERE page = OLD.rowid;
  INSERT INTO earlier_pages_fts(earlier_pages_fts, rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT 'delete', * FROM earlier_page_words WHERE page = OLD.rowid;
END;

CREATE TRIGGER pages_fts_au
AFTER UPDATE OF title, body, path, project_id, tier, frontmatter_json, is_latest ON pages
BEGIN
  INSERT INTO pages_fts(rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT * FROM latest_page_words WHERE page = NEW.rowid;
  INSERT INTO earlier_pages_fts(rowid, title, body, path_search, title_parts, body_parts,
    tags, project_word, filter_words)
  SELECT * FROM earlier_page_words WHERE page = NEW.rowid;
END;

INSERT INTO pages_fts(pages_fts) VALUES ('rebuild');
INSERT INTO earlier_pages_fts(earlier_pages_fts) VALUES ('rebuild');

-- The same division for the scripts that the tokenizer cannot split.
CREATE VIRTUAL TABLE earlier_pages_cjk_fts USING fts5(
  title, body, path_search,
  tokenize='unicode61 remove_diacritics 2'
);

CREATE TRIGGER pages_cjk_fts_superseded
AFTER UPDATE OF is_latest ON pages
WHEN OLD.is_latest = 1 AND NEW.is_latest = 0
BEGIN
  INSERT INTO earlier_pages_cjk_fts(rowid, title, body, path_search)
  SELECT rowid, title, body, path_search FROM pages_cjk_fts WHERE rowid = OLD.rowid;
  DELETE FROM pages_cjk_fts WHERE rowid = OLD.rowid;
END;

CREATE TRIGGER earlier_pages_cjk_fts_ad
AFTER DELETE ON pages
BEGIN
  DELETE FROM earlier_pages_cjk_fts WHERE rowid = OLD.rowid;
END;

CREATE TRIGGER pages_cjk_fts_au
AFTER UPDATE OF title, body, path ON pages
BEGIN
  DELETE FROM pages_cjk_fts WHERE rowid = OLD.rowid;
  UPDATE backfill_watermarks SET max_rowid = MIN(max_rowid, OLD.rowid - 1) WHERE name = 'cjk_pages';
END;

INSERT INTO earlier_pages_cjk_fts(rowid, title, body, path_search)
SELECT rowid, title, body, path_search FROM pages_cjk_fts
WHERE rowid IN (SELECT rowid FROM pages WHERE is_latest = 0);
DELETE FROM pages_cjk_fts WHERE rowid IN (SELECT rowid FROM pages WHERE is_latest = 0);

-- Words that people had looked for were kept here with the secrets among them.
DELETE FROM query_page_signals;
