# Text and error messages the CLI emits in English from code without a Localizer.
# The English value must equal the source format string: `Localizer::diagnostic`
# matches rendered text against it at the display boundary.

diag-healthcheck-timed-out = healthcheck timed out
diag-local-healthcheck-requires-a-bind-address-with-a-non-zero-tcp-port = local healthcheck requires a bind address with a non-zero TCP port
diag-local-healthcheck-does-not-derive-its-target-from-a-hostname-in-bind-use-url-base-url-to-probe-explicitly-or-set-bind-to-an-ip-literal-or-a-wildcard-address = local healthcheck does not derive its target from a hostname in bind; use --url <base-url> to probe explicitly, or set bind to an IP literal or a wildcard address
diag-get-healthz-returned = GET /healthz returned { $status }
diag-healthcheck-url-must-be-an-http-or-https-base-url-with-a-host-and-no-credentials = healthcheck --url must be an http:// or https:// base URL with a host and no credentials
diag-building-http-client = building HTTP client

diag-creating-data-directory = creating data directory { $value0 }
diag-opening-serve-lock = opening serve lock { $value0 }
diag-another-orvane-serve-process-appears-to = another orvane serve process appears to be using { $value0 } ({ $value1 }); two servers on one data directory corrupt wiki and index state — stop the other process, or pass --force if you are certain it is gone
diag-invalid-auth-trusted-proxy-cidrs-entry = invalid [auth].trusted_proxy_cidrs entry { $value0 }: { $value1 }
diag-auth-bearer-token-file-names-which-is = [auth].bearer_token_file names { $value0 }, which is missing or empty; refusing to serve without the bearer token it should hold. Run `orvane auth enable` to create a new one, or restore it from your separate secret backup (`orvane backup` intentionally excludes auth token files).
diag-auth-asks-for-people-to-sign-in = [auth].{ $name } asks for people to sign in with passwords, which this build cannot do yet; remove it to serve programs with tokens only
diag-auth-actor-proxy-bearer-token-requires = [auth].actor_proxy_bearer_token requires [auth].bearer_token so administration keeps a distinct root credential
diag-auth-root-issuer-and-auth-root-subject = [auth].root_issuer and [auth].root_subject must be configured together because an OIDC subject is unique only within its issuer
diag-api-credentials-exist-but-auth-token-pepper = api credentials exist but [auth].token_pepper is missing or blank; restore the original pepper from configuration backup before serving
diag-verifying-the-configured-api-credential-pepper = verifying the configured API credential pepper
diag-auth-token-pepper-does-not-match = [auth].token_pepper does not match the pepper that hashed the restored API credentials; restore the original external config or token_pepper before serving (orvane backup does not archive config files outside the data dir)
diag-binding-the-configured-api-credential-pepper = binding the configured API credential pepper
diag-collides-with-an-existing-api-credential = [auth].{ $name } collides with an existing API credential; configure a distinct secret
diag-users-exist-but-auth-bearer-token = users exist but [auth].bearer_token is missing or blank; configure the original static root bearer token before serving
diag-users-exist-but-auth-token-pepper = users exist but [auth].token_pepper is missing or blank; restore the original pepper from configuration backup before serving
diag-users-exist-but-both-auth-secrets = users exist but [auth].token_pepper and [auth].bearer_token are missing or blank; restore both original secrets from configuration backup before serving
diag-enable-session-management-requires-transport-http = --enable-session-management requires --transport http
diag-enable-self-service-keys-requires-transport-http = --enable-self-service-keys requires --transport http
diag-taking-the-pre-migration-safety-backup = taking the pre-migration safety backup
diag-opening-store-at = opening store at { $value0 }
diag-applying-wiki-structure-migrations = applying wiki-structure migrations
diag-compiling-sanitizer-extra-patterns-from-config = compiling sanitizer.extra_patterns from config
diag-building-admission-webhook-chain = building admission webhook chain
diag-binding = binding { $value0 }
diag-reading-bound-http-listener-address = reading bound HTTP listener address
diag-cors-origin-is-missing-a-scheme-each = CORS origin `{ $value0 }` is missing a scheme. Each entry must start with http:// or https://
diag-cors-origin-has-a-trailing-slash-browser = CORS origin `{ $value0 }` has a trailing slash. Browser origins never carry a trailing slash — use `{ $value1 }` instead
diag-web-ui-dir-requires-enable-web = --web-ui-dir requires --enable-web
diag-web-ui-dir-is-not-a-directory = --web-ui-dir is not a directory: { $value0 }
diag-web-ui-dir-is-missing-index-html = --web-ui-dir is missing index.html: { $value0 }

diag-parsing-json-body-from-get = parsing JSON body from GET { $url }
diag-parsing-json-body-from-patch = parsing JSON body from PATCH { $url }
diag-parsing-json-body-from-post = parsing JSON body from POST { $url }


diag-loading-configuration = loading configuration (config file = { $path })
diag-parsing-orvane-admission-webhooks-json = parsing ORVANE_ADMISSION_WEBHOOKS_JSON (must be a JSON array of { "{" }name,url,timeout_ms?,failure_policy?,events,blocking?,projects?,headers?{ "}" })
diag-orvane-run-exit-prompt-must-be = ORVANE_RUN_EXIT_PROMPT must be true or false
diag-auth-bearer-token-and-auth-bearer-token = [auth].bearer_token and [auth].bearer_token_file are both set; keep only one
diag-run-profiles-may-contain-at-most-profiles = run.profiles may contain at most { $max_profiles } profiles
diag-invalid-run-profile-name-use-1-ascii = invalid run profile name { $name }; use 1-{ $max } ASCII letters, digits, '.', '_' or '-'
diag-run-profile-may-contain-at-most-environment = run profile { $name } may contain at most { $max } environment entries
diag-run-profile-has-invalid-environment-key = run profile { $name } has invalid environment key { $key }
diag-run-profile-environment-value-for-is-invalid = run profile { $name } environment value for { $key } is invalid or exceeds { $max } bytes
diag-run-profile-repeats-environment-key-with-different = run profile { $name } repeats environment key { $key } with different ASCII case
diag-profile-max-output-tokens-must-be-at = profile.max_output_tokens must be at least 1
diag-profile-min-sessions-must-be-at = profile.min_sessions must be at least 1
diag-sessions-idle-end-after-hours-must-be = sessions.idle_end_after_hours must be 0 (off) or at most 8760 hours (one year); got { $value0 }
diag-decay-breadth-weight-must-be-a-finite = decay.breadth_weight must be a finite number greater than or equal to zero
diag-decay-half-life-days-must-be-a = decay.half_life_days.{ $tier } must be a finite number greater than zero (got { $value0 }); omit the key to use the default decay rate
diag-decay-observation-retention-days-must-be-greater = decay.observation_retention_days must be greater than or equal to zero (0 disables observation pruning)
diag-decay-token-call-tool-retention-days-must-be-greater = decay.token_call_tool_retention_days must be greater than or equal to zero (0 disables token call tool pruning)
diag-decay-observation-prune-batch-must-be-greater = decay.observation_prune_batch must be greater than zero
diag-decay-ledger-retention-months-must-be-greater = decay.ledger_retention_months must be greater than or equal to zero (0 disables ledger deletion)
diag-contradiction-band-min-contradiction-band-max-must = contradiction_band_min/contradiction_band_max must satisfy 0.0 <= contradiction_band_min < contradiction_band_max <= 1.0 (got min={ $min }, max={ $max })
diag-search-fts-stopwords-must-have-at-most = search.fts.stopwords must have at most { $max } entries (got { $count }); this filters function words out of bare FTS queries, not a document blocklist
diag-search-fts-stopwords-entries-must-not-be = search.fts.stopwords entries must not be empty or whitespace-only
diag-search-fts-stopwords-entry-exceeds-the-character = search.fts.stopwords entry { $entry } exceeds the { $max }-character limit (stopwords are short function words, not phrases or sentences)
diag-search-fts-stopwords-entry-contains-internal-whitespace = search.fts.stopwords entry { $entry } contains internal whitespace; a bare FTS query is split on whitespace before comparison, so a multi-word entry can never match one token
diag-retrieval-default-result-limit-must-be = retrieval.default_result_limit must be between 1 and 100 (got { $value0 }); it sets how many hits memory_query returns when a call gives no explicit limit
diag-retrieval-min-relevance-must-be = retrieval.min_relevance must be between 0 and 1 (got { $value0 }); it sets the lowest calibrated reranker relevance a memory_query hit may have when a call gives no explicit min_relevance
diag-retrieval-history-retention-must-be = retrieval.history_retention_per_session must be at least 1 (got 0); it caps how many retrieval records are kept per session when retrieval.record_history is on
diag-retrieval-tool-result-weight-must-be = retrieval.tool_result_weight must be between 0 and 1 (got { $value0 }); it scales RRF ranking for tool_result pages (1 disables demotion)
diag-ingest-holds-entries-the-limit-is = [ingest].{ $key } holds { $count } entries; the limit is 64
diag-ingest-has-a-blank-entry = [ingest].{ $key } has a blank entry
diag-ingest-has-an-entry-longer-than = [ingest].{ $key } has an entry longer than 128 characters
diag-ingest-has-an-entry-with-a-control = [ingest].{ $key } has an entry with a control character
diag-ingest-drop-events-drives-session-state = [ingest].drop_events: { $entry } drives session state (the router opens and closes sessions with it) and cannot be dropped. Droppable kinds: { $kinds }
diag-ingest-drop-events-is-not-a-known = [ingest].drop_events: { $entry } is not a known hook event kind. Droppable kinds: { $kinds }
diag-auto-improve-eval-builtin-and-auto-improve = auto_improve.eval.builtin and auto_improve.eval.command are mutually exclusive; remove one (builtin `structure` runs in-process, a command runs your own scorer)
diag-auto-improve-eval-builtin-is-not-a = auto_improve.eval.builtin `{ $builtin }` is not a known scorer; the only one is `structure`
diag-auto-improve-require-approval-prefixes-must-end-with = auto_improve.require_approval_prefixes entry { $entry } must be a path prefix that ends with `/` and does not start with `/` (blank entries are ignored)
diag-auto-improve-scheduler-min-entropy-must-be = auto_improve.scheduler.experience_entropy_filter.min_entropy_bits_per_char must be a finite number greater than or equal to zero
diag-auto-improve-scheduler-max-repetition-ratio-must-be = auto_improve.scheduler.experience_entropy_filter.max_repetition_ratio must be between 0.0 and 1.0
diag-consolidation-output-language-must-be = consolidation.output_language must be a single-line language name of at most 40 characters with no control characters
diag-consolidation-input-token-safety-margin-must-be = consolidation.input_token_safety_margin must be in (0.0, 1.0] (got { $value0 }); it scales the approximate input-token budget
diag-consolidation-max-input-tokens-must-leave-at = consolidation.max_input_tokens must leave at least { $min } characters for the prompt ({ $tokens } tokens at the default input_token_safety_margin) (got { $value0 }, which is { $value1 } at input_token_safety_margin = { $margin }); below that the system prompt and page conventions leave no room for observations. Raise max_input_tokens, or raise input_token_safety_margin towards 1.0
diag-consolidation-chunk-input-tokens-too-small = consolidation.chunk_input_tokens must leave at least { $value0 } characters for a map stage ({ $value1 } tokens at input_token_safety_margin = { $value2 } gives { $value3 }); raise chunk_input_tokens or input_token_safety_margin
diag-consolidation-chunk-input-tokens-cannot-exceed = consolidation.chunk_input_tokens ({ $value0 }) cannot exceed consolidation.max_input_tokens ({ $value1 })
diag-consolidation-max-output-tokens-must-be-at = consolidation.max_output_tokens must be at least { $min } (got { $value0 }); below that a structured consolidation response is unlikely to fit
diag-llm-timeout-secs-must-be-at-least = llm_timeout_secs must be at least 1 second (got { $value0 }); ORVANE_LLM_TIMEOUT_SECS is read in seconds
diag-bootstrap-max-concurrent-must-be-at-least = bootstrap_max_concurrent must be at least 1 (got 0); ORVANE_BOOTSTRAP_MAX_CONCURRENT counts concurrent runs
diag-llm-max-background-per-project-must-be-at-least = llm_max_background_per_project must be at least 1 (got 0); ORVANE_LLM_MAX_BACKGROUND_PER_PROJECT caps concurrent background calls per project
diag-llm-quota-cooldown-secs-must-be-between = llm_quota_cooldown_secs must be between { $min } and { $max } seconds (got { $value0 }); ORVANE_LLM_QUOTA_COOLDOWN_SECS is read in seconds
diag-rerank-timeout-secs-must-be-at-least = rerank_timeout_secs must be at least 1 second (got { $value0 }); ORVANE_RERANK_TIMEOUT_SECS is read in seconds
diag-auth-recovery-token-must-be-at-least = [auth].recovery_token must be at least 32 characters
diag-auth-recovery-token-must-not-use-a = [auth].recovery_token must not use a reserved credential prefix
diag-placeholder-credential = { $label } still holds the placeholder from the shipped template; run `orvane generate-auth-token` and set the real value, or remove the line
diag-must-differ-from-reuse-would-collapse-credential = { $first } must differ from { $second }; reuse would collapse credential classes
diag-pi-direct-tools-codemode-conflict = pi_direct_tools and pi_tool_exposure = "codemode" are mutually exclusive; remove pi_direct_tools or set pi_tool_exposure = "direct"
diag-pi-direct-tools-too-many = pi_direct_tools may list at most { $max } tools (got { $count })
diag-pi-direct-tools-invalid-entry = pi_direct_tools entry `{ $entry }` is invalid; tool names must be non-empty, at most { $max } characters, and use only ASCII letters, digits, `_`, or `-`
diag-pi-tool-overrides-invalid-path = pi_tool_overrides must be a non-empty relative path inside the config directory
diag-pi-tool-overrides-escapes-config-dir = pi_tool_overrides `{ $path }` escapes the config directory
diag-validating-fallback-profile = validating LLM fallback profile { $label }
diag-llm-fallback-provider-unsupported = { $label }.provider={ $provider } is not one of { $providers }
diag-llm-fallback-model-empty = { $label }.model must not be empty
diag-unknown-llm-task = unknown LLM task llm.{ $name }
diag-llm-task-provider-empty = { $label }.provider must not be empty
diag-llm-task-provider-unsupported = { $label }.provider={ $provider } is not a supported provider

diag-cannot-read = cannot read { $registry_file }
diag-exceeds-bytes = { $registry_file } exceeds { $max_registry_bytes } bytes
diag-is-not-valid-toml = { $registry_file } is not valid TOML
diag-unknown-top-level-key-in = unknown top-level key `{ $key }` in { $registry_file }
diag-servers-in-must-be-a-table = `servers` in { $registry_file } must be a table
diag-invalid-profile-name = invalid profile name `{ $raw_name }`
diag-profile-must-be-a-table = profile `{ $name }` must be a table
diag-profile = profile `{ $name }`
diag-no-url = no `url`
diag-url-must-be-a-string = `url` must be a string
diag-roots-must-be-an-array = `roots` must be an array
diag-every-roots-entry-must-be-a-string = every `roots` entry must be a string
diag-unknown-key = unknown key `{ $other }`
diag-is-not-a-url = `{ $raw }` is not a URL
diag-is-not-an-http-or-https-url = `{ $raw }` is not an http:// or https:// URL with a host
diag-root-must-be-absolute-or-start-with = root `{ $raw }` must be absolute or start with `~/`
diag-cannot-remove-token = cannot remove token
diag-cannot-write = cannot write { $value0 }
diag-is-not-a-valid-profile-name-use = `{ $raw }` is not a valid profile name: use 1-64 lowercase letters, digits, `-` or `_`, starting with a letter or digit
diag-names-this-server-s-own-root-bearer = `{ $name }` names this server's own root bearer token file ([auth].bearer_token_file); choose another profile name
diag-auth-token-stdin-was-given-but-stdin = --auth-token-stdin was given but stdin had no token

diag-this-checkouts-marker-selects-a-refused-server-profile = this checkout's .orvane.toml selects server profile { $name }, which was refused ({ $reason }); nothing was sent. Run `orvane hook --check-capture` here or `orvane server list` to see why, or set ORVANE_SERVER_URL to choose a server for this command
diag-the-server-url-must-look-like = the server URL must look like { $url }
diag-could-not-reach-the-orvane-server-at = could not reach the orvane server at { $failure } (gave up after waiting { $budget }s). Check the server is running (`orvane status`; on a service install, `systemctl --user status orvane` or the launchd agent) and that this entry points at it: the bridge connects to `--server-url`, else the configured server (ORVANE_SERVER_URL).
diag-connecting-the-mcp-bridge-to = connecting the MCP bridge to { $url }
diag-connecting-to-the-mcp-endpoint-at = connecting to the MCP endpoint at { $url }
diag-is-missing-this-session-aware-bridge-must-be = { $variable } is missing; this session-aware bridge must be launched by { $agent } as an stdio MCP server (other clients register it with `--no-session-id`)
diag-the-session-id-contains-characters-that-are = the session id contains characters that are invalid in an HTTP header
diag-reading-stored-bridge-credential = reading stored bridge credential { $path }
diag-stored-bridge-credential-is-blank = stored bridge credential { $value0 } is blank; repair or remove it instead of falling back to root
diag-starting-session-aware-stdio-mcp-bridge = starting session-aware stdio MCP bridge: standard input ended before an MCP client connected

diag-creating-data-root = creating data root { $value0 }
diag-creating = creating { $value0 }
diag-writing-the-root-bearer-token-to = writing the root bearer token to { $value0 }
diag-writing = writing { $value0 }
diag-reading = reading { $value0 }
diag-backing-up = backing up { $value0 } → { $value1 }
diag-this-is-no-ordinary-file = this is no ordinary file
diag-the-file-is-not-utf-8-text = the file is not UTF-8 text
diag-refusing-to-write-through-a-symlink-chain = refusing to write through a symlink chain deeper than { $value0 }: { $value1 }
diag-leads-outside-nothing-was-written = { $value0 } leads to { $value1 }, outside { $value2 }; nothing was written
diag-was-changed-by-somebody-else = { $value0 } was changed by somebody else in the meantime; nothing was written. Run the command again

diag-invalid-digit-found-in-string = invalid digit found in string
diag-expected-a-json-object = expected a JSON object
diag-invalid-json = invalid JSON: { $value0 }
diag-is-not-in-a-range = { $value0 } is not in { $least }..={ $greatest }
diag-is-less-than = { $value0 } is not in { $least }..{ $greatest }
diag-cannot-parse-integer-from-empty-string = cannot parse integer from empty string
diag-number-too-large-to-fit-in-target-type = number too large to fit in target type
diag-number-too-small-to-fit-in-target-type = number too small to fit in target type
diag-cannot-parse-float-from-empty-string = cannot parse float from empty string
diag-invalid-float-literal = invalid float literal
diag-invalid-uuid = invalid uuid: expected 32 hexadecimal digits, with or without hyphens
diag-the-path-is-empty = the path is empty
diag-it-was-given-twice = it was given twice
diag-not-true-or-false = provided string was not `true` or `false`
diag-supported-languages-en-pt-br = supported languages: en, pt-BR
diag-unknown-variant-expected-one-of = unknown variant `{ $value0 }`, expected one of { $value1 }
diag-unknown-variant-expected-or = unknown variant `{ $value0 }`, expected `{ $value1 }` or `{ $value2 }`
diag-was-passed-empty = { $value0 } was passed empty; provide a non-empty value, or omit an optional scope flag to use the project this directory resolves to
diag-dot-segment-in = dot segment in { $value0 }

diag-stdio = Stdio — what `claude mcp add` uses
diag-streamable-http = Streamable HTTP — for HTTP clients and `mcp-inspector`
diag-all-tools-each-with-all = All tools, each with all that there is to say of it
diag-compact-8-tool-daily-coding-surface = Compact 8-tool daily coding surface ({ $tools })
diag-count-only-pending-inbox-notices = Count-only pending-inbox notices as `notifications/claude/channel`
diag-drop-root-level-anyof = Drop root-level `anyOf`/`oneOf`/`allOf` (Moonshot)
diag-same-rewrite-for-bedrock-backed-clients = Same rewrite, for Bedrock-backed clients
diag-the-above-plus-nullable-unions = The above, plus nullable unions collapsed to a single `type` plus `nullable: true` (Gemini / Vertex)

diag-codex-requires-explicit-trust-for-new-hooks = Codex requires explicit trust for new hooks. Next time you start `codex`:
diag-the-tui-will-surface-hooks-need-review = { "  " }→ the TUI will surface 'Hooks need review' for each new event
diag-choose-trust-all-and-continue-or-trust = { "  " }→ choose 'Trust all and continue' (or trust individually)
diag-to-bypass-the-prompt-for-automated-installs = To bypass the prompt for automated installs, start with
diag-codex-dangerously-bypass-hook-trust-review-hook = `codex --dangerously-bypass-hook-trust` (review hook scripts first).
diag-restart-cline-so-it-reloads-the-hook = Restart Cline so it reloads the hook directory.

diag-timed-out-waiting-for-authorization = timed out waiting for { $provider } authorization
diag-device-authorization-denied = { $provider } authorization denied
diag-device-code-expired = { $provider } code expired before authorization

diag-provider-anthropic-messages-api = Anthropic Messages API
diag-provider-anthropic-oauth = Anthropic Messages API using a Claude subscription OAuth token
diag-provider-openai-chat-completions = OpenAI Chat Completions
diag-provider-google-gemini = Google Gemini (Generative Language API)
diag-provider-vertex-ai = Google Gemini through Vertex AI (Google Cloud billing, `gcloud` credentials)
diag-provider-openai-compatible-local = OpenAI-compatible local (Ollama, vLLM, LM Studio)
diag-provider-openai-oauth-backend = OpenAI ChatGPT/Codex OAuth backend
diag-provider-reuse-codex-cli = Reuse Codex CLI authentication and delegated refresh
diag-provider-github-copilot-chat = GitHub Copilot Chat backend
diag-provider-oidc-device = Generic OIDC device-authorization grant (e.g. Keycloak). Stores a per-developer token the lifecycle hooks use to authenticate to the orvane server, instead of a shared static `--auth-token`
diag-provider-opencode-cloud-api = OpenCode cloud API (Go by default; ORVANE_LLM_BASE_URL selects Zen)
diag-provider-cursor-subscription = Cursor subscription via the logged-in `agent` CLI (`--print --mode ask`)

diag-global-user-assets-only = Global user assets only
diag-project-assets-only = Project assets only
diag-both-global-and-project-assets = Both global and project assets
diag-install-into-project-skill-directories = Install into this project's agent skill directories
diag-install-into-global-skill-directories = Install into the user's global agent skill directories
diag-claude-code-skill-directory = Claude Code's `.claude/skills` directory
diag-cross-agent-skill-directory = Cross-agent `.agents/skills` directory
diag-devin-skill-directory = Devin's `.devin/skills` (project) or `~/.config/devin/skills` (global) directory
diag-grok-skill-directory = Grok Build CLI's `.grok/skills` directory
diag-copilot-cli-skill-directory = GitHub Copilot CLI's `.github/skills` (project) or `$COPILOT_HOME/skills` (global, default `~/.copilot/skills`) directory
diag-hermes-skill-directory = Hermes Agent's `.hermes/skills` directory
diag-antigravity-skill-directories = Google Antigravity: the workspace `.agents/skills` (project), or both global directories, `~/.gemini/config/skills` (App and IDE) and `~/.gemini/antigravity-cli/skills` (CLI)
diag-workbuddy-skill-directory = Tencent WorkBuddy's `.workbuddy/skills` directory
diag-both-skill-directories = Install into both Claude Code and `.agents` skill directories
diag-refusing-to-overwrite-unmanaged-skill = refusing to overwrite unmanaged skill `{ $value0 }` at { $value1 }. Move or rename the existing skill, or rerun with --force to back it up and replace it.
diag-refusing-to-purge-data = refusing to purge data: a server is using { $value0 }. Stop it first, then re-run.
diag-backup-archive-not-found-at = backup archive not found at { $value0 }
diag-refusing-to-archive = refusing to archive { $value0 }: { $value1 } bytes exceeds the per-asset limit of { $value2 }
diag-archive-is-missing-manifest = archive at { $value0 } is missing manifest.json
diag-parsing-agent-backup-manifest = parsing agent backup manifest
diag-archive-manifest-schema-version-is-not-supported = archive manifest schema version { $value0 } is not supported (supported: 1..={ $value1 })
diag-archive-manifest-contains-duplicate-asset-path = archive manifest contains duplicate asset path { $value0 }
diag-archive-manifest-references-missing-asset = archive manifest references missing asset { $value0 }
diag-archive-contains-unmanifested-asset = archive contains unmanifested asset { $value0 }
diag-archive-asset-is-missing-its-required-sha-256-checksum = archive asset { $value0 } is missing its required SHA-256 checksum
diag-archive-asset-has-a-malformed-sha-256-checksum = archive asset { $value0 } has a malformed SHA-256 checksum
diag-sha-256-integrity-mismatch-for-asset = SHA-256 integrity mismatch for asset { $value0 }: expected { $value1 }, got { $value2 }
diag-archive-asset-has-unsafe-permission-bits = archive asset { $value0 } has unsafe permission bits { $value1 }
diag-archive-manifest-maps-more-than-one-asset-to = archive manifest maps more than one asset to { $value0 }
diag-refusing-to-restore-asset-to-unauthorized-path = refusing to restore { $value0 } asset to unauthorized path: { $value1 }
diag-refusing-to-restore-through-symlinked-path = refusing to restore through symlinked path { $value0 }
diag-refusing-to-replace-non-file-destination = refusing to replace non-file destination { $value0 }
diag-restoration-failed-earlier-writes-were-rolled-back = restoration failed after { $value0 } write(s); earlier writes were rolled back
diag-restoration-failed-and-rollback-was-incomplete = restoration failed and rollback was incomplete: { $value0 }
