-- Why a prompt's sentence may not be its user's own: then it makes no entry. 'unread' marks what was found by earlier rules
-- until all prompts have been read again; what is not found once more goes then.
ALTER TABLE profile_candidates ADD COLUMN doubt TEXT;
UPDATE profile_candidates SET doubt = 'unread' WHERE source_kind = 'prompt';
DELETE FROM profile_harvest_marks;
