-- What had ended when a backup took the place of the database that didn't have it yet. A newer backup, brought back
-- after that, has it as it was before.
CREATE TABLE endings (
  kind TEXT NOT NULL,  -- the table in which it would be
  id   BLOB NOT NULL,
  PRIMARY KEY (kind, id)
) WITHOUT ROWID;
