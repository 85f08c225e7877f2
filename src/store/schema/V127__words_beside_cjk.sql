-- Texts in scripts without blanks are now also found by the names in them: "Postgres" in "使用Postgres保存".
-- Their rows are written anew at the next look for missing ones; those of all other texts are empty.
DELETE FROM pages_cjk_fts WHERE rowid IN (SELECT id FROM pages_cjk_fts_docsize WHERE sz <> x'000000');
DELETE FROM observations_cjk_fts WHERE rowid IN (SELECT id FROM observations_cjk_fts_docsize WHERE sz <> x'0000');
DELETE FROM backfill_watermarks WHERE name IN ('cjk_pages', 'cjk_observations');
