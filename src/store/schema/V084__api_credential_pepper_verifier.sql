-- One row: a hash of the configured pepper. Credentials are worth nothing under another one, so a
-- restored database and its configuration are compared by it.
CREATE TABLE api_credential_pepper_state (
  singleton  INTEGER PRIMARY KEY NOT NULL CHECK (singleton = 1),
  verifier   TEXT NOT NULL,
  updated_at INTEGER NOT NULL
);
