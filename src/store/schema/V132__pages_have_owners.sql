-- See store/people/page_owner.h. An unused column takes the name: one that is added would stand behind `body`, and SQLite
-- would read all of a long text to get there.
ALTER TABLE pages RENAME COLUMN embedding_provider TO owner;

UPDATE pages SET owner = '_slots/' || substr(path, instr(path, '_slots/') + 7, instr(substr(path, instr(path, '_slots/') + 7), '/'))
WHERE path GLOB '_slots/*/*' OR path GLOB '*/_slots/*/*';

UPDATE pages AS own SET owner = COALESCE(
  (SELECT COALESCE(actor_user, '') FROM sessions WHERE id = named.session),
  'user:' || NULLIF(TRIM(json_extract(own.frontmatter_json, '$.last_modified_by.username')), ''), '')
FROM (
  SELECT id, COALESCE(uuid(substr(name, 1, 36)), uuid(substr(name, -39, 36)), uuid(json_extract(frontmatter_json, '$.session_id'))) AS session
  FROM (SELECT id, frontmatter_json, substr(path, instr(path, 'sessions/') + 9) AS name FROM pages
        WHERE path GLOB 'sessions/*' OR path GLOB '*/sessions/*')
) AS named
WHERE own.id = named.id AND named.session IS NOT NULL AND own.owner IS NULL;

-- Whoever counts the pages of a reader needs no more than this.
DROP INDEX idx_pages_project_latest_updated;
CREATE INDEX idx_pages_project_latest_updated
  ON pages(workspace_id, project_id, updated_at DESC, path, expires_at, is_latest, owner)
  WHERE is_latest = 1;
