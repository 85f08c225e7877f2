CREATE TABLE users (
  id                   BLOB PRIMARY KEY NOT NULL,
  username             TEXT NOT NULL UNIQUE,
  name                 TEXT,
  email                TEXT COLLATE NOCASE UNIQUE,
  created_at           INTEGER NOT NULL,
  last_seen_at         INTEGER,
  role                 TEXT NOT NULL DEFAULT 'user' CHECK (role IN ('root', 'user')),
  password_hash        TEXT,
  must_change_password INTEGER NOT NULL DEFAULT 0 CHECK (must_change_password IN (0, 1)),
  disabled_at          INTEGER
);
