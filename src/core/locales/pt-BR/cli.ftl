# Saída dos comandos para pessoas. Opções, caminhos e identificadores ficam como estão.

cli-error-report = Erro: { $message }
cli-error-caused-by = Causado por:

cli-parse-unknown-argument = Argumento desconhecido
cli-parse-unknown-command = Comando desconhecido
cli-parse-invalid-value = Valor de argumento inválido
cli-parse-value-count = Número incorreto de valores
cli-parse-conflicting-arguments = Estes argumentos não podem ser usados juntos
cli-parse-required-argument = Falta um argumento obrigatório
cli-parse-missing-command = É preciso informar um comando
cli-parse-help-hint = Execute 'orvane --help' para mais informações.

cli-config-load-failed = Não foi possível carregar a configuração do orvane

cli-init-generated-root-token = Um bearer token de root foi gerado em { $path } (só o dono pode lê-lo). O servidor o exige em todas as rotas, exceto /healthz; os hooks, a linha de comando e `orvane mcp-bridge` o leem desse arquivo.
cli-init-new-pepper = O banco de dados é mais antigo que a configuração e o seu novo pepper de tokens: as chaves de API emitidas até agora não são mais aceitas. Se você ainda tem o token_pepper antigo, coloque-o de volta em { $path }.
cli-init-wrote-configuration = Configuração padrão escrita: { $path }
cli-init-kept-configuration = A configuração já existe e foi mantida (use --force para sobrescrevê-la): { $path }

cli-server-token-prompt = Bearer token de `{ $name }`:
cli-server-registered = Perfil de servidor `{ $name }` registrado.
cli-server-kept-roots = Os diretórios já registrados para `{ $name }` foram mantidos; use --root para substituí-los.
cli-server-removed-token = A URL mudou; por isso, o token guardado para a URL anterior foi removido.
cli-server-removed-leftover-token = Um token que restava de um perfil anterior com este nome foi removido.
cli-server-no-token = Não há token guardado para `{ $name }`: os repositórios que o escolhem perdem a sua captura até que um seja adicionado com `orvane server add { $name } --url … --auth-token-stdin`.
cli-server-roots-needed = Há vários perfis registrados; por isso, um perfil sem --root é recusado. Adicione diretórios a: { $names }
cli-server-none = Nenhum perfil de servidor registrado.
cli-server-any-root = (qualquer um)
cli-server-token-stored = guardado
cli-server-token-missing = ausente
cli-server-removed = Perfil de servidor `{ $name }` removido.
cli-server-unknown = Não há perfil de servidor chamado `{ $name }`.

cli-http-unreachable = não foi possível acessar { $value0 }.{ $value1 }
cli-http-configured-server-hint = { "\u000A" }ORVANE_SERVER_URL está definida como { $value0 }, mas nada respondeu (conexão recusada ou tempo esgotado). Verifique se o servidor está em execução, se a porta pode ser acessada a partir desta máquina e, no caso de um servidor remoto, se o firewall e o bearer token estão configurados corretamente.
cli-http-default-server-hint = { "\u000A" }ORVANE_SERVER_URL NÃO está definida; a CLI usou o padrão { $value0 } e nada respondeu (conexão recusada ou tempo esgotado). Se o seu servidor fica em outra máquina (um homelab, por exemplo), execute `export ORVANE_SERVER_URL=http://<server>:49374` e, se a autenticação estiver ativada, `export ORVANE_AUTH_TOKEN=<token>` antes de tentar de novo.
cli-http-request-failed = a requisição HTTP para { $value0 } falhou
cli-http-server-response = { $method } { $path }: o servidor retornou { $status }: { $detail }
cli-http-server-response-empty = { $method } { $path }: o servidor retornou { $status }
cli-http-token-needed = o servidor não aceita requisições sem o seu token. Defina ORVANE_AUTH_TOKEN com ele; `orvane init` o guarda na máquina do servidor, no arquivo auth-tokens/default do diretório de dados.
cli-http-operators-only = este comando é para quem opera o servidor, pois várias pessoas o usam. `orvane call` faz o que os seus agentes podem fazer: por exemplo, `orvane call memory_recent`.
cli-http-unexpected-json = este comando esperava outra resposta em JSON; a resposta do servidor é incompatível

cli-help-option-help = Mostra a ajuda
cli-help-option-version = Mostra a versão
cli-help-options = Opções
cli-help-arguments = Argumentos
cli-help-commands = Comandos
cli-help-usage = Uso
cli-help-default = padrão: { $value }

cli-scope-from-marker = orvane: escopo { $workspace }/{ $project } ({ $parts } de { $marker })
cli-scope-no-directory = não foi possível ler o diretório atual; informe --workspace e --project explicitamente
cli-scope-unknown-project = ainda não há nada na memória sobre { $workspace }/{ $project }. Ela começa com a primeira sessão de um agente nesse projeto ou com uma página escrita por você (`orvane write-page`). `orvane recent --global` lista as páginas de todos os projetos.
cli-scope-stale-wrapper = o wrapper `orvane` em ~/.local/bin/orvane parece desatualizado (não passou ORVANE_HOST_CWD para o contêiner). Sem isso, todo projeto iria parar em `default/work`, qualquer que fosse o diretório do host em que você o executou. Reinstale o wrapper com checksum verificado a partir da GitHub Release mais recente, como documentado em README.md,{ "\u000A" }  (ou execute `orvane upgrade` se o seu wrapper atual já conhecer esse comando)

cli-hook-unreadable-payload = aviso de orvane hook: não foi possível ler os dados do evento como JSON; nada foi capturado
cli-hook-refused-server = aviso de orvane hook: o marcador deste repositório seleciona o perfil de servidor { $name }, que foi recusado ({ $reason }); o evento foi descartado
cli-hook-unexpected-server = orvane hook: este repositório não levou ao perfil de servidor esperado `{ $name }`; nada foi capturado nem injetado
cli-hook-not-kept = aviso de orvane hook: falha ao guardar o evento na fila; a captura deste evento foi ignorada: { $error }
cli-hook-no-drain = aviso de orvane hook: falha ao iniciar o envio da fila em segundo plano; o evento continua na fila: { $error }
cli-hook-no-directory = aviso de orvane hook: o evento não informou o diretório do projeto, por isso nenhum handoff foi buscado; recupere um pendente com memory_handoff_accept
cli-hook-relative-data-dir = aviso de orvane hook: `{ $path }` é outro diretório de dados em cada pasta, por isso é usado o habitual; informe o caminho completo
cli-hook-prompt-not-kept = aviso de orvane hook: falha ao guardar um prompt do Antigravity na fila; nova tentativa no próximo turno: { $error }
cli-hook-no-context = aviso de orvane hook: falha ao buscar o handoff ({ $error }); um handoff pendente (se houver) NÃO foi injetado
cli-hook-no-access = aviso de orvane hook: sem autorização para a memória deste projeto ({ $detail }); nada foi injetado
cli-hook-foreign-answer = aviso de orvane hook: quem responde em { $server } não é um orvane; nada foi injetado. Verifique ORVANE_SERVER_URL e qual programa ocupou a porta

cli-handoffs-none = Nenhum handoff aberto em { $workspace }/{ $project }.
cli-handoffs-heading = Handoffs abertos em { $workspace }/{ $project } (mais antigos primeiro):
cli-handoffs-entry = { $age }  de { $from } -> { $to }
cli-handoffs-any-agent = qualquer agente
cli-handoffs-hint = Cancele um com a ferramenta MCP `memory_handoff_cancel`, passando o id.
cli-handoffs-unconfirmed =
    --expire-all marca como expirados todos os handoffs abertos em { $workspace }/{ $project }.
    Os registros e seus resumos são mantidos; apenas deixam de ser entregues.
    Diferente da limpeza automática, isto também remove handoffs manuais e os de outro diretório.
cli-handoffs-nothing-to-expire = Nenhum handoff aberto a expirar em { $workspace }/{ $project }.
cli-handoffs-expired =
    { $count ->
        [one] { $count } handoff aberto expirado em { $workspace }/{ $project }. Os registros são mantidos e continuam visíveis no log de auditoria; não são mais oferecidos a agentes.
       *[other] { $count } handoffs abertos expirados em { $workspace }/{ $project }. Os registros são mantidos e continuam visíveis no log de auditoria; não são mais oferecidos a agentes.
    }

cli-search-no-results-for-query = nenhum resultado para { $value0 }
cli-search-result-s-for-query = { $value0 } resultado(s) para { $value1 }:
cli-search-hit = { "  " }{ $value0 }  relevância={ $value1 }
cli-search-scoped-hit = { "  " }{ $value0 }/{ $value1 }  { $value2 }  relevância={ $value3 }
cli-recent-no-recent-pages = nenhuma página recente
cli-recent-page-s = { $value0 } página(s):

cli-read-page-path = caminho: { $path }
cli-read-page-expired = expirada: true
cli-read-page-nothing-given = informe uma consulta (posicional) ou --path <wiki-path>
cli-read-page-blank-query = a consulta foi passada vazia; informe uma consulta ou --path <wiki-path>
cli-read-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a ler
cli-checkpoints-none = nenhum checkpoint da wiki encontrado
cli-commit-committed = commit criado: { $commit }
cli-commit-nothing-to-commit = nada para registrar
cli-commit-left-out = fora do histórico: { $path } ({ $reason })

cli-hook-drain-failed = aviso do orvane hook-drain: { $error }
cli-hook-drain-busy = aviso do orvane hook-drain: outro processo detém a trava da fila; nada foi enviado e a fila ficou como estava
cli-hook-drain-left = aviso do orvane hook-drain: { $delivered } evento(s) confirmado(s) pelo servidor, { $waiting } ainda na fila, { $dropped } DESCARTADO(S) sem entrega (acima do limite de tentativas ou antigos demais para a fila)

cli-delivery-away = orvane: há eventos de hook na fila, pois { $server } está inacessível: { $detail }
cli-delivery-wants-token = orvane: há eventos de hook na fila, pois { $server } não aceita nenhum sem o seu token ({ $detail }). Defina ORVANE_AUTH_TOKEN com ele; `orvane init` o guarda na máquina do servidor, no arquivo auth-tokens/default do diretório de dados.
cli-delivery-other-program = orvane: há eventos de hook na fila, pois quem responde em { $server } não é um orvane ({ $detail }). Verifique ORVANE_SERVER_URL e qual programa ocupou a porta.
cli-delivery-refuses = orvane: há eventos de hook na fila, pois { $server } os recusa: { $detail }
cli-delivery-unreadable = orvane: há eventos de hook em { $server }, que não pode ser usado: { $detail }

cli-recover-unreachable = orvane: o servidor em { $server } está inacessível — ainda não há nada a recuperar.
cli-recover-queued = { "  " }fila:    { $remaining } evento(s) de hook na fila local
cli-recover-start-server = Inicie o servidor (ou corrija ORVANE_SERVER_URL) e execute `orvane recover` novamente.
cli-recover-server = orvane: recuperando com { $server }…
cli-recover-drained = { "  " }fila: { $sent } evento(s) de hook entregue(s), { $remaining } permanecem na fila, { $dropped } descartado(s)
cli-recover-busy = { "  " }fila: outro processo detinha a trava
cli-recover-incomplete = { "  " }a recuperação está incompleta porque eventos de hook permanecem na fila ou foram descartados

cli-server-warning = orvane: aviso: { $warning }

cli-write-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a gravar
cli-write-page-body-not-utf8 = lendo o corpo da entrada padrão: o texto não é UTF-8 válido
cli-write-page-context = gravando a página pelo servidor
cli-write-page-wrote = ✓ { $path } gravada (page_id={ $id }) em { $workspace }/{ $project }

cli-delete-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a excluir
cli-delete-page-context = excluindo a página pelo servidor
cli-delete-page-deleted = ✓ { $path } excluída em { $workspace }/{ $project }
cli-delete-page-nothing = nada a fazer: { $path } em { $workspace }/{ $project }
cli-delete-page-would-delete = delete-page --dry-run: excluiria { $path } em { $workspace }/{ $project }

cli-restore-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a restaurar
cli-restore-page-context = restaurando a página pelo servidor
cli-restore-page-restored = { $path } restaurada em { $workspace }/{ $project } a partir de { $source } (page_id={ $id })
cli-restore-page-before = checkpoint anterior à restauração: { $commit }
cli-restore-page-after = checkpoint da restauração: { $commit }

cli-install-hooks-preview = # Hooks do { $agent }: junte isto a { $path } ou repita o comando com --apply. Servidor: { $url }
cli-install-mcp-preview = # { $client }: junte isto a { $path } ou repita o comando com --apply

cli-llm-test-server-provider = --- provedor do servidor: { $provider } / { $model } ({ $latency } ms) ---
cli-llm-test-model = --- modelo: { $model } ---
cli-llm-test-usage = --- uso: entrada={ $input } saída={ $output } ---
cli-auth-copilot-logged-out = copilot: login removido
cli-auth-oidc-device-logged-out = oidc-device: login removido
cli-auth-openai-oauth-logged-out = openai-oauth: login removido
cli-auth-token-file = arquivo de tokens: { $value0 }
cli-auth-openai-oauth-not-logged-in = openai-oauth: sem login
cli-auth-openai-oauth-logged-in = openai-oauth: com login
cli-auth-account-account-id = conta: { $value0 }
cli-auth-expires-in = expira em: { $value0 }
cli-auth-copilot-not-logged-in = copilot: sem login
cli-auth-copilot-not-logged-in-cached-token-expired-and-no-refreshable-github-token-s = copilot: sem login (token em cache expirado e nenhum token do GitHub renovável armazenado)
cli-auth-copilot-cached-token-valid-no-github-token-stored-for-refresh = copilot: token em cache válido (nenhum token do GitHub armazenado para renovação)
cli-auth-copilot-logged-in = copilot: com login
cli-auth-github-token-expires-in = token do GitHub expira em: { $value0 }
cli-auth-cached-copilot-token-expires-in = token do Copilot em cache expira em: { $value0 }
cli-auth-api-base-api-base-url = base da API: { $value0 }
cli-auth-oidc-device-not-logged-in = oidc-device: sem login
cli-auth-oidc-device-logged-in = oidc-device: com login
cli-auth-issuer-issuer = emissor: { $value0 }
