-- One row, as soon as a server has started: the key under which root's work stands, as the settings gave it at
-- the last start, and whether whatever names no owner is root's too, because there are others.
CREATE TABLE root_owner (
  id            INTEGER PRIMARY KEY NOT NULL CHECK (id = 1),
  owner         TEXT NOT NULL,
  owns_the_rest INTEGER NOT NULL DEFAULT 0 CHECK (owns_the_rest IN (0, 1))
);

-- People whom a proxy has signed in, without an account here, by the id that projects.created_by_person has.
CREATE TABLE visitors (
  id       BLOB PRIMARY KEY NOT NULL,
  identity TEXT NOT NULL
) WITHOUT ROWID;
