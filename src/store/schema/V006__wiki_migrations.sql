-- Changes of the wiki's structure that this data directory has gone through.
CREATE TABLE wiki_migrations (
  name       TEXT PRIMARY KEY NOT NULL,
  applied_at INTEGER NOT NULL
);
