-- Null says from now on that a handoff is meant for all, and '' that nobody knows whose it is. While somebody worked
-- alone, both were null.
UPDATE handoffs SET owner_user = ''
WHERE owner_user IS NULL AND NOT EXISTS (SELECT 1 FROM root_owner WHERE owns_the_rest);
