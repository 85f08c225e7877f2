-- When each job that works on the whole store last succeeded.
CREATE TABLE maintenance_scheduler_state (
  job             TEXT PRIMARY KEY NOT NULL,
  last_success_at INTEGER NOT NULL
);
