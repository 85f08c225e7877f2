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
diag-auth-asks-for-people-to-sign-in = [auth].{ $name } pede que pessoas entrem com senha, o que esta versão ainda não faz; remova essa chave para atender só programas com token
diag-auth-actor-proxy-bearer-token-requires = [auth].actor_proxy_bearer_token exige [auth].bearer_token, para que a administração tenha uma credencial root própria
diag-auth-root-issuer-and-auth-root-subject = [auth].root_issuer e [auth].root_subject devem ser configurados juntos, pois um subject OIDC só é único dentro do seu issuer
diag-api-credentials-exist-but-auth-token-pepper = existem credenciais de API, mas [auth].token_pepper está ausente ou em branco; restaure o pepper original do backup da configuração antes de iniciar o servidor
diag-verifying-the-configured-api-credential-pepper = ao conferir o pepper configurado das credenciais de API
diag-auth-token-pepper-does-not-match = [auth].token_pepper não é o pepper com que as credenciais de API restauradas foram gravadas; restaure a configuração externa ou o token_pepper original antes de iniciar o servidor (orvane backup não guarda arquivos de configuração fora do diretório de dados)
diag-binding-the-configured-api-credential-pepper = ao vincular o pepper configurado às credenciais de API
diag-collides-with-an-existing-api-credential = [auth].{ $name } é igual a uma credencial de API existente; configure outro segredo
diag-users-exist-but-auth-bearer-token = existem usuários, mas [auth].bearer_token está ausente ou em branco; configure o bearer token root original antes de iniciar o servidor
diag-users-exist-but-auth-token-pepper = existem usuários, mas [auth].token_pepper está ausente ou em branco; restaure o pepper original do backup da configuração antes de iniciar o servidor
diag-users-exist-but-both-auth-secrets = existem usuários, mas [auth].token_pepper e [auth].bearer_token estão ausentes ou em branco; restaure os dois segredos originais do backup da configuração antes de iniciar o servidor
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

diag-loading-configuration = ao carregar a configuração (arquivo = { $path })
diag-parsing-orvane-admission-webhooks-json = ao interpretar ORVANE_ADMISSION_WEBHOOKS_JSON (deve ser um array JSON de { "{" }name,url,timeout_ms?,failure_policy?,events,blocking?,projects?,headers?{ "}" })
diag-orvane-run-exit-prompt-must-be = ORVANE_RUN_EXIT_PROMPT deve ser true ou false
diag-auth-bearer-token-and-auth-bearer-token = [auth].bearer_token e [auth].bearer_token_file estão ambos definidos; mantenha só um
diag-run-profiles-may-contain-at-most-profiles = run.profiles pode conter no máximo { $max_profiles } perfis
diag-invalid-run-profile-name-use-1-ascii = nome de perfil de execução inválido: { $name }; use de 1 a { $max } letras ASCII, dígitos, '.', '_' ou '-'
diag-run-profile-may-contain-at-most-environment = o perfil de execução { $name } pode conter no máximo { $max } variáveis de ambiente
diag-run-profile-has-invalid-environment-key = o perfil de execução { $name } tem a variável de ambiente inválida { $key }
diag-run-profile-environment-value-for-is-invalid = o valor da variável de ambiente { $key } no perfil de execução { $name } é inválido ou passa de { $max } bytes
diag-run-profile-repeats-environment-key-with-different = o perfil de execução { $name } repete a variável de ambiente { $key } com outras maiúsculas ou minúsculas
diag-profile-max-output-tokens-must-be-at = profile.max_output_tokens deve ser pelo menos 1
diag-profile-min-sessions-must-be-at = profile.min_sessions deve ser pelo menos 1
diag-sessions-idle-end-after-hours-must-be = sessions.idle_end_after_hours deve ser 0 (desligado) ou no máximo 8760 horas (um ano); o valor é { $value0 }
diag-decay-breadth-weight-must-be-a-finite = decay.breadth_weight deve ser um número finito maior ou igual a zero
diag-decay-half-life-days-must-be-a = decay.half_life_days.{ $tier } deve ser um número finito maior que zero (o valor é { $value0 }); omita a chave para usar a taxa padrão
diag-decay-observation-retention-days-must-be-greater = decay.observation_retention_days deve ser maior ou igual a zero (0 desliga a remoção de observações)
diag-decay-token-call-tool-retention-days-must-be-greater = decay.token_call_tool_retention_days deve ser maior ou igual a zero (0 desliga a remoção das ferramentas nas contagens de tokens)
diag-decay-observation-prune-batch-must-be-greater = decay.observation_prune_batch deve ser maior que zero
diag-decay-ledger-retention-months-must-be-greater = decay.ledger_retention_months deve ser maior ou igual a zero (0 desliga a remoção de registros)
diag-contradiction-band-min-contradiction-band-max-must = contradiction_band_min/contradiction_band_max devem satisfazer 0.0 <= contradiction_band_min < contradiction_band_max <= 1.0 (os valores são min={ $min }, max={ $max })
diag-search-fts-stopwords-must-have-at-most = search.fts.stopwords pode ter no máximo { $max } entradas (são { $count }); a lista tira palavras vazias de buscas simples, não bloqueia documentos
diag-search-fts-stopwords-entries-must-not-be = as entradas de search.fts.stopwords não podem ser vazias nem ter só espaços
diag-search-fts-stopwords-entry-exceeds-the-character = a entrada { $entry } de search.fts.stopwords passa do limite de { $max } caracteres (são palavras curtas, não frases)
diag-search-fts-stopwords-entry-contains-internal-whitespace = a entrada { $entry } de search.fts.stopwords contém espaços no meio; a busca é dividida nos espaços antes da comparação, e uma entrada de várias palavras nunca seria encontrada
diag-retrieval-default-result-limit-must-be = retrieval.default_result_limit deve estar entre 1 e 100 (o valor é { $value0 }); define quantos resultados memory_query devolve quando a chamada não diz um limite
diag-retrieval-min-relevance-must-be = retrieval.min_relevance deve estar entre 0 e 1 (o valor é { $value0 }); define a menor relevância calibrada de um resultado de memory_query quando a chamada não diz min_relevance
diag-retrieval-history-retention-must-be = retrieval.history_retention_per_session deve ser pelo menos 1 (o valor é 0); limita quantas buscas ficam guardadas por sessão quando retrieval.record_history está ligado
diag-retrieval-tool-result-weight-must-be = retrieval.tool_result_weight deve estar entre 0 e 1 (o valor é { $value0 }); ajusta a posição RRF das páginas tool_result (1 não as rebaixa)
diag-ingest-holds-entries-the-limit-is = [ingest].{ $key } tem { $count } entradas; o limite é 64
diag-ingest-has-a-blank-entry = [ingest].{ $key } tem uma entrada em branco
diag-ingest-has-an-entry-longer-than = [ingest].{ $key } tem uma entrada com mais de 128 caracteres
diag-ingest-has-an-entry-with-a-control = [ingest].{ $key } tem uma entrada com um caractere de controle
diag-ingest-drop-events-drives-session-state = [ingest].drop_events: { $entry } abre e fecha sessões e não pode ser descartado. Tipos que podem: { $kinds }
diag-ingest-drop-events-is-not-a-known = [ingest].drop_events: { $entry } não é um tipo de evento conhecido. Tipos que podem ser descartados: { $kinds }
diag-auto-improve-eval-builtin-and-auto-improve = auto_improve.eval.builtin e auto_improve.eval.command não podem ser usados juntos; remova um (builtin `structure` roda no servidor, um comando roda o seu avaliador)
diag-auto-improve-eval-builtin-is-not-a = `{ $builtin }` em auto_improve.eval.builtin não é um avaliador conhecido; o único é `structure`
diag-auto-improve-require-approval-prefixes-must-end-with = a entrada { $entry } de auto_improve.require_approval_prefixes deve ser um prefixo de caminho que termina com `/` e não começa com `/` (entradas em branco são ignoradas)
diag-auto-improve-scheduler-min-entropy-must-be = auto_improve.scheduler.experience_entropy_filter.min_entropy_bits_per_char deve ser um número finito maior ou igual a zero
diag-auto-improve-scheduler-max-repetition-ratio-must-be = auto_improve.scheduler.experience_entropy_filter.max_repetition_ratio deve estar entre 0.0 e 1.0
diag-consolidation-output-language-must-be = consolidation.output_language deve ser o nome de um idioma em uma linha, com no máximo 40 caracteres e sem caracteres de controle
diag-consolidation-input-token-safety-margin-must-be = consolidation.input_token_safety_margin deve estar em (0.0, 1.0] (o valor é { $value0 }); ajusta o limite aproximado de tokens de entrada
diag-consolidation-max-input-tokens-must-leave-at = consolidation.max_input_tokens deve deixar pelo menos { $min } caracteres para o prompt ({ $tokens } tokens com o input_token_safety_margin padrão) (o valor é { $value0 }, ou seja, { $value1 } com input_token_safety_margin = { $margin }); abaixo disso as instruções do sistema e as convenções das páginas não deixam lugar para observações. Aumente max_input_tokens ou aproxime input_token_safety_margin de 1.0
diag-consolidation-chunk-input-tokens-cannot-exceed = consolidation.chunk_input_tokens ({ $value0 }) não pode passar de consolidation.max_input_tokens ({ $value1 })
diag-consolidation-max-output-tokens-must-be-at = consolidation.max_output_tokens deve ser pelo menos { $min } (o valor é { $value0 }); abaixo disso uma resposta estruturada dificilmente cabe
diag-llm-timeout-secs-must-be-at-least = llm_timeout_secs deve ser pelo menos 1 segundo (o valor é { $value0 }); ORVANE_LLM_TIMEOUT_SECS é lido em segundos
diag-bootstrap-max-concurrent-must-be-at-least = bootstrap_max_concurrent deve ser pelo menos 1 (o valor é 0); ORVANE_BOOTSTRAP_MAX_CONCURRENT conta execuções simultâneas
diag-llm-max-background-per-project-must-be-at-least = llm_max_background_per_project deve ser pelo menos 1 (o valor é 0); ORVANE_LLM_MAX_BACKGROUND_PER_PROJECT limita as chamadas simultâneas em segundo plano por projeto
diag-llm-quota-cooldown-secs-must-be-between = llm_quota_cooldown_secs deve estar entre { $min } e { $max } segundos (o valor é { $value0 }); ORVANE_LLM_QUOTA_COOLDOWN_SECS é lido em segundos
diag-rerank-timeout-secs-must-be-at-least = rerank_timeout_secs deve ser pelo menos 1 segundo (o valor é { $value0 }); ORVANE_RERANK_TIMEOUT_SECS é lido em segundos
diag-auth-recovery-token-must-be-at-least = [auth].recovery_token deve ter pelo menos 32 caracteres
diag-auth-recovery-token-must-not-use-a = [auth].recovery_token não pode começar com um prefixo reservado a credenciais
diag-placeholder-credential = { $label } ainda tem o texto de exemplo do modelo; rode `orvane generate-auth-token` e defina o valor real, ou remova a linha
diag-must-differ-from-reuse-would-collapse-credential = { $first } deve ser diferente de { $second }; o mesmo valor misturaria tipos de credencial
diag-pi-direct-tools-codemode-conflict = pi_direct_tools e pi_tool_exposure = "codemode" não podem ser usados juntos; remova pi_direct_tools ou defina pi_tool_exposure = "direct"
diag-pi-direct-tools-too-many = pi_direct_tools pode listar no máximo { $max } ferramentas (são { $count })
diag-pi-direct-tools-invalid-entry = a entrada `{ $entry }` de pi_direct_tools é inválida; nomes de ferramentas não podem ser vazios, têm no máximo { $max } caracteres e só usam letras ASCII, dígitos, `_` ou `-`
diag-pi-tool-overrides-invalid-path = pi_tool_overrides deve ser um caminho relativo dentro do diretório da configuração
diag-pi-tool-overrides-escapes-config-dir = `{ $path }` em pi_tool_overrides sai do diretório da configuração
diag-validating-fallback-profile = ao verificar o perfil LLM alternativo { $label }
diag-llm-fallback-provider-unsupported = { $label }.provider={ $provider } não é um destes: { $providers }
diag-llm-fallback-model-empty = { $label }.model não pode ficar vazio
diag-unknown-llm-task = tarefa LLM desconhecida: llm.{ $name }
diag-llm-task-provider-empty = { $label }.provider não pode ficar vazio
diag-llm-task-provider-unsupported = { $label }.provider={ $provider } não é um provedor conhecido

diag-cannot-read = não foi possível ler { $registry_file }
diag-exceeds-bytes = { $registry_file } passa de { $max_registry_bytes } bytes
diag-is-not-valid-toml = { $registry_file } não é TOML válido
diag-unknown-top-level-key-in = chave desconhecida `{ $key }` no início de { $registry_file }
diag-servers-in-must-be-a-table = `servers` em { $registry_file } deve ser uma tabela
diag-invalid-profile-name = nome de perfil inválido `{ $raw_name }`
diag-profile-must-be-a-table = o perfil `{ $name }` deve ser uma tabela
diag-profile = perfil `{ $name }`
diag-no-url = falta `url`
diag-url-must-be-a-string = `url` deve ser um texto
diag-roots-must-be-an-array = `roots` deve ser uma lista
diag-every-roots-entry-must-be-a-string = cada entrada de `roots` deve ser um texto
diag-unknown-key = chave desconhecida `{ $other }`
diag-is-not-a-url = `{ $raw }` não é uma URL
diag-is-not-an-http-or-https-url = `{ $raw }` não é uma URL http:// ou https:// com host
diag-root-must-be-absolute-or-start-with = a raiz `{ $raw }` deve ser absoluta ou começar com `~/`
diag-cannot-remove-token = não foi possível remover o token
diag-cannot-write = não foi possível escrever { $value0 }
diag-is-not-a-valid-profile-name-use = `{ $raw }` não é um nome de perfil válido: use de 1 a 64 letras minúsculas, dígitos, `-` ou `_`, começando com uma letra ou um dígito
diag-names-this-server-s-own-root-bearer = `{ $name }` é o nome do arquivo do bearer token de root deste próprio servidor ([auth].bearer_token_file); escolha outro nome de perfil
diag-auth-token-stdin-was-given-but-stdin = --auth-token-stdin foi usado, mas a entrada padrão não tinha um token

diag-this-checkouts-marker-selects-a-refused-server-profile = o .orvane.toml deste checkout escolhe o perfil de servidor { $name }, que foi recusado ({ $reason }); nada foi enviado. Execute `orvane hook --check-capture` aqui ou `orvane server list` para ver o motivo, ou defina ORVANE_SERVER_URL para escolher um servidor para este comando
diag-the-server-url-must-look-like = a URL do servidor deve ter a forma { $url }
diag-could-not-reach-the-orvane-server-at = não foi possível acessar o servidor orvane em { $failure } (desistência após { $budget } s de espera). Verifique se o servidor está em execução (`orvane status`; se instalado como serviço, `systemctl --user status orvane` ou o agente do launchd) e se esta entrada aponta para ele: a ponte usa `--server-url` ou, sem essa opção, o servidor configurado (ORVANE_SERVER_URL).
diag-connecting-the-mcp-bridge-to = ao conectar a ponte MCP a { $url }
diag-connecting-to-the-mcp-endpoint-at = ao conectar ao endpoint MCP em { $url }
diag-is-missing-this-session-aware-bridge-must-be = { $variable } não está definida; esta ponte, que acompanha a sessão, deve ser iniciada por { $agent } como servidor MCP por stdio (outros clientes a registram com `--no-session-id`)
diag-the-session-id-contains-characters-that-are = o id de sessão contém caracteres inválidos em um cabeçalho HTTP
diag-reading-stored-bridge-credential = ao ler a credencial guardada da ponte { $path }
diag-stored-bridge-credential-is-blank = a credencial guardada da ponte { $value0 } está em branco; corrija-a ou remova-a, em vez de recorrer à credencial de root
diag-starting-session-aware-stdio-mcp-bridge = ao iniciar a ponte MCP por stdio: a entrada padrão terminou antes que um cliente MCP se conectasse

diag-creating-data-root = ao criar o diretório de dados { $value0 }
diag-creating = ao criar { $value0 }
diag-writing-the-root-bearer-token-to = ao escrever o bearer token de root em { $value0 }
diag-writing = ao escrever { $value0 }
diag-reading = ao ler { $value0 }
diag-backing-up = ao copiar { $value0 } → { $value1 }
diag-this-is-no-ordinary-file = não é um arquivo comum
diag-the-file-is-not-utf-8-text = o arquivo não é texto UTF-8
diag-refusing-to-write-through-a-symlink-chain = recusado: mais de { $value0 } links simbólicos seguidos a partir de { $value1 }
diag-leads-outside-nothing-was-written = { $value0 } leva a { $value1 }, fora de { $value2 }; nada foi escrito
diag-was-changed-by-somebody-else = { $value0 } foi alterado por outra pessoa ou programa nesse meio-tempo; nada foi escrito. Execute o comando de novo

diag-invalid-digit-found-in-string = não é um número inteiro
diag-expected-a-json-object = é esperado um objeto JSON
diag-invalid-json = JSON inválido: { $value0 }
diag-is-not-in-a-range = { $value0 } não está entre { $least } e { $greatest }
diag-is-less-than = { $value0 } não está entre { $least } e { $greatest }
diag-cannot-parse-integer-from-empty-string = falta o número
diag-number-too-large-to-fit-in-target-type = o número é grande demais
diag-number-too-small-to-fit-in-target-type = o número é pequeno demais
diag-cannot-parse-float-from-empty-string = falta o número
diag-invalid-float-literal = não é um número
diag-invalid-uuid = UUID inválido: são esperados 32 dígitos hexadecimais, com ou sem hifens
diag-the-path-is-empty = o caminho está vazio
diag-supported-languages-en-pt-br = idiomas disponíveis: en, pt-BR
diag-unknown-variant-expected-one-of = valor desconhecido `{ $value0 }`; use um destes: { $value1 }
diag-unknown-variant-expected-or = valor desconhecido `{ $value0 }`; use `{ $value1 }` ou `{ $value2 }`
diag-was-passed-empty = { $value0 } foi passado vazio; informe um valor ou omita essa opção para usar o projeto deste diretório
diag-dot-segment-in = { $value0 } contém `.` ou `..`; informe o caminho da página a partir da raiz da wiki

diag-stdio = Stdio: o que `claude mcp add` usa
diag-streamable-http = Streamable HTTP: para clientes HTTP e o `mcp-inspector`
diag-default-27-tool-mcp-surface = As 27 ferramentas MCP padrão
diag-compact-8-tool-daily-coding-surface = 8 ferramentas para programar no dia a dia ({ $tools })
diag-count-only-pending-inbox-notices = Avisos da caixa de entrada, só com a quantidade, como `notifications/claude/channel`
diag-drop-root-level-anyof = Sem `anyOf`/`oneOf`/`allOf` na raiz (Moonshot)
diag-same-rewrite-for-bedrock-backed-clients = O mesmo, para clientes que usam o Bedrock
diag-the-above-plus-nullable-unions = Como os anteriores, e uniões que aceitam nulo viram um só `type` com `nullable: true` (Gemini / Vertex)

diag-global-user-assets-only = Só o que é do usuário
diag-project-assets-only = Só o que é do projeto
diag-both-global-and-project-assets = O que é do usuário e do projeto
