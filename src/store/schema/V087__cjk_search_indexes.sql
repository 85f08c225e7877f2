-- The words of Chinese, Japanese, Korean and Arabic texts, which the tokenizer cannot find. The program
-- writes them, under the row id of the page or observation.
CREATE VIRTUAL TABLE pages_cjk_fts USING fts5(
  title, body, path_search,
  tokenize='unicode61 remove_diacritics 2'
);

CREATE VIRTUAL TABLE observations_cjk_fts USING fts5(
  title, body,
  tokenize='unicode61 remove_diacritics 2'
);

CREATE TRIGGER pages_cjk_fts_ad
AFTER DELETE ON pages
BEGIN
  DELETE FROM pages_cjk_fts WHERE rowid = OLD.rowid;
END;

CREATE TRIGGER observations_cjk_fts_ad
AFTER DELETE ON observations
BEGIN
  DELETE FROM observations_cjk_fts WHERE rowid = OLD.rowid;
END;
