-- What happens to files of the wiki because rows moved, joined others or were purged: noted with the change of the
-- rows, and done right after it, or by the next start. Until now only the moves were known, not what was moved.
DROP TABLE wiki_moves;
CREATE TABLE wiki_moves (
  number  INTEGER PRIMARY KEY,  -- they are done in this order
  manner  TEXT NOT NULL CHECK (manner IN ('place', 'replace', 'join', 'drop', 'forget')),
  source  TEXT NOT NULL,        -- a file or a folder, from the wiki's root
  target  TEXT NOT NULL DEFAULT '',
  mark    TEXT NOT NULL DEFAULT ''  -- stands between texts that join
);
