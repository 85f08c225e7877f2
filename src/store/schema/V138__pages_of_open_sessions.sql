-- The last event that was there when the session's page was written while it had not ended. Sessions that do
-- nothing for a while get their page by it, and are looked at once only.
ALTER TABLE sessions ADD COLUMN page_until INTEGER;
