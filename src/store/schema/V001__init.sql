-- Conventions of every table:
--   ids       16 bytes, UUID version 7
--   instants  microseconds since the Unix epoch, UTC
--   flags     0 or 1
--   *_json    JSON as text
--   *_sha256  32 bytes
-- Some tables refer to others that later files create. SQLite looks at that only when rows are written.
--
-- Every column that refers to a page or a session has an index of its own. Without it, SQLite would read
-- the whole table for each page or session that is deleted, and purges delete thousands.

CREATE TABLE workspaces (
  id         BLOB PRIMARY KEY NOT NULL,
  name       TEXT NOT NULL UNIQUE,
  created_at INTEGER NOT NULL
);

-- The order of the two keys matters: statements name the second one's index,
-- sqlite_autoindex_projects_2.
CREATE TABLE projects (
  id                   BLOB PRIMARY KEY NOT NULL,
  workspace_id         BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  name                 TEXT NOT NULL,
  repo_path            TEXT,
  created_at           INTEGER NOT NULL,
  -- 'restricted' admits root, the creator and whoever has a grant.
  access_mode          TEXT NOT NULL DEFAULT 'open' CHECK (access_mode IN ('open', 'restricted')),
  created_by           BLOB REFERENCES users(id) ON DELETE SET NULL,
  -- The repository that the project is about, '' while none is known, and how it was found. Only a more
  -- trustworthy source may replace it.
  identity             TEXT NOT NULL DEFAULT '',
  identity_source      TEXT NOT NULL DEFAULT '',
  -- Whether the user's profile learns from this project, and is shown in it.
  profile_contribute   INTEGER NOT NULL DEFAULT 1 CHECK (profile_contribute IN (0, 1)),
  profile_consume      INTEGER NOT NULL DEFAULT 1 CHECK (profile_consume IN (0, 1)),
  -- Names derived from the identity, under which the project is found too.
  canonical_name       TEXT NOT NULL DEFAULT '',
  legacy_name          TEXT NOT NULL DEFAULT '',
  -- Of searches that do not say; null leaves it to the configuration.
  default_result_limit INTEGER CHECK (default_result_limit BETWEEN 1 AND 100),
  min_relevance        REAL CHECK (min_relevance BETWEEN 0.0 AND 1.0),
  UNIQUE (workspace_id, name)
);

CREATE INDEX idx_projects_workspace ON projects(workspace_id);
CREATE UNIQUE INDEX idx_projects_identity ON projects(workspace_id, identity)
  WHERE identity <> '';
CREATE INDEX idx_projects_canonical_name ON projects(workspace_id, canonical_name)
  WHERE canonical_name <> '';
CREATE INDEX idx_projects_legacy_name ON projects(workspace_id, legacy_name)
  WHERE legacy_name <> '';
CREATE INDEX idx_projects_coordinate_backfill ON projects(identity_source)
  WHERE identity_source = 'git_remote' AND identity <> '' AND (canonical_name = '' OR legacy_name = '');

CREATE TABLE sessions (
  id                      BLOB PRIMARY KEY NOT NULL,
  workspace_id            BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id              BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  -- A new agent needs a migration that rebuilds this table: SQLite cannot change a CHECK.
  agent_kind              TEXT NOT NULL CHECK (agent_kind IN (
                            'claude-code', 'codex', 'open-code', 'cursor', 'gemini-cli',
                            'claude-desktop', 'openclaw', 'antigravity-cli', 'omp', 'pi', 'crush',
                            'grok', 'zero', 'devin', 'kimi-code', 'kiro-cli', 'command-code', 'hermes',
                            'pool', 'zcode', 'grizzybot', 'copilot-cli', 'droid', 'muse', 'codebuddy',
                            'workbuddy', 'ibm-bob', 'dsh', 'cline', 'qwen-code', 'qoder', 'other')),
  cwd                     TEXT,
  started_at              INTEGER NOT NULL,
  ended_at                INTEGER,
  summary_page_id         BLOB REFERENCES pages(id) ON DELETE SET NULL,
  -- How many observations the last end covered: a session that goes on has more.
  ended_observation_count INTEGER NOT NULL DEFAULT 0 CHECK (ended_observation_count >= 0),
  actor_user              TEXT,  -- null is shared
  display_name            TEXT,
  display_name_updated_ns INTEGER,  -- nanoseconds
  origin                  TEXT  -- 'automation', or null
);

CREATE INDEX idx_sessions_recent ON sessions(workspace_id, project_id, started_at DESC, actor_user);
CREATE INDEX idx_sessions_project ON sessions(project_id);
CREATE INDEX idx_sessions_started_at ON sessions(started_at DESC);
CREATE INDEX idx_sessions_scope_ended ON sessions(workspace_id, project_id, ended_at ASC)
  WHERE ended_at IS NOT NULL;
CREATE INDEX idx_sessions_open_owner ON sessions(workspace_id, project_id, agent_kind, actor_user)
  WHERE ended_at IS NULL;
CREATE INDEX idx_sessions_open_started ON sessions(workspace_id, project_id, started_at DESC)
  WHERE ended_at IS NULL;
CREATE INDEX idx_sessions_summary_backfill_ended ON sessions(ended_at, id)
  WHERE summary_page_id IS NULL AND ended_at IS NOT NULL;
CREATE INDEX idx_sessions_summary_page ON sessions(summary_page_id) WHERE summary_page_id IS NOT NULL;

-- A name given in one project may tell what another must not know.
CREATE TRIGGER sessions_clear_display_name_on_scope_change
AFTER UPDATE OF workspace_id, project_id ON sessions
WHEN OLD.workspace_id IS NOT NEW.workspace_id OR OLD.project_id IS NOT NEW.project_id
BEGIN
  UPDATE sessions SET display_name = NULL, display_name_updated_ns = NULL WHERE id = NEW.id;
END;

-- The *_parts columns let a search find the words inside a name: foo-bar by bar.
CREATE TABLE observations (
  id           BLOB PRIMARY KEY NOT NULL,
  session_id   BLOB NOT NULL REFERENCES sessions(id) ON DELETE CASCADE,
  workspace_id BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id   BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  kind         TEXT NOT NULL,
  title        TEXT NOT NULL,
  importance   INTEGER NOT NULL DEFAULT 5 CHECK (importance BETWEEN 1 AND 10),
  created_at   INTEGER NOT NULL,
  -- An event that the agent named itself, and whose vocabulary it is.
  extension    TEXT,
  source_event TEXT,
  file_path    TEXT,  -- the one file that a tool call was about, from the checkout's root
  title_parts  TEXT GENERATED ALWAYS AS (replace(replace(title, '-', ' '), '_', ' ')) VIRTUAL,
  body_parts   TEXT GENERATED ALWAYS AS (replace(replace(body, '-', ' '), '_', ' ')) VIRTUAL,
  trust_class  TEXT NOT NULL DEFAULT 'model_generated'
                 CHECK (trust_class IN ('operator_authored', 'model_generated', 'tool_result')),
  body         TEXT NOT NULL,  -- last of what is stored, as in pages
  -- A word that all rows of a project have, so that a search reads those alone.
  project_word TEXT GENERATED ALWAYS AS (lower(hex(project_id))) VIRTUAL
);

CREATE INDEX idx_observations_session ON observations(session_id, created_at);
CREATE INDEX idx_observations_project ON observations(project_id);
CREATE INDEX idx_observations_created_at ON observations(created_at DESC);
CREATE INDEX idx_observations_project_created ON observations(workspace_id, project_id, created_at DESC);
CREATE INDEX idx_observations_extension_event
  ON observations(workspace_id, project_id, extension, source_event, created_at)
  WHERE extension IS NOT NULL AND source_event IS NOT NULL;
CREATE INDEX idx_observations_file_path ON observations(workspace_id, project_id, file_path, created_at)
  WHERE file_path IS NOT NULL;

-- Every version of every page. The files of the wiki are the truth; these rows can be made from them.
CREATE TABLE pages (
  id                 BLOB PRIMARY KEY NOT NULL,
  workspace_id       BLOB NOT NULL REFERENCES workspaces(id) ON DELETE CASCADE,
  project_id         BLOB NOT NULL REFERENCES projects(id) ON DELETE CASCADE,
  path               TEXT NOT NULL,
  -- Folded: paths that share it are one file where letter case or composed letters do not count.
  path_key           TEXT NOT NULL DEFAULT '',
  title              TEXT NOT NULL,
  tier               TEXT NOT NULL CHECK (tier IN ('working', 'episodic', 'semantic', 'procedural')),
  body_sha256        BLOB NOT NULL,
  -- One page without JSON would fail every listing and search that looks into it.
  frontmatter_json   TEXT NOT NULL DEFAULT '{}' CHECK (json_valid(frontmatter_json)),
  is_latest          INTEGER NOT NULL DEFAULT 1 CHECK (is_latest IN (0, 1)),
  supersedes         BLOB REFERENCES pages(id) ON DELETE SET NULL,
  pinned             INTEGER NOT NULL DEFAULT 0 CHECK (pinned IN (0, 1)),
  created_at         INTEGER NOT NULL,
  updated_at         INTEGER NOT NULL,
  -- Unused: vectors have a table of their own.
  embedding_provider TEXT,
  embedding_model    TEXT,
  embedding_dim      INTEGER,
  last_accessed_at   INTEGER,
  access_count       INTEGER NOT NULL DEFAULT 0,
  superseded_at      INTEGER,  -- retired without a successor; a new version sets only valid_to
  author_id          BLOB REFERENCES users(id) ON DELETE SET NULL,
  path_search        TEXT NOT NULL DEFAULT '',  -- a/foo-bar.md is "a foo-bar md a foo bar md"
  expires_at         INTEGER,
  salience           REAL,  -- follows from page_feedback; null is the configured default
  -- While this version was the latest.
  valid_from         INTEGER,
  valid_to           INTEGER,
  compacted_at       INTEGER,
  title_parts        TEXT GENERATED ALWAYS AS (replace(replace(title, '-', ' '), '_', ' ')) VIRTUAL,
  body_parts         TEXT GENERATED ALWAYS AS (replace(replace(body, '-', ' '), '_', ' ')) VIRTUAL,
  trust_class        TEXT NOT NULL DEFAULT 'model_generated'
                       CHECK (trust_class IN ('operator_authored', 'model_generated', 'tool_result')),
  -- Last of what is stored: SQLite reads all of a long text to get at what stands behind it.
  body               TEXT NOT NULL,
  -- As that of observations.
  project_word       TEXT GENERATED ALWAYS AS (lower(hex(project_id))) VIRTUAL,
  -- What the frontmatter says, else what the folder stands for.
  kind               TEXT GENERATED ALWAYS AS (
    COALESCE(CAST(json_extract(frontmatter_json, '$.kind') AS TEXT), CASE
      WHEN path GLOB '_rules/*' THEN 'rule'
      WHEN path GLOB '_slots/*' THEN 'slot'
      WHEN path GLOB 'sessions/*' THEN 'session'
      WHEN path GLOB 'decisions/*' THEN 'decision'
      WHEN path GLOB 'gotchas/*' THEN 'gotcha'
      WHEN path GLOB 'concepts/*' THEN 'concept'
      WHEN path GLOB 'procedures/*' THEN 'procedure'
      WHEN path GLOB 'notes/*' THEN 'note'
      WHEN path GLOB 'profile/*' THEN 'preference'
      ELSE 'fact' END)) VIRTUAL,
  -- "kind_decision tier_semantic" and the tags: a search that is narrowed to some pages reads only
  -- those (see pages::filter_expressions).
  filter_words       TEXT GENERATED ALWAYS AS (
    'kind_' || kind || ' tier_' || tier || ' ' || COALESCE(json_extract(frontmatter_json, '$.tags'), '')
  ) VIRTUAL
);

-- Of all versions. SQLite takes the later of two indexes that serve alike, and lists want the next one.
CREATE INDEX idx_pages_path ON pages(workspace_id, project_id, path, created_at);
CREATE UNIQUE INDEX idx_pages_latest_path ON pages(workspace_id, project_id, path)
  WHERE is_latest = 1;
CREATE INDEX idx_pages_path_key ON pages(workspace_id, project_id, path_key) WHERE is_latest = 1;
CREATE INDEX idx_pages_updated ON pages(updated_at DESC);
CREATE INDEX idx_pages_supersedes ON pages(supersedes) WHERE supersedes IS NOT NULL;
CREATE INDEX idx_pages_project ON pages(project_id, path, id);
CREATE INDEX idx_pages_latest_updated ON pages(updated_at DESC) WHERE is_latest = 1;
-- Its last columns spare a count the rows themselves.
CREATE INDEX idx_pages_project_latest_updated
  ON pages(workspace_id, project_id, updated_at DESC, path, expires_at, is_latest)
  WHERE is_latest = 1;
CREATE INDEX idx_pages_pinned ON pages(workspace_id, project_id, updated_at DESC)
  WHERE is_latest = 1 AND pinned = 1;
CREATE INDEX idx_pages_author ON pages(author_id, updated_at DESC) WHERE author_id IS NOT NULL;
CREATE INDEX idx_pages_expiry ON pages(expires_at) WHERE is_latest = 1 AND expires_at IS NOT NULL;
CREATE INDEX idx_pages_evicted ON pages(workspace_id, project_id, superseded_at)
  WHERE is_latest = 0 AND superseded_at IS NOT NULL;
CREATE INDEX idx_pages_validity ON pages(workspace_id, project_id, valid_from, valid_to);

-- The text stays in `pages`; the index holds only its words. `-` and `_` belong to words, so that a name
-- is found as a whole. Searches for the beginnings of words want those of 4 and 5 letters (see
-- core/match_snippet.h). New columns go to the end: statements address them by number.
CREATE VIRTUAL TABLE pages_fts USING fts5(
  title, body, path_search, title_parts, body_parts, project_word, filter_words,
  content='pages', content_rowid='rowid', prefix='4 5',
  tokenize="unicode61 remove_diacritics 2 tokenchars '_-'"
);

CREATE TRIGGER pages_fts_ai
AFTER INSERT ON pages
BEGIN
  INSERT INTO pages_fts(rowid, title, body, path_search, title_parts, body_parts, project_word,
                        filter_words)
  VALUES (NEW.rowid, NEW.title, NEW.body, NEW.path_search, NEW.title_parts, NEW.body_parts,
          NEW.project_word, NEW.filter_words);
END;

CREATE TRIGGER pages_fts_ad
AFTER DELETE ON pages
BEGIN
  INSERT INTO pages_fts(pages_fts, rowid, title, body, path_search, title_parts, body_parts,
                        project_word, filter_words)
  VALUES ('delete', OLD.rowid, OLD.title, OLD.body, OLD.path_search, OLD.title_parts, OLD.body_parts,
          OLD.project_word, OLD.filter_words);
END;

CREATE TRIGGER pages_fts_au
AFTER UPDATE OF title, body, path, path_search, project_id, tier, frontmatter_json ON pages
BEGIN
  INSERT INTO pages_fts(pages_fts, rowid, title, body, path_search, title_parts, body_parts,
                        project_word, filter_words)
  VALUES ('delete', OLD.rowid, OLD.title, OLD.body, OLD.path_search, OLD.title_parts, OLD.body_parts,
          OLD.project_word, OLD.filter_words);
  INSERT INTO pages_fts(rowid, title, body, path_search, title_parts, body_parts, project_word,
                        filter_words)
  VALUES (NEW.rowid, NEW.title, NEW.body, NEW.path_search, NEW.title_parts, NEW.body_parts,
          NEW.project_word, NEW.filter_words);
END;

-- [[path]], [[project:path]] and [[workspace/project:path]] in a page version; the names are null where
-- the link does not say them. Nulls differ from each other in a key, so the writer itself keeps links
-- within a project from being stored twice.
CREATE TABLE links (
  from_page_id BLOB NOT NULL REFERENCES pages(id) ON DELETE CASCADE,
  to_page_id   BLOB REFERENCES pages(id) ON DELETE SET NULL,  -- null until the target exists
  to_workspace TEXT,
  to_project   TEXT,
  to_path      TEXT NOT NULL,
  link_type    TEXT NOT NULL DEFAULT 'references',
  PRIMARY KEY (from_page_id, to_workspace, to_project, to_path, link_type)
);

CREATE INDEX idx_links_to ON links(to_page_id) WHERE to_page_id IS NOT NULL;
CREATE INDEX idx_links_to_path ON links(to_path);
CREATE INDEX idx_links_scope ON links(to_project, to_path);

-- The entries outlive what they are about, hence no references.
CREATE TABLE audit_log (
  id           INTEGER PRIMARY KEY AUTOINCREMENT,
  at           INTEGER NOT NULL,
  op           TEXT NOT NULL,
  workspace_id BLOB,
  project_id   BLOB,
  page_id      BLOB,
  detail       TEXT NOT NULL DEFAULT '{}',  -- JSON
  author_id    BLOB REFERENCES users(id) ON DELETE SET NULL
);

CREATE INDEX idx_audit_recent ON audit_log(at DESC);
CREATE INDEX idx_audit_log_author ON audit_log(author_id, at DESC) WHERE author_id IS NOT NULL;
-- What is left of a deleted page: a new one at its path is trusted no more than it was.
CREATE INDEX idx_audit_log_deleted_page ON audit_log(json_extract(detail, '$.portable_key_sha256'))
  WHERE op IN ('delete_page', 'hard_delete_decayed');
