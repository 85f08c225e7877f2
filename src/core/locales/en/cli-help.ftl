# Command-line help. IDs follow command/argument paths, never translated command names.

cli-help-root-about = The memory of your AI coding agents, on your own machine
cli-help-root-language-help = Language for human output (en or pt-BR)
cli-help-root-data-dir-help = Override the data directory
cli-help-root-data-dir-long-help =
    Override the data directory.

    The default is the directory `orvane` in your local application-data directory, such as `~/.local/share/orvane`. The config loader also honours `ORVANE_DATA_DIR`.
cli-help-root-config-help = Path to an explicit config file (defaults to `<data_dir>/config.toml`)

cli-help-root-setup-about = Make orvane work on this machine in one step: the data directory, the server as your own service, and hooks, MCP tools and skills for each agent that is here. Shows the plan and asks first. Running it again changes nothing that works
cli-help-root-setup-yes-help = Carry the plan out without asking
cli-help-root-setup-agent-help = Connect this agent in place of those that are found. May be repeated
cli-help-root-setup-no-service-help = Neither install nor start a service: the server runs in some other way
cli-help-root-setup-plan-help = Print the plan and change nothing
cli-help-root-setup-json-help = With `--plan`, print it as JSON for other programs
cli-help-root-setup-absolute-paths-help = Write absolute paths into the hooks, in place of those that begin with "$HOME"
cli-help-root-setup-web-help = Show the plan as a page in your browser, and carry it out for the agents that you choose there. Only you can open the page
cli-help-root-setup-no-open-help = With `--web`, print the address of the page and open no browser
cli-help-root-setup-stop-on-stdin-eof-help = With `--web`, end when standard input closes: for programs that start this one
cli-help-root-doctor-about = Say what keeps orvane from working on this machine, and what to type against it. Changes nothing
cli-help-root-doctor-brief = Say what keeps orvane from working here
cli-help-root-doctor-workspace-help = Workspace of the project whose sessions are compared. Default: that of the working directory
cli-help-root-doctor-project-help = Project whose sessions are compared. Default: that of the working directory
cli-help-root-doctor-since-days-help = How many days a session counts as recent; 0: always
cli-help-root-doctor-json-help = Print the report as JSON

cli-help-root-init-about = Initialise the data directory layout
cli-help-root-init-brief = Make the data directory and its config.toml
cli-help-root-init-force-help = Overwrite an existing `config.toml` if present
cli-help-root-init-force-long-help =
    Overwrite an existing `config.toml` if present.

    What the old file says in `[auth]`, such as the token pepper, and its `data_dir` stay.

cli-help-root-healthcheck-about = Probe the server's lightweight liveness endpoint for container checks
cli-help-root-healthcheck-brief = Ask whether a server is alive
cli-help-root-healthcheck-url-help = Probe this explicit remote base URL instead of the local bind address
cli-help-root-healthcheck-timeout-ms-help = Maximum time to wait for `GET /healthz`, in milliseconds

cli-help-root-handoffs-about = List open cross-agent handoffs so a stale one can be cancelled by id
cli-help-root-handoffs-brief = List what agents have left for the next session
cli-help-root-handoffs-workspace-help = Workspace to inspect (defaults to the resolved scope)
cli-help-root-handoffs-project-help = Project to inspect (defaults to the resolved scope)
cli-help-root-handoffs-limit-help = Maximum handoffs to list
cli-help-root-handoffs-json-help = Emit JSON instead of the human listing
cli-help-root-handoffs-expire-all-help = Expire every open handoff in the scope instead of listing them
cli-help-root-handoffs-expire-all-long-help =
    Expire every open handoff in the scope instead of listing them.

    Unlike the automatic sweep this does NOT spare manual handoffs or ones from another directory — those exemptions are exactly what a leftover backlog is made of, so honouring them would clear nothing. Pair with `--older-than-days` to keep recent batons.

    This is a state change, not a delete: the summary and provenance survive and the handoff simply stops being consumable. Requires `--confirm`.
cli-help-root-handoffs-older-than-days-help = With `--expire-all`, only expire handoffs at least this many days old
cli-help-root-handoffs-confirm-help = REQUIRED by `--expire-all`

cli-help-root-backfill-about = One-time import of this project's existing local harness session history into a brand-new (empty) orvane store, so installing hooks mid-project doesn't start amnesiac. No-op once the store has any sessions unless `--force`
cli-help-root-backfill-brief = Bring in the sessions that agents had before
cli-help-root-backfill-workspace-help = Workspace name. Defaults to the current project's resolved scope
cli-help-root-backfill-project-help = Project name. Defaults to the current project's resolved scope
cli-help-root-backfill-session-help = Import only this one harness-native session id instead of every local session for the project
cli-help-root-backfill-force-help = Import even when the store already has sessions. Off by default: the automatic path is a one-time bootstrap of an empty project only
cli-help-root-backfill-dry-run-help = Report what would be imported without importing anything
cli-help-root-backfill-max-sessions-help = Import at most this many of the newest local sessions
cli-help-root-backfill-json-help = Emit the report as JSON instead of human-readable text
cli-help-root-backfill-quiet-help = Suppress the human summary line (used by the automatic SessionStart trigger, which runs detached)
cli-help-root-backfill-auto-help = Internal: this run was spawned by the SessionStart trigger. Honors the `backfill_on_start` opt-out and records that the automatic bootstrap has been attempted for this checkout. Not for interactive use
cli-help-root-backfill-inflight-claim-help = Internal ownership token for the automatic backfill's in-flight marker. The SessionStart hook mints and passes it to its detached child
cli-help-root-backfill-live-session-help = Internal: the session whose start has triggered the run. Its hooks tell of it
cli-help-root-backfill-server-url-help = Internal: deliver to the server the spawning hook is installed against, instead of the configured one. Set by the SessionStart trigger so the backfill cannot depend on the agent's environment
cli-help-root-backfill-server-profile-help = Internal: deliver to this registered server profile, with the profile's own stored token. Set by the SessionStart trigger when the repository's marker selects a profile

cli-help-root-backfill-session-summaries-about = Preview or backfill deterministic summary pages for ended sessions
cli-help-root-backfill-session-summaries-brief = Write missing summaries of ended sessions
cli-help-root-backfill-session-summaries-ended-before-days-help = Select sessions ended strictly more than this many days ago
cli-help-root-backfill-session-summaries-limit-help = Maximum number of sessions selected in one request
cli-help-root-backfill-session-summaries-after-help = Resume with the next_cursor returned by the previous batch
cli-help-root-backfill-session-summaries-workspace-help = Workspace name. Omit with --project to select across all scopes
cli-help-root-backfill-session-summaries-project-help = Project name. Must be paired with --workspace
cli-help-root-backfill-session-summaries-confirm-help = Apply the backfill. Without this flag, report a read-only preview

cli-help-root-finalize-session-about = Manually finalize the latest open session for one agent in this project
cli-help-root-finalize-session-brief = End an agent's session by hand
cli-help-root-finalize-session-agent-help = Agent kind to finalize. Accepts any agent the store recognises — unlike `install-hooks`/`setup-agent`, which are limited to agents with a first-party installer
cli-help-root-finalize-session-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-finalize-session-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-finalize-session-all-owners-help = Finalize sessions belonging to OTHER operators too
cli-help-root-finalize-session-all-owners-long-help =
    Finalize sessions belonging to OTHER operators too.

    By default only your own (and unattributed) sessions are considered, so finalizing cannot end a colleague's live session. Use this to recover a teammate's session that died without emitting SessionEnd.
cli-help-root-finalize-session-all-help = Finalize every matching open session instead of just the latest one
cli-help-root-finalize-session-session-id-help = Finalize exactly this session id instead of "the latest open one" (still subject to `--all-owners`). Use this when other sessions for the same agent may be open concurrently in the same project (e.g. multiple terminal tabs each running Kiro CLI against one repo) — picking "latest" in that case risks closing out the wrong (still-active) session
cli-help-root-finalize-session-reopen-help = Re-finalize a session that already ended (requires `--session-id`)
cli-help-root-finalize-session-reopen-long-help =
    Re-finalize a session that already ended (requires `--session-id`).

    Use this when the conversation continued after a first finalize and landed new observations: agents without a true session-end event (Antigravity CLI, Kiro, ZCode, Pool) keep capturing under the same session id, but the plain discovery step only sees open sessions, so a second finalize would silently find nothing. With `--reopen` the lookup also matches the ended session and the normal session-end path re-runs (updated summary page, handoff, opt-in consolidation). When nothing new landed since the first end, the re-run is a harmless no-op.
cli-help-root-finalize-session-json-help = Emit a JSON summary

cli-help-root-search-about = Full-text search the wiki via FTS5
cli-help-root-search-brief = Search the pages
cli-help-root-search-query-help = FTS5 query string (e.g. `"brindlow wiki"` or `quick OR slow`)
cli-help-root-search-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-search-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-search-global-help = Search the wiki pages of every project instead of the current one. Each hit is labelled with its `workspace/project`
cli-help-root-search-limit-help = Maximum number of hits to return
cli-help-root-search-json-help = Emit results as JSON

cli-help-root-recent-about = List the most recently updated wiki pages
cli-help-root-recent-brief = List the pages that changed last
cli-help-root-recent-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-recent-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-recent-global-help = List the most recently updated pages of every project instead of the current one. Each hit is labelled with its `workspace/project`
cli-help-root-recent-limit-help = Maximum number of pages to return
cli-help-root-recent-json-help = Emit results as JSON

cli-help-root-read-page-about = Fetch and display the full body of a wiki page. Accepts either `--path` (exact path) or a positional query that searches FTS5 and fetches the top matching page
cli-help-root-read-page-brief = Show a page
cli-help-root-read-page-query-help = FTS5 query to find the page (searches and fetches the top hit). Ignored when `--path` is provided
cli-help-root-read-page-path-help = Exact wiki path (e.g. `notes/foo.md`). Takes precedence over `query`
cli-help-root-read-page-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-read-page-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-read-page-json-help = Emit the page as JSON (includes frontmatter)

cli-help-root-call-about = Call one MCP tool of the configured server from the shell, or list the tools and their input schemas when no tool is named. For agents that cannot load MCP
cli-help-root-call-brief = Call one of the memory's tools
cli-help-root-call-tool-help = MCP tool name (e.g. `memory_query`). Omit to list the server's tools with their input schemas
cli-help-root-call-arguments-help = The tool's arguments as one JSON object (e.g. '{ "{" }"query":"wal mode"{ "}" }'). A call that names no `workspace`, `project`, `project_id` or `global` gets the current project's scope when the tool accepts one

cli-help-root-write-page-about = Write or update a wiki page atomically (also indexes it in the store)
cli-help-root-write-page-brief = Write or change a page
cli-help-root-write-page-path-help = Relative wiki path (e.g. `notes/foo.md`)
cli-help-root-write-page-body-help = Markdown body. Use `-` to read from stdin
cli-help-root-write-page-title-help = Optional page title; otherwise derived from the first `# heading` in the body, or the path stem
cli-help-root-write-page-kind-help = Semantic kind: fact | rule | decision | gotcha (stored in frontmatter)
cli-help-root-write-page-tag-help = Repeatable tag to add to the frontmatter `tags` array
cli-help-root-write-page-tier-help = Tier (`working`, `episodic`, `semantic`, `procedural`)
cli-help-root-write-page-pinned-help = Pin the page so the future decay sweep skips it
cli-help-root-write-page-applies-to-help = Profile entries only (`profile/...` paths): repeatable stack tag (`rust`, `typescript`, ...) limiting the entry to projects on that stack
cli-help-root-write-page-enforced-by-help = Profile entries only: what already enforces the entry (e.g. `pre-push hook`), which keeps it out of the session-start digest
cli-help-root-write-page-workspace-help = Workspace name (auto-created if absent)
cli-help-root-write-page-project-help = Project name within the workspace. When omitted, auto-detect from the current project using the same resolver as read-page/search

cli-help-root-delete-page-about = Delete a single wiki page. The server resolves the workspace and project exactly, so a delete targeting a project that exists in multiple workspaces never silently lands in the wrong slot
cli-help-root-delete-page-brief = Delete a page
cli-help-root-delete-page-path-help = Exact wiki path to delete (e.g. `notes/foo.md`)
cli-help-root-delete-page-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`. Resolution is announced on stderr so a cross-workspace project-name collision can never silently route the delete to the wrong slot
cli-help-root-delete-page-project-help = Project name. When omitted, auto-derived from the current project (same heuristic write-page/read-page use)
cli-help-root-delete-page-dry-run-help = Print the target and exit without deleting

cli-help-root-auto-improve-about = Run auto-improvement for one completed session
cli-help-root-auto-improve-brief = Learn from a completed session
cli-help-root-auto-improve-session-id-help = Completed session UUID to review
cli-help-root-auto-improve-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-auto-improve-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-auto-improve-min-observations-help = Override `[auto_improve].min_observations` for this run
cli-help-root-auto-improve-min-session-duration-secs-help = Override `[auto_improve].min_session_duration_secs` for this run
cli-help-root-auto-improve-min-confidence-help = Override `[auto_improve].min_confidence` for this run
cli-help-root-auto-improve-max-input-tokens-help = Override `[auto_improve].max_input_tokens` for this run
cli-help-root-auto-improve-max-proposals-help = Override `[auto_improve].max_proposals_per_run` for this run
cli-help-root-auto-improve-include-raw-fallback-help = Include raw fallback context when the reviewer supports it
cli-help-root-auto-improve-json-help = Emit only the machine-readable JSON report

cli-help-root-auto-improve-report-about = Run a read-only auto-improvement telemetry report
cli-help-root-auto-improve-report-brief = Report what was learned, and what was turned down
cli-help-root-auto-improve-report-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-auto-improve-report-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-auto-improve-report-days-help = Lookback window in days
cli-help-root-auto-improve-report-limit-help = Maximum rows in each top-N count table
cli-help-root-auto-improve-report-stage-help = Stage one pending telemetry report page for later approval
cli-help-root-auto-improve-report-json-help = Emit only machine-readable JSON

cli-help-root-pending-writes-about = Review, approve, or reject staged auto-improvement proposals
cli-help-root-pending-writes-brief = Approve or reject what reviews propose
cli-help-root-pending-writes-list-about = List staged proposals, newest first
cli-help-root-pending-writes-list-status-help = Only proposals with this status: pending, approved, rejected, conflict or failed
cli-help-root-pending-writes-list-limit-help = Maximum proposals to list, up to 200
cli-help-root-pending-writes-list-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-pending-writes-list-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-pending-writes-list-json-help = Emit JSON instead of text
cli-help-root-pending-writes-show-about = Show one proposal with its reasons and the page that it would write
cli-help-root-pending-writes-show-id-help = Proposal id, as `orvane pending-writes list` shows it
cli-help-root-pending-writes-show-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-pending-writes-show-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-pending-writes-show-json-help = Emit JSON instead of text
cli-help-root-pending-writes-diff-about = Show the present page and the proposed one
cli-help-root-pending-writes-diff-id-help = Proposal id, as `orvane pending-writes list` shows it
cli-help-root-pending-writes-diff-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-pending-writes-diff-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-pending-writes-diff-json-help = Emit JSON instead of text
cli-help-root-pending-writes-approve-about = Write the proposed page
cli-help-root-pending-writes-approve-id-help = Proposal id, as `orvane pending-writes list` shows it
cli-help-root-pending-writes-approve-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-pending-writes-approve-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-pending-writes-approve-json-help = Emit JSON instead of text
cli-help-root-pending-writes-reject-about = Turn the proposal down, so that later reviews do not repeat it
cli-help-root-pending-writes-reject-id-help = Proposal id, as `orvane pending-writes list` shows it
cli-help-root-pending-writes-reject-reason-help = Why. Later reviews are told
cli-help-root-pending-writes-reject-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-pending-writes-reject-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-pending-writes-reject-json-help = Emit JSON instead of text

cli-help-root-profile-about = Inspect and curate the cross-project profile: how you usually work, delivered to every project as defaults below the repository's rules file. Requires the root bearer token on a multi-user server
cli-help-root-profile-brief = See and change what holds in all your projects
cli-help-root-profile-status-about = Show whether the profile is on, where it lives, and its settings
cli-help-root-profile-status-workspace-help = Workspace whose profile to inspect when `[profile] share = "workspace"`
cli-help-root-profile-status-user-help = Operator whose private profile to inspect when the profile is per user (`share = "user"`)
cli-help-root-profile-list-about = List the profile's entries
cli-help-root-profile-list-workspace-help = Workspace whose profile to inspect when `[profile] share = "workspace"`
cli-help-root-profile-list-user-help = Operator whose private profile to inspect when the profile is per user (`share = "user"`)
cli-help-root-profile-show-about = Print one entry (`profile/` prefix and `.md` suffix optional)
cli-help-root-profile-show-path-help = Entry path, e.g. `tools/pnpm` or `tools/pnpm.md`
cli-help-root-profile-show-workspace-help = Workspace whose profile to inspect when `[profile] share = "workspace"`
cli-help-root-profile-show-user-help = Operator whose private profile to inspect when the profile is per user (`share = "user"`)
cli-help-root-profile-forget-about = Remove one entry (`profile/` prefix and `.md` suffix optional). Git keeps its history, and the harvester leaves the topic alone until you state it again
cli-help-root-profile-forget-path-help = Entry path, e.g. `tools/pnpm` or `tools/pnpm.md`
cli-help-root-profile-forget-workspace-help = Workspace whose profile to inspect when `[profile] share = "workspace"`
cli-help-root-profile-forget-user-help = Operator whose private profile to inspect when the profile is per user (`share = "user"`)
cli-help-root-profile-review-about = Show each entry with its evidence, plus the habits still short of the bar and the entries the harvester leaves alone
cli-help-root-profile-review-workspace-help = Workspace whose profile to inspect when `[profile] share = "workspace"`
cli-help-root-profile-review-user-help = Operator whose private profile to inspect when the profile is per user (`share = "user"`)
cli-help-root-profile-rebuild-about = Re-read every contributing project from the start and rebuild the profile from what it finds (safe to repeat)
cli-help-root-profile-rebuild-long-about =
    Re-read every contributing project from the start and rebuild the profile from what it finds (safe to repeat).

    It adds and updates entries and never removes one: remove what you do not want with `profile forget`.
cli-help-root-profile-apply-about = Write the profile entries that fit this repository into a managed block of its rules file, turning your usual choices into hard rules here. Only the block between the `orvane:profile` delimiters is ever touched; re-running replaces it
cli-help-root-profile-apply-target-help = Rules file to write, relative to the repository root unless absolute. Default: `AGENTS.md` when it exists, else `CLAUDE.md` unless it only imports `AGENTS.md`, else a new `AGENTS.md`
cli-help-root-profile-apply-dry-run-help = Print the block and the target instead of writing
cli-help-root-profile-apply-remove-help = Remove the managed block instead of writing it
cli-help-root-profile-apply-user-help = Operator whose private profile to use when the profile is per user (`share = "user"`)

cli-help-root-serve-about = Run the MCP server (with watcher) over stdio or HTTP
cli-help-root-serve-brief = Run the server
cli-help-root-serve-enable-session-management-help = Serve the `/management/v1` session inspection and owned-purge routes to signed-in browser users. Off by default; requires `--transport http`
cli-help-root-serve-enable-self-service-keys-help = Let signed-in browser users issue and revoke their own `orv_` API keys under `/management/v1/credentials`. Off by default; requires `--transport http`
cli-help-root-serve-transport-help = Transport to expose the MCP server on
cli-help-root-serve-bind-help = Bind address for `--transport http` (default: from config)
cli-help-root-serve-allow-insecure-no-auth-help = DANGEROUS: allow unauthenticated plain HTTP on a non-loopback bind
cli-help-root-serve-allow-insecure-no-auth-long-help =
    DANGEROUS: allow unauthenticated plain HTTP on a non-loopback bind.

    HTTP-only. Unnecessary for loopback binds; prefer ORVANE_AUTH_TOKEN or a loopback bind instead.
cli-help-root-serve-allow-insecure-human-auth-help = DANGEROUS: allow human login over plain HTTP on a non-loopback bind
cli-help-root-serve-allow-insecure-human-auth-long-help =
    DANGEROUS: allow human login over plain HTTP on a non-loopback bind.

    HTTP-only. Passwords, session cookies, API credentials, and memory data can be read or modified by anyone able to intercept the connection.
cli-help-root-serve-no-watcher-help = Skip the filesystem watcher; useful for transient debugging
cli-help-root-serve-force-help = DANGEROUS: start even when another process holds the single-instance serve lock
cli-help-root-serve-force-long-help =
    DANGEROUS: start even when another process holds the single-instance serve lock.

    Only for an operator who is certain the previous server is gone (a hung holder, or a mount with unreliable locking): two live servers on one data directory corrupt wiki and index state.
cli-help-root-serve-revoke-api-keys-help = Revoke all API keys before the start, as when their `token_pepper` is lost or known to others
cli-help-root-serve-workspace-help = Workspace name (auto-created)
cli-help-root-serve-workspace-long-help =
    Workspace name (auto-created).

    Not marker-aware, unlike the client commands: the server has no caller cwd to walk up from, and this is the baked fallback for hook events that arrive without a usable one.
cli-help-root-serve-project-help = Project name within the workspace (auto-created)
cli-help-root-serve-enable-web-help = Mount the web surface at `/web`. Off by default. A custom SPA shell is public so it can render password login; `/api/v1` and the built-in server-rendered wiki remain protected by a web session or machine Bearer
cli-help-root-serve-enable-api-help = Mount only the read-only `/api/v1` JSON API. Off by default
cli-help-root-serve-enable-api-long-help =
    Mount only the read-only `/api/v1` JSON API. Off by default.

    `--enable-web` implies this API. Use this flag for non-browser companions that must not expose the web UI.
cli-help-root-serve-web-ui-dir-help = Serve this static directory at /web instead of the built-in UI
cli-help-root-serve-web-ui-dir-long-help =
    Serve this static directory at /web instead of the built-in UI.

    The read-only /api/v1 frontend API is still mounted when --enable-web is set.
cli-help-root-serve-base-path-help = Base path the whole HTTP surface is served under (default: from config). Empty (the configuration default) keeps every route at the host root. Set e.g. `/wiki` to host orvane under a URL subpath behind a reverse proxy that preserves the prefix; then `/mcp`, `/api/v1`, `/hook` and the web UI all live under it (`/wiki/mcp`, `/wiki/api/v1`, …). The value is normalised to `/<core>` (leading slash, no trailing); `/` and `` both mean root
cli-help-root-serve-web-slug-help = Slug the web UI is mounted at, WITHIN `--base-path`. Default `/web` (the read-only `/api/v1` API always stays at `<base>/api/v1`). Set `/` to serve the UI at the base root itself (e.g. `/wiki` instead of `/wiki/web`). The server injects a normalised `<base href>` into the served HTML so the built-in UI and a custom `--web-ui-dir` SPA both resolve their assets under the prefix without a rebuild
cli-help-root-serve-http-stateful-help = Run the HTTP transport in stateful (session) mode: the server issues an `Mcp-Session-Id` on `initialize` and requires it on every later request, with SSE-framed responses. Off by default — the HTTP transport is stateless and returns plain JSON, so stateless clients (OpenCode `type: "remote"`, `curl`) work without an `mcp-remote` stdio shim. Enable this only for clients that need session continuity or server-initiated SSE streams. No effect on `--transport stdio`
cli-help-root-serve-cors-allow-origin-help = Origin allowed to call /api/v1 cross-origin (CORS). Repeat the flag for multiple origins, or set ORVANE_CORS_ALLOW_ORIGINS to a comma-separated list. Must be a fully-qualified origin (e.g. https://wiki.example.com); `*` is rejected (CORS spec forbids credentials + wildcard). Empty = same-origin only
cli-help-root-serve-mcp-tool-profile-help = Restrict the server-wide MCP tool surface (`core` exposes only the 8-tool daily profile on stdio and `/mcp`, and `?profile=full` cannot widen it)

cli-help-root-mcp-bridge-about = Internal stdio-to-HTTP MCP bridge: session-aware for Claude Code, or session-less (`--no-session-id`) for every other stdio MCP client
cli-help-root-mcp-bridge-server-url-help = Remote orvane base URL or full `/mcp` endpoint
cli-help-root-mcp-bridge-no-session-id-help = Run as a plain stdio-to-HTTP bridge that forwards no session identity, for MCP clients other than Claude Code and Muse Code. Without it the bridge forwards the session id of the `--agent` that launched it and refuses to start when it is missing
cli-help-root-mcp-bridge-agent-help = The harness that launches this session-aware bridge, which names the one variable its session id is read from: `claude-code` (the default) reads `CLAUDE_CODE_SESSION_ID`, `muse` reads `MUSE_SESSION_ID`. The other variable is never consulted, so an id inherited from a different harness's terminal is not forwarded
cli-help-root-mcp-bridge-profile-help = Restrict the bridged MCP tool surface (`core` appends `profile=core` upstream and enforces the 8-tool allowlist locally; `full` describes all tools at length)
cli-help-root-mcp-bridge-channel-help = Opt the bridge into one push channel for the launching session. `inbox` declares Claude's experimental `claude/channel` capability and pushes a count-only pending-mail notice into the running session when the count changes. Off by default: Claude channels are a research preview, and this bridge is not on Claude's allowlist, so it only loads with `--dangerously-load-development-channels server:<name>`; the flag is explicit

cli-help-root-workstream-save-about = Hidden: brings what an agent has said into its workstream
cli-help-root-workstream-save-agent-help = The agent
cli-help-root-workstream-save-session-help = Its own id of the session
cli-help-root-workstream-save-silence-help = Seconds for which it keeps its place without a word
cli-help-root-workstream-save-ended-help = The session is over
cli-help-root-read-files-about = Internal: read files that somebody else has made, within limits
cli-help-root-hook-drain-about = Hidden hook spool drainer used by native session-end hooks

cli-help-root-lint-about = Run the lint pass (stale / duplicates + optional LLM contradiction)
cli-help-root-lint-brief = Look for stale, double and contradictory pages
cli-help-root-lint-dry-run-help = Compute findings but don't write `wiki/_lint/report.md`
cli-help-root-lint-no-llm-help = Run only rule-based checks; skip the LLM contradiction pass. Lets you get fast results without consuming LLM tokens when a provider is configured
cli-help-root-lint-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-lint-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-lint-repo-help = Git repository checkout to inspect for `source_files` drift (defaults to discovering from the current directory)

cli-help-root-check-diff-about = Match changed git files against memory pages that reference them in `source_files`
cli-help-root-check-diff-brief = Find pages about files that you have changed
cli-help-root-check-diff-base-help = Git revision or range (`A..B` or `A...B`). Defaults to uncommitted changes against `HEAD`, falling back to `HEAD~1..HEAD`
cli-help-root-check-diff-repo-help = Git repository checkout to inspect (defaults to discovering from the current directory)
cli-help-root-check-diff-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-check-diff-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-check-diff-json-help = Emit only machine-readable JSON

cli-help-root-curator-about = Run the rule-based curator report
cli-help-root-curator-brief = Report what the wiki could do without
cli-help-root-curator-dry-run-help = Return a report without staging a pending write. Default when no mode flag is set
cli-help-root-curator-stage-help = Stage one pending curator report page for approval
cli-help-root-curator-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-curator-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-curator-json-help = Emit only machine-readable JSON

cli-help-root-bootstrap-about = Pre-load an existing project's history into the wiki by LLM-summarising git log, README, docs/, and module headers into seed wiki pages. Run once when adopting orvane in a project that's been around for a while. Requires ORVANE_LLM_PROVIDER configured on the server
cli-help-root-bootstrap-brief = Make the first pages from a repository's history
cli-help-root-bootstrap-repo-path-help = Path on this client whose history to collect (server never sees this path). Defaults to `git rev-parse --show-toplevel` resolved from the current directory (so running bootstrap from any subdir of the project works)
cli-help-root-bootstrap-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default` — the same resolution the lifecycle hooks use, so bootstrap pages land where the session captures do
cli-help-root-bootstrap-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name (not `--repo-path`), the same resolution the hook router uses, so the bootstrap pages land in the same project as future session captures
cli-help-root-bootstrap-project-long-help =
    Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name (not `--repo-path`), the same resolution the hook router uses, so the bootstrap pages land in the same project as future session captures.

    Dot-prefixed dirs are preserved verbatim — `~/.config` becomes project `.config`, matching what the router does for sessions launched from there. Pass `--project` explicitly to override.
cli-help-root-bootstrap-max-input-tokens-help = Maximum total tokens of source text sent to the LLM in one run. When the collected sources exceed this, lower-priority inputs (code module headers, then older git commits, then docs) are dropped first. Default is 150K, so the model sees as much of your project as possible; with chunking on (the default), each call carries at most `--chunk-input-tokens` of it plus up to 16K output tokens. Lower it if you're cost-sensitive. With `--chunk-input-tokens 0`, this whole budget goes into one call that also asks for up to 64K output tokens, so budget + 64K must fit the model's context window (the 150K default does not fit a 200K window)
cli-help-root-bootstrap-chunk-input-tokens-help = Max estimated input tokens per LLM call. When pruned sources exceed this, bootstrap runs multiple sequential LLM chunks instead of one giant prompt (avoids provider context limits / Cursor bridge failures). Set to `0` to disable chunking (single call with the full pruned bundle)
cli-help-root-bootstrap-exclude-git-help = Skip git-commit history ingestion
cli-help-root-bootstrap-exclude-readme-help = Skip README ingestion
cli-help-root-bootstrap-exclude-docs-help = Skip docs/**/*.md ingestion
cli-help-root-bootstrap-exclude-code-help = Skip code module headers (Rust `//!` doc-comments at the top of `**/*.rs` files)
cli-help-root-bootstrap-since-help = Only commits since then: "180 days ago" (or weeks, months, years), or a date like 2025-03-01. Useful when a repo is years old and you only want recent history. Default: no limit
cli-help-root-bootstrap-dry-run-help = LLM-call dry run: collects sources, builds the prompt, and prints what *would* be sent — but never calls the provider and never writes to the wiki. Useful for verifying the source selection before paying for a real run
cli-help-root-bootstrap-force-help = Re-bootstrap a project that already has a bootstrap manifest page. Without this flag, `bootstrap` refuses to run twice on the same project (the manifest is `wiki/bootstrap.md`)
cli-help-root-bootstrap-resume-help = Resume an interrupted bootstrap: reuse the chunks already completed for the same sources instead of re-running them

cli-help-root-embed-about = Let searches find pages by what they mean: embed those that are not yet
cli-help-root-embed-dry-run-help = Report what would be embedded without changing anything
cli-help-root-embed-force-help = Embed pages again that are up to date. Without `--project`, those of every project of the workspace
cli-help-root-embed-global-help = Embed the pages of every project
cli-help-root-embed-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-embed-project-help = Project name. When omitted, auto-derived from the current project

cli-help-root-forget-sweep-about = Forget now what nobody has read for long, as the server does by itself once a day
cli-help-root-forget-sweep-brief = Forget now what nobody has read for long
cli-help-root-forget-sweep-dry-run-help = Report what would be forgotten without changing anything
cli-help-root-forget-sweep-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-forget-sweep-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name

cli-help-root-backup-about = Snapshot wiki/, db/, and an in-data-dir config.toml into a gzipped tarball
cli-help-root-backup-brief = Save the whole memory into one file
cli-help-root-backup-long-about =
    Snapshot wiki/, db/, and an in-data-dir config.toml into a gzipped tarball.

    The server goes on working meanwhile, and `orvane restore` brings it all back, here or on another machine. Not in it: the tokens of root and of hooks, configuration files outside the data directory, logs, and language models, which can be fetched again.
cli-help-root-backup-to-help = Destination tarball (`.tar.gz`)

cli-help-root-restore-about = Restore a backup tarball into the data directory
cli-help-root-restore-brief = Bring the memory back from such a file
cli-help-root-restore-from-help = Source tarball
cli-help-root-restore-force-help = Overwrite an existing non-empty data dir
cli-help-root-restore-with-config-help = Replace the live `config.toml` with the backup's. Without it an existing config is kept and the backup's is saved beside it as `config.toml.from-backup` for review: a config can run commands and redirect data, so adopt one only from a backup you trust
cli-help-root-restore-accept-legacy-api-key-pepper-help = Confirm that the configured token pepper is the original one for a pre-verifier backup that already contains native API keys
cli-help-root-restore-pre-migration-package-help = Restore from a boot-time pre-migration package, extracting `wiki/`, `db/memory.sqlite`, `db/memory.sqlite-wal`, and `config.toml` while skipping non-data entries from the full data-dir archive

cli-help-root-export-okf-about = Export one project's wiki as an OKF v0.3 bundle tarball
cli-help-root-export-okf-brief = Export a project's pages for other programs
cli-help-root-export-okf-workspace-help = Workspace the project lives in
cli-help-root-export-okf-project-help = Project to export
cli-help-root-export-okf-to-help = Destination tarball (`.tar.gz`)

cli-help-root-upgrade-about = Replace this program with another release: fetch it, verify its `.sha256`, put it in place in one step, then renew the hooks of agents and restart the server. Package-managed installs (Homebrew, AUR, …) and containers are refused
cli-help-root-upgrade-refresh-hooks-about = Hidden second half of `upgrade`, run by the new program: renews the hooks of agents and restarts the server
cli-help-root-upgrade-version-help = Pin a specific release tag (with or without a leading `v`). Defaults to the latest release
cli-help-root-upgrade-force-help = Re-download and replace even when the installed version already matches the resolved release tag

cli-help-root-reset-about = Wipe the data directory's wiki/, db/, raw/ contents
cli-help-root-reset-brief = Delete the whole memory
cli-help-root-reset-confirm-help = Required to actually wipe data. Without this we just dry-run

cli-help-root-reindex-about = Rebuild the SQLite index from the wiki/ markdown (the "DB is rebuildable from files" guarantee). Recreates workspaces/projects from each scope's `_meta.md` manifest and reindexes every page. Run with the server stopped, against a freshly-migrated (clean) data dir
cli-help-root-reindex-brief = Make a lost database again from the wiki's files

cli-help-root-compact-about = Reclaim free database pages. Deletes nothing.
cli-help-root-compact-brief = Give free space back to the disk
cli-help-root-compact-long-about =
    Reclaim free database pages. Deletes nothing.

    Rebuilds the search indexes and writes the whole database again, so that free pages go back to the disk. `orvane status` says how much there is to reclaim. Every write waits until it ends, and it needs free disk space of roughly the database's own size.
cli-help-root-compact-confirm-help = REQUIRED. Not because compaction destroys anything, but because it blocks every write for as long as it runs

cli-help-root-reclaim-ledger-versions-about = Drop old versions of event ledgers from the database
cli-help-root-reclaim-ledger-versions-brief = Delete old versions of event ledgers
cli-help-root-reclaim-ledger-versions-long-about =
    Drop old versions of event ledgers from the database.

    Only pages whose content is a ledger of events are considered, so a page of your own that is named `log-2026-09.md` keeps its history. The ledger's file holds all that is deleted.

    Says what it would remove and changes nothing unless `--confirm` is passed.
cli-help-root-reclaim-ledger-versions-confirm-help = Actually delete. Without this the command only says what it would remove
cli-help-root-reclaim-ledger-versions-drop-latest-help = Also drop each ledger's current version
cli-help-root-reclaim-ledger-versions-compact-help = Give the space back to the disk afterwards, as `orvane compact` does

cli-help-root-repair-backfill-timestamps-about = Give sessions that were imported without their own times those of the transcripts on this machine. Dry-run by default; `--confirm` applies
cli-help-root-repair-backfill-timestamps-brief = Mend the times of imported sessions
cli-help-root-repair-backfill-timestamps-workspace-help = Workspace name. Defaults to the current project's resolved scope
cli-help-root-repair-backfill-timestamps-project-help = Project name. Defaults to the current project's resolved scope
cli-help-root-repair-backfill-timestamps-confirm-help = Apply the times. Without this flag the command only reports what would change
cli-help-root-repair-backfill-timestamps-json-help = Emit the server's report(s) as JSON instead of the human summary

cli-help-root-llm-test-about = Smoke-test an LLM provider by sending one prompt
cli-help-root-llm-test-brief = Try a language model
cli-help-root-llm-test-server-help = Probe the server's own configured provider instead of building one from this shell's environment
cli-help-root-llm-test-server-long-help =
    Probe the server's own configured provider instead of building one from this shell's environment.

    The retry hint the server and `/web` print uses this form: a server in a container or on another host holds the keys, so a client-side `llm-test` fails while the server is healthy. Takes no `--provider`/`--model`/`--prompt`/`--base-url`/`--api-key`: the probe runs what the server is configured with, and a client cannot point it at another URL or hand it a key.
cli-help-root-llm-test-provider-help = Provider to test
cli-help-root-llm-test-model-help = Model identifier (e.g. `claude-haiku-4-5`, `gpt-5.4-mini`, `llama3.1:8b`)
cli-help-root-llm-test-prompt-help = Prompt to send
cli-help-root-llm-test-structured-help = Request a small JSON-schema response instead of plain text
cli-help-root-llm-test-base-url-help = Base URL override (required for openai-compat)
cli-help-root-llm-test-api-key-help = Optional API key override (otherwise pulled from env)
cli-help-root-auth-login-about = Sign in to an upstream provider
cli-help-root-auth-login-provider-help = Provider to sign in to
cli-help-root-auth-login-timeout-secs-help = Stop waiting for browser/device authorization after this many seconds
cli-help-root-auth-login-github-token-help = GitHub token to persist for Copilot instead of running device auth
cli-help-root-auth-login-client-id-help = OAuth/OIDC public client id. Required for `oidc-device`; for `copilot` device auth it counts before ORVANE_COPILOT_CLIENT_ID
cli-help-root-auth-login-issuer-help = OIDC issuer URL for `oidc-device` login, e.g. a Keycloak realm (`https://sso.example.org/realms/orvane`). Endpoints are discovered from `<issuer>/.well-known/openid-configuration`. The issuer and both endpoints must use `https`; plain `http` is accepted only on loopback
cli-help-root-auth-logout-about = Remove stored provider credentials
cli-help-root-auth-logout-provider-help = Provider to sign out from
cli-help-root-auth-status-about = Show stored provider auth state without printing secrets

cli-help-root-status-about = Say whether memory works: what is stored, what waits, which model answers, and what to do
cli-help-root-status-json-help = Emit the report as JSON instead of human-readable text

cli-help-root-recover-about = Recover history a server outage missed: send the events that hooks have put aside, and save the conversations of `orvane run` that wait here. Safe to re-run
cli-help-root-recover-brief = Bring in what a server outage held up
cli-help-root-recover-json-help = Print the machine-readable report as JSON on stdout

cli-help-root-commit-about = Stage + commit the wiki tree under git
cli-help-root-commit-brief = Keep the wiki's present state in its history
cli-help-root-commit-message-help = Commit message

cli-help-root-checkpoints-about = List recent wiki git checkpoints for recovery
cli-help-root-checkpoints-brief = List earlier states of the wiki
cli-help-root-checkpoints-limit-help = Maximum number of checkpoints to list
cli-help-root-checkpoints-json-help = Emit checkpoints as JSON instead of human-readable rows

cli-help-root-restore-page-about = Restore a single wiki page from a git checkpoint and reindex it
cli-help-root-restore-page-brief = Bring an earlier state of a page back
cli-help-root-restore-page-path-help = Exact wiki path to restore (e.g. `notes/foo.md`)
cli-help-root-restore-page-from-help = Git checkpoint/revision to restore from
cli-help-root-restore-page-page-id-help = Retained page-version UUID to restore, including a version preserved by `merge-project`. Mutually exclusive with `--from`
cli-help-root-restore-page-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-restore-page-project-help = Project name. When omitted, auto-derived from the current project
cli-help-root-restore-page-json-help = Emit the server response as JSON

cli-help-root-hook-about = Report one event of an agent's session, read from stdin. Agents run it by themselves once `orvane install-hooks` has set them up
cli-help-root-hook-brief = Report an event (agents run it by themselves)
cli-help-root-hook-event-help = Lifecycle event, e.g. `pre-tool-use`, `session-start`
cli-help-root-hook-agent-help = Agent name to attribute the event to, e.g. `claude-code`
cli-help-root-hook-server-url-help = Base URL of the orvane hook server. Empty or omitted means the `server_url` of this install's config
cli-help-root-hook-auth-token-help = Optional bearer token (`Authorization: Bearer <token>`)
cli-help-root-hook-project-strategy-help = Default project strategy baked in by `install-hooks --project-strategy`. Applies only when a `.orvane.toml` marker does not pin its own `project_strategy`
cli-help-root-hook-check-capture-help = Inspect capture policy without spooling, draining, or contacting the server
cli-help-root-hook-capture-mode-help = Capture failure mode baked in by `install-hooks --capture-mode`. Under `allowlist`, a repository with no `.orvane.toml` marker emits no lifecycle event at all — the event is dropped before it can reach the local spool or the wire
cli-help-root-hook-capture-assistant-help = Opt in to assistant/Stop capture: on a supported agent's `stop` event, attach a sanitized, capped excerpt of the assistant's final turn as the Stop body. Baked onto the native `stop` command by `install-hooks --capture-assistant`; the server must also enable `capture_assistant`. No effect on other events
cli-help-root-hook-expected-profile-help = Fail closed unless this repository resolves to exactly this server profile. A generated plugin that forwards a server-profile repository to the native hook (rather than dropping it) passes the profile name it read from the marker here; the native hook re-resolves the route from the cwd and, if it is not exactly this profile, emits nothing rather than delivering to the install default or a different profile. A value is a validated profile name, never a token
cli-help-root-hook-chain-command-b64-help = Base64-encoded user `statusLine` command to chain after observing an Antigravity CLI `statusline` payload. Receives the exact stdin bytes and its stdout, stderr and exit code are forwarded untouched

cli-help-root-server-about = Manage local server profiles, which a repository's `.orvane.toml` selects with `server = "<name>"` to route its hook capture, and the project-scoped commands run there, to a different orvane server
cli-help-root-server-brief = Name other servers that checkouts can select
cli-help-root-server-add-about = Register a server profile, or replace one with the same name
cli-help-root-server-add-name-help = Profile name a marker selects: lowercase letters, digits, `-`, `_`
cli-help-root-server-add-url-help = Server URL, e.g. `https://memory.example.com`
cli-help-root-server-add-root-help = Directory allowed to select this profile (repeatable; absolute or `~/`). Required once more than one profile is registered
cli-help-root-server-add-auth-token-help = Bearer token for this server. Prefer `--auth-token-stdin`, which keeps it out of shell history and the process table
cli-help-root-server-add-auth-token-stdin-help = Read the bearer token from the first line of stdin
cli-help-root-server-list-about = List server profiles (never prints a token)
cli-help-root-server-list-json-help = Emit the list as JSON
cli-help-root-server-remove-about = Remove a server profile and its stored token
cli-help-root-server-remove-name-help = Profile name to remove

cli-help-root-uninstall-about = Remove orvane's wiring (hooks, MCP, instructions, and default-root managed skills) from all detected agents. Dry-run unless `--apply`
cli-help-root-uninstall-brief = Take orvane out of all agents' settings
cli-help-root-uninstall-apply-help = Actually modify files. Without it, prints the removal plan and exits (dry-run)
cli-help-root-uninstall-purge-data-help = After removing the wiring, wipe the memory and all that refers to it (refuses while a server uses it). Only meaningful with `--apply`
cli-help-root-uninstall-only-help = Limit to one concern. Omitted = hooks + mcp + instructions + skills
cli-help-root-uninstall-mcp-name-help = Optional MCP server entry-name filter. Uninstall never matches by name alone; when this is set, the entry must match both name and `--mcp-url`
cli-help-root-uninstall-mcp-url-help = MCP endpoint URL used to identify orvane server entries. Defaults to the standard local endpoint, the configured server and those that the installed hooks report to
cli-help-root-uninstall-yes-help = Skip the interactive confirmation when a TTY is attached
cli-help-root-uninstall-profile-help = OMP profile whose extension and MCP entry to remove, as `omp --profile` names it. Beats `OMP_PROFILE` and `PI_PROFILE`; the default profile's files are swept as well
cli-help-root-uninstall-config-file-help = Take out only what stands in this file, or below this directory

cli-help-root-backup-agents-about = Snapshot AI agent configurations, skills, and plugins into a portable archive
cli-help-root-backup-agents-brief = Save the settings of your agents
cli-help-root-backup-agents-to-help = Destination tarball (`.tar.gz`)
cli-help-root-backup-agents-agents-help = Comma-separated list of agent names to include (e.g. `claude,codex,antigravity`). Defaults to all detected
cli-help-root-backup-agents-scope-help = Scope of assets to collect: `global`, `project`, or `both`
cli-help-root-backup-agents-include-secrets-help = Skip MCP-config redaction; other assets are always copied verbatim. Every archive is written with mode 0600 because instructions and plugins may also contain secrets
cli-help-root-backup-agents-dry-run-help = Preview assets that would be backed up without creating an archive

cli-help-root-restore-agents-about = Restore AI agent configurations, skills, and plugins from an archive
cli-help-root-restore-agents-brief = Bring the settings of your agents back
cli-help-root-restore-agents-from-help = Source archive (`.tar.gz`)
cli-help-root-restore-agents-agents-help = Optional comma-separated list of agents to restore. Defaults to all present in archive
cli-help-root-restore-agents-scope-help = Scope of assets to restore: `global`, `project`, or `both`
cli-help-root-restore-agents-apply-help = Actually write restored files to disk (default is dry-run inspection)
cli-help-root-restore-agents-force-help = Overwrite existing target files even if they differ

cli-help-root-completions-about = Print a script that lets your shell complete commands and options with Tab. See `docs/shell-completions.md` for install paths
cli-help-root-completions-brief = Let your shell complete commands with Tab
cli-help-root-completions-shell-help = Shell to generate a completion script for

cli-help-root-install-hooks-about = Print (or apply) lifecycle-hook configuration for an agent CLI
cli-help-root-install-hooks-brief = Let an agent report its sessions
cli-help-root-install-hooks-agent-help = Which agent's hooks to render
cli-help-root-install-hooks-hooks-dir-help = Directory with the hook scripts of `orvane setup-agent`, for agents on a machine without orvane: the hooks run those in place of the program. Ignored for generated plugins (OpenCode, OMP, Pi, OpenClaw)
cli-help-root-install-hooks-server-url-help = Server URL the hooks will POST to. Defaults to the configured `server_url` / ORVANE_SERVER_URL when set, else loopback. If neither is configured, apply-mode also reuses an ownership-verified orvane MCP entry from either known OpenCode major-version location when present
cli-help-root-install-hooks-auth-token-help = Bearer token to embed in the hook config's `env` block. When set, every hook call carries `Authorization: Bearer <token>`, matching what the server requires when ORVANE_AUTH_TOKEN is set there. Generate one with `orvane generate-auth-token`
cli-help-root-install-hooks-apply-help = **Mutate** the selected agent's hook config in place instead of printing the snippet/plugin. Idempotent — replaces the orvane hook entries or generated plugin and preserves unrelated config where the agent format supports merging. A timestamped backup is written next to the original before each modifying write
cli-help-root-install-hooks-config-file-help = Override the settings/plugin/extension path for the selected agent. For OpenClaw this is the generated plugin package directory; for Cline CLI it is the hook directory
cli-help-root-install-hooks-project-strategy-help = Default project strategy to bake into the installed hooks. `repo-root` makes every session resolve its project from the main git repo root (collapsing subdirectories and worktrees) without a per-repo `.orvane.toml` marker. A marker's own `project_strategy` still wins. `basename` bakes nothing. Omitting the flag leaves it unset: an `--apply` re-run then preserves whatever strategy an earlier `--apply` baked, so a bare re-apply (e.g. the auto-refresh in `orvane upgrade`) does not silently revert `repo-root` back to `basename`
cli-help-root-install-hooks-capture-assistant-help = Capture a sanitized excerpt of the assistant's final turn through the native Stop hook. Supported for Claude Code, Codex, OpenCode 2, Antigravity CLI, and Pi on a native platform. The server must also set `capture_assistant = true`. A bare re-apply preserves an existing opt-in. Default off
cli-help-root-install-hooks-as-user-help = Stamp the installed hooks with a registered username for operator visibility. This flag is metadata: the server resolves attribution from the API key passed via `--auth-token`. Recommended workflow:
cli-help-root-install-hooks-as-user-long-help =
    Stamp the installed hooks with a registered username for operator visibility. This flag is metadata: the server resolves attribution from the API key passed via `--auth-token`. Recommended workflow:

    ```bash
    # 1. Issue a native API key for the user (the key is printed once):
    orvane api-key add --username ana --label claude-hooks
    # 2. Wire that API key into the agent's hooks:
    orvane install-hooks --apply --agent claude-code \
      --as-user ana --auth-token <ana's API key>
    ```

    Without this flag, the installer omits the username label; attribution still resolves from the bearer token at request time.
cli-help-root-install-hooks-scope-help = Where to write the hook configuration. For Claude Code, `project` targets `.claude/settings.local.json` in the current directory and ignores `CLAUDE_CONFIG_DIR`. For Cline CLI, it targets `.cline/hooks` in the current checkout. Cannot be combined with `--config-file`, which names the target path directly
cli-help-root-install-hooks-capture-mode-help = Persist the capture failure mode for this install. Under `allowlist`, a repository with no `.orvane.toml` marker emits no lifecycle event at all, for every agent. Stored in the data dir, so a later bare `--apply` — including the auto-refresh inside `upgrade` — cannot regenerate it away. Omitting the flag leaves the stored mode untouched; `--capture-mode denylist` restores the default
cli-help-root-install-hooks-no-capture-prompts-help = Do not install Claude Code's `UserPromptSubmit` capture hook. Prompt text is then excluded before it can enter the local spool or wire. A bare `--apply` re-run preserves an existing opt-out; use `--capture-prompts` to enable prompt capture again explicitly
cli-help-root-install-hooks-capture-prompts-help = Explicitly enable Claude Code prompt capture after an earlier `--no-capture-prompts` install. Only valid for Claude Code
cli-help-root-install-hooks-profile-help = OMP profile to install into, as `omp --profile` names it: `~/.omp/profiles/<profile>/agent/extensions/`. Beats `OMP_PROFILE` and `PI_PROFILE`; `default` selects the default profile
cli-help-root-install-hooks-absolute-paths-help = Write the absolute, shell-quoted exe and data dir into hook commands instead of the `"$HOME/..."` form. `ORVANE_HOOK_ABSOLUTE_PATHS=1` opts out the same way

cli-help-root-install-mcp-about = Print MCP server registration snippets for any supported client. Current values are listed under `--client`; see docs/mcp-install.md for the full guide
cli-help-root-install-mcp-brief = Give an agent the memory's tools
cli-help-root-install-mcp-client-help = Which MCP client to render configuration for
cli-help-root-install-mcp-server-url-help = Server URL the client should connect to — either the base URL (`https://host:49374`, the same value `install-hooks --server-url` takes) or the full MCP endpoint (`…/mcp`); a missing `/mcp` suffix is appended automatically. Defaults to the configured `server_url` / ORVANE_SERVER_URL plus `/mcp` when set, else loopback
cli-help-root-install-mcp-name-help = Friendly name the client should show for this server entry
cli-help-root-install-mcp-auth-token-help = Bearer token to embed in the client config. When set, the rendered snippet includes an `Authorization: Bearer <token>` header so the client can authenticate against a server that requires it. When omitted, uses the token resolved by the config loader
cli-help-root-install-mcp-apply-help = **Mutate** the client's config file in place instead of just printing the snippet. Idempotent: replaces any existing entry named `<name>` (default `orvane`); preserves every other MCP server the user has configured. A timestamped backup is written next to the original before each modifying write
cli-help-root-install-mcp-config-file-help = Override the config-file path. Auto-detected per client when absent (e.g. `~/.claude.json` for Claude Code)
cli-help-root-install-mcp-session-aware-help = For Claude Code, register an orvane stdio bridge that forwards the current lifecycle session id to the HTTP server. This enables `[auto_scope] mode = "per_session"` for concurrent Claude Code sessions
cli-help-root-install-mcp-flavor-help = Pin the tool-schema dialect in the installed MCP URL, for a client whose upstream 400s on the schemas orvane advertises by default. Needed when the client fronts several models and its name alone does not say which — a Command Code or OpenCode install routed to Vertex wants `gemini`. Kimi Code and Kiro already get theirs; this overrides
cli-help-root-install-mcp-tool-profile-help = Pin the MCP tool surface in the installed entry (`core` exposes the 8-tool daily profile and refuses other tools at `tools/call`; `full` describes all tools at length)

cli-help-root-install-instructions-about = Install the orvane usage snippet and managed Agent Skills into the project (or any markdown file / skill root you specify). Idempotent — bracketed by `<!-- orvane:start -->` / `<!-- orvane:end -->` markers so re-running replaces the block in place without duplicating
cli-help-root-install-instructions-brief = Tell a project's agents how to use the memory
cli-help-root-install-instructions-target-help = Markdown file to write into. When omitted, the command picks whichever of `CLAUDE.md` or `AGENTS.md` already exists in $PWD; if both exist it writes to both; if neither exists it creates `CLAUDE.md` (Claude Code's convention) and prints a hint that Codex / OpenCode / Cursor / Gemini users likely want `--target AGENTS.md` instead. Pass `--target` explicitly to override the auto-detection
cli-help-root-install-instructions-print-help = Print the snippet to stdout instead of mutating files. The default IS mutation here. Pass `--print` to preview what would land in the file. This does not print skill payloads; use `install-skills --print` to preview managed Agent Skills
cli-help-root-install-instructions-no-skills-help = Skip installing/updating the managed orvane Agent Skills
cli-help-root-install-instructions-compact-help = Write a compact routing snippet that delegates to installed Agent Skills instead of inlining full operational guidance
cli-help-root-install-instructions-skills-scope-help = Scope for managed orvane skill installation
cli-help-root-install-instructions-skills-agent-help = Agent skill directory family for managed orvane skill installation
cli-help-root-install-instructions-skills-target-dir-help = Override the managed skill root directory
cli-help-root-install-instructions-skills-force-help = Overwrite same-named unmanaged skills while installing from `install-instructions`

cli-help-root-install-skills-about = Install core-managed orvane Agent Skills into agent skill directories
cli-help-root-install-skills-brief = Install the skills that agents load for it
cli-help-root-install-skills-scope-help = Install project-local skills or global user skills
cli-help-root-install-skills-agent-help = Which agent skill directory family to install into
cli-help-root-install-skills-target-dir-help = Override the skill root directory. When set, `--scope` and `--agent` are ignored and the managed skill directories are written below this root
cli-help-root-install-skills-print-help = Print target paths and SKILL.md contents without writing files
cli-help-root-install-skills-force-help = Overwrite same-named existing skills that do not contain the orvane managed marker. Without this flag, unmanaged skills are preserved and the command exits with an actionable error

cli-help-root-setup-agent-about = One-shot agent setup for docker deploys: extract the bundled hook scripts to a host-mounted directory AND print the matching config snippet. The host needs no orvane of its own, only `curl`
cli-help-root-setup-agent-brief = Connect an agent without installing orvane there
cli-help-root-setup-agent-agent-help = Which agent's hook bundle to extract + render
cli-help-root-setup-agent-to-help = Filesystem directory the hook scripts get copied into. In a docker context this is the in-container path; mount a host directory there. Example: docker run --rm -v $HOME/.orvane:/host orvane setup-agent --to /host/hooks ...
cli-help-root-setup-agent-host-prefix-help = Directory the rendered config JSON should reference for the hook commands. Defaults to `--to`. Set this when the path on the host (where the agent CLI runs) differs from the in-container path. Example: --to /host/hooks --host-prefix $HOME/.orvane/hooks
cli-help-root-setup-agent-server-url-help = MCP / hook ingress URL the agent should POST to. Defaults to the configured `server_url` / ORVANE_SERVER_URL when set, else loopback
cli-help-root-setup-agent-auth-token-help = Bearer token for the hooks, kept in an owner-only file beside the scripts. When omitted, uses the token resolved by the config loader
cli-help-root-setup-agent-source-help = Source directory with hook scripts of your own, laid out like `--to`. Defaults to the scripts that are built into the program

cli-help-root-generate-auth-token-about = Generate a random hex bearer token for ORVANE_AUTH_TOKEN
cli-help-root-generate-auth-token-brief = Make a random token
cli-help-root-generate-auth-token-bytes-help = Number of random bytes of entropy. The token printed is hex-encoded, so the output length is 2× this value. 32 bytes (256 bits) is plenty for any homelab threat model

cli-help-root-auth-about = Manage authentication of this install
cli-help-root-auth-brief = Sign in, and protect this machine's server
cli-help-root-auth-enable-about = Require a bearer token on this install's server. Idempotent: mints `<data_dir>/auth-tokens/default` (owner-only) if missing, records `[auth].bearer_token_file`, gives the hooks the token through their credential files, and re-registers Claude Code's MCP entry as the `orvane mcp-bridge` stdio bridge. The token is never printed or written into a harness config. Restart the server afterwards
cli-help-root-auth-enable-no-mcp-help = Leave harness MCP registrations alone; only provision the token, the config key and the hook credential files

cli-help-root-user-about = Manage human users and their project grants. All subcommands require the root bearer token. API keys live under `api-key`
cli-help-root-user-brief = Manage people and what they may do
cli-help-root-user-add-human-about = Create a human user and print a temporary password once. The user must change it on next login. Does not issue an API key
cli-help-root-user-add-human-username-help = Stable username
cli-help-root-user-add-human-name-help = Optional display name
cli-help-root-user-add-human-email-help = Optional email
cli-help-root-user-add-human-role-help = Role: `user` (default) or `root`
cli-help-root-user-add-human-json-help = Emit JSON. The temporary password is included exactly once
cli-help-root-user-list-about = List every registered identity. Passwords and hashes are never surfaced
cli-help-root-user-list-json-help = Emit the response as JSON instead of a human-readable table
cli-help-root-user-reset-password-about = Replace the user's password with a new temporary one, revoke their web sessions, and force a change on next login. Does not revoke API credentials
cli-help-root-user-reset-password-username-help = Username whose password to reset
cli-help-root-user-reset-password-yes-help = Skip the interactive confirmation prompt
cli-help-root-user-reset-password-json-help = Emit the response as JSON instead of human-readable text
cli-help-root-user-disable-about = Disable an account: its user can't sign in and is signed out everywhere, and their API keys are refused until it is enabled again
cli-help-root-user-disable-username-help = Username of the account to disable
cli-help-root-user-disable-yes-help = Skip the interactive confirmation prompt
cli-help-root-user-enable-about = Enable an account again, with its API keys that were not revoked. Its user signs in anew
cli-help-root-user-enable-username-help = Username of the account to enable
cli-help-root-user-patch-about = Update display name, email, and/or role (`root` or `user`)
cli-help-root-user-patch-username-help = Username to update
cli-help-root-user-patch-name-help = New display name. Empty string clears it
cli-help-root-user-patch-email-help = New email. Empty string clears it
cli-help-root-user-patch-role-help = New role: `root` or `user`
cli-help-root-user-patch-json-help = Emit the response as JSON instead of human-readable text
cli-help-root-user-grant-about = Grant a user `read` or `write` on a project, or with `--all-projects` on every project of a workspace, or change the level they hold. Grants decide access to `restricted` projects; an `open` project admits every user — see `orvane project access`
cli-help-root-user-grant-user-help = The user, by username
cli-help-root-user-grant-workspace-help = The workspace the project lives in. Default: `default`
cli-help-root-user-grant-project-help = The project, by name. Required unless `--all-projects` is given
cli-help-root-user-grant-all-projects-help = Grant every project of the workspace, present and future, instead of one project. Never implied: leaving `--project` out is an error
cli-help-root-user-grant-level-help = `read` or `write`. Required: a level left unsaid is not guessed at
cli-help-root-user-revoke-about = Take away whatever a user holds on a project, or with `--all-projects` their grant on the whole workspace
cli-help-root-user-revoke-user-help = The user, by username
cli-help-root-user-revoke-workspace-help = The workspace the project lives in. Default: `default`
cli-help-root-user-revoke-project-help = The project, by name. Required unless `--all-projects` is given
cli-help-root-user-revoke-all-projects-help = Revoke the grant on the whole workspace instead of one project's. Project grants the user holds inside the workspace stay in force
cli-help-root-user-grants-about = List grants: one user's with `--user`, else every grant on the server
cli-help-root-user-grants-user-help = Only this user's grants. Omit for every grant on the server
cli-help-root-user-grants-json-help = Emit the response as JSON instead of a table

cli-help-root-api-key-about = Manage native `orv_` API credentials. All subcommands require the root bearer token and `[auth].token_pepper`
cli-help-root-api-key-brief = Manage the keys of agents and programs
cli-help-root-api-key-add-about = Issue a native `orv_` credential and print the secret once
cli-help-root-api-key-add-username-help = Username the credential authenticates as
cli-help-root-api-key-add-label-help = Operator-facing label (e.g. `codex-laptop`)
cli-help-root-api-key-add-json-help = Emit the response as JSON instead of human-readable text
cli-help-root-api-key-list-about = List native API credentials (metadata only; secrets are never shown)
cli-help-root-api-key-list-json-help = Emit the response as JSON instead of a human-readable table
cli-help-root-api-key-rotate-about = Replace the secret. The previous one is refused at once
cli-help-root-api-key-rotate-id-help = Credential id to rotate
cli-help-root-api-key-rotate-yes-help = Skip the interactive confirmation prompt
cli-help-root-api-key-rotate-json-help = Emit the response as JSON instead of human-readable text
cli-help-root-api-key-revoke-about = Revoke the credential. Idempotent
cli-help-root-api-key-revoke-id-help = Credential id to revoke
cli-help-root-api-key-revoke-yes-help = Skip the interactive confirmation prompt

cli-help-root-project-about = Project settings. `project access` sets a project `open` (any user) or `restricted` (root and grant holders). Requires the root bearer token
cli-help-root-project-brief = List, change and close projects
cli-help-root-project-init-about = Write the marker file `.orvane.toml`, which says where this checkout's memory belongs
cli-help-root-project-access-about = Set a project `open` or `restricted`
cli-help-root-project-access-workspace-help = The workspace the project lives in. Default: `default`
cli-help-root-project-access-project-help = The project, by name
cli-help-root-project-access-mode-help = `open` (any authenticated user) or `restricted` (root and grant holders). Required: a mode left unsaid is not guessed at
cli-help-root-project-grants-about = List who holds a grant on one project
cli-help-root-project-grants-workspace-help = The workspace the project lives in. Default: `default`
cli-help-root-project-grants-project-help = The project, by name
cli-help-root-project-grants-json-help = Emit the response as JSON instead of a table

cli-help-root-render-plugins-about = Generate the marketplace plugins under `plugins/` and their catalogs (maintainer tool)
cli-help-root-render-plugins-out-help = Repository root to write `plugins/` and the catalogs under

cli-help-root-list-projects-about = List every workspace/project pair the server knows about
cli-help-root-list-projects-brief = List all projects of the server
cli-help-root-list-projects-workspace-help = Only list projects in this workspace. Omit to list every workspace
cli-help-root-list-projects-json-help = Emit JSON instead of a plain table

cli-help-root-rename-project-about = Rename a project within its workspace. Markers, checkouts and links that still say the former name go on leading to it
cli-help-root-rename-project-brief = Give a project another name
cli-help-root-rename-project-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-rename-project-from-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-rename-project-project-id-help = Project id (UUID), as an alternative to the name. Find it in the `list-projects` output
cli-help-root-rename-project-to-help = New project name. Must be non-empty and contain no slashes
cli-help-root-rename-project-dry-run-help = Show what would change without writing
cli-help-root-rename-project-json-help = Print the report as JSON

cli-help-root-move-project-about = Move a project into another workspace, with its pages, sessions and history
cli-help-root-move-project-brief = Move a project into another workspace
cli-help-root-move-project-from-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-move-project-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-move-project-project-id-help = Project id (UUID), as an alternative to the name. Find it in the `list-projects` output
cli-help-root-move-project-to-workspace-help = Destination workspace. It is created when missing
cli-help-root-move-project-confirm-help = Do it without asking. Without this flag you see the plan, and are asked at a terminal
cli-help-root-move-project-dry-run-help = Show what would change without writing
cli-help-root-move-project-force-help = Also while an agent works in the project
cli-help-root-move-project-on-conflict-help = What to do where both projects have a page at one path that says something else
cli-help-root-move-project-allow-lossy-merge-help = Where the destination has a project of that name, merge into it
cli-help-root-move-project-json-help = Print the report as JSON

cli-help-root-merge-project-about = Losslessly merge one project into another inside the same workspace. Without `--confirm`, prints an exact server-side dry run
cli-help-root-merge-project-brief = Merge one project into another
cli-help-root-merge-project-workspace-help = Workspace containing both projects. Defaults to the nearest marker's workspace, then `default`
cli-help-root-merge-project-from-help = Source project name. Mutually exclusive with `--from-project-id`
cli-help-root-merge-project-from-project-id-help = Source project UUID, for a name that several projects have
cli-help-root-merge-project-into-help = Target project name. Mutually exclusive with `--into-project-id`
cli-help-root-merge-project-into-project-id-help = Target project UUID, for a name that several projects have
cli-help-root-merge-project-confirm-help = Apply the merge. Omit for an exact dry-run preview
cli-help-root-merge-project-dry-run-help = Show what would change without writing
cli-help-root-merge-project-force-help = Also while an agent works in the source project
cli-help-root-merge-project-json-help = Print the report as JSON

cli-help-root-repair-split-about = Join a checkout split in two by its git remote's arrival: move the empty remote-named project's repository identity onto the project that holds the sessions
cli-help-root-repair-split-brief = Join a checkout that was split into two projects
cli-help-root-repair-split-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-repair-split-project-id-help = The project that holds the checkout's sessions
cli-help-root-repair-split-from-project-id-help = The empty project that holds the repository identity
cli-help-root-repair-split-archive-name-help = Name for the empty project when it held the remote-derived name (default: `<name>-split-<YYYYMMDD>`)
cli-help-root-repair-split-json-help = Print the report as JSON

cli-help-root-purge-project-about = Delete a project: its pages, sessions, observations, handoffs, embeddings, managed workstreams and on-disk wiki files, also from the wiki's history
cli-help-root-purge-project-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-purge-project-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-purge-project-project-id-help = Project id (UUID), as an alternative to the name. Find it in the `list-projects` output
cli-help-root-purge-project-confirm-help = Do it without asking. Without this flag you see the plan, and are asked at a terminal
cli-help-root-purge-project-dry-run-help = Show what would go, and end
cli-help-root-purge-project-force-help = Purge even when a managed workstream under this project still holds a live run lease
cli-help-root-purge-project-compact-help = Also give the freed room back to the disk: rewrites the whole database, which takes minutes and as much free space as it has
cli-help-root-purge-project-json-help = Print the report as JSON

cli-help-root-purge-session-about = Permanently delete ONE session and everything derived from it
cli-help-root-purge-session-brief = Delete a session and all that came of it
cli-help-root-purge-session-session-id-help = Full session UUID
cli-help-root-purge-session-workspace-help = Workspace name. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-purge-session-project-help = Project name. When omitted, taken from the nearest `.orvane.toml` marker's `project`, then from the git remote, then from the current directory's name
cli-help-root-purge-session-confirm-help = Do it without asking. Without this flag you see the plan, and are asked at a terminal
cli-help-root-purge-session-dry-run-help = Show what would go, and end
cli-help-root-purge-session-compact-help = Also give the freed room back to the disk: rewrites the whole database, which takes minutes and as much free space as it has
cli-help-root-purge-session-json-help = Print the report as JSON

cli-help-root-move-session-about = Move one session, or every session touching one project, to another project
cli-help-root-move-session-brief = Move sessions to another project
cli-help-root-move-session-session-id-help = The session to move. What it left in other projects comes along
cli-help-root-move-session-from-project-help = Move every session touching this project
cli-help-root-move-session-from-workspace-help = Workspace of `--from-project`
cli-help-root-move-session-to-help = Destination project
cli-help-root-move-session-to-workspace-help = Destination workspace (default: that of the source)
cli-help-root-move-session-pages-help = What happens to the session's page: `move` carries it along, `regenerate` has it written anew
cli-help-root-move-session-confirm-help = Do it without asking. Without this flag you see the plan, and are asked at a terminal
cli-help-root-move-session-dry-run-help = Show what would change without writing
cli-help-root-move-session-force-help = Also a session that is still open, or waits to be consolidated
cli-help-root-move-session-create-help = Create the destination when it does not exist yet
cli-help-root-move-session-json-help = Print the report as JSON

cli-help-root-reorg-about = Move sessions to the projects that hold their directories. Pages of sessions come along; nothing else changes
cli-help-root-reorg-brief = Move sessions to the projects of their directories
cli-help-root-reorg-confirm-help = Do it without asking. Without this flag you see the plan, and are asked at a terminal
cli-help-root-reorg-dry-run-help = Show what would change without writing
cli-help-root-reorg-json-help = Print the report as JSON

cli-help-root-audit-contamination-about = Audit the store for likely cross-project contamination (read-only)
cli-help-root-audit-contamination-brief = Look for sessions in the wrong project
cli-help-root-audit-contamination-workspace-help = Restrict the audit to one workspace (use together with `--project`)
cli-help-root-audit-contamination-project-help = Restrict the audit to one project (use together with `--workspace`)
cli-help-root-audit-contamination-json-help = Emit the report as JSON instead of human-readable text

cli-help-root-message-about = Send, list, pop, or cancel cross-project agent messages (a directed, claim-once mailbox between two projects)
cli-help-root-message-brief = Send and read messages between projects

cli-help-root-message-send-about = Drop a message into another project's inbox
cli-help-root-message-send-from-workspace-help = Sender workspace (defaults to the resolved scope)
cli-help-root-message-send-from-project-help = Sender project (defaults to the resolved scope)
cli-help-root-message-send-to-workspace-help = Recipient workspace
cli-help-root-message-send-to-project-help = Recipient project
cli-help-root-message-send-subject-help = Optional one-line subject
cli-help-root-message-send-nature-help = How the sender knows the claim
cli-help-root-message-send-evidence-help = Supporting evidence. Required by the server for `--nature measured`
cli-help-root-message-send-body-help = Message body. Omitted reads the full body from stdin
cli-help-root-message-send-json-help = Emit JSON instead of a human confirmation

cli-help-root-message-list-about = List pending messages in this project's mailbox
cli-help-root-message-list-workspace-help = Workspace to inspect (defaults to the resolved scope)
cli-help-root-message-list-project-help = Project to inspect (defaults to the resolved scope)
cli-help-root-message-list-outbox-help = List sent, still-cancellable mail instead of the inbox
cli-help-root-message-list-limit-help = Maximum messages to list
cli-help-root-message-list-json-help = Emit JSON instead of the human listing

cli-help-root-message-pop-about = Claim (pop) exactly one pending message from this project's inbox
cli-help-root-message-pop-workspace-help = Workspace to pop from (defaults to the resolved scope)
cli-help-root-message-pop-project-help = Project to pop from (defaults to the resolved scope)
cli-help-root-message-pop-id-help = Pop this specific message instead of the oldest pending one
cli-help-root-message-pop-agent-help = Receive mail addressed to this harness (for example codex or claude-code)
cli-help-root-message-pop-json-help = Emit JSON instead of the human rendering

cli-help-root-message-cancel-about = Retract still-pending messages this project has sent
cli-help-root-message-cancel-workspace-help = Workspace to cancel from (defaults to the resolved scope)
cli-help-root-message-cancel-project-help = Project to cancel from (defaults to the resolved scope)
cli-help-root-message-cancel-id-help = Cancel this specific message
cli-help-root-message-cancel-all-help = Cancel every pending message that you have sent from this project. Requires exactly one of `--id` or `--all`
cli-help-root-message-cancel-json-help = Emit JSON instead of a human confirmation

cli-help-root-run-about = Launch an agent in a workstream: the next agent knows where this one stopped. Options of orvane stand before the agent's name; everything behind it is the agent's own
cli-help-root-run-brief = Start an agent that knows what others did here
cli-help-root-run-workspace-help = Workspace containing the managed workstream. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-run-project-help = Project override. Defaults to the current repository project
cli-help-root-run-project-id-help = Select an existing project by ID and remember it for this checkout. Requires a server supporting managed project-ID selection
cli-help-root-run-workstream-help = Select an existing named workstream instead of the current one
cli-help-root-run-new-help = Create and select a fresh named workstream
cli-help-root-run-or-new-help = With `--workstream NAME`: create NAME as `--new NAME` would when it does not exist yet, instead of failing. An existing NAME resumes as usual
cli-help-root-run-executable-help = Override the native harness executable path
cli-help-root-run-yolo-help = Disable native permission prompts using the selected harness's equivalent dangerous-mode option
cli-help-root-run-jail-help = Run all of this inside boxkeep. Bare `--jail` gives the agent the credentials that this checkout needs; `--jail=LIST` exactly the comma-separated toggles listed (`github`, `aws`, `ssh`, `gpu`, `docker`, …; `no-X` forces one off; `all`; `none`)
cli-help-root-run-no-jail-help = Never re-run inside boxkeep: skips the `--yolo` boxkeep offer (the `--yolo` warning itself still shows)
cli-help-root-run-jail-map-help = Mount this folder read-only inside boxkeep (repeatable), e.g. a sibling project to study. Refuses your home, credential folders and orvane's data dir. Needs `--jail`, or `--yolo` and the boxkeep offer
cli-help-root-run-jail-rw-map-help = The same, and the agent may write there
cli-help-root-run-fresh-help = Start a new native session in the selected workstream instead of resuming an existing one
cli-help-root-run-force-unlock-help = Force-expire the selected workstream's active lease before launching. Use only when the previous launcher is gone
cli-help-root-run-no-autowire-help = Skip the one-time auto-install of this harness's orvane hooks + MCP. Also set with `run_autowire = false` in config.toml
cli-help-root-run-no-exit-prompt-help = Return to the shell after the harness exits without offering the switch/rerun menu. Also set with `[run] exit_prompt = false` in config.toml
cli-help-root-run-require-server-help = Refuse to launch when the orvane server is unreachable. Without this flag the agent starts all the same, and what is said is saved later. Also set with `run.require_server = true` in config.toml
cli-help-root-run-profile-help = Apply a named env-only launch profile from `[run.profiles.<name>.env]` in config.toml. A later `--env-file` or `--env` entry wins on the same key
cli-help-root-run-env-help = Extra environment variable for the spawned harness, `KEY=VALUE`. Repeatable
cli-help-root-run-env-file-help = File of KEY=VALUE lines merged before the `--env` entries
cli-help-root-run-harness-help = Agent to launch: claude, codex, opencode, pi, crush, omp, kimi, command-code, kiro, grok, antigravity, copilot or gemini. A program of your own whose name begins with `claude` works too
cli-help-root-run-native-args-help = Native harness arguments, forwarded byte-for-byte and in order

cli-help-root-workstreams-about = List recent managed workstreams selectable from the current checkout
cli-help-root-workstreams-brief = List the workstreams of this checkout
cli-help-root-workstreams-workspace-help = Workspace containing the managed workstreams. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-workstreams-project-help = Project override. Defaults to the current repository project
cli-help-root-workstreams-project-id-help = Select an existing project by ID instead of a name or cached binding
cli-help-root-workstreams-limit-help = Maximum workstreams to return, current first then newest activity
cli-help-root-workstreams-json-help = Emit JSON instead of readable rows

cli-help-root-rename-workstream-about = Rename a managed workstream in the current checkout. Metadata only: the ledger, linked harnesses, and which workstream a bare `orvane run` resumes are all unchanged
cli-help-root-rename-workstream-brief = Give a workstream another name
cli-help-root-rename-workstream-workspace-help = Workspace containing the managed workstream. Defaults to the nearest `.orvane.toml` marker's `workspace`, else `default`
cli-help-root-rename-workstream-project-help = Project override. Defaults to the current repository project
cli-help-root-rename-workstream-from-help = Current name of the workstream to rename. Names are unique within one checkout, so this is unambiguous wherever `run --workstream` works
cli-help-root-rename-workstream-workstream-id-help = Stable id of the workstream to rename, as printed by `workstreams`. Useful when the current name is awkward to retype
cli-help-root-rename-workstream-to-help = New name. Same rules as `run --new`: non-empty, at most 128 characters, no control characters, no slashes
cli-help-root-rename-workstream-json-help = Emit JSON instead of a readable line

cli-help-root-workstream-search-about = Search the complete visible event ledger for a managed workstream
cli-help-root-workstream-search-brief = Search what was said and done in a workstream
cli-help-root-workstream-search-query-help = Natural-language or FTS query. Omit to show the newest events
cli-help-root-workstream-search-workstream-id-help = Workstream to search, by its id as `workstreams` prints it. Managed child processes receive this through the environment, so agents normally do not need to pass it
cli-help-root-workstream-search-limit-help = Maximum events to return
cli-help-root-workstream-search-before-sequence-help = Return the page of events older than this sequence. Cannot be combined with a text query
cli-help-root-workstream-search-json-help = Emit JSON instead of readable event blocks

cli-help-root-continue-about = Resume the most recently launched managed checkout from anywhere, without `cd` and without picking from a list
cli-help-root-continue-brief = Go on with the last one, from anywhere
cli-help-root-continue-workspace-help = Only consider checkouts resolving to this workspace
cli-help-root-continue-yolo-help = Disable native permission prompts using the resolved harness's equivalent dangerous-mode option. Forwarded to `run`
cli-help-root-continue-fresh-help = Start a new native session instead of resuming the linked one. Forwarded to `run`

cli-help-root-resume-about = Interactively pick a managed workstream in the current checkout and launch harness
cli-help-root-resume-brief = Choose a workstream of this checkout and go on
cli-help-root-resume-workspace-help = Require the current checkout to resolve to this workspace; with `--all`, only consider checkouts resolving to it
cli-help-root-resume-all-help = List workstreams from every locally linked checkout instead of only the current one
cli-help-root-resume-limit-help = Maximum matching workstreams to show (defaults to all)
cli-help-root-resume-search-help = Initial case-insensitive workstream-name search; type to edit it
cli-help-root-resume-yolo-help = Disable native permission prompts using the resolved harness's equivalent dangerous-mode option. Forwarded to `run`
cli-help-root-resume-fresh-help = Start a new native session instead of resuming the linked one. Forwarded to `run`

cli-help-root-show-about = Pick a local project and installed harness, then launch from that checkout. Removes the `cd` step `run` requires
cli-help-root-show-brief = Choose a project and an agent, and start it there
cli-help-root-show-workspace-help = Only list local projects resolving to this workspace
cli-help-root-show-no-scan-help = Use saved local checkout links only; skip the depth-1 directory scan
cli-help-root-show-json-help = Print structured project and harness choices instead of opening menus. Required when stdin or stdout is not a terminal
cli-help-root-show-yolo-help = Disable native permission prompts using the selected harness's equivalent dangerous-mode option. Forwarded to `run`
cli-help-root-show-fresh-help = Start a new native session instead of resuming or adopting an existing harness session. Forwarded to `run`
cli-help-root-show-native-args-help = Native harness arguments, forwarded byte-for-byte and in order
