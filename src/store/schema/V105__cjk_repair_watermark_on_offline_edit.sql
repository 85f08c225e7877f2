-- The program never edits these texts in place. When someone does by hand, the words of the old text go,
-- and the next start writes those of the new one.
CREATE TRIGGER pages_cjk_fts_au
AFTER UPDATE OF title, body, path_search ON pages
BEGIN
  DELETE FROM pages_cjk_fts WHERE rowid = OLD.rowid;
  UPDATE backfill_watermarks SET max_rowid = MIN(max_rowid, OLD.rowid - 1) WHERE name = 'cjk_pages';
END;

CREATE TRIGGER observations_cjk_fts_au
AFTER UPDATE OF title, body ON observations
BEGIN
  DELETE FROM observations_cjk_fts WHERE rowid = OLD.rowid;
  UPDATE backfill_watermarks SET max_rowid = MIN(max_rowid, OLD.rowid - 1)
  WHERE name = 'cjk_observations';
END;
