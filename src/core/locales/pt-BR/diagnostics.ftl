# Tradução de `locales/en/diagnostics.ftl`.

diag-healthcheck-timed-out = a verificação de integridade excedeu o tempo limite
diag-local-healthcheck-requires-a-bind-address-with-a-non-zero-tcp-port = a verificação de integridade local exige um endereço de escuta com uma porta TCP diferente de zero
diag-local-healthcheck-does-not-derive-its-target-from-a-hostname-in-bind-use-url-base-url-to-probe-explicitly-or-set-bind-to-an-ip-literal-or-a-wildcard-address = a verificação de integridade local não obtém seu alvo de um nome de host em bind; use --url <base-url> para indicar o alvo ou defina bind como um endereço IP literal ou um endereço curinga
diag-get-healthz-returned = GET /healthz retornou { $status }
diag-healthcheck-url-must-be-an-http-or-https-base-url-with-a-host-and-no-credentials = a opção --url de healthcheck deve ser uma URL base http:// ou https:// com host e sem credenciais
diag-building-http-client = ao criar o cliente HTTP

diag-creating-data-directory = ao criar o diretório de dados { $value0 }
diag-opening-serve-lock = ao abrir a trava do servidor { $value0 }
diag-another-orvane-serve-process-appears-to = outro processo orvane serve parece estar usando { $value0 } ({ $value1 }); dois servidores no mesmo diretório de dados corrompem a wiki e o índice — encerre o outro processo ou use --force se tiver certeza de que ele não existe mais
diag-invalid-auth-trusted-proxy-cidrs-entry = entrada { $value0 } inválida em [auth].trusted_proxy_cidrs: { $value1 }
diag-auth-bearer-token-file-names-which-is = [auth].bearer_token_file indica { $value0 }, que não existe ou está vazio; o servidor não inicia sem o bearer token que esse arquivo deveria conter. Execute `orvane auth enable` para criar um novo ou restaure-o do seu backup separado de segredos (`orvane backup` exclui de propósito os arquivos de tokens de autenticação).
diag-enable-session-management-requires-transport-http = --enable-session-management exige --transport http
diag-enable-self-service-keys-requires-transport-http = --enable-self-service-keys exige --transport http
diag-taking-the-pre-migration-safety-backup = ao fazer o backup de segurança antes da migração
diag-opening-store-at = ao abrir o banco de dados em { $value0 }
diag-applying-wiki-structure-migrations = ao aplicar as migrações da estrutura da wiki
diag-compiling-sanitizer-extra-patterns-from-config = ao compilar sanitizer.extra_patterns da configuração
diag-building-admission-webhook-chain = ao montar a cadeia de webhooks de admissão
diag-binding = ao abrir o endereço de escuta { $value0 }
diag-reading-bound-http-listener-address = ao ler o endereço em que o servidor HTTP está escutando
diag-cors-origin-is-missing-a-scheme-each = A origem CORS `{ $value0 }` não tem esquema. Cada entrada deve começar com http:// ou https://
diag-cors-origin-has-a-trailing-slash-browser = A origem CORS `{ $value0 }` termina com uma barra. As origens enviadas por navegadores nunca terminam com barra — use `{ $value1 }`
diag-web-ui-dir-requires-enable-web = --web-ui-dir exige --enable-web
diag-web-ui-dir-is-not-a-directory = --web-ui-dir não é um diretório: { $value0 }
diag-web-ui-dir-is-missing-index-html = falta index.html em --web-ui-dir: { $value0 }

diag-parsing-json-body-from-get = ao interpretar o corpo JSON de GET { $url }
diag-parsing-json-body-from-patch = ao interpretar o corpo JSON de PATCH { $url }
diag-parsing-json-body-from-post = ao interpretar o corpo JSON de POST { $url }

diag-about-to-migrate-the-database-schema-without-a = o esquema do banco de dados será migrado sem um novo backup: esta inicialização não criou um pacote de pré-migração (esquema atual { $value0 }, esquema de destino { $value1 }). Antes de atualizar, execute `orvane backup` com o binário anterior para manter um snapshot que possa ser restaurado
