-- What a session has left in the ledgers of projects moves and goes with it. That was done behind the change of the rows,
-- and not finished after a kill.
CREATE TABLE moves (
  number  INTEGER PRIMARY KEY,  -- they are done in this order
  manner  TEXT NOT NULL CHECK (manner IN ('place', 'replace', 'join', 'drop', 'forget', 'events')),
  source  TEXT NOT NULL,        -- a file or a folder, from the wiki's root
  target  TEXT NOT NULL DEFAULT '',
  mark    TEXT NOT NULL DEFAULT ''  -- stands between texts that join; or the events
);
INSERT INTO moves SELECT * FROM wiki_moves;
DROP TABLE wiki_moves;
ALTER TABLE moves RENAME TO wiki_moves;

-- Purges ask what was made of a session.
CREATE INDEX idx_page_evidence_source ON page_evidence(source_id);
