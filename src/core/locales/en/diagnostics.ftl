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

diag-about-to-migrate-the-database-schema-without-a = about to migrate the database schema without a new backup: this boot did not create a pre-migration package (current schema { $value0 }, target schema { $value1 }). Run `orvane backup` with the previous binary before upgrading to keep a restorable snapshot
