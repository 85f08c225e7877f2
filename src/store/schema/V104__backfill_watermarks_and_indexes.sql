-- How far derived data is known to be complete (see store/backfills.h).
CREATE TABLE backfill_watermarks (
  name      TEXT PRIMARY KEY NOT NULL,
  max_rowid INTEGER NOT NULL
) WITHOUT ROWID;
