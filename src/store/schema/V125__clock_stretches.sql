-- Stretches of time through which the machine's clock went on without a jump. All that is stored
-- is dated by the clock of its stretch.
CREATE TABLE clock_stretches (
  id             INTEGER PRIMARY KEY,
  began_at       INTEGER NOT NULL,
  seen_at        INTEGER NOT NULL,  -- the last look at the clock
  ahead          INTEGER NOT NULL,  -- of the first stretch's clock, in microseconds
  accepted_ahead INTEGER,           -- what `ahead` becomes when a long pause proves to be one
  run            BLOB NOT NULL,     -- the server that looked last, and the machine's uptime then
  uptime         INTEGER NOT NULL
);
