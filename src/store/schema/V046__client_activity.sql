-- Tool calls of each client on each day (counted from the Unix epoch, in UTC).
CREATE TABLE client_activity (
  client TEXT NOT NULL CHECK (length(client) BETWEEN 1 AND 64),
  day    INTEGER NOT NULL,
  reads  INTEGER NOT NULL DEFAULT 0 CHECK (reads >= 0),
  writes INTEGER NOT NULL DEFAULT 0 CHECK (writes >= 0),
  PRIMARY KEY (client, day)
) WITHOUT ROWID;
