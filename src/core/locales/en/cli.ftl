# Human-facing command output. Keep flags, paths and identifiers verbatim.

cli-error-report = Error: { $message }
cli-error-caused-by = Caused by:

cli-parse-unknown-argument = Unknown argument
cli-parse-unknown-command = Unknown command
cli-parse-invalid-value = Invalid argument value
cli-parse-value-count = Incorrect number of values
cli-parse-conflicting-arguments = Arguments cannot be combined
cli-parse-required-argument = A required argument is missing
cli-parse-missing-command = A command is required
cli-parse-did-you-mean = Did you mean `{ $word }`?
cli-parse-help-hint = Run '{ $command } --help' for more information.

cli-init-generated-root-token = Generated a root bearer token in { $path } (owner-only). The server requires it on every route but /healthz; hooks, the CLI and `orvane mcp-bridge` read it from there.
cli-init-new-pepper = The database is older than the configuration and its new token pepper: API keys issued so far are no longer accepted. If you still have the old token_pepper, put it back into { $path }.
cli-init-wrote-configuration = Wrote default config: { $path }
cli-init-kept-configuration = Config already exists; leaving untouched (pass --force to overwrite): { $path }

cli-server-token-prompt = Bearer token for `{ $name }`:
cli-server-registered = Registered server profile `{ $name }`.
cli-server-kept-roots = Kept the roots already registered for `{ $name }`; pass --root to replace them.
cli-server-removed-token = The URL changed, so the token stored for the previous URL was removed.
cli-server-removed-leftover-token = A token left over from an earlier profile of this name was removed.
cli-server-no-token = No token is stored for `{ $name }`: repositories selecting it drop their capture until one is added with `orvane server add { $name } --url … --auth-token-stdin`.
cli-server-roots-needed = Several profiles are registered, so a profile without --root is refused. Add roots to: { $names }
cli-server-none = No server profiles registered.
cli-server-any-root = (any)
cli-server-token-stored = stored
cli-server-token-missing = missing
cli-server-removed = Removed server profile `{ $name }`.
cli-server-unknown = No server profile named `{ $name }`.

cli-http-unreachable = could not reach { $value0 }.{ $value1 }
cli-http-configured-server-hint = { "\u000A" }ORVANE_SERVER_URL is set to { $value0 } but nothing answered (refused or timed out). Check the server is running, the port is reachable from this host, and (if remote) any firewall + bearer-token config matches.
cli-http-default-server-hint = { "\u000A" }ORVANE_SERVER_URL is NOT set; the CLI defaulted to { $value0 } and nothing answered (refused or timed out). If your server lives on another machine (e.g. a homelab), `export ORVANE_SERVER_URL=http://<server>:49374` and (if auth is on) `export ORVANE_AUTH_TOKEN=<token>` before re-running. To have one on this machine, run `orvane setup`; `orvane doctor` says what keeps it from answering.
cli-http-request-failed = HTTP request to { $value0 } failed
cli-http-server-response = { $method } { $path }: server returned { $status }: { $detail }
cli-http-server-response-empty = { $method } { $path }: server returned { $status }
cli-http-unserved = no server runs on the data directory { $directory }, so nothing was sent. Start it there with `orvane --data-dir { $directory } serve --transport http`, or name another server in ORVANE_SERVER_URL.
cli-refused-nobody = the server wants to know who asks. Get a key from whoever runs it (`orvane api-key add`), and keep it on this machine with `orvane install-hooks --agent <agent> --apply --auth-token <key>`, or in ORVANE_AUTH_TOKEN.
cli-refused-token = the server does not accept this token. Its own one lies on the server's machine, where `orvane init` has put it: in the file auth-tokens/default of the data directory. Set ORVANE_AUTH_TOKEN to it.
cli-refused-key = your API key is no longer valid. Ask whoever runs the server for another (`orvane api-key add`), and keep it on this machine with `orvane install-hooks --agent <agent> --apply --auth-token <key>`.
cli-refused-sign-in = the server does not accept your sign-in; it may have ended. Sign in again with `orvane auth login oidc-device`.
cli-http-agent-at-work = an agent has worked in this project lately. With `--force` it moves all the same, and what the agent still writes follows it.
cli-http-open-server = this server lets everybody in, whoever they are. Before people can have accounts and rights, type `orvane auth enable` on its machine and start it anew.
cli-refused-profile = the server does not accept the token of the server profile that this checkout selects. Keep the right one with `orvane server add <name> --url { $server } --auth-token-stdin`; `orvane server list` shows the names.
cli-http-operators-only = this command is for the server's operator, as several people use it. `orvane call` does what your agents may do: `orvane call memory_recent`, for example.
cli-http-other-version = { $server } does not know what this command asks: it is another version of orvane, or another program. Update the older of the two, or name the right server in ORVANE_SERVER_URL.
cli-http-no-model = this needs a language model, and the server has none. Name one in its config.toml, as docs/language-models.md shows, and start it anew.
cli-http-no-embedder = the server searches by words alone: `embedding_provider` in its config.toml is "none", or the model is not here yet. Without that line it fetches one by itself.

cli-show-json-only-lists = --json only lists launch options; do not combine it with launch arguments
cli-show-needs-terminal = `orvane show` needs a terminal; use `orvane show --json` to list choices in scripts
cli-show-no-agent = no supported managed harness was found in PATH (looked for: { $names })
cli-show-project-name = New project name; Enter to leave:
cli-show-without-listing = orvane: server project listing unavailable ({ $error }); using client-local links and scan results
cli-show-stale = orvane: ignored stale client project link { $project } ({ $reason })
cli-checkouts-skipped = orvane: ignored { $count } additional stale client project links
cli-show-scope-changed = checkout scope changed after it was listed: expected { $listed }, found { $now }; rerun `orvane show`
cli-show-directory-exists = project directory already exists: { $directory }
cli-show-directory-appeared = project directory appeared while it was being prepared: { $directory }
cli-show-created = created { $directory }
cli-checkout-gone = checkout { $directory } no longer resolves
cli-checkout-moved = checkout path now resolves somewhere else
cli-checkout-of-other-project = checkout now resolves to { $project }
cli-checkout-skipped = skipping { $project }: { $reason }
cli-picker-search-title = { $title } [{ $matching }/{ $total }] | search: { $query }
cli-picker-search-hint = type to search | ↑↓ move | ←→ harness | enter select | esc clear/cancel
cli-picker-paged-hint = up/down move | pgup/pgdn page | enter select | esc cancel [{ $selected }/{ $total }]
cli-picker-basic-hint = up/down move | enter select | esc cancel
cli-picker-no-match = No matching workstreams — edit the search or press Esc to clear
cli-picker-number = Number; Enter to leave:
cli-picker-invalid = Choose a listed number.
cli-picker-project = Project
cli-picker-new-project = + New project
cli-picker-new-project-detail = create a directory and install its agent context
cli-picker-agent-title = Agent | { $project }
cli-picker-local-only = local only | { $directory }
cli-picker-no-pages = no pages yet
cli-picker-project-name = New project name
cli-picker-create-hint = enter create | esc cancel
cli-picker-name-required = type a name
cli-picker-name-policy = use lowercase letters, digits, dot, dash, or underscore
cli-picker-name-exists = { $name } already exists here
cli-picker-resume-title = Resume workstream
cli-picker-workstream = { $project } | { $age } | harness <{ $harness }> | linked [{ $linked }]
cli-http-unexpected-json = expected a JSON response matching this command; the server returned an incompatible response

cli-help-option-help = Print help
cli-help-option-version = Print version
cli-help-options = Options
cli-help-arguments = Arguments
cli-help-commands = Commands
cli-help-usage = Usage
cli-help-topic-start = Get started
cli-help-topic-work = Work with agents
cli-help-topic-memory = Read and write the memory
cli-help-topic-sessions = Bring in what happened
cli-help-topic-care = Keep the memory healthy
cli-help-topic-projects = Projects and sessions
cli-help-topic-agents = Connect agents
cli-help-topic-server = The server and its data
cli-help-topic-people = People and their rights
cli-help-more = `{ $command } <COMMAND> --help` says more about a command.
cli-help-default = default: { $value }

cli-scope-from-marker = orvane: scope { $workspace }/{ $project } ({ $parts } from { $marker })
cli-scope-which-workspace = { $marker } speaks of the workspace { $workspace }. Say which one you mean: `--workspace { $workspace }` or `--workspace { $usual }`
cli-http-asking-chosen = orvane: asking { $chosen }, which this checkout selects (configured: { $configured })
cli-http-asking-configured = orvane: asking the configured server { $configured } (this checkout selects { $chosen })
cli-scope-no-directory = could not read the current directory; pass --workspace and --project explicitly
cli-scope-unknown-project = nothing is remembered of { $workspace }/{ $project } yet. It begins with an agent's first session in that project, or with a page that you write (`orvane write-page`). `orvane recent --global` lists the pages of all projects.
cli-scope-stale-wrapper = the `orvane` wrapper at ~/.local/bin/orvane looks stale (it didn't pass ORVANE_HOST_CWD into the container). Without this, every project would land in `default/work` regardless of which host dir you ran from. Reinstall the checksum-verified wrapper from the latest GitHub Release as documented in README.md,{ "\u000A" }  (or run `orvane upgrade` if your existing wrapper is recent enough to know that command)

cli-hook-unreadable-payload = orvane hook warning: could not parse event payload as JSON; nothing was captured
cli-hook-refused-server = orvane hook warning: this repository's marker selects server profile { $name }, which was refused ({ $reason }); the event was dropped
cli-hook-unexpected-server = orvane hook: this repository did not resolve to the expected server profile `{ $name }`; nothing was captured or injected
cli-hook-not-kept = orvane hook warning: failed to spool lifecycle event; capture for this event was skipped: { $error }
cli-hook-no-drain = orvane hook warning: failed to start background spool drainer; event remains queued: { $error }
cli-hook-no-directory = orvane hook warning: the event named no project directory, so no handoff was fetched; recover a pending one with memory_handoff_accept
cli-hook-relative-data-dir = orvane hook warning: `{ $path }` is another data directory in each folder, so the usual one is used; give its full path
cli-hook-prompt-not-kept = orvane hook warning: failed to spool an Antigravity prompt; it is retried on the next turn: { $error }
cli-hook-no-context = orvane hook warning: handoff fetch failed ({ $error }); a pending handoff (if any) was NOT injected
cli-hook-no-access = orvane hook warning: not authorized for this project's memory ({ $detail }); nothing was injected
cli-hook-foreign-answer = orvane hook warning: what answers at { $server } is no orvane; nothing was injected. Check ORVANE_SERVER_URL, and which program has taken its port

cli-handoffs-none = No open handoffs for { $workspace }/{ $project }.
cli-handoffs-heading = Open handoffs for { $workspace }/{ $project } (oldest first):
cli-handoffs-entry = { $age }  from { $from } -> { $to }
cli-handoffs-any-agent = any agent
cli-handoffs-hint = Cancel one with the MCP tool `memory_handoff_cancel`, passing its id.
cli-handoffs-unconfirmed =
    --expire-all marks every open handoff in { $workspace }/{ $project } expired.
    The rows and their summaries are kept; they just stop being consumable.
    Unlike the automatic sweep this also clears manual handoffs and ones from another directory.
cli-handoffs-nothing-to-expire = No open handoffs to expire in { $workspace }/{ $project }.
cli-handoffs-expired =
    { $count ->
        [one] Expired { $count } open handoff in { $workspace }/{ $project }. The rows are kept and remain visible in the audit log; they are no longer offered to an agent.
       *[other] Expired { $count } open handoffs in { $workspace }/{ $project }. The rows are kept and remain visible in the audit log; they are no longer offered to an agent.
    }

cli-auto-improve-staged-auto-improve-run-for-manual-approval = Staged auto-improve run { $value0 } for manual approval
cli-auto-improve-auto-approved-auto-improve-run = Auto-approved auto-improve run { $value0 }
cli-auto-improve-approval-policy = Approval policy: { $value0 }
cli-auto-improve-nothing = Nothing was proposed: { $why }
cli-auto-improve-page = { "  " }- { $value0 } [{ $value1 }] page { $value2 }

cli-auto-improve-report-auto-improve-telemetry-for-project =
    { "" }
    Auto-improve telemetry for { $value0 }
    { "" }
cli-auto-improve-report-summary = Summary: { $value0 }
cli-auto-improve-report-terminal-denominator = Terminal denominator: { $value0 }
cli-auto-improve-report-rates-approved-1-rejected-1-conflict-1-failed-1 = Rates: approved { $value0 }%, rejected { $value1 }%, conflict { $value2 }%, failed { $value3 }%
cli-auto-improve-report-runs-with-learning-proposals = Runs: { $value0 } ({ $value1 } with learning proposals)
cli-auto-improve-report-top-targets = Top targets:
cli-auto-improve-report-findings = Findings: { $value0 }
cli-auto-improve-report-more = { "  " }... { $value0 } more
cli-auto-improve-report-machine-readable =
    { "" }
    --- machine-readable ---

cli-pending-writes-no-pending-writes = (no pending writes in { $value0 }/{ $value1 })
cli-pending-writes-body =
    { "" }
    { $value0 }

    --- body ---
    { $value1 }
cli-pending-writes-more = Only the newest { $count } are shown; --limit shows up to 200, and --status pending those that wait
cli-pending-writes-elsewhere = { $workspace }/{ $project } has no such proposal. `orvane status` names the projects whose proposals wait; choose one with --workspace and --project
cli-pending-writes-waits = Waits for a person: { $why }
cli-pending-writes-approved = ✓ approved { $value0 }
cli-pending-writes-rejected = ✓ rejected { $value0 }

cli-search-no-results-for-query = no results for { $value0 }
cli-search-result-s-for-query = { $value0 } result(s) for { $value1 }:
cli-search-hit = { "  " }{ $value0 }  rank={ $value1 }
cli-search-scoped-hit = { "  " }{ $value0 }/{ $value1 }  { $value2 }  rank={ $value3 }
cli-recent-no-recent-pages = no recent pages
cli-recent-page-s = { $value0 } page(s):

cli-read-page-path = path: { $path }
cli-read-page-file = file: { $path }
cli-read-page-expired = expired: true
cli-read-page-nothing-given = provide a query (positional) or --path <wiki-path>
cli-read-page-blank-query = search query was passed empty; specify a query or --path <wiki-path>
cli-read-page-blank-path = --path was passed empty; specify the wiki page path to read
cli-checkpoints-none = no wiki checkpoints found
cli-commit-committed = committed: { $commit }
cli-commit-nothing-to-commit = nothing to commit
cli-commit-left-out = left out: { $path } ({ $reason })

cli-hook-drain-failed = orvane hook-drain warning: { $error }
cli-hook-drain-busy = orvane hook-drain warning: another drainer holds the spool lock; this pass attempted no delivery and left the spool untouched
cli-hook-drain-left = orvane hook-drain warning: { $delivered } event(s) acknowledged by the server, { $waiting } still queued, { $dropped } DROPPED undelivered (past the retry cap or older than the spool TTL)

cli-delivery-away = orvane: hook events wait, as { $server } can't be reached: { $detail }
cli-delivery-unauthorized = orvane: hook events wait, as { $server } does not let them in: { $detail }
cli-delivery-other-program = orvane: hook events wait, as what answers at { $server } is no orvane ({ $detail }). Check ORVANE_SERVER_URL, and which program has taken its port.
cli-delivery-refuses = orvane: hook events wait, as { $server } refuses them: { $detail }
cli-delivery-unreadable = orvane: hook events wait in { $server }, which can't be used: { $detail }

cli-recover-unreachable = orvane: server at { $server } is unreachable — nothing to recover yet.
cli-recover-queued = { "  " }spool:   { $remaining } hook event(s) queued locally
cli-recover-start-server = Start the server (or fix ORVANE_SERVER_URL), then run `orvane recover` again.
cli-recover-server = orvane: recovering against { $server }…
cli-recover-drained = { "  " }spool: { $sent } hook event(s) delivered, { $remaining } remain queued, { $dropped } dropped
cli-recover-busy = { "  " }spool: another drainer held the lock
cli-recover-incomplete = { "  " }recovery is incomplete because hook events remain queued or were dropped

cli-server-warning = orvane: warning: { $warning }

cli-plugin-preview =
    // { $agent } plugin — write to { $path }
    // Or re-run with `--apply` to install it automatically.
    // Restart { $agent } after changing plugins; config is loaded at startup.
cli-plugin-extension-preview =
    // { $agent } extension — write to { $path }
    // Or re-run with `--apply` to install it automatically.
    // Restart { $agent } after changing extensions; config is loaded at startup.
cli-plugin-loads =
    { "\u000A" }{ $agent } auto-loads plugins from { $directory } on next start.
    If you're already inside an `{ $program }` session, restart it for the
    new plugin to take effect.
cli-plugin-extension-loads =
    { "\u000A" }{ $agent } auto-loads direct TypeScript extensions from { $directory } on next start.
    If you're already inside an `{ $program }` session, restart it for the
    new extension to take effect.
cli-plugin-removed-rival = ✓ removed { $path }: it would report everything a second time
cli-plugin-left-rival = note: left { $path } in place — it was not generated by this agent's installer. Remove it yourself if the agent should stop loading it.
cli-plugin-shared-directory =
    warning: Pi and OMP both resolve to { $directory }, an agent dir they share
      (PI_CODING_AGENT_DIR, or OMP's PI_CONFIG_DIR).
      Each agent loads every *.ts in that directory, so installing both
      captures each event twice, once as `pi` and once as `omp`.
      Give them separate homes, or move OMP to a named profile, which
      ignores PI_CODING_AGENT_DIR (OMP_PROFILE=<name>, or `--profile <name>`
      on both `omp` and `orvane install-hooks --agent omp`).
cli-openclaw-preview =
    # OpenClaw native plugin package
    # Re-run with `--apply` to write the package and call:
    #   openclaw plugins install --link <package-dir> --force --accept-capabilities
    # OpenClaw loads plugin code at gateway startup; restart if your
    # managed gateway does not auto-restart after install.
cli-openclaw-missing =
    { "\u000A" }OpenClaw CLI not found on PATH; plugin package was written only.
    Install it with:
      openclaw plugins install --link { $directory } --force --accept-capabilities
      openclaw config set plugins.entries.orvane.hooks.allowConversationAccess true --strict-json
      openclaw gateway restart
      openclaw plugins inspect orvane --runtime --json
cli-openclaw-installed =
    { "\u000A" }OpenClaw plugin installed from { $directory }.
    If your OpenClaw gateway did not auto-restart, run `openclaw gateway restart`.
    Verify with `openclaw plugins inspect orvane --runtime --json`.

cli-uninstall-would-delete = would delete { $path } ({ $parts })
cli-uninstall-would-remove = would remove { $parts } from { $path }
cli-uninstall-would-run = would run `{ $command }`
cli-uninstall-would-purge = would purge { $path }
cli-uninstall-would-end-service = would stop and remove the user service { $path }
cli-uninstall-foreign-service = leaving { $path }: `orvane setup` did not write it, or it was edited since. Remove it yourself if it runs orvane
cli-uninstall-ended-service = ✓ stopped and removed the user service { $path }
cli-uninstall-nothing = Nothing to remove. orvane wiring not found.
cli-uninstall-by-hand = note: { $path } speaks of orvane too, and only you change that file: take it out there
cli-uninstall-other-checkouts = note: what `--scope project` or `--config-file` has put into a project's own files, and the rules and skills that stand there, goes with `orvane uninstall --apply` in that project.
cli-uninstall-dry-run = (dry-run; pass --apply to remove)
cli-uninstall-proceed = Proceed with removal? [y/N]
cli-uninstall-aborted = aborted.
cli-uninstall-deleted = ✓ deleted { $path }
cli-uninstall-purged = ✓ purged { $path }
cli-uninstall-program-missing = orvane uninstall warning: could not run `{ $command }` ({ $reason }); run it yourself
cli-uninstall-program-failed = orvane uninstall warning: `{ $command }` failed ({ $reason }); run it yourself
cli-uninstall-incomplete = { $count } file(s) could not be changed, so tokens and data stay. Mend that, then run the command again.
cli-uninstall-done = Wiring removed.
cli-uninstall-data-stays = Local data dir was left intact. To wipe it, run the command again with --purge-data.

cli-backup-agents-nothing = No AI agent assets detected for backup.
cli-backup-agents-found = Found { $count } assets across AI agents (dry-run):
cli-backup-agents-left-out-link = left out { $path }: it is a link
cli-backup-agents-written = ✓ Backed up { $count } agent assets to { $path } ({ $size })
cli-backup-agents-has-secrets = ⚠️  Warning: Secrets were included without sanitization. Archive mode is 0600 on Unix; protect the file on other platforms.

cli-restore-agents-preview = Restore preview (dry-run, pass --apply to execute):
cli-restore-agents-row = { "  " }{ $action } [{ $agent }] { $kind } ({ $bytes } bytes) -> { $path }
cli-restore-agents-unchanged = { "  " }(skipped { $count } identical files)
cli-restore-agents-is-redacted = { "  " }Note: archive contains sanitized configurations with redacted credentials.
cli-restore-agents-review = Review the archive source and listed destinations: skills, plugins, and instructions are active content. Rerun with `--apply` to restore.
cli-restore-agents-created = { "  " }created { $path }
cli-restore-agents-updated = { "  " }updated { $path }
cli-restore-agents-skipped = { "  " }[SKIP] { $path } (already exists, pass --force to overwrite)
cli-restore-agents-done = Restoration complete: { $created } created, { $updated } updated, { $unchanged } identical, { $skipped } skipped (existing).
cli-restore-agents-all-unchanged = All { $count } selected assets are already identical on host. Nothing to restore.
cli-restore-agents-no-match = No archive assets matched the selected agent and scope filters.
cli-restore-agents-wants-secrets = Note: this archive contains sanitized configurations. Restored MCP configs may require replacing '[REDACTED:...]' values with valid credentials.

cli-write-page-blank-path = --path was passed empty; specify the wiki page path to write
cli-write-page-body-not-utf8 = reading body from stdin: the text is not valid UTF-8
cli-write-page-body-missing = nothing came from stdin, so the page stays as it is; an empty page is written by `--body ""`
cli-write-page-typed-not-utf8 = --body is not valid UTF-8; does your terminal use another encoding?
cli-write-page-context = writing page via server
cli-write-page-wrote = ✓ wrote { $path } (page_id={ $id }) under { $workspace }/{ $project }

cli-delete-page-blank-path = --path was passed empty; specify the wiki page path to delete
cli-delete-page-context = deleting page via server
cli-delete-page-deleted = ✓ deleted { $path } under { $workspace }/{ $project }
cli-delete-page-nothing = no-op { $path } under { $workspace }/{ $project }
cli-delete-page-would-delete = delete-page --dry-run: would delete { $path } under { $workspace }/{ $project }

cli-profile-reading-status = reading the profile status
cli-profile-on = Profile: on ({ $share }; { $deployment } server)
cli-profile-off = Profile: off ({ $deployment } server)
cli-profile-configured = { "  " }enabled = { $enabled }, share = { $share }
cli-profile-scope = { "  " }scope: { $workspace }/{ $project } — { $count ->
        [one] { $count } entry
       *[other] { $count } entries
    }, digest { $bytes } of { $most } bytes
cli-profile-scope-per-user = { "  " }scope: one private profile per user; pass --user <name> to inspect one
cli-profile-scope-empty = { "  " }scope: no profile entries yet
cli-profile-digest = { "  " }digest at session start: { $state } (baseline for new projects: { $bytes } bytes)
cli-profile-limits = { "  " }min_projects = { $projects }, apply_max_lines = { $lines }, llm = { $llm }
cli-profile-more-limits = { "  " }min_sessions = { $sessions }, do_not_record = { $count }
cli-profile-opted-out = { "  " }projects that opted out ([profile] contribute = false):
cli-profile-all-contribute = { "  " }every project contributes
cli-profile-listing = listing the profile
cli-profile-empty = No profile entries yet.
cli-profile-enforced = (enforced elsewhere; not in the digest)
cli-profile-reviewing = reviewing the profile
cli-profile-is-off = The profile is off on this server. `enabled = true` below `[profile]` in its config.toml turns it on, unless `share` is "off" there.
cli-profile-review-heading = Profile ({ $share }): { $count ->
        [one] { $count } entry
       *[other] { $count } entries
    }
cli-profile-projects = { $count ->
        [one] { $count } project
       *[other] { $count } projects
    }
cli-profile-confidence = confidence { $value }
cli-profile-last-seen = last seen { $date }
cli-profile-harvested = harvested
cli-profile-yours = yours (never rewritten)
cli-profile-pending = Next pass will update: { $items }
cli-profile-waiting = Not in the profile yet (needs more projects, or say it as a general rule):
cli-profile-waiting-entry = { "  " }{ $statement } ({ $count ->
        [one] { $count } project
       *[other] { $count } projects
    }, { $needs } more needed{ $more })
cli-profile-sessions-needed = , { $count ->
        [one] { $count } more session
       *[other] { $count } more sessions
    } needed
cli-profile-people-needed = , { $count ->
        [one] { $count } more operator
       *[other] { $count } more operators
    } needed for a team profile
cli-profile-doubts = In doubt, so no agent is told. To make one your choice, type it in a prompt by itself:
cli-profile-doubt-pasted = { "  " }{ $statement } (it may be pasted)
cli-profile-doubt-filled-in = { "  " }{ $statement } (it came with a command, out of a sandbox or with a checkout)
cli-profile-hand-edited = Edited by hand, left alone: { $items }
cli-profile-forgotten = Forgotten, stays out until you say it again: { $items }
cli-profile-blocked = Permanently blocked by do_not_record: { $items }
cli-profile-how-to-mend = Fix a wrong entry: `orvane profile forget <path>`; reword it by editing the page (it then stays yours).
cli-profile-rebuilding = rebuilding the profile
cli-profile-rebuilt = Rebuilt the { $share } profile: read { $projects ->
        [one] { $projects } project
       *[other] { $projects } projects
    }, { $candidates ->
        [one] { $candidates } new candidate
       *[other] { $candidates } new candidates
    }, { $written ->
        [one] { $written } entry
       *[other] { $written } entries
    } written, { $unchanged } unchanged.
cli-profile-llm-calls = { "  " }LLM calls: { $calls } ({ $fallbacks } fell back to the zero-LLM path)
cli-profile-left-alone = { "  " }left alone (edited by hand): { $items }
cli-profile-error = { "  " }error: { $error }
cli-profile-place-off = the profile is off on this server
cli-profile-place-per-user = this server keeps one profile per user; pass --user <name>
cli-profile-place-empty = there are no profile entries yet
cli-profile-unknown = { $path } was not in the profile; nothing changed.
cli-profile-forgot = Forgot { $path } (the git history keeps it).
cli-profile-apply-no-directory = reading the current directory
cli-profile-apply-no-file = { $path } does not exist; nothing to remove.
cli-profile-apply-no-block = { $path } has no profile block; nothing to remove.
cli-profile-apply-removed-file = { $path }: removed (it held only the profile block)
cli-profile-apply-removed = { $path }: profile block removed ({ $outcome })
cli-profile-apply-refused = { $by } sets `[profile] consume = false`, so this project does not take the profile
cli-profile-apply-reading = reading the profile entries for this project
cli-profile-apply-nothing = No profile entries apply to { $workspace }/{ $project }; nothing written. An older block goes with `orvane profile apply --remove`.
cli-profile-apply-changing = changing the rules file (`--target` with a full path takes any other one)
cli-profile-apply-would-write = Would write to { $path }:
cli-profile-apply-done = { $path }: { $outcome } ({ $count ->
        [one] { $count } entry
       *[other] { $count } entries
    })
cli-profile-apply-done-in-part = { $path }: { $outcome } ({ $count ->
        [one] { $count } entry
       *[other] { $count } entries
    }, { $omitted } more over apply_max_lines)

cli-restore-page-blank-path = --path was passed empty; specify the wiki page path to restore
cli-restore-page-context = restoring page via server
cli-restore-page-restored = restored { $path } under { $workspace }/{ $project } from { $source } (page_id={ $id })
cli-restore-page-before = pre-restore checkpoint: { $commit }
cli-restore-page-after = restore checkpoint: { $commit }

cli-install-hooks-no-local-hooks = `--scope project` is only supported for `--agent claude-code` and `--agent cline`; orvane writes no project-local hook file for { $agent }
cli-install-hooks-no-answers = --capture-assistant requires --agent claude-code, codex, opencode2, antigravity-cli, or pi: with { $agent } the opt-in cannot take effect. Remove --capture-assistant or choose another agent.
cli-install-hooks-needs-prompts = --no-capture-prompts and --capture-prompts require --agent claude-code. Other agents may use their prompt hook to deliver handoff context, so removing it could break cross-agent continuity.
cli-install-hooks-as-user = [orvane] hooks installing for user: { $user }
cli-install-hooks-token-embedded = [orvane] warning: could not persist the hook auth token under { $directory } ({ $reason }); embedding it in the rendered hook config instead so capture still works. The token is then readable in that file / process argv. To keep it out (recommended), install with a writable data dir.
cli-install-hooks-capture-mode = capture mode: { $mode }
cli-install-hooks-needs-marker = { "  " }repositories without a .orvane.toml marker emit no lifecycle events
cli-install-hooks-mode-not-in-force = { "  " }WARNING: this install uses script hooks, which POST directly and cannot enforce the mode. Allowlist is stored but NOT in force here.
cli-install-hooks-risky-event = # note: { $path } has hooks for `{ $event }`, an event that orvane does not write. { $agent } rejects ALL hooks, orvane's included, over one event that it does not know: if it reports `hookCount: 0`, remove that key
cli-install-hooks-both-scopes = [orvane] note: { $path } also carries orvane hooks; { $agent } runs both, so keep one scope or install both with the same flags.
cli-install-hooks-not-ignored = [orvane] warning: { $path } is not ignored by git. Add `{ $pattern }` to this repository's .gitignore (or your global excludes) so the machine-specific hook commands are never committed.
cli-install-hooks-foreign-hook = # warning: { $path } hook `{ $command }` mentions orvane but is not an orvane hook entry, so it was kept beside the native one and the event may be captured twice. Remove it if it wraps orvane.
cli-install-hooks-skipped = [orvane] warning: skipped { $path }: { $reason }
cli-install-mcp-token-kept = [orvane] stored the bridge's key in { $path }; the MCP entry carries no token
cli-install-mcp-other-token = [orvane] warning: { $path } already holds a different key for this install's hooks; keeping the --auth-token key in the MCP entry, as before
cli-install-mcp-has-login = [orvane] this install's hooks sign in with OIDC; keeping the --auth-token key in the MCP entry, as before, so they keep doing so
cli-install-mcp-other-version = [orvane] warning: { $path } has another MCP entry `{ $name }`, for the other major version of OpenCode, and each version starts both. It is yours and stays: take it out if you don't need it
cli-install-mcp-token-not-kept = [orvane] warning: could not store the key under { $directory } ({ $reason }); keeping it in the MCP entry, as before

cli-install-instructions-no-file = note: neither CLAUDE.md nor AGENTS.md exists in { $directory }; creating CLAUDE.md. If you use Codex / OpenCode / Cursor / Gemini CLI / Antigravity CLI / Kimi Code / Kiro CLI, re-run with `--target AGENTS.md`.
cli-install-instructions-hidden = note: { $path } exists, so Claude Code reads it instead of AGENTS.md and will not see this block. Add `{ $line }` to that file, or set Claude Code's Project instructions to `claude-md-and-agents-md`.
cli-install-instructions-would-write = # Would write into: { $path }
cli-install-skills-folder = # Skill root: { $path }
cli-install-skills-file = # Would write: { $path }
cli-install-skills-rule = # Would write Grok first-turn handoff rule: { $path }

cli-setup-agent-needs-program = { $product } loads a plug-in that hands its events to orvane, so it needs the program on its own machine. Install orvane there and run `orvane install-hooks --agent { $agent } --apply`
cli-setup-agent-limits = [orvane] The scripts for { $product } report events and nothing else: they keep none while the server is down, and leave checkouts alone whose .orvane.toml has rules for capturing. Install orvane on that machine for all of it.
cli-setup-agent-extracted = ✓ Extracted { $count } hook script(s) to { $path }

cli-auth-enable-by-variable = auth: already required by ORVANE_AUTH_TOKEN; nothing changed. A server that runs without this variable asks for no token: unset it here and run the command again to keep one in a file.
cli-auth-enable-by-setting = auth: already required by [auth].bearer_token; nothing changed.
cli-auth-enable-no-server = This machine has no server of its own: it uses { $url }. Run `orvane auth enable` where that server runs.
cli-auth-enable-token = auth: bearer token { $state } at { $path } (owner-only)
cli-auth-enable-recorded = config: recorded [auth].bearer_token_file in { $path }
cli-auth-enable-named = config: already names the token file: { $path }
cli-auth-enable-hooks-given = hooks: find the token by themselves
cli-auth-enable-hooks-kept = hooks: have a key of their own for this server, in { $path }; without that file they use the token
cli-auth-enable-mcp-renewed = mcp { $client }: re-registered in { $path } so it reads the token without holding it
cli-auth-enable-mcp-other = mcp { $client }: targets { $url }, another server; left unchanged
cli-auth-enable-mcp-by-hand = mcp { $client }: needs a manual change: { $reason }
cli-auth-enable-restart = Start the server anew for it to require the token: `{ $command }`
cli-auth-enable-required = The server requires the token already.
cli-api-key-no-user = The server has no account for { $user } yet. Make one first: `{ $orvane } user add-human --username { $user }`

cli-check-diff-not-a-git-repository = `{ $value0 }` is not inside a git repository
cli-check-diff-invalid-git-revision = invalid git revision `{ $value0 }`: { $value1 }
cli-check-diff-no-changed-files = No changed files in repository diff.
cli-check-diff-no-matches = No memory pages reference the { $value0 } changed file(s).
cli-check-diff-matches-header = { $value0 } memory page(s) match { $value1 } changed file(s):
cli-check-diff-matched-files = files: { $value0 }
cli-lint-slow-model = Still waiting: the language model compares pages, which may take minutes. `--no-llm` leaves that out.
cli-lint-unreadable-checkout = The files that pages describe were not compared with this checkout: { $error }

cli-curator-curator-dry-run-for-project =
    { "" }
    Curator dry-run for { $value0 }
    { "" }

cli-bootstrap-no-directory = { $path } is no directory; --repo-path takes the one whose history to collect
cli-bootstrap-needs-marker = only repositories with a .orvane.toml are captured on this machine, and { $path } has none. Make one there, even an empty one, to let its texts go to the server.
cli-bootstrap-no-git = note: no .git found at { $path }; bootstrapping from README/docs/rules only (git-commit history skipped). Pass --repo-path or `git init` to include commits.
cli-bootstrap-bad-since = --since does not understand "{ $value }"; write "180 days ago" (or weeks, months, years), or a date like 2025-03-01
cli-bootstrap-stayed =
    { $count ->
        [one] note: { $count } file stays here: .orvane.toml keeps it from the memory, it lies outside the checkout, or it can't be read.
       *[other] note: { $count } files stay here: .orvane.toml keeps them from the memory, they lie outside the checkout, or they can't be read.
    }
cli-bootstrap-no-sources = no input sources collected: no README, no docs/, and no commit that says why (120 characters, or a subject like "fix: …"). Or wrong repo path, or every --exclude-* flag combined to drop everything. Remove at least one --exclude-* flag or point --repo-path at a directory with a README, docs/, or commits. A very small --max-input-tokens has room for nothing.
cli-bootstrap-begins = Sending { $sources } sources of { $workspace }/{ $project } to { $server }: about { $tokens } input tokens in { $calls } LLM call(s), which may take minutes. If it is interrupted, `orvane bootstrap --resume` goes on.
cli-bootstrap-interrupted = the answer did not come. What the model has said so far is kept: the same command with --resume goes on behind it.
cli-bootstrap-planned = { "\u000A" }Dry-run complete for { $workspace }/{ $project }{ "\u000A" }
cli-bootstrap-done = { "\u000A" }Bootstrap complete for { $workspace }/{ $project }{ "\u000A" }
cli-bootstrap-sources = Sources loaded into the LLM:
cli-bootstrap-commits =
    { $count ->
        [one] { "  " }- { $count } git commit summary
       *[other] { "  " }- { $count } git commit summaries
    }
cli-bootstrap-readme = { "  " }- README
cli-bootstrap-docs =
    { $count ->
        [one] { "  " }- { $count } doc file under docs/
       *[other] { "  " }- { $count } doc files under docs/
    }
cli-bootstrap-headers =
    { $count ->
        [one] { "  " }- { $count } Rust module header
       *[other] { "  " }- { $count } Rust module headers
    }
cli-bootstrap-rules =
    { $count ->
        [one] { "  " }- { $count } project-rules file (CLAUDE.md / AGENTS.md)
       *[other] { "  " }- { $count } project-rules files (CLAUDE.md / AGENTS.md)
    }
cli-bootstrap-tokens = { "  " }-> ~{ $tokens } input tokens estimated
cli-bootstrap-dropped =
    { $count ->
        [one] { "  " }   (dropped { $count } lower-priority source to stay under budget)
       *[other] { "  " }   (dropped { $count } lower-priority sources to stay under budget)
    }
cli-bootstrap-calls =
    { $count ->
        [one] { "  " }-> { $count } LLM call
       *[other] { "  " }-> { $count } sequential LLM calls
    }
cli-bootstrap-files = { "\u000A" }Files among them, the most important first:
cli-bootstrap-more-files = { "  " }... { $count } more
cli-bootstrap-nothing-sent = { "\u000A" }(dry-run -- no LLM call, no pages written)
cli-bootstrap-pages =
    { $count ->
        [one] { "\u000A" }{ $count } generated wiki page:
       *[other] { "\u000A" }{ $count } generated wiki pages:
    }
cli-bootstrap-rationale = { "\u000A" }Rationale: { $rationale }
cli-bootstrap-what-is-known = { "\u000A" }What orvane knows now{ "\u000A" }  Only the sources listed above. NOT every file in your project,{ "\u000A" }  NOT every commit since project start, NOT runtime behaviour or{ "\u000A" }  test logs. As you use Claude Code (or another MCP agent) the{ "\u000A" }  lifecycle hooks will automatically capture your actual workflow,{ "\u000A" }  and consolidation will refine the wiki over time.

cli-embed-dry-run = dry-run: would embed { $count } page(s), { $skipped } already up-to-date
cli-embed-failed = { $failed } page(s) failed to embed ({ $embedded } embedded, { $skipped } skipped); run `orvane embed` again to retry them

cli-download-waiting = The server packs it; that may take some minutes...
cli-download-received = { $size } received
cli-download-checking = Checking that it is whole...
cli-backup-left-out = left out: { $note } (a link, or a file that the server may not read)

cli-backup-requesting-backup-from-server = requesting backup from server
cli-backup-wrote-backup-to = ✓ wrote backup to { $value0 } ({ $value1 })
cli-backup-holds = It holds { $pages } page(s) with their history, and the database ({ $database }).
cli-backup-has-config = It holds config.toml too, with the keys in it. Tokens in files of their own (auth-tokens/, auth.json) are not in it: keep those elsewhere.
cli-backup-lacks-config = It holds no config.toml: none lies in the server's data directory. Keep yours elsewhere, and the tokens in auth-tokens/ and auth.json.

cli-export-okf-requesting-okf-bundle-from-server = requesting OKF bundle from server
cli-export-okf-exported-okf-bundle-to-size-bytes = exported OKF bundle to { $value0 } ({ $value1 } bytes)
cli-export-okf-change = note: { $note }

cli-purge-still-in-archive = It is still in { $path }, which was packed before an upgrade. Delete that file if nobody wants to go back; else it goes by itself after a month.
cli-upgrade-nothing-published = No release of orvane is public yet. Where somebody serves releases of their own, set release_base_url in config.toml.
cli-upgrade-already-up-to-date-current = already up to date ({ $value0 })
cli-upgrade-no-github-release-asset-for-this-os-arch = no GitHub release asset for this OS/arch
cli-upgrade-downloading-asset-tag = → downloading { $value0 } ({ $value1 })
cli-upgrade-checksum-ok = { "  " }✓ checksum ok
cli-upgrade-replacing = → replacing { $value0 }
cli-upgrade-hooks-stay = the hooks of { $agent } stay as they are ({ $reason }); run `orvane install-hooks --agent { $agent } --apply`
cli-upgrade-restarted-server = ✓ restarted the server. Its first start may take some minutes: it packs the memory before the database gets a new form.
cli-upgrade-restart-server = The server still runs the former program. To restart it: { $command }
cli-upgrade-offers-earlier = The latest release there is { $tag }; this program is { $own }, which is newer. To go back all the same: orvane upgrade --version { $tag }
cli-upgrade-as-root = → { $path } is root's: sudo puts the new program there
cli-upgrade-not-as-root = { $path } can be replaced by root alone, and sudo didn't do it: { $reason }. Install orvane below ~/.local/bin, or run this command where sudo works.
cli-upgrade-claude-plugin = → updating the orvane Claude Code plugin
cli-upgrade-plugin-updated = { "    " }✓ { $command }
cli-upgrade-plugin-failed = { "    " }⚠ { $command } failed: { $reason }; run it yourself
cli-upgrade-codex-plugin = → the orvane Codex plugin is installed: run `codex plugin marketplace upgrade orvane` and `codex plugin add { $value0 }` to update it
cli-upgrade-remote-server = note: the server { $value0 } looks remote — this upgrade refreshed only the local binary and hooks; redeploy the remote server separately
cli-upgrade-upgraded-to-tag = ✓ upgraded to { $value0 }

cli-memory-in-use = refusing to { $command }: a server is using { $path }. Stop it first, then re-run.
cli-memory-in-use-stop = refusing to { $command }: a server is using { $path }. Stop it first (`{ $stop }`), then re-run.

cli-restore-source-tarball-not-found = source tarball { $value0 } not found
cli-restore-unpacking = { $files } files unpacked
cli-restore-skipped = orvane: skipped { $count } non-data entry/entries from the pre-migration package
cli-restore-left-out = orvane: left out { $count } file(s) from the backup's wiki git directory that git could run or follow ({ $files }); the wiki's git config was rebuilt
cli-restore-backup-config-invalid-toml = the backup's config.toml is not valid TOML; the live data was not changed
cli-restore-explicit-config-pepper-mismatch = Restore stopped before the data swap because the backup's API keys require a different pepper. Set the original [auth].token_pepper in the explicit config at { $value0 } or through ORVANE_AUTH__TOKEN_PEPPER before retrying.
cli-restore-restored = restored { $value0 } -> { $value1 }
cli-restore-holds = It holds { $pages } page(s) and { $sessions } session(s), up to { $date }. Nothing in it fades for the time since then.
cli-restore-restored-the-backup-s-config-toml = restored the backup's config.toml
cli-restore-kept-explicit-config = Kept the explicit config at { $value0 }. The backup's copy is at { $value1 }. Review it before adopting it because a config can run commands and redirect data.
cli-restore-kept-config = kept the live config.toml; the backup's copy is at { $value0 }. A config can run commands and redirect data: review it before adopting it, or rerun with --with-config to restore it in place.
cli-restore-ended = What has ended since stays ended: { $keys } key(s), { $people } account(s), { $rights } right(s), { $projects } purged project(s), { $sessions } purged session(s).
cli-restore-valid-again = There was no database here to compare with, so keys, accounts and rights are as they were on { $date }. What was revoked, disabled, closed or purged since then counts again: look at `orvane api-key list` and `orvane user list` once the server runs.

cli-reset-would-remove = would remove { $value0 }
cli-reset-dry-run-pass-confirm-to-wipe = (dry-run; pass --confirm to wipe)
cli-reset-done = The memory in { $path } is empty now. Settings, tokens and models are as they were. The next session in a project brings back what agents have kept of earlier ones there, unless `backfill_on_start = false` stands in config.toml.

cli-reindex-opening-store-for-reindex = opening store for reindex
cli-reindex-opening-wiki = opening wiki
cli-reindex-rebuilding-index-from-wiki = rebuilding index from wiki/
cli-reindex-left = { $files } files to read
cli-reindex-not-empty = refusing to reindex into a non-empty SQLite store ({ $value0 }). `orvane reindex` rebuilds a clean derived DB from wiki files; it is not an in-place dirty-index repair. A server that starts without a database does the same, so it may have been done already. Else stop the server, take a backup, move or remove { $value1 }, then re-run reindex. DB-only state (sessions, observations, handoffs, users, audit rows, embeddings, decay counters) is not reconstructed from markdown.
cli-reindex-reindexed = reindexed { $value0 } pages across { $value1 } project(s) in { $value2 } workspace(s) from { $value3 }
cli-reindex-fault = not as its file says: { $path } ({ $fault })
cli-reindex-more-faults = ... and { $count } more; the log names them all
cli-reindex-lost = Sessions, events, handoffs and earlier versions in the database are not in the files, and did not come back. { $closed } project(s) are closed to others, as before.

cli-compact-unconfirmed =
    compact rewrites the whole database under an exclusive lock: every write blocks until it finishes, and it needs free disk space of roughly the database's own size.

    Check `orvane status` for the reclaimable figure first, then:

    { "  " }orvane compact --confirm
cli-compact-done = Compacted: { $before } → { $after } ({ $reclaimed } reclaimed).
cli-compact-nothing = Nothing to reclaim — the database had no meaningful free-page backlog. This is the normal result for a store that has not just had a large deletion.

cli-reclaim-ledger-versions-nothing = No superseded ledger versions to reclaim.
cli-reclaim-ledger-versions-would-delete = Would delete { $versions } version(s) of { $paths } event ledger(s), { $latest } of them current, with { $size } of text.
cli-reclaim-ledger-versions-deleted = Deleted { $versions } version(s) of { $paths } event ledger(s), { $latest } of them current, with { $size } of text.
cli-reclaim-ledger-versions-apply = Nothing was changed. To apply: { $command }
cli-reclaim-ledger-versions-free-pages = The bytes are free pages now. Run `orvane compact --confirm` to return them to the filesystem.

cli-backfill-progress = Session { $number } of { $all }: { $agent } { $session }
cli-backfill-imported = 📼 orvane imported { $sessions } prior local session(s) (~{ $events } events) for { $workspace }/{ $project }.
cli-backfill-nothing-new = orvane: { $workspace }/{ $project } has all of the { $sessions } local session(s) already. Nothing was added.
cli-backfill-some-failed = { $failed } session(s) failed.
cli-backfill-some-capped = { $capped } session(s) skipped (import cap).
cli-backfill-some-refused = { $refused } event(s) were left out by the server's rules.
cli-backfill-some-oversized = { $oversized } record(s) could not be read: they are broken or too long.
cli-backfill-opt-out = Opt out with ORVANE_BACKFILL_ON_START=false.
cli-backfill-orvane-capture-mode-is-allowlist-and-this-checkout-has-no-orvane-toml = orvane: capture mode is allowlist and this checkout has no .orvane.toml marker opting in (or its marker is unreadable) — nothing to backfill for { $value0 }/{ $value1 }.
cli-backfill-orvane-already-has-captured-sessions-nothing-to-backfill-use-force-to-imp = orvane: { $value0 }/{ $value1 } already has captured sessions — nothing to backfill (use --force to import anyway).
cli-backfill-orvane-would-import-local-session-s-into-dry-run = orvane: would import { $value0 } local session(s) into { $value1 }/{ $value2 } (dry run).
cli-backfill-orvane-no-local-session-history-found-to-backfill-for = orvane: no local session history found to backfill for { $value0 }/{ $value1 }.
cli-backfill-orvane-backfill-of-session-failed-error = orvane: backfill of { $value0 } session { $value1 } failed: { $value2 }
cli-backfill-backfill-failed-to-import-of-selected-session-s = backfill failed to import { $value0 } of { $value1 } selected session(s)
cli-backfill-server-profile-name-was-refused = server profile `{ $value0 }` was refused ({ $value1 })
cli-backfill-no-answer = what answers there does not take events as orvane does; check the server's address
cli-backfill-server-failed = the server could not store an event; its log says why. Run the command again to go on
cli-backfill-server-busy = the server takes no more events at the moment. Run the command again later to go on
cli-backfill-unauthorized = you may not write to this project; ask whoever runs the server for access

cli-finalize-session-finalized-session-s-for = Finalized { $value0 } { $value1 } session(s) for { $value2 }/{ $value3 }
cli-finalize-session-no-open-sessions-matched = No open { $value0 } sessions matched { $value1 }/{ $value2 }
cli-finalize-session-orvane-could-not-replay-the-prompts-of-session-error-finalizing-without-t = orvane: could not replay the prompts of session { $value0 } ({ $value1 }); finalizing without them
cli-finalize-session-undelivered = events of your sessions still wait on this machine, so none was ended. `orvane recover` says what is in the way
cli-finalize-session-refused = the server did not end the session { $session }; sessions of others need --all-owners

cli-repair-backfill-timestamps-nothing = No transcript of { $workspace }/{ $project } on this machine says when its session was ({ $unreadable } looked at); nothing to send.
cli-repair-backfill-timestamps-repaired = { $workspace }/{ $project }: { $repaired } session(s) repaired, { $skipped } skipped, { $unreadable } transcript(s) without times.
cli-repair-backfill-timestamps-would-repair = { $workspace }/{ $project }: { $repaired } session(s) would be repaired, { $skipped } skipped, { $unreadable } transcript(s) without times.
cli-repair-backfill-timestamps-skipped = { "  " }skipped ({ $reason }): { $count }
cli-repair-backfill-timestamps-dry-run = { "  " }dry run: nothing was written. Re-run with --confirm to apply.
cli-repair-backfill-timestamps-partly = { $repaired } session(s) had been repaired before this; run the command again for the others

cli-llm-test-server-provider = --- server provider: { $provider } / { $model } ({ $latency } ms) ---
cli-llm-test-model = --- model: { $model } ---
cli-llm-test-usage = --- usage: in={ $input } out={ $output } ---

cli-setup-will = orvane setup will:
cli-setup-will-create = create { $directory } with a configuration and a token that the server asks everybody for
cli-setup-will-keep = keep the present installation in { $directory }
cli-setup-will-install-service = start the server now and with each login, as your own service ({ $path })
cli-setup-will-end-process = end the server that somebody has started by hand on the same data (process { $process }): the service takes its place
cli-setup-will-move-service = take that service from the data directory that it serves now: agents will report to { $directory }, and no longer see what is kept there
cli-setup-will-skip-service = install no service: { $reason }
cli-setup-will-connect = connect these agents:
cli-setup-will-connect-none = connect no agent: none was found. Name one with --agent <name>
cli-setup-will-check = check that all of it works
cli-setup-others = Also supported, not in this plan (add with --agent <name>): { $agents }
cli-setup-wiring-all = hooks, MCP tools and skills
cli-setup-wiring-hooks = hooks and skills
cli-setup-wiring-plugin = nothing to do, its orvane plugin brings all
cli-setup-found-session_store = its sessions are in { $path }
cli-setup-found-config_dir = its folder is { $path }
cli-setup-found-mcp_config = its MCP settings are { $path }
cli-setup-found-program = installed as { $path }
cli-setup-named = named with --agent
cli-setup-no-service-wanted = you said --no-service
cli-setup-server-elsewhere = the configured server { $url } is not on this machine
cli-setup-no-service-manager = no systemd runs services for you here
cli-setup-server-answers = an orvane server answers at { $url } already, and stays in charge
cli-setup-foreign-server = something else answers at { $url } ({ $reason }). Stop it, or choose another port with `bind = "127.0.0.1:PORT"` in { $config }, and run `{ $orvane } setup` again
cli-setup-other-data = nothing was changed: the server at { $url } keeps its memory in { $other }, and a second one in { $own } would only hide it. To go on with what is there, as your own service: `{ $command }`
cli-setup-proceed = Proceed? [y/N]
cli-setup-proceed-or-choose = Proceed? [y/N], or type the numbers of the agents to connect (such as 1 3):
cli-setup-no-terminal = nothing was changed: there is no terminal to confirm this plan on. Run `{ $orvane } setup --yes` to carry it out
cli-setup-nothing-changed = nothing was changed
cli-setup-no-such-number = nothing was changed: { $answer } is not an agent number from 1 to { $count }
cli-setup-part-server = Server
cli-setup-part-check = Check
cli-setup-no-service = no service: { $reason }
cli-setup-service-installed = ✓ installed and started { $path }
cli-setup-service-updated = ✓ updated { $path } and started the server anew
cli-setup-service-started = ✓ started { $path }
cli-setup-service-running = ✓ running already, from { $path }
cli-setup-service-linger = It ends some time after your last logout. `loginctl enable-linger` keeps it running.
cli-setup-service-silent = the server did not answer at { $url } within { $seconds } s. `journalctl --user -u orvane -n 20` tells why
cli-setup-has-plugin = Its orvane plugin brings hooks, MCP tools and skills. `orvane install-hooks --agent { $agent } --apply` would add hooks all the same.
cli-setup-has-tools = ✓ MCP tools stand in { $path }
cli-setup-server-works = ✓ the server at { $url } answers, and its tools work
cli-setup-problem = ✗ { $problem }
cli-setup-has-problems = setup finished with { $count } problem(s). Mend them and run `{ $orvane } setup` again.
cli-setup-done = orvane is set up.
cli-setup-start-server = One step is left to you. Start the server, and leave it running: `{ $orvane } serve --transport http`
cli-setup-no-agents = No agent is connected yet: `{ $orvane } setup --agent <name>` connects one.
cli-setup-paste = { $agent } is not connected yet: only you change its settings. Put there what `{ $orvane } install-hooks --agent { $name }` and `{ $orvane } install-mcp --client { $name }` print; each says where.
cli-setup-ask = Start { $agents } anew, then ask: "{ $question }" A new memory is empty. Every session from now on fills it.
cli-setup-page = Open this page to choose your agents and apply:
cli-setup-page-over-ssh = It answers on this machine alone. Over SSH, forward its port first: ssh -L { $port }:127.0.0.1:{ $port } <host>
cli-setup-page-end = Ctrl-C ends it.
cli-setup-page-idle = Nobody has used the page for 15 minutes. It is closed now.
cli-setup-page-unused = The page is closed. Nothing was changed.
cli-setup-page-finishing = Setup still runs. It comes to its end first.
cli-setup-page-problems = setup finished with problems: run `{ $orvane } setup` to see them here

cli-status-works = ✓ Memory works.
cli-status-server-reachable-unauthenticated = server reachable at { $url }, but this request was not authenticated
cli-status-server-reachable-forbidden = server reachable at { $url }, but status requires root/admin permissions on a multi-user server
cli-status-server-reachable-error = server reachable at { $url }, returned status { $status }
cli-status-server-reachable-unprocessed = server reachable at { $url }, but the response could not be processed
cli-status-client-version = orvane { $value0 } (client)
cli-status-major-version-mismatch = ⚠ The client is { $value0 } but the server is { $value1 }: across a major version they may not understand each other's requests. Upgrade the older side.
cli-presentation-status-memory-capture = STATUS / memory & capture
cli-presentation-connection = Connection
cli-presentation-server = { "  " }server:       { $value0 }
cli-presentation-data-dir = { "  " }data-dir:     { $value0 }
cli-presentation-archive = { "  " }kept from before the last upgrade: { $value0 } ({ $value1 }), until { $value2 }
cli-presentation-db = { "  " }db:           { $value0 }
cli-presentation-bind = { "  " }bind:         { $value0 }
cli-presentation-auth-2 = { "  " }auth:         { $value0 }
cli-auth-posture-token = bearer token
cli-auth-posture-loopback = none (loopback) — fix: `{ $value0 }`
cli-auth-posture-none = none — set ORVANE_AUTH_TOKEN on the server
cli-presentation-memory = Memory
cli-presentation-pages-all-versions = { "  " }pages:        { $value0 } (all versions: { $value1 })
cli-presentation-sessions = { "  " }sessions:     { $value0 }
cli-presentation-observations = { "  " }observations: { $value0 }
cli-presentation-search-index = Search index
cli-presentation-fts-pages-observations = { "  " }fts:          pages { $value0 }/{ $value1 }; observations { $value2 }/{ $value3 }
cli-presentation-embeddings-rows-latest-pages-missing = { "  " }embeddings:   { $value0 } rows; { $value1 } latest pages missing
cli-presentation-unembeddable-empty-body-no-embedder-can-cover-these = { "    " }unembeddable: { $value0 } (empty body; no embedder can cover these)
cli-presentation-dim-rows = { "    " }{ $value0 }/{ $value1 } dim { $value2 }: { $value3 } rows
cli-presentation-embed-failures-unresolved-recovered-since = { "    " }embed failures: { $value0 } unresolved ({ $value1 } recovered since)
cli-presentation-storage-links = Storage & links
cli-presentation-storage-on-disk-reclaimable-pct-1 = { "  " }storage:      { $value0 } on disk, { $value1 } reclaimable ({ $value2 }%)
cli-presentation-filesystem-free = { "    " }filesystem free: { $value0 }
cli-presentation-would-return-it-blocks-writes-while-it-runs = { "    " }`{ $value0 }` would return it (blocks writes while it runs)
cli-presentation-links-latest-page-links-unresolved-stale = { "  " }links:        { $value0 } latest-page links (unresolved: { $value1 }, stale: { $value2 })
cli-presentation-typed-edges = { "    " }typed edges: { $value0 }
cli-presentation-wiki-format-migrated = { "  " }wiki format:  { $value0 }
cli-presentation-capture-delivery = Capture & delivery
cli-presentation-write-queue-queued-capacity = { "  " }write queue:  { $value0 }/{ $value1 }
cli-status-waiting-sessions =
    { $count ->
        [one] { "  " }page queue:   { $count } session waits for its page
       *[other] { "  " }page queue:   { $count } sessions wait for their pages
    }
cli-status-pending-writes =
    { $count ->
        [one] { "  " }proposals:    { $count } proposal waits for your decision: orvane pending-writes list --workspace { $workspace } --project { $project }
       *[other] { "  " }proposals:    { $count } proposals wait for your decision: orvane pending-writes list --workspace { $workspace } --project { $project }
    }
cli-presentation-spool = { "  " }spool:
cli-presentation-pending = { "    " }pending:    { $value0 }
cli-presentation-oldest = { "    " }oldest:     { $value0 }
cli-presentation-retries = { "    " }retries:    { $value0 }
cli-presentation-ingest-server-this-process = { "  " }ingest (server, this process):
cli-presentation-accepted = { "    " }accepted:   { $value0 }
cli-presentation-dropped-capture-policy = { "    " }dropped:    { $value0 } (capture policy)
cli-presentation-outcomes-stored-replayed-resumed-ignored-end-failed = { "    " }outcomes:   { $value0 } stored, { $value1 } replayed, { $value2 } resumed, { $value3 } ignored end, { $value4 } failed
cli-presentation-drops-unauthorized-collision-invalid = { "    " }drops:      { $value0 } unauthorized, { $value1 } collision, { $value2 } invalid
cli-presentation-shed-saturated-rate-limited = { "    " }shed:       { $value0 } saturated, { $value1 } rate-limited
cli-presentation-last-write = { "    " }last write: { $value0 }
cli-presentation-capture-mode-allowlist-repositories-without-a-orvane-toml-marker-send-not = { "  " }capture mode: allowlist — repositories without a .orvane.toml marker send nothing
cli-presentation-optional-models = Optional models
cli-presentation-providers = { "  " }providers:
cli-presentation-llm-default = { "    " }llm (default): { $value0 }
cli-presentation-llm = { "    " }llm:       { $value0 }
cli-presentation-embedding = { "    " }embedding: { $value0 }
cli-presentation-retry-hint = { "    " }retry:     { $value0 }
cli-presentation-fallback-chain = { "    " }fallback chain:
cli-presentation-llm-task = { "    " }llm ({ $value0 }): { $value1 } · { $value2 }
cli-status-provider-disabled = disabled
cli-status-provider-unknown = { $value0 } unknown (no calls yet)
cli-status-provider-ok = { $value0 } ok (last call: { $value1 })
cli-status-provider-error = { $value0 } error ({ $value1 })
cli-status-time-unknown = unknown time
cli-status-last-error = last error: { $value0 }
cli-status-local-spool-server-unreachable = local spool (server unreachable):
cli-status-local-spool = local spool:
cli-status-local-spool-server-unreachable-rendered = local spool (server unreachable): { $value0 }
cli-status-local-spool-rendered = local spool: { $value0 }
cli-status-pending = { "  " }pending:    { $value0 }
cli-status-oldest = { "  " }oldest:     { $value0 }
cli-status-retries = { "  " }retries:    { $value0 }
cli-status-the-spool-is-full-events-newly-captured-events-are-dropped-until-space-is-av = { "  " }The spool is full ({ $value0 } events): newly captured events are dropped until space is available. Bring the server back to stop the loss.
cli-status-the-spool-is-full-events-newly-captured-events-are-dropped-until-space-is-av-reachable = { "  " }The spool is full ({ $value0 } events): newly captured events are dropped until space is available.
cli-status-event-s-are-queued-locally-and-will-be-delivered-once-the-server-is-reachabl = { "  " }{ $value0 } event(s) are queued locally and will be delivered once the server is reachable again.
cli-status-event-s-are-queued-locally = { "  " }{ $value0 } event(s) are queued locally.
cli-status-files = { "  " }data:       { $path } (database: { $size })
cli-status-no-files = { "  " }data:       { $path } holds no database yet

cli-doctor-server = ✓ the server at { $url } answers
cli-doctor-identity = · it knows you as { $name } ({ $level })
cli-doctor-connected = ✓ connected: { $agents }
cli-doctor-place = · work in this directory belongs to { $project }{ $why ->
        [chosen] , which was chosen for it
        [run] , which was chosen for this run
        [repository] : the project has this repository
        [name] : a marker file says so
        [earlier_work] , where your earlier work in this repository is
        [folder] : the project has this folder, or one of that name
        [closed_work] : a new project, for the same people as the closed one in which you work here
       *[other] : a new project
    }
cli-doctor-coverage = · sessions of { $project }, on this machine/in the memory: { $counts }
cli-doctor-mixed-capture = · { $count } session(s) of { $agent } were reported by orvane's hooks and by another program
cli-doctor-collision = · { $reason ->
        [cross_forge_collision] A repository elsewhere has the same path as this one, and the project { $project }.
        [multiple_projects] Several projects answer to the name { $project }.
        [canonical_target_occupied] Another project has the name that { $project } should get after this repository.
       *[other] The project { $project } belongs to another repository.
    }
cli-doctor-new-name = · The project { $project } will be called { $name } with its next session or page, after this repository
cli-doctor-coverage-unknown = · The sessions of this project could not be compared: { $reason }
cli-doctor-nothing-captured = { $product } worked on { $project } { $count } time(s) lately, but nothing of it has reached the memory.
cli-doctor-nothing-captured-fix = Start { $product } anew: a session that was open before its hooks came has none. If that does not help: { $orvane } install-hooks --agent { $agent } --apply
cli-doctor-native-memory = · { $agent } keeps notes of its own in { $path } ({ $count }). { $status ->
        [excluded] What it reads there stays out of the memory.
        [metadata-only] What it reads there reaches the memory without its text.
        [marker-invalid] The rules of this checkout cannot be read, so their text stays out of the memory.
       *[other] What it reads there may reach the memory too.
    }
cli-doctor-plugin-version = { $product } has version { $version } of the orvane plug-in, and orvane itself is { $own }.
cli-doctor-plugin-version-fix = { $command }
cli-doctor-tools-beside-plugin = { $product } has orvane's tools twice: from its plug-in, and from { $path }.
cli-doctor-tools-beside-plugin-fix = { $command }
cli-doctor-skills-beside-plugin = { $product } has orvane's skills twice: from its plug-in, and in { $path }.
cli-doctor-skills-beside-plugin-fix = { $orvane } uninstall --only skills --apply
cli-doctor-configuration-broken = The configuration can't be used: { $reason }
cli-doctor-configuration-broken-fix = Correct that setting, then run `{ $orvane } doctor` again.
cli-doctor-server-silent = No server answers at { $url }. What agents report is kept until one does.
cli-doctor-server-silent-fix = { $command }
cli-doctor-server-starting = The server is still starting, and does not answer at { $url } yet.
cli-doctor-server-starting-fix = { $orvane } status
cli-doctor-server-outdated = Your server runs, but does not answer at { $url }: it hangs, or was started before its address changed.
cli-doctor-server-outdated-fix = { $command }
cli-doctor-service-variable = The server can't start, for a variable in { $path }: { $reason }
cli-doctor-service-variable-fix = Mend it there, then `{ $command }`
cli-doctor-bind-broken = No agent can find a server at `bind = "{ $bind }"`: that needs a host and a port.
cli-doctor-bind-broken-fix = { $command }
cli-doctor-remote-server-silent = The server at { $url } does not answer. What agents report is kept until it does.
cli-doctor-remote-server-silent-fix = Start it there, or check the network. `{ $orvane } healthcheck --url { $url }` asks again.
cli-doctor-server-elsewhere = Your server answers at { $here }, but this machine is told to look for it at { $url }.
cli-doctor-server-elsewhere-fix = { $command }
cli-doctor-server-foreign = What answers at { $url } is not your orvane server: { $reason }
cli-doctor-server-foreign-fix = Stop it, or take another port: `{ $command }`
cli-doctor-other-data = The server at { $url } keeps its memory in { $other }, not in { $own }: what agents report goes there, and is gone from sight when another one starts.
cli-doctor-other-data-fix = { $command }
cli-doctor-settings-misplaced = The settings { $settings } in { $path } have no effect: they stand below a [table], and belong to none.
cli-doctor-settings-misplaced-fix = Move them above the first [table] of that file, then start the server anew: `{ $command }`
cli-doctor-settings-unknown = Nobody reads { $settings } in { $path }.
cli-doctor-settings-unknown-fix = Look for a typing mistake, or for the wrong [table] above it. Then start the server anew: `{ $command }`
cli-doctor-model-without-key = The language model { $model } can't be asked: the server finds no key in { $variable }.
cli-doctor-model-without-key-fix = { $reads ->
        [elsewhere] On the server's machine, put the line { $variable }=<your key> where its service reads its variables (~/.config/orvane/env), or `export` it in the terminal that starts the server. Then start it anew there.
        [file] Your service reads variables from ~/.config/orvane/env alone. Put the line { $variable }=<your key> there, without `export`, then start it anew: `{ $command }`
       *[terminal] The server knows the variables of the terminal that starts it: `export { $variable }=<your key>`, then `{ $command }`
    }
cli-doctor-remote-server-foreign = What answers at { $url } is no orvane server: { $reason }
cli-doctor-remote-server-foreign-fix = Check `server_url` in { $config }, and ORVANE_SERVER_URL.
cli-doctor-token-changed = The server at { $url } refuses the token in its own file: that is newer than the server.
cli-doctor-token-changed-fix = Start the server anew: `{ $command }`
cli-doctor-token-missing = { $path } should hold the server's token, but is missing or empty. No server starts without it.
cli-doctor-token-missing-fix = { $orvane } auth enable
cli-doctor-own-token-unknown = Your server at { $url } asks for a token, and this machine has none for it.
cli-doctor-own-token-unknown-fix = { $orvane } auth enable
cli-doctor-no-token = The server at { $url } asks nobody for a token: every program on this machine can read and change your memory.
cli-doctor-no-token-fix = { $orvane } auth enable
cli-doctor-token-refused = The server at { $url } does not let this machine in.
cli-doctor-token-refused-fix = { $advice }
cli-doctor-login-refused = The server at { $url } does not accept your sign-in; it may have ended.
cli-doctor-login-refused-fix = { $orvane } auth login oidc-device
cli-doctor-hook-token-refused = The server at { $url } refuses the key in { $file }, which your agents send: nothing that they report arrives. Without that file they use the server's own token.
cli-doctor-hook-token-refused-fix = rm { $file }
cli-doctor-runs-waiting = { $count } conversation(s) of `orvane run` are not in the memory yet.
cli-doctor-runs-waiting-fix = { $orvane } recover
cli-doctor-spool-full = { $count } events wait for a server, and no more are kept: what agents do now is lost.
cli-doctor-spool-full-fix = { $orvane } recover
cli-doctor-events-waiting = { $count } event(s) of agents wait, though the server answers.
cli-doctor-events-waiting-fix = { $orvane } recover
cli-doctor-other-version = The server is orvane { $server }, this program { $own }.
cli-doctor-other-version-fix = { $command }
cli-doctor-remote-other-version = The server is orvane { $server }, this program { $own }.
cli-doctor-remote-other-version-fix = Upgrade the older one.
cli-doctor-settings-changed = The server works with the settings from before { $path } changed.
cli-doctor-settings-changed-fix = { $place ->
        [elsewhere] Start the server anew on its machine.
       *[here] { $command }
    }
cli-doctor-disk-read-only = The disk of { $path } is read-only: no server can keep anything there.
cli-doctor-disk-read-only-fix = Linux makes a disk so after an error: `sudo dmesg` says which. Start the server when the disk takes changes again.
cli-doctor-disk-full = Only { $free } are free for { $path }.
cli-doctor-disk-full-fix = Make room on that disk: without it nothing more can be kept.
cli-doctor-events-failed = { $count } event(s) of agents could not be stored since the server started.
cli-doctor-events-failed-fix = The server's log says why: `journalctl --user -u orvane`, where it is your own service.
cli-doctor-events-refused = The server has refused { $count } event(s) of agents since it started: they came without a valid token.
cli-doctor-events-refused-fix = Run `{ $orvane } doctor` where those agents work.
cli-doctor-sessions-paused = Sessions wait for their pages until { $time }, as the model refuses: { $reason }
cli-doctor-sessions-paused-fix = { $orvane } llm-test --server
cli-doctor-model-failing = The language model { $model } fails: { $reason }
cli-doctor-model-failing-fix = { $orvane } llm-test --server
cli-doctor-embedding-failing = The embedding model { $model } fails, so searches go by words alone: { $reason }
cli-doctor-embedding-failing-fix = Check its key and address in the server's configuration.
cli-doctor-meaning-waits = Searches go by words alone, without the model { $model }: { $reason }
cli-doctor-meaning-waits-fix = { $place ->
        [elsewhere] Start the server anew on its machine, with network access if they are missing. With `embedding_provider = "none"` in its config.toml it wants no such model.
       *[here] Start the server anew, with network access if they are missing: `{ $command }`. With `embedding_provider = "none"` in config.toml it wants no such model.
    }
cli-doctor-vectors-missing = { $count } page(s) have no vector of the embedding model { $model } yet: no search finds them by meaning.
cli-doctor-vectors-missing-fix = { $orvane } embed --global
cli-doctor-reranker-failing = The reranker fails ({ $reason }), so searches keep their own order.
cli-doctor-reranker-failing-fix = The server's log says why.
cli-doctor-sessions-failed = No model could write the pages of { $count } session(s), the last time because of: { $reason }
cli-doctor-sessions-failed-fix = { $orvane } call memory_consolidate '{ "{" }"session_id":"{ $session }"{ "}" }'
cli-doctor-page-waits = The page of session { $session } has failed { $count } time(s), and is tried again at { $time }: { $reason }
cli-doctor-page-waits-fix = { $orvane } call memory_consolidate '{ "{" }"session_id":"{ $session }"{ "}" }'
cli-doctor-review-waits = What session { $session } teaches could not be found out { $count } time(s). That is tried again at { $time }: { $reason }
cli-doctor-review-waits-fix = { $orvane } auto-improve { $place } --session-id { $session }
cli-doctor-review-given-up = What session { $session } teaches could not be found out in { $count } attempt(s): { $reason }
cli-doctor-review-given-up-fix = { $orvane } auto-improve { $place } --session-id { $session }
cli-doctor-comparison-waits = The sessions of { $project } could not be compared { $count } time(s). That is tried again at { $time }: { $reason }
cli-doctor-comparison-waits-fix = { $orvane } llm-test --server
cli-doctor-comparison-given-up = The sessions of { $project } could not be compared in { $count } attempt(s), so that waits for new ones: { $reason }
cli-doctor-comparison-given-up-fix = { $orvane } llm-test --server
cli-doctor-more-work-waits = { $count } more piece(s) of work for the language model have failed.
cli-doctor-more-work-waits-fix = { $orvane } status --json
cli-doctor-history-failing = Changes of pages do not get into the history in { $path }: { $reason }
cli-doctor-history-failing-fix = Mend that, then run `{ $orvane } commit`.
cli-doctor-file-left-out = { $path } is no part of the memory's history: { $reason }
cli-doctor-file-left-out-fix = Change or move the file. It is taken in by itself then.
cli-doctor-more-left-out = { $count } more file(s) are left out of the history.
cli-doctor-more-left-out-fix = { $orvane } status --json
cli-doctor-database-damaged = The database is damaged: { $reason }
cli-doctor-database-damaged-fix = Put it aside and start anew: `{ $command }`. Projects and pages come back from wiki/ by themselves; what agents reported stays in the folder put aside.
cli-doctor-much-reclaimable = { $size } of the database's file are empty room.
cli-doctor-much-reclaimable-fix = { $orvane } compact --confirm
cli-doctor-writes-waiting = { $count } changes wait for the database, which is nearly as many as may: soon agents are refused.
cli-doctor-writes-waiting-fix = Look whether the disk is slow or full, and what the server's log says.
cli-doctor-index-incomplete = Searches by words miss { $count } page(s): the index lacks them.
cli-doctor-index-incomplete-fix = { $orvane } compact --confirm
cli-doctor-files-unread = { $count } page(s) of the wiki are still being read, and searches do not find them yet.
cli-doctor-files-unread-fix = Wait a moment.
cli-doctor-file-fault = { $path }: { $reason }
cli-doctor-file-fault-fix = Mend the file. It is read by itself then.
cli-doctor-file-gone = { $path } is gone, but no commit deletes it, so agents still read the page.
cli-doctor-file-gone-fix = `{ $orvane } restore-page` brings it back from one of `{ $orvane } checkpoints`, `{ $orvane } delete-page` deletes the page.
cli-doctor-more-file-faults = { $count } more file(s) of the wiki are not what their pages say.
cli-doctor-more-file-faults-fix = { $orvane } status --json
cli-doctor-data-shared = Other accounts of this machine may write into { $path }, and read what you tell your agents.
cli-doctor-data-shared-fix = { $command }
cli-doctor-no-agents = No agent reports to orvane.
cli-doctor-no-agents-fix = { $orvane } setup
cli-doctor-not-connected = { $product } is here, but does not report to orvane.
cli-doctor-not-connected-fix = { $orvane } setup --agent { $agent }
cli-doctor-settings-broken = { $product } can't read its settings { $path }: { $reason }
cli-doctor-settings-broken-fix = Correct the file by hand, then run `{ $orvane } doctor` again.
cli-doctor-settings-broken-with-backup = { $product } can't read its settings { $path }: { $reason }
cli-doctor-settings-broken-with-backup-fix = { $command }
cli-doctor-hooks-off = { $product } runs no hooks: `{ $setting }` says so in { $path }.
cli-doctor-hooks-off-fix = { $command }
cli-doctor-hooks-disabled = { $product } runs no hooks: `{ $setting }` says so in { $path }.
cli-doctor-hooks-disabled-fix = Take `{ $setting }` out of that file.
cli-doctor-hooks-without-program = The hooks of { $product } start { $program }, which is gone.
cli-doctor-hooks-without-program-fix = { $orvane } install-hooks --agent { $agent } --apply
cli-doctor-hooks-twice = { $product } has orvane's hooks twice in { $path }, and reports everything twice.
cli-doctor-hooks-twice-fix = { $orvane } install-hooks --agent { $agent } --apply
cli-doctor-hooks-in-two-files = { $product } has orvane's hooks in { $path } and in { $other }, and may report everything twice.
cli-doctor-hooks-in-two-files-fix = { $orvane } uninstall --only hooks --config-file { $file } --apply --yes
cli-doctor-hooks-beside-plugin = { $product } has orvane's hooks in { $path } and a plugin that brings its own.
cli-doctor-hooks-beside-plugin-fix = { $command }
cli-doctor-hooks-elsewhere = { $product } reports to { $url }, where no server answers. Yours belongs at { $own }.
cli-doctor-hooks-elsewhere-fix = { $orvane } install-hooks --agent { $agent } --server-url { $own } --apply
cli-doctor-hooks-away = { $product } reports to { $url }, which does not answer. What it reports is kept until that server does.
cli-doctor-hooks-away-fix = Start it there, or check the network. To report to this machine instead: { $orvane } install-hooks --agent { $agent } --server-url { $own } --apply
cli-doctor-hooks-with-others = { $product } reports to { $url }, and not to { $own }.
cli-doctor-hooks-with-others-fix = For the memory of { $own } instead: `{ $orvane } install-hooks --agent { $agent } --server-url { $own } --apply`, and the same of `install-mcp --client { $agent }`
cli-doctor-no-tools = { $product } reports to orvane, but has none of its tools to look things up.
cli-doctor-no-tools-fix = { $orvane } install-mcp --client { $agent } --apply
cli-doctor-tools-without-program = The MCP entry of { $product } starts { $program }, which is gone.
cli-doctor-tools-without-program-fix = { $orvane } install-mcp --client { $agent } --apply
cli-doctor-tools-elsewhere = The MCP entry of { $product } leads to { $url }, where no server answers. Yours belongs at { $own }.
cli-doctor-tools-elsewhere-fix = { $orvane } install-mcp --client { $agent } --server-url { $own } --apply
cli-doctor-tools-apart = { $product } reports to { $own }, but its tools look things up at { $url }, another server.
cli-doctor-tools-apart-fix = { $orvane } install-mcp --client { $agent } --server-url { $own } --apply
cli-doctor-tools-away = The MCP entry of { $product } leads to { $url }, which does not answer.
cli-doctor-tools-away-fix = Start it there, or check the network. For the memory of this machine instead: { $orvane } install-mcp --client { $agent } --server-url { $own } --apply
cli-doctor-codex-trust = Codex skips { $count } of orvane's hooks until you trust them.
cli-doctor-codex-trust-fix = Start `codex` and agree to trust them, or type /hooks there.
cli-doctor-marker-broken = { $path } can't be understood: { $reason }. Until it can, what agents do with files here is kept without its content.
cli-doctor-marker-broken-fix = Correct the file, then run `{ $orvane } doctor` again.
cli-doctor-marker-conflicting = { $path } names the project in a form that agents' hooks read in another way, so their work may land elsewhere.
cli-doctor-marker-conflicting-fix = Write `project = "name"` (and `workspace = "name"`) on lines of their own, above the first [table].
cli-doctor-capture-owner = ORVANE_CAPTURE_OWNER is set: agents started here report nothing, since another program is expected to do it.
cli-doctor-capture-owner-fix = If there is no such program: unset ORVANE_CAPTURE_OWNER
cli-doctor-project-unknown = The memory knows no project { $project } in the workspace { $workspace }.
cli-doctor-project-unknown-fix = Check the name. The project of this directory is found without one: { $orvane } doctor
cli-doctor-project-ambiguous = Several projects of { $workspace } answer to the name { $project }.
cli-doctor-project-ambiguous-fix = { $command }
cli-doctor-muse-two-maps = { $path } has both `mcpServers` and `mcp_servers`, so Muse ignores every MCP server.
cli-doctor-muse-two-maps-fix = Move all servers into one of the two.
cli-doctor-muse-no-version = { $path } has no `schema_version`, so no command of Muse starts.
cli-doctor-muse-no-version-fix = { $orvane } install-hooks --agent muse --apply
cli-doctor-hermes-not-allowed = Hermes (profile { $profile }) skips orvane's hooks for { $events }: nobody has approved them.
cli-doctor-hermes-not-allowed-fix = { $command }
cli-doctor-agentmemory-server = { $path } still starts agentmemory, as `{ $place }`. Its `memory_consolidate` is not orvane's.
cli-doctor-agentmemory-server-fix = Take that entry out of the file.
cli-doctor-agentmemory-rules = { $path } tells agents to use agentmemory (lines { $first } to { $last }), whose tools are gone.
cli-doctor-agentmemory-rules-fix = Delete those lines. `{ $orvane } install-instructions` writes orvane's own.

cli-auth-github-token-client-id-issuer-do-not-apply-to-auth-login-openai-oauth = --github-token / --client-id / --issuer do not apply to `auth login openai-oauth`
cli-auth-github-token-applies-only-to-auth-login-copilot = --github-token applies only to `auth login copilot`
cli-auth-issuer-is-required-for-auth-login-oidc-device = --issuer is required for `auth login oidc-device`
cli-auth-client-id-is-required-for-auth-login-oidc-device = --client-id is required for `auth login oidc-device`
cli-auth-issuer-applies-only-to-auth-login-oidc-device = --issuer applies only to `auth login oidc-device`
cli-auth-open-this-url-complete = Open this URL: { $value0 }
cli-auth-enter-code = Enter code: { $value0 }
cli-auth-waiting-for-authorization = Waiting for authorization...
cli-auth-copilot-logged-out = copilot: logged out
cli-auth-oidc-device-logged-out = oidc-device: logged out
cli-auth-openai-oauth-logged-out = openai-oauth: logged out
cli-auth-token-file = token file: { $value0 }
cli-auth-openai-oauth-not-logged-in = openai-oauth: not logged in
cli-auth-openai-oauth-logged-in = openai-oauth: logged in
cli-auth-account-account-id = account: { $value0 }
cli-auth-expires-in = expires in: { $value0 }
cli-auth-copilot-not-logged-in = copilot: not logged in
cli-auth-copilot-not-logged-in-cached-token-expired-and-no-refreshable-github-token-s = copilot: not logged in (cached token expired and no refreshable GitHub token stored)
cli-auth-copilot-cached-token-valid-no-github-token-stored-for-refresh = copilot: cached token valid (no GitHub token stored for refresh)
cli-auth-copilot-logged-in = copilot: logged in
cli-auth-github-token-expires-in = github token expires in: { $value0 }
cli-auth-cached-copilot-token-expires-in = cached copilot token expires in: { $value0 }
cli-auth-api-base-api-base-url = api base: { $value0 }
cli-auth-oidc-device-not-logged-in = oidc-device: not logged in
cli-auth-oidc-device-logged-in = oidc-device: logged in
cli-auth-issuer-issuer = issuer: { $value0 }

cli-column-id = ID
cli-column-label = LABEL
cli-column-status = STATUS
cli-column-preview = PREVIEW
cli-column-project = PROJECT
cli-column-username = USERNAME
cli-column-name = NAME
cli-column-role = ROLE
cli-column-level = LEVEL

cli-user-creating = creating human user
cli-user-listing = listing users
cli-user-resetting-password = resetting password
cli-user-disabling = disabling user
cli-user-enabling = enabling user
cli-user-patching = patching user
cli-user-created = ✓ created user '{ $user }'
cli-user-reset-password = ✓ reset password for user '{ $user }'
cli-user-name = { "  " }name:  { $name }
cli-user-email = { "  " }email: { $email }
cli-user-role = { "  " }role:  { $role }
cli-user-valid-key = A key of theirs goes on working. If somebody else may have made it: orvane api-key revoke { $key }
cli-user-store-now = Store this temporary password now — it will NOT be shown again. The user must change it on next login.
cli-user-none = (no registered users)
cli-user-confirm-password = Reset password for user '{ $user }'? Their current password stops working immediately. (y/N)
cli-user-confirm-disable = Disable user '{ $user }'? (y/N)
cli-user-disabled = ✓ disabled user '{ $user }'
cli-user-enabled = ✓ enabled user '{ $user }'
cli-user-updated = ✓ updated user '{ $user }' ({ $status })

cli-api-key-creating = creating API credential
cli-api-key-listing = listing API credentials
cli-api-key-rotating = rotating API credential
cli-api-key-revoking = revoking API credential
cli-api-key-created = ✓ created API key '{ $id }' ({ $label })
cli-api-key-rotated = ✓ rotated API key '{ $id }' ({ $label })
cli-api-key-store-now = Store this token now — it will NOT be shown again.
cli-api-key-none = (no API credentials)
cli-api-key-confirm-rotate = Rotate API key '{ $id }'? Existing clients using the old secret will 401 immediately. (y/N)
cli-api-key-confirm-revoke = Revoke API key '{ $id }'? (y/N)
cli-api-key-revoked = ✓ revoked API key '{ $id }'

cli-grant-every-project = every project of { $workspace }
cli-grant-unchanged = { $user } already holds { $level } on { $target }; nothing changed.
cli-grant-given = { $user } now holds { $level } on { $target }.
cli-grant-changed = { $user }: { $previous } -> { $level } on { $target }.
cli-grant-revoked = { $user } no longer holds anything on { $target }.
cli-grant-still-held = { $user } still holds { $level } on { $target }. To take that too: `{ $command }`
cli-grant-nothing-held = { $user } held nothing on { $target }; nothing changed.
cli-grant-listing = listing grants
cli-grant-none = (no grants)
cli-grant-none-hint = Open projects admit every user regardless; a restricted project with no grants admits only root.

cli-project-setting-access = setting project access
cli-project-init-wants-terminal = `orvane project init` needs an interactive terminal
cli-project-init-exists = { $path } already exists; refusing to overwrite it
cli-project-init-workspace = Workspace
cli-project-init-project = Project
cli-project-init-question = { $what } [{ $usual }]: { "" }
cli-project-init-no-name = Enter a non-empty name without '/', '\', spaces or control characters.
cli-project-init-created = Created { $path }.
cli-project-init-commit = Commit it so every checkout and worktree of this repository routes the same way.
cli-project-access-changed = { $project } is now { $mode } (was { $previous }).
cli-project-access-unchanged = { $project } was already { $mode }; nothing changed.
cli-project-without-access = These people have worked in { $project } and hold no grant, so they are now refused:
cli-project-grant-hint = Grant the ones who should keep access: orvane user grant --user <name> --workspace { $workspace } --project { $project } --level write

cli-planned-question = Go on? [y/N]
cli-planned-preview = (dry run; nothing was written){ "\u000A" }Re-run with --confirm to apply:{ "\u000A" }{ "\u000A" }  { $command }
cli-project-warning = orvane: warning: { $warning }
cli-project-new-readers = From then on these people may read it, too: { $people }
cli-project-former-readers = These people may not read it any more: { $people }
cli-list-projects-context = listing the projects
cli-list-projects-none = No projects found.
cli-rename-project-context = renaming the project
cli-rename-project-would = Would rename { $workspace }/{ $from } → { $workspace }/{ $to } ({ $pages } pages).
cli-rename-project-done = Renamed { $workspace }/{ $from } → { $workspace }/{ $to } ({ $pages } pages now under the new name).
cli-move-project-context = moving the project
cli-move-project-would-move = Would move { $from } → { $to }: { $pages } pages and { $sessions } sessions, with their history.
cli-move-project-would-merge = Would merge { $from } into { $to }, which is there already: { $pages } pages and { $sessions } sessions, with their history.
cli-move-project-moved = Moved { $from } → { $to }: { $pages } pages and { $sessions } sessions, with their history.
cli-move-project-merged = Merged { $from } into { $to }: { $pages } pages and { $sessions } sessions, with their history.
cli-move-project-conflicts = { $count } path conflict(s):
cli-move-project-refusal = Nothing was moved. Re-run with --confirm to proceed:{ "\u000A" }{ "\u000A" }  { $command }
cli-merge-project-context = merging the projects
cli-merge-project-source-needed = exactly one of --from or --from-project-id is required
cli-merge-project-target-needed = exactly one of --into or --into-project-id is required
cli-merge-project-would = Would merge { $from } -> { $into }: { $versions } page versions, { $sessions } sessions, { $observations } observations, { $handoffs } handoffs, { $workstreams } workstreams, { $conflicts } page conflicts.
cli-merge-project-done = Merged { $from } -> { $into }: { $versions } page versions, { $sessions } sessions, { $observations } observations, { $handoffs } handoffs, { $workstreams } workstreams, { $conflicts } page conflicts.
cli-repair-split-context = joining the two projects of the checkout
cli-repair-split-done = Joined: { $workspace }/{ $project } now owns { $identity }; the empty project is kept as { $workspace }/{ $archived }.
cli-purge-project-context = purging the project
cli-purge-project-would = Would purge { $project }: { $pages } pages, { $sessions } sessions, { $observations } observations, { $handoffs } handoffs, { $embeddings } embeddings, { $workstreams } workstreams, { $runs } managed runs.
cli-purge-project-done = Purged { $project }: { $pages } pages, { $sessions } sessions, { $observations } observations, { $handoffs } handoffs, { $embeddings } embeddings, { $workstreams } workstreams, { $runs } managed runs.
cli-purge-project-refusal = purge-project is destructive and irreversible.{ "\u000A" }Re-run with --confirm to proceed:{ "\u000A" }{ "\u000A" }  { $command }
cli-purge-project-unnamed = warning: purge-project --confirm without --project or --project-id is deprecated and will be refused in a later version. This directory resolves to { $project }; to name it: { $command }
cli-purge-session-context = purging the session
cli-purge-session-no-id = `--session-id { $id }` is not a UUID. Pass the full `sessions.id` value; a prefix or a workstream id will not match.
cli-purge-session-would = Would purge session from { $project }: { $observations } observations, { $handoffs } handoffs, { $pages } pages, { $runs } auto-improve runs.
cli-purge-session-done = Purged session from { $project }: { $observations } observations, { $handoffs } handoffs, { $pages } pages, { $runs } auto-improve runs.
cli-purge-session-refusal = purge-session is destructive and irreversible.{ "\u000A" }Re-run with --confirm to proceed:{ "\u000A" }{ "\u000A" }  { $command }
cli-purge-other-observations = Plus { $count } observations in other projects via their sessions.
cli-purge-other-handoffs = Plus { $count } handoffs in other projects that will lose their session reference (set to NULL, not deleted).
cli-purge-files-left = Gone from the database and the search index. Warning: the wiki's files or its history still hold it, as another program is at work there. The server tries again every minute, and `orvane commit` says what is in the way.
cli-purge-compacted = Database compacted: freed bytes reclaimed.
cli-purge-gone = Gone from the database, the search index, the wiki and its history. Backups and clones that you have made still hold it. Add --compact to give the freed room back to the disk.
cli-move-session-context = moving the session
cli-move-session-would = Would move session { $session } from { $from } to { $to }:
cli-move-session-done = Moved session { $session } from { $from } to { $to }:
cli-move-session-would-all = Would move { $moved } of { $total } session(s) from { $from } to { $to }:
cli-move-session-done-all = Moved { $moved } of { $total } session(s) from { $from } to { $to }:
cli-move-session-new-project = would create project { $project } (absent; created on --confirm)
cli-move-session-counts = { $observations } observations, { $handoffs } handoffs, { $jobs } consolidation jobs, { $runs } auto-improve runs; page: { $page } ({ $versions } versions)
cli-move-session-gathered = All that the session left comes to { $to }, from each of these projects. Moving it back later does not divide it again:
cli-reorg-context = moving sessions to the projects of their directories
cli-reorg-nothing = All sessions are already in the correct per-cwd project; nothing to do.
cli-reorg-would = { $count } session(s) would be moved:
cli-reorg-done = Moved { $count } session(s) with { $observations } observations to { $projects } project(s).
cli-audit-contamination-context = looking for misplaced sessions
cli-audit-contamination-nothing = No structural contamination found (no session mis-bucketed by cwd, no project name collisions).
cli-audit-contamination-found = Contamination audit: { $sessions } session(s) mis-bucketed, { $projects } project(s) with a colliding name.
cli-audit-contamination-session = { "  " }session { $session } landed in { $project } but its cwd ({ $directory }) resolves to project { $expected }; `orvane reorg` moves it
cli-audit-contamination-project = { "  " }project { $project }: { $pages } page(s), { $sessions } session(s); collides with { $others }. Add a `.orvane.toml` marker or run `merge-project`.
cli-column-workspace = WORKSPACE
cli-column-project-id = PROJECT ID
cli-column-pages = PAGES
cli-column-last-updated = LAST UPDATED
cli-column-session = SESSION
cli-column-observations = OBSERVATIONS
cli-column-handoffs = HANDOFFS
cli-column-page = PAGE
cli-column-directory = DIRECTORY

cli-message-context = talking to the mailbox
cli-message-unknown-project = Messages go from one project to another, and both must be known here: `orvane list-projects` lists them.
cli-message-sent = Sent message { $id } from { $from } to { $to }.
cli-message-none = No pending { $box } messages for { $workspace }/{ $project }.
cli-message-pending = Pending { $box } messages for { $workspace }/{ $project } (oldest first):
cli-message-no-subject = (no subject)
cli-message-popped = Popped message { $id } for { $workspace }/{ $project }.
cli-message-unreadable-project = a project that you cannot read
cli-message-from = { "  " }from: { $project } (agent: { $agent })
cli-message-sent-by = { "  " }sent by: { $user }
cli-message-edited-by = { "  " }changed while it waited by: { $user }
cli-message-subject = { "  " }subject: { $subject }
cli-message-nature = { "  " }nature: { $nature }
cli-message-created = { "  " }created: { $time }
cli-message-evidence = evidence: { $evidence }
cli-message-inbox-empty = No pending messages in { $workspace }/{ $project }'s inbox.
cli-message-cancel-what = message cancel requires exactly one of --id <MESSAGE_ID> or --all
cli-message-cancelled =
    { $count ->
        [one] Cancelled { $count } message in { $workspace }/{ $project }.
       *[other] Cancelled { $count } messages in { $workspace }/{ $project }.
    }

cli-run-no-directory = could not read the current directory; change into the directory of your project
cli-run-unknown-agent = invalid value '{ $name }' for harness; expected one of: { $names }, or any `claude*` spelling
cli-run-missing-program = managed { $harness } executable `{ $program }` was not found in the host PATH; install it or pass `--executable`.
cli-run-how-to-install = Its maker's way to install it: `{ $command }`
cli-run-no-wrapper = orvane: no `{ $name }` executable found on PATH; running plain `{ $harness }`. To use a wrapper, put it on PATH or pass `--executable <path>`.
cli-run-env-no-value = invalid value '{ $entry }' for --env; expected KEY=VALUE
cli-run-env-no-name = invalid value '{ $entry }' for --env; KEY must not be empty
cli-run-env-blank-in-name = invalid value '{ $entry }' for --env; KEY must not contain whitespace
cli-run-unknown-profile = unknown run profile { $name }; defined profiles: { $names }
cli-run-no-profiles =
    unknown run profile { $name }; none are defined. Add to your config.toml:

    { "  " }[run.profiles.{ $key }.env]
    { "  " }CLAUDE_CONFIG_DIR = "/absolute/path"
cli-run-not-started = opening managed workstream; the agent was not started
cli-run-without-server = orvane: nothing answers at { $server }. { $agent } starts all the same; what is said now is saved with the next `orvane run`, or by `orvane recover`.
cli-run-server-out-of-reach = orvane: { $server } is out of reach: { $error }. { $agent } starts all the same; what is said now is saved when that works again, with the next `orvane run` or by `orvane recover`.
cli-run-server-in-trouble = orvane: the server can't keep this conversation now: { $error }. { $agent } starts all the same; what is said is saved when that works again, with the next `orvane run` or by `orvane recover`.
cli-run-not-saved = orvane: this conversation is not on the server yet ({ $error }). The next `orvane run` saves it, or `orvane recover`.
cli-run-saved-later = orvane: the server is away, so this conversation is saved with the next `orvane run`, or by `orvane recover`.
cli-run-no-session = orvane: no session of { $agent } was found, so nothing was saved. Connect it with `orvane install-hooks --agent { $name } --apply`.
cli-run-hidden-session = orvane: no session of { $agent } was found, so nothing was saved. If `{ $program }` sets { $variable }, let orvane know it too: `orvane run --env { $variable }=<folder> ...`, or a profile of `orvane run`.
cli-run-no-session-here = orvane: no session of { $agent } was found in this checkout, so nothing was saved.
cli-run-still-waits = orvane: a conversation with { $agent } in { $directory } is not on the server yet ({ $error })
cli-run-other-server = it belongs to { $server }, and this checkout uses another server now. `ORVANE_SERVER_URL={ $server } orvane recover` brings it there
cli-recover-journal =
    { $pending ->
        [one] { "  " }journal: { $pending } entry awaits recovery ({ $degraded } degraded launch(es), { $unfinished } failed transcript import(s))
       *[other] { "  " }journal: { $pending } entries await recovery ({ $degraded } degraded launch(es), { $unfinished } failed transcript import(s))
    }
cli-recover-run = { "  " }[{ $kind }] { $harness } { $session } in { $workspace }/{ $project } — { $outcome }
cli-recover-run-events = { " " }({ $events } events)
cli-recover-no-session = (no session id)
cli-recover-server-away = nothing answers at { $server }
cli-recover-summary =
    { $runs ->
        [one] recovered { $events } event(s) across { $runs } journal entry; { $failed } failed; { $remaining } remain
       *[other] recovered { $events } event(s) across { $runs } journal entries; { $failed } failed; { $remaining } remain
    }
cli-recover-try-again = failed entries stay journaled with their reason; fix the cause and re-run `orvane recover` (re-running is safe — imports dedup)
cli-workstreams-heading = Managed workstreams for { $project }:
cli-workstreams-none = No managed workstreams for this checkout.
cli-workstreams-no-linked-harnesses = no linked harnesses
cli-rename-workstream-no-name = --to was passed empty; specify the new workstream name
cli-rename-workstream-no-workstream = pass --from NAME or --workstream-id ID to choose the workstream to rename
cli-rename-workstream-unknown = no workstream of this checkout is called so. `orvane workstreams` lists them
cli-rename-workstream-done = Renamed workstream '{ $from }' to '{ $to }'.
cli-rename-workstream-same = Workstream '{ $to }' already has that name.
cli-workstream-search-before-with-query = before_sequence cannot be combined with a text query
cli-workstream-search-event = ## Event { $sequence } | { $agent } | { $label }
cli-workstream-search-source-record = Source record: { $id }
cli-workstream-search-provenance = Provenance: { $metadata }
cli-workstream-search-tool-call = historical tool call (completed evidence)
cli-workstream-search-tool-result = historical tool result (completed evidence)
cli-workstream-search-compaction = native compaction
cli-workstream-search-checkpoint = repository checkpoint
cli-workstream-search-annotation = import note
cli-workstream-search-message = message
cli-workstream-search-nothing = No matching managed-workstream events.
cli-run-arguments-need-agent = native harness arguments require an explicit harness; try `orvane run codex ...`
cli-run-misplaced-option = orvane: { $option } went to { $agent }. Options of orvane stand before that name: `orvane run { $option } <value> { $agent }`
cli-run-needs-agent = --executable requires an explicit harness; try `orvane run --executable <path> codex`
cli-run-no-programs = checkout-local sessions were found, but their harness executables are not available in the host PATH: { $names }
cli-run-no-agent = no session of an agent was found for this directory; start one explicitly, with `orvane run claude` for example
cli-run-connecting = orvane: first managed launch of { $harness } here — wiring its orvane hooks + MCP so capture and recall work (disable with --no-autowire or ORVANE_RUN_AUTOWIRE=false).
cli-run-local-hooks = orvane: project-scoped orvane hooks found at { $path }; not wiring the user-level { $agent } settings on top of them.
cli-run-no-hooks = orvane: could not auto-install { $harness } hooks ({ $error }); continuing launch. Wire them manually with `orvane install-hooks --agent { $agent } --apply`.
cli-run-no-tools = orvane: could not auto-install the { $harness } MCP server ({ $error }); continuing launch. Wire it manually with `orvane install-mcp --client { $agent } --apply`.
cli-run-menu-heading = orvane: { $harness } exited successfully in workstream '{ $workstream }'.
cli-run-menu-keeps = A switch keeps this workstream, its options and the same jail.
cli-run-menu-switch = { "  " }{ $number }) switch to { $name }
cli-run-menu-again = { "  " }r) run { $harness } again
cli-run-menu-quit = { "  " }q) quit (default)
cli-run-menu-prompt = Select [q]:
cli-run-menu-invalid = Choose a listed number, r, or q.
cli-continue-going-on = continuing { $project } in { $directory }
cli-continue-nothing = no managed checkout is linked for this server yet; launch one with `orvane show` or `orvane run <harness>` first
cli-continue-nothing-usable = no linked checkout is still usable ({ $count } skipped); pick one explicitly with `orvane show`
cli-resume-going-on = resuming workstream '{ $workstream }' with harness '{ $harness }' in { $project } at { $directory }
cli-resume-nothing-here = no managed workstreams for the current checkout ({ $project }); launch one here with `orvane run <harness>` first
cli-resume-nothing = no managed workstreams are available ({ $reason }); launch one with `orvane run <harness>` first
cli-resume-none-saved = no local managed checkout has a saved workstream yet
cli-resume-all-skipped =
    { $count ->
        [one] { $count } local checkout could not be queried
       *[other] { $count } local checkouts could not be queried
    }
cli-resume-no-match = no workstreams match '{ $search }' in any local checkout
cli-resume-no-match-here = no workstreams match '{ $search }' in the current checkout
cli-resume-other-workspace = current checkout belongs to { $project }, not workspace '{ $workspace }'
cli-resume-other-server = this checkout now selects a different server; run `orvane run` there to link it before resuming
cli-resume-needs-terminal = `orvane resume` needs a terminal; use `orvane workstreams` to list a checkout in scripts
cli-run-sessions-heading = orvane: no { $harness } session is linked to workstream '{ $workstream }'. Previous sessions for this checkout:
cli-run-sessions-entry = { "  " }{ $number }) { $session } (updated { $age })
cli-run-sessions-new = { "  " }0) Start a new { $harness } session
cli-run-sessions-prompt = Select [1]:
cli-run-sessions-invalid = Enter 0 through { $count }.
cli-run-fresh-conflict = --fresh cannot be combined with a native session, resume, continue, or fork selector
cli-run-fresh = orvane: starting a fresh { $harness } session in workstream '{ $workstream }'
cli-run-session-gone = orvane: linked { $harness } session { $session } is missing from its native store; starting fresh and repointing workstream '{ $workstream }' after the new session is established
cli-run-newest-session = orvane: this checkout's newest { $harness } session is { $session } (updated { $age }); to continue it instead, stop this fresh session and run the same command again with `{ $words }` right after `{ $harness }`
cli-run-newest-long-session = orvane: this checkout's newest { $harness } session is { $session } (updated { $age }); to continue it instead, stop this fresh session and resume that one by its id
cli-run-continues = orvane: continuing newest checkout-local { $harness } session { $session }
cli-run-other-store = linked { $harness } session { $session } was launched under { $then } but this launch resolves { $now }; relaunch with the same { $variable } (or the same `orvane run --profile`) to resume it, or pass --fresh to start a new session
cli-run-other-environment = linked { $harness } session { $session } was launched under { $then } but this launch resolves { $now }; relaunch from the original environment (or the same `orvane run --profile`) to resume it, or pass --fresh to start a new session
cli-run-without-history = orvane: could not prepare the previous { $agent } session history ({ $error }); continuing with the portable workstream packet
cli-run-no-history = the linked session is unavailable in this client's native stores: no checkout-local native session matched
cli-run-attaches = orvane: Claude session { $session } is still running in the background; attaching to it (`claude attach { $handle }`). Native arguments and the workstream context packet do not reach an attached session
cli-run-moved = orvane: Claude session { $session } continued in background session { $next }; the workstream now follows it
cli-run-told-again = orvane: acknowledging managed context; the context may be delivered again on the next { $harness } run
cli-run-saved = orvane: workstream '{ $workstream }' saved { $count } new event(s)
cli-run-cleared = orvane: Claude session { $session } was cleared into session { $next }; the workstream now follows it
cli-run-finalized = orvane: finalized the { $agent } session { $session }
cli-run-not-finalized = orvane: could not finalize the { $agent } session { $session } ({ $error }); run `{ $command }`
cli-run-kiro-engines = Kiro session { $session } exists in both incompatible engine stores; use --fresh with an explicit --agent-engine v2 or --v3
cli-run-kiro-at-home = orvane: Kiro v3 stored this session under the default home despite custom KIRO_HOME; using the default home for this resume
cli-run-no-folder = orvane: this conversation is not saved, since the data directory can't be written ({ $error })
cli-run-not-told = orvane: { $agent } was not told what others did here, since its hooks don't reach { $server }. `orvane doctor` says why.
cli-run-busy = another agent works in this workstream, so yours was not started. Begin another one with `orvane run --new <name>`, or take this one over with `--force-unlock` if that agent is gone.
cli-run-bad-workstream-name = a workstream can't be called '{ $name }': its name has 1 to 128 characters, in one line and without slashes
cli-run-new-project = orvane: '{ $project }' is a new project. `orvane list-projects` shows those that you have.
cli-run-no-workstream = no workstream of this checkout is called so; the agent was not started. `orvane workstreams` lists them, and `--or-new` begins it.
cli-run-no-project = no project has this id there; the agent was not started. `orvane list-projects` shows them all.
cli-http-launch-endpoint-hint = The configured endpoint { $value0 } did not return orvane's expected health response. Another service may be using this address, or the server URL or proxy routing may be incorrect. Check which process owns the port and verify the configured server URL (including its base path). Use a free port for orvane and update its clients consistently, or move the conflicting service; then run `orvane setup` for a local installation. The HTTP error below is the original launch failure.
cli-http-launch-route-hint = The endpoint { $value0 } returned the expected health JSON, but rejected the managed-workstream request. Check that the server supports managed workstreams and that the proxy forwards this route and HTTP method. The HTTP error below is the original launch failure.
cli-http-launch-response-hint = The endpoint { $value0 } returned the expected health JSON, but the CLI could not read the managed-workstream response. The operation may have completed. Inspect the server or proxy response before retrying. Original response details follow.
cli-run-created = orvane: created workstream { $workstream }
cli-run-selected = orvane: selected existing workstream { $workstream }
cli-run-busy-for-now = orvane: another launcher owns this workstream; waiting briefly in case it is finalizing
cli-run-waiting-for-lease = orvane: the workstream is held by { $owner } until { $until } — usually a launcher that exited without releasing it. Waiting { $seconds }s for that lease to lapse (Ctrl-C to abort; `--new <name>` starts a separate workstream).
cli-run-still-held = the workstream is still held: its owner renewed the lease, so another launcher is running there; stop it, or pass `--new <name>` for a separate workstream
cli-run-interrupted = orvane: managed run interrupted before the agent started
cli-run-not-given-back = orvane: releasing the managed workstream after a launcher failure; the orphaned lease will expire automatically within 90 seconds
cli-run-heartbeat-refused = orvane: managed workstream heartbeat rejected: { $error }; retrying quietly
cli-run-heartbeat-unanswered = orvane: server unavailable; managed workstream heartbeat will retry quietly
cli-run-heartbeat-restored = orvane: server connection restored; managed workstream heartbeat resumed
cli-run-more-troubles = orvane: ({ $count } more managed workstream notices while the harness ran)
cli-run-projects-heading = This checkout's project name is ambiguous. Select the existing project to use:
cli-run-projects-entry = { "  " }{ $number }. { $project }  [{ $id }]
cli-run-projects-more = More matches exist; use --project-id if your project is not shown.
cli-run-projects-prompt = Select a number, or Enter to cancel:
cli-run-projects-cancelled = project selection cancelled; no managed run was opened
cli-run-projects-ambiguous = project name is ambiguous; rerun with --project-id <id>. Authorized choices: { $choices }
cli-run-projects-none = no writable project candidates are available; ask the operator for an authorized project ID and use --project-id <id>
cli-run-projects-listing = listing authorized project candidates; upgrade the server if this endpoint is unavailable
cli-run-projects-gone-heading = The project that was chosen for this checkout is gone. Select the existing project to use:
cli-run-projects-gone = the project that was chosen for this checkout is gone; rerun with --project-id <id>. Authorized choices: { $choices }
cli-run-project-needs-server = this checkout works in a project that was chosen by its id, and the server that has it is away; the agent was not started
cli-run-project-not-confirmed = the server did not confirm project-ID selection; upgrade the server before launching
cli-run-project-of-former = orvane: another repository lies here than the one for which { $project } was chosen, so its own project is taken. --project-id { $project_id } chooses that one again
cli-run-project-not-remembered = orvane: could not remember the project ID ({ $error }); use --project-id { $project_id } next time
cli-run-yolo-warning = ⚠  --yolo runs every tool call with no confirmation. An agent can delete
cli-run-yolo-dangers = { "   " }files, run any command, and reach the network unsupervised.
cli-run-yolo-proceed = { "   " }Proceed? [Y/n]
cli-run-yolo-jail = 🔒 boxkeep is installed. Re-run this session inside it? [Y/n]
cli-run-yolo-refused = aborted: --yolo not confirmed
cli-jail-missing = --jail: boxkeep is not usable on this host (it needs `boxkeep` plus its sandbox backend, bwrap); refusing to run unjailed — drop --jail to run without it
cli-jail-wanted-and-refused = --jail and --no-jail cannot be used together
cli-jail-folders-need-it = --jail-map and --jail-rw-map need a jailed run: add --jail, or --yolo and accept the boxkeep offer
cli-jail-no-key = --jail cannot forward the server bearer loaded from config into the managed harness; use a least-privilege ORVANE_AUTH_TOKEN for this launch, or run without --jail
cli-jail-server-profile = --jail cannot carry this checkout's server profile `{ $name }` into the managed harness: the jailed run cannot read its stored token. Update boxkeep, or run without --jail
cli-jail-no-capture-mode = --jail: this boxkeep cannot be told which checkouts are recorded (--rw-map); update boxkeep, or run without --jail
cli-jail-not-offered = orvane: boxkeep is installed but not offered: { $reason }
cli-jail-own-setting = --jail: `{ $item }` is not available through orvane; run boxkeep directly
cli-jail-unknown-toggle = --jail: unknown toggle `{ $item }`; valid toggles: { $names }, plus `all`, `none`, and a `no-` prefix to force one off
cli-jail-old = --jail: the installed boxkeep does not support --{ $name }; it needs boxkeep { $version } or newer
cli-jail-no-folders = this boxkeep cannot mount extra folders (--map / --rw-map); update boxkeep or drop --jail-map
cli-jail-refused-folder = cannot mount { $folder } in the jail: { $reason }
cli-jail-no-folder = the folder does not exist
cli-jail-not-a-folder = it is not a folder
cli-jail-open-directory = the jail would hold nothing back here: the agent sees { $directory }, and with it { $folder }. Start it in the folder of your project
cli-jail-closed-folder = it would expose { $folder }
cli-jail-checkout = the checkout is already mounted
cli-jail-github = GitHub CLI credentials
cli-jail-github-note = gh config and its token, read-only
cli-jail-aws = AWS credentials
cli-jail-aws-note = ~/.aws, read-only
cli-jail-kube = Kubernetes credentials
cli-jail-kube-note = ~/.kube, read-only
cli-jail-gcloud = Google Cloud credentials
cli-jail-gcloud-note = ~/.config/gcloud, read-only
cli-jail-docker-config = Docker registry credentials
cli-jail-docker-config-note = ~/.docker/config.json, read-only
cli-jail-ssh = SSH keys + agent
cli-jail-ssh-note = ~/.ssh read-only + SSH_AUTH_SOCK; needed for git over SSH
cli-jail-worktree = Linked worktree metadata
cli-jail-worktree-note = writable, so the agent can commit here
cli-jail-docker = Docker socket
cli-jail-docker-note = ⚠ grants host root
cli-jail-gpu = GPU devices
cli-jail-gpu-note = /dev/dri, /dev/nvidia*
cli-jail-display = X11/Wayland display
cli-jail-display-note = GUI apps and the clipboard
cli-jail-pictures = Pictures folder
cli-jail-pictures-note = ~/Pictures, read-only
cli-jail-tailscale = Tailscale socket
cli-jail-tailscale-note = reach your tailnet
cli-jail-title = 🔒 boxkeep: what the agent can reach
cli-jail-hint = (Enter keeps the marks)
cli-jail-folders-title = 🔒 boxkeep: extra folders for the agent
cli-jail-folders-hint = (boxkeep reviews the rest next)
cli-jail-saved = your choices from { $date }
cli-jail-new-rows = new: { $names }
cli-jail-dropped = no longer offered: { $names }
cli-jail-found = found on this machine
cli-jail-pushes-over-ssh = origin pushes over SSH
cli-jail-needed-to-commit = needed to commit here
cli-jail-origin-changed = origin pushes over SSH since the last time
cli-jail-no-ssh = SSH keys stay outside: since the last time the address of `origin` has turned to SSH, and an agent in the sandbox can do that. If it was you, say `--jail=ssh` once.
cli-jail-new-settings = { $file } decides what the agent can reach, and is new or has changed since the last time. Look at it, then start again
cli-jail-new = new
cli-jail-extra-folders = Extra folders:
cli-jail-no-extra-folders = none
cli-jail-keys = numbers flip · f folders · all · none · reset · Enter go
cli-jail-keys-of-rows = numbers flip · all · none · reset · Enter go
cli-jail-keys-of-folders = f folders · reset · Enter go
cli-jail-no-folder-keys = this boxkeep cannot mount extra folders; update it to use `f`
cli-jail-unclear = `{ $item }` is not a row number between 1 and { $rows }; press Enter to accept, or type numbers, `all`, or `none`
cli-jail-too-unclear = too many unrecognized answers to the boxkeep checklist
cli-jail-not-remembered = orvane: could not remember the jail choices ({ $error }); they apply to this run only
cli-jail-picker-title = 📁 Extra folders for the jail — { $folder }
cli-jail-picker-nothing = { "  " }no matching folders
cli-jail-picker-none = No extra folders selected
cli-jail-picker-chosen = Selected: { $folders }
cli-jail-picker-keys = ↑↓ move · Space select · Ctrl+W ro/rw · Tab open · ← up · Enter done · Esc cancel
cli-jail-picker-typing-keys = Tab complete · → open · Enter select · Esc back
cli-jail-enters = orvane: re-running inside boxkeep ({ $access })
cli-jail-enters-bare = orvane: re-running inside boxkeep with no extra mounts
cli-jail-credentials = credentials: { $names }
cli-jail-capabilities = capabilities: { $names }
cli-jail-forced-off = forced off: { $names }
cli-jail-others-off = everything else in the checklist off
cli-jail-folders = folders: { $names }
cli-jail-project-file = plus the project .boxkeep
cli-jail-reviews-rest = orvane: boxkeep { $version } reviews the rest of the access for { $harness } ({ $network })
cli-jail-forwarded-port = memory server through forwarded port { $port }
cli-jail-full-network = full network, because the memory server is not on this machine
cli-jail-drift = boxkeep's saved access for this project no longer matches this machine: { $reason }. Review it with: { $command }
cli-jail-no-backend = boxkeep cannot start its sandbox on this machine: { $reason }
cli-jail-next-time = Next time, start with the same jail choices:
cli-jail-add-env = add your --env values again
