-- The agent's session in whose place its user has begun this one, to leave behind what was said there.
ALTER TABLE workstream_native_sessions ADD COLUMN begun_after TEXT;
