-- Who has read a page version. Users of a proxy or an identity provider have no row in `users`.
CREATE TABLE page_access (
  page_id BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  actor   TEXT NOT NULL,
  PRIMARY KEY (page_id, actor)
) WITHOUT ROWID;
