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
cli-parse-help-hint = Run 'orvane --help' for more information.

cli-config-load-failed = Could not load orvane configuration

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
cli-http-default-server-hint = { "\u000A" }ORVANE_SERVER_URL is NOT set; the CLI defaulted to { $value0 } and nothing answered (refused or timed out). If your server lives on another machine (e.g. a homelab), `export ORVANE_SERVER_URL=http://<server>:49374` and (if auth is on) `export ORVANE_AUTH_TOKEN=<token>` before re-running.
cli-http-request-failed = HTTP request to { $value0 } failed
cli-http-server-response = { $method } { $path }: server returned { $status }: { $detail }
cli-http-server-response-empty = { $method } { $path }: server returned { $status }
cli-http-token-needed = the server accepts no request without its token. Set ORVANE_AUTH_TOKEN to it; `orvane init` keeps it on the server's machine, in the file auth-tokens/default of the data directory.
cli-http-operators-only = this command is for the server's operator, as several people use it. `orvane call` does what your agents may do: `orvane call memory_recent`, for example.
cli-http-unexpected-json = expected a JSON response matching this command; the server returned an incompatible response

cli-help-option-help = Print help
cli-help-option-version = Print version
cli-help-options = Options
cli-help-arguments = Arguments
cli-help-commands = Commands
cli-help-usage = Usage
cli-help-default = default: { $value }

cli-scope-from-marker = orvane: scope { $workspace }/{ $project } ({ $parts } from { $marker })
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

cli-search-no-results-for-query = no results for { $value0 }
cli-search-result-s-for-query = { $value0 } result(s) for { $value1 }:
cli-search-hit = { "  " }{ $value0 }  rank={ $value1 }
cli-search-scoped-hit = { "  " }{ $value0 }/{ $value1 }  { $value2 }  rank={ $value3 }
cli-recent-no-recent-pages = no recent pages
cli-recent-page-s = { $value0 } page(s):

cli-read-page-path = path: { $path }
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
cli-delivery-wants-token = orvane: hook events wait, as { $server } accepts none without its token ({ $detail }). Set ORVANE_AUTH_TOKEN to it; `orvane init` keeps it on the server's machine, in the file auth-tokens/default of the data directory.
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

cli-write-page-blank-path = --path was passed empty; specify the wiki page path to write
cli-write-page-body-not-utf8 = reading body from stdin: the text is not valid UTF-8
cli-write-page-context = writing page via server
cli-write-page-wrote = ✓ wrote { $path } (page_id={ $id }) under { $workspace }/{ $project }

cli-delete-page-blank-path = --path was passed empty; specify the wiki page path to delete
cli-delete-page-context = deleting page via server
cli-delete-page-deleted = ✓ deleted { $path } under { $workspace }/{ $project }
cli-delete-page-nothing = no-op { $path } under { $workspace }/{ $project }
cli-delete-page-would-delete = delete-page --dry-run: would delete { $path } under { $workspace }/{ $project }

cli-restore-page-blank-path = --path was passed empty; specify the wiki page path to restore
cli-restore-page-context = restoring page via server
cli-restore-page-restored = restored { $path } under { $workspace }/{ $project } from { $source } (page_id={ $id })
cli-restore-page-before = pre-restore checkpoint: { $commit }
cli-restore-page-after = restore checkpoint: { $commit }

cli-install-hooks-preview = # { $agent } hooks: merge this into { $path }, or run the command again with --apply. Server: { $url }
cli-install-mcp-preview = # { $client }: merge this into { $path }, or run the command again with --apply

cli-llm-test-server-provider = --- server provider: { $provider } / { $model } ({ $latency } ms) ---
cli-llm-test-model = --- model: { $model } ---
cli-llm-test-usage = --- usage: in={ $input } out={ $output } ---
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
