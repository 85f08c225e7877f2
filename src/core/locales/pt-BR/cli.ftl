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
cli-parse-did-you-mean = Você quis dizer `{ $word }`?
cli-parse-help-hint = Execute '{ $command } --help' para mais informações.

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
cli-http-default-server-hint = { "\u000A" }ORVANE_SERVER_URL NÃO está definida; a CLI usou o padrão { $value0 } e nada respondeu (conexão recusada ou tempo esgotado). Se o seu servidor fica em outra máquina (um homelab, por exemplo), execute `export ORVANE_SERVER_URL=http://<server>:49374` e, se a autenticação estiver ativada, `export ORVANE_AUTH_TOKEN=<token>` antes de tentar de novo. Para ter um nesta máquina, execute `orvane setup`; `orvane doctor` diz o que o impede de responder.
cli-http-request-failed = a requisição HTTP para { $value0 } falhou
cli-http-server-response = { $method } { $path }: o servidor retornou { $status }: { $detail }
cli-http-server-response-empty = { $method } { $path }: o servidor retornou { $status }
cli-http-unserved = nenhum servidor usa o diretório de dados { $directory }, então nada foi enviado. Inicie-o ali com `orvane --data-dir { $directory } serve --transport http`, ou indique outro servidor em ORVANE_SERVER_URL.
cli-refused-nobody = o servidor quer saber quem pergunta. Peça uma chave a quem o opera (`orvane api-key add`) e guarde-a nesta máquina com `orvane install-hooks --agent <agente> --apply --auth-token <chave>`, ou em ORVANE_AUTH_TOKEN.
cli-refused-token = o servidor não aceita este token. O dele fica na máquina do servidor, onde `orvane init` o guardou: no arquivo auth-tokens/default do diretório de dados. Defina ORVANE_AUTH_TOKEN com ele.
cli-refused-key = a sua chave de API não vale mais. Peça outra a quem opera o servidor (`orvane api-key add`) e guarde-a nesta máquina com `orvane install-hooks --agent <agente> --apply --auth-token <chave>`.
cli-refused-sign-in = o servidor não aceita o seu login; ele pode ter expirado. Entre de novo com `orvane auth login oidc-device`.
cli-http-agent-at-work = um agente trabalhou neste projeto há pouco. Com `--force` ele muda de lugar mesmo assim, e o que o agente ainda escrever vai atrás dele.
cli-http-open-server = este servidor deixa todos entrarem, seja quem for. Para que as pessoas tenham contas e direitos, digite `orvane auth enable` na máquina dele e inicie-o de novo.
cli-refused-profile = o servidor não aceita o token do perfil de servidor que este checkout seleciona. Guarde o token certo com `orvane server add <nome> --url { $server } --auth-token-stdin`; `orvane server list` mostra os nomes.
cli-http-operators-only = este comando é para quem opera o servidor, pois várias pessoas o usam. `orvane call` faz o que os seus agentes podem fazer: por exemplo, `orvane call memory_recent`.
cli-http-other-version = { $server } não conhece o que este comando pergunta: é outra versão do orvane, ou outro programa. Atualize a mais antiga das duas, ou indique o servidor certo em ORVANE_SERVER_URL.
cli-http-no-model = isto precisa de um modelo de linguagem, e o servidor não tem nenhum. Indique um no config.toml dele, como mostra docs/language-models.md, e reinicie-o.
cli-http-no-embedder = o servidor busca só por palavras: `embedding_provider` no config.toml dele é "none", ou o modelo ainda não está aqui. Sem essa linha ele busca um sozinho.

cli-show-json-only-lists = --json apenas lista as opções; não o combine com argumentos para iniciar um agente
cli-show-needs-terminal = `orvane show` precisa de um terminal; use `orvane show --json` para listar as opções em scripts
cli-show-no-agent = nenhum agente compatível foi encontrado no PATH (procurados: { $names })
cli-show-project-name = Nome do novo projeto; Enter para sair:
cli-show-without-listing = orvane: a lista de projetos do servidor não está disponível ({ $error }); usando as ligações desta máquina e o que foi encontrado neste diretório
cli-show-stale = orvane: ligação desatualizada com o projeto { $project } ignorada ({ $reason })
cli-checkouts-skipped = orvane: mais { $count } ligações desatualizadas com projetos foram ignoradas
cli-show-scope-changed = o projeto deste checkout mudou depois de listado: era { $listed }, agora é { $now }; execute `orvane show` de novo
cli-show-directory-exists = o diretório do projeto já existe: { $directory }
cli-show-directory-appeared = o diretório do projeto surgiu enquanto era preparado: { $directory }
cli-show-created = { $directory } criado
cli-checkout-gone = o checkout { $directory } não existe mais
cli-checkout-moved = o caminho do checkout agora leva a outro lugar
cli-checkout-of-other-project = o checkout agora pertence a { $project }
cli-checkout-skipped = ignorando { $project }: { $reason }
cli-picker-search-title = { $title } [{ $matching }/{ $total }] | busca: { $query }
cli-picker-search-hint = digite para buscar | ↑↓ mover | ←→ agente | enter escolher | esc limpar/cancelar
cli-picker-paged-hint = cima/baixo mover | pgup/pgdn página | enter escolher | esc cancelar [{ $selected }/{ $total }]
cli-picker-basic-hint = cima/baixo mover | enter escolher | esc cancelar
cli-picker-no-match = Nenhum workstream corresponde — edite a busca ou pressione Esc para limpar
cli-picker-number = Número; Enter para sair:
cli-picker-invalid = Escolha um número da lista.
cli-picker-project = Projeto
cli-picker-new-project = + Novo projeto
cli-picker-new-project-detail = cria um diretório com as instruções para agentes
cli-picker-agent-title = Agente | { $project }
cli-picker-local-only = só local | { $directory }
cli-picker-no-pages = ainda sem páginas
cli-picker-project-name = Nome do novo projeto
cli-picker-create-hint = enter criar | esc cancelar
cli-picker-name-required = digite um nome
cli-picker-name-policy = use letras minúsculas, dígitos, ponto, hífen ou sublinhado
cli-picker-name-exists = { $name } já existe aqui
cli-picker-resume-title = Retomar workstream
cli-picker-workstream = { $project } | { $age } | agente <{ $harness }> | ligados [{ $linked }]
cli-http-unexpected-json = este comando esperava outra resposta em JSON; a resposta do servidor é incompatível

cli-help-option-help = Mostra a ajuda
cli-help-option-version = Mostra a versão
cli-help-options = Opções
cli-help-arguments = Argumentos
cli-help-commands = Comandos
cli-help-usage = Uso
cli-help-topic-start = Para começar
cli-help-topic-work = Trabalhar com agentes
cli-help-topic-memory = Ler e escrever a memória
cli-help-topic-sessions = Trazer o que aconteceu
cli-help-topic-care = Manter a memória saudável
cli-help-topic-projects = Projetos e sessões
cli-help-topic-agents = Conectar agentes
cli-help-topic-server = O servidor e seus dados
cli-help-topic-people = Pessoas e seus direitos
cli-help-more = `{ $command } <COMMAND> --help` diz mais sobre um comando.
cli-help-default = padrão: { $value }

cli-scope-from-marker = orvane: escopo { $workspace }/{ $project } ({ $parts } de { $marker })
cli-scope-which-workspace = { $marker } fala do workspace { $workspace }. Diga de qual se trata: `--workspace { $workspace }` ou `--workspace { $usual }`
cli-http-asking-chosen = orvane: perguntando a { $chosen }, que este checkout seleciona (configurado: { $configured })
cli-http-asking-configured = orvane: perguntando ao servidor configurado { $configured } (este checkout seleciona { $chosen })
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

cli-auto-improve-staged-auto-improve-run-for-manual-approval = Execução { $value0 } da melhoria automática à espera de aprovação manual
cli-auto-improve-auto-approved-auto-improve-run = Execução da melhoria automática aprovada automaticamente: { $value0 }
cli-auto-improve-approval-policy = Política de aprovação: { $value0 }
cli-auto-improve-nothing = Nada foi proposto: { $why }
cli-auto-improve-page = { "  " }- { $value0 } [{ $value1 }] página { $value2 }

cli-auto-improve-report-auto-improve-telemetry-for-project =
    { "" }
    Telemetria da melhoria automática de { $value0 }
    { "" }
cli-auto-improve-report-summary = Resumo: { $value0 }
cli-auto-improve-report-terminal-denominator = Propostas decididas: { $value0 }
cli-auto-improve-report-rates-approved-1-rejected-1-conflict-1-failed-1 = Taxas: aprovadas { $value0 }%, rejeitadas { $value1 }%, em conflito { $value2 }%, com falha { $value3 }%
cli-auto-improve-report-runs-with-learning-proposals = Execuções: { $value0 } ({ $value1 } com propostas de aprendizado)
cli-auto-improve-report-top-targets = Principais alvos:
cli-auto-improve-report-findings = Constatações: { $value0 }
cli-auto-improve-report-more = { "  " }... mais { $value0 }
cli-auto-improve-report-machine-readable =
    { "" }
    --- formato para máquinas ---

cli-pending-writes-no-pending-writes = (nenhuma escrita pendente em { $value0 }/{ $value1 })
cli-pending-writes-body =
    { "" }
    { $value0 }

    --- corpo ---
    { $value1 }
cli-pending-writes-more = Só as { $count } mais recentes são mostradas; --limit mostra até 200, e --status pending as que esperam
cli-pending-writes-elsewhere = { $workspace }/{ $project } não tem essa proposta. `orvane status` diz quais projetos têm propostas à espera; escolha um com --workspace e --project
cli-pending-writes-waits = Espera a decisão de uma pessoa: { $why }
cli-pending-writes-approved = ✓ aprovada { $value0 }
cli-pending-writes-rejected = ✓ rejeitada { $value0 }

cli-search-no-results-for-query = nenhum resultado para { $value0 }
cli-search-result-s-for-query = { $value0 } resultado(s) para { $value1 }:
cli-search-hit = { "  " }{ $value0 }  relevância={ $value1 }
cli-search-scoped-hit = { "  " }{ $value0 }/{ $value1 }  { $value2 }  relevância={ $value3 }
cli-recent-no-recent-pages = nenhuma página recente
cli-recent-page-s = { $value0 } página(s):

cli-read-page-path = caminho: { $path }
cli-read-page-file = arquivo: { $path }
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
cli-delivery-unauthorized = orvane: há eventos de hook na fila, pois { $server } não os deixa entrar: { $detail }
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

cli-plugin-preview =
    // Plugin do { $agent }: grave em { $path }
    // ou repita o comando com `--apply` para instalá-lo automaticamente.
    // Reinicie o { $agent } depois de mudar plugins; eles são carregados ao iniciar.
cli-plugin-extension-preview =
    // Extensão do { $agent }: grave em { $path }
    // ou repita o comando com `--apply` para instalá-la automaticamente.
    // Reinicie o { $agent } depois de mudar extensões; elas são carregadas ao iniciar.
cli-plugin-loads =
    { "\u000A" }O { $agent } carrega os plugins de { $directory } na próxima vez que iniciar.
    Se você já está em uma sessão do `{ $program }`, reinicie-a para que
    o novo plugin tenha efeito.
cli-plugin-extension-loads =
    { "\u000A" }O { $agent } carrega as extensões em TypeScript de { $directory } na próxima vez que iniciar.
    Se você já está em uma sessão do `{ $program }`, reinicie-a para que
    a nova extensão tenha efeito.
cli-plugin-removed-rival = ✓ { $path } removido: ele informaria tudo uma segunda vez
cli-plugin-left-rival = nota: { $path } foi mantido, pois não foi gerado pelo instalador deste agente. Remova-o você mesmo se o agente não deve mais carregá-lo.
cli-plugin-shared-directory =
    aviso: o Pi e o OMP usam o mesmo diretório de agente, { $directory }
      (PI_CODING_AGENT_DIR, ou PI_CONFIG_DIR do OMP).
      Cada agente carrega todos os *.ts desse diretório; com os dois instalados,
      cada evento é capturado duas vezes, como `pi` e como `omp`.
      Dê a eles diretórios separados ou use no OMP um perfil com nome, que
      ignora PI_CODING_AGENT_DIR (OMP_PROFILE=<nome>, ou `--profile <nome>`
      no `omp` e em `orvane install-hooks --agent omp`).
cli-openclaw-preview =
    # Pacote de plugin nativo do OpenClaw
    # Repita o comando com `--apply` para gravar o pacote e executar:
    #   openclaw plugins install --link <package-dir> --force --accept-capabilities
    # O OpenClaw carrega os plugins quando o gateway inicia; reinicie-o
    # se ele não reiniciar sozinho depois da instalação.
cli-openclaw-missing =
    { "\u000A" }A CLI do OpenClaw não está no PATH; só o pacote do plugin foi gravado.
    Instale-o com:
      openclaw plugins install --link { $directory } --force --accept-capabilities
      openclaw config set plugins.entries.orvane.hooks.allowConversationAccess true --strict-json
      openclaw gateway restart
      openclaw plugins inspect orvane --runtime --json
cli-openclaw-installed =
    { "\u000A" }Plugin do OpenClaw instalado a partir de { $directory }.
    Se o gateway do OpenClaw não reiniciou sozinho, execute `openclaw gateway restart`.
    Verifique com `openclaw plugins inspect orvane --runtime --json`.

cli-uninstall-would-delete = apagaria { $path } ({ $parts })
cli-uninstall-would-remove = removeria { $parts } de { $path }
cli-uninstall-would-run = executaria `{ $command }`
cli-uninstall-would-purge = apagaria os dados em { $path }
cli-uninstall-would-end-service = encerraria e removeria o serviço { $path }
cli-uninstall-foreign-service = { $path } fica: `orvane setup` não o escreveu, ou ele foi editado depois. Remova-o você mesmo se ele executa o orvane
cli-uninstall-ended-service = ✓ serviço { $path } encerrado e removido
cli-uninstall-nothing = Nada a remover. Nenhuma conexão do orvane encontrada.
cli-uninstall-by-hand = nota: { $path } também fala do orvane, e só você altera esse arquivo: remova ali
cli-uninstall-other-checkouts = nota: o que `--scope project` ou `--config-file` pôs nos arquivos de um projeto, e as regras e skills que estão lá, sai com `orvane uninstall --apply` nesse projeto.
cli-uninstall-dry-run = (simulação; use --apply para remover)
cli-uninstall-proceed = Prosseguir com a remoção? [s/N]
cli-uninstall-aborted = cancelado.
cli-uninstall-deleted = ✓ apagado { $path }
cli-uninstall-purged = ✓ dados apagados em { $path }
cli-uninstall-program-missing = aviso do orvane uninstall: não foi possível executar `{ $command }` ({ $reason }); execute você mesmo
cli-uninstall-program-failed = aviso do orvane uninstall: `{ $command }` falhou ({ $reason }); execute você mesmo
cli-uninstall-incomplete = { $count } arquivo(s) não puderam ser alterados, por isso tokens e dados ficam. Corrija isso e execute o comando de novo.
cli-uninstall-done = Conexões removidas.
cli-uninstall-data-stays = O diretório de dados local ficou intacto. Para apagá-lo, repita o comando com --purge-data.

cli-backup-agents-nothing = Nenhum arquivo de agentes de IA encontrado para backup.
cli-backup-agents-found = { $count } arquivos de agentes de IA encontrados (simulação):
cli-backup-agents-left-out-link = deixado de fora { $path }: é um link
cli-backup-agents-written = ✓ { $count } arquivos de agentes salvos em { $path } ({ $size })
cli-backup-agents-has-secrets = ⚠️  Aviso: os segredos foram incluídos sem limpeza. No Unix o arquivo tem modo 0600; proteja-o em outras plataformas.

cli-restore-agents-preview = Prévia da restauração (simulação, use --apply para executar):
cli-restore-agents-row = { "  " }{ $action } [{ $agent }] { $kind } ({ $bytes } bytes) -> { $path }
cli-restore-agents-unchanged = { "  " }({ $count } arquivos idênticos ignorados)
cli-restore-agents-is-redacted = { "  " }Nota: o arquivo contém configurações limpas, com credenciais ocultadas.
cli-restore-agents-review = Confira a origem do arquivo e os destinos listados: skills, plugins e instruções são conteúdo ativo. Repita com `--apply` para restaurar.
cli-restore-agents-created = { "  " }criado { $path }
cli-restore-agents-updated = { "  " }atualizado { $path }
cli-restore-agents-skipped = { "  " }[IGNORADO] { $path } (já existe, use --force para sobrescrever)
cli-restore-agents-done = Restauração concluída: { $created } criados, { $updated } atualizados, { $unchanged } idênticos, { $skipped } ignorados (já existiam).
cli-restore-agents-all-unchanged = Todos os { $count } arquivos escolhidos já são idênticos nesta máquina. Nada a restaurar.
cli-restore-agents-no-match = Nada no arquivo corresponde aos filtros de agente e escopo.
cli-restore-agents-wants-secrets = Nota: este arquivo contém configurações limpas. Nas configurações MCP restauradas, talvez seja preciso trocar os valores '[REDACTED:...]' por credenciais válidas.

cli-write-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a gravar
cli-write-page-body-not-utf8 = lendo o corpo da entrada padrão: o texto não é UTF-8 válido
cli-write-page-body-missing = nada veio da entrada padrão, então a página fica como está; uma página vazia é escrita com `--body ""`
cli-write-page-typed-not-utf8 = --body não é UTF-8 válido; o seu terminal usa outra codificação?
cli-write-page-context = gravando a página pelo servidor
cli-write-page-wrote = ✓ { $path } gravada (page_id={ $id }) em { $workspace }/{ $project }

cli-delete-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a excluir
cli-delete-page-context = excluindo a página pelo servidor
cli-delete-page-deleted = ✓ { $path } excluída em { $workspace }/{ $project }
cli-delete-page-nothing = nada a fazer: { $path } em { $workspace }/{ $project }
cli-delete-page-would-delete = delete-page --dry-run: excluiria { $path } em { $workspace }/{ $project }

cli-profile-reading-status = lendo o estado do perfil
cli-profile-on = Perfil: ligado ({ $share }; servidor { $deployment })
cli-profile-off = Perfil: desligado (servidor { $deployment })
cli-profile-configured = { "  " }enabled = { $enabled }, share = { $share }
cli-profile-scope = { "  " }escopo: { $workspace }/{ $project } — { $count ->
        [one] { $count } entrada
       *[other] { $count } entradas
    }, resumo de { $bytes } de { $most } bytes
cli-profile-scope-per-user = { "  " }escopo: um perfil privado por usuário; passe --user <nome> para ver um deles
cli-profile-scope-empty = { "  " }escopo: o perfil ainda não tem entradas
cli-profile-digest = { "  " }resumo no início da sessão: { $state } (base para projetos novos: { $bytes } bytes)
cli-profile-limits = { "  " }min_projects = { $projects }, apply_max_lines = { $lines }, llm = { $llm }
cli-profile-more-limits = { "  " }min_sessions = { $sessions }, do_not_record = { $count }
cli-profile-opted-out = { "  " }projetos que ficaram de fora ([profile] contribute = false):
cli-profile-all-contribute = { "  " }todos os projetos contribuem
cli-profile-listing = listando o perfil
cli-profile-empty = O perfil ainda não tem entradas.
cli-profile-enforced = (garantida de outra forma; fora do resumo)
cli-profile-reviewing = revisando o perfil
cli-profile-is-off = O perfil está desligado neste servidor. `enabled = true` abaixo de `[profile]` no config.toml dele o liga, a não ser que `share` esteja "off" ali.
cli-profile-review-heading = Perfil ({ $share }): { $count ->
        [one] { $count } entrada
       *[other] { $count } entradas
    }
cli-profile-projects = { $count ->
        [one] { $count } projeto
       *[other] { $count } projetos
    }
cli-profile-confidence = confiança { $value }
cli-profile-last-seen = vista em { $date }
cli-profile-harvested = colhida
cli-profile-yours = sua (nunca é reescrita)
cli-profile-pending = A próxima passagem vai atualizar: { $items }
cli-profile-waiting = Ainda fora do perfil (precisa de mais projetos, ou diga-o como regra geral):
cli-profile-waiting-entry = { "  " }{ $statement } ({ $count ->
        [one] { $count } projeto
       *[other] { $count } projetos
    }, faltam { $needs }{ $more })
cli-profile-sessions-needed = , { $count ->
        [one] falta { $count } sessão
       *[other] faltam { $count } sessões
    }
cli-profile-people-needed = , { $count ->
        [one] falta { $count } operador
       *[other] faltam { $count } operadores
    } para um perfil de equipe
cli-profile-doubts = Em dúvida, por isso nenhum agente fica sabendo. Para tornar uma delas sua escolha, digite-a sozinha em um prompt:
cli-profile-doubt-pasted = { "  " }{ $statement } (pode ter sido colada)
cli-profile-doubt-filled-in = { "  " }{ $statement } (veio com um comando, de uma sandbox ou junto com um checkout)
cli-profile-hand-edited = Editadas à mão, deixadas como estão: { $items }
cli-profile-forgotten = Esquecidas, ficam de fora até que você as diga de novo: { $items }
cli-profile-blocked = Bloqueadas para sempre por do_not_record: { $items }
cli-profile-how-to-mend = Para corrigir uma entrada errada: `orvane profile forget <caminho>`; para reescrevê-la, edite a página (ela passa a ser sua).
cli-profile-rebuilding = refazendo o perfil
cli-profile-rebuilt = Perfil { $share } refeito: { $projects ->
        [one] { $projects } projeto lido
       *[other] { $projects } projetos lidos
    }, { $candidates ->
        [one] { $candidates } candidata nova
       *[other] { $candidates } candidatas novas
    }, { $written ->
        [one] { $written } entrada escrita
       *[other] { $written } entradas escritas
    }, { $unchanged } sem mudança.
cli-profile-llm-calls = { "  " }Chamadas ao LLM: { $calls } ({ $fallbacks } trocadas pelo caminho sem LLM)
cli-profile-left-alone = { "  " }deixadas como estão (editadas à mão): { $items }
cli-profile-error = { "  " }erro: { $error }
cli-profile-place-off = o perfil está desligado neste servidor
cli-profile-place-per-user = este servidor guarda um perfil por usuário; passe --user <nome>
cli-profile-place-empty = o perfil ainda não tem entradas
cli-profile-unknown = { $path } não estava no perfil; nada mudou.
cli-profile-forgot = { $path } esquecida (o histórico do git a guarda).
cli-profile-apply-no-directory = lendo o diretório atual
cli-profile-apply-no-file = { $path } não existe; nada a remover.
cli-profile-apply-no-block = { $path } não tem bloco de perfil; nada a remover.
cli-profile-apply-removed-file = { $path }: removido (só tinha o bloco de perfil)
cli-profile-apply-removed = { $path }: bloco de perfil removido ({ $outcome })
cli-profile-apply-refused = { $by } define `[profile] consume = false`, portanto este projeto não recebe o perfil
cli-profile-apply-reading = lendo as entradas do perfil para este projeto
cli-profile-apply-nothing = Nenhuma entrada do perfil se aplica a { $workspace }/{ $project }; nada foi escrito. Um bloco antigo sai com `orvane profile apply --remove`.
cli-profile-apply-changing = alterando o arquivo de regras (`--target` com um caminho completo aceita qualquer outro)
cli-profile-apply-would-write = Escreveria em { $path }:
cli-profile-apply-done = { $path }: { $outcome } ({ $count ->
        [one] { $count } entrada
       *[other] { $count } entradas
    })
cli-profile-apply-done-in-part = { $path }: { $outcome } ({ $count ->
        [one] { $count } entrada
       *[other] { $count } entradas
    }, mais { $omitted } acima de apply_max_lines)

cli-restore-page-blank-path = --path foi passado vazio; informe o caminho da página da wiki a restaurar
cli-restore-page-context = restaurando a página pelo servidor
cli-restore-page-restored = { $path } restaurada em { $workspace }/{ $project } a partir de { $source } (page_id={ $id })
cli-restore-page-before = checkpoint anterior à restauração: { $commit }
cli-restore-page-after = checkpoint da restauração: { $commit }

cli-install-hooks-no-local-hooks = `--scope project` só vale para `--agent claude-code` e `--agent cline`; o orvane não grava um arquivo de hooks do projeto para { $agent }
cli-install-hooks-no-answers = --capture-assistant requer --agent claude-code, codex, opencode2, antigravity-cli ou pi: com { $agent } a opção não tem efeito. Retire --capture-assistant ou escolha outro agente.
cli-install-hooks-needs-prompts = --no-capture-prompts e --capture-prompts requerem --agent claude-code. Outros agentes podem receber o contexto de handoff pelo hook do prompt; sem ele a continuidade entre agentes poderia se perder.
cli-install-hooks-as-user = [orvane] instalando hooks para o usuário: { $user }
cli-install-hooks-token-embedded = [orvane] aviso: não foi possível guardar o token dos hooks em { $directory } ({ $reason }); ele vai na própria configuração dos hooks para que a captura funcione. Assim o token fica legível nesse arquivo e nos argumentos dos processos. Para evitar isso (recomendado), instale com um diretório de dados que aceite gravação.
cli-install-hooks-capture-mode = modo de captura: { $mode }
cli-install-hooks-needs-marker = { "  " }repositórios sem um marcador .orvane.toml não enviam eventos
cli-install-hooks-mode-not-in-force = { "  " }AVISO: esta instalação usa hooks em scripts, que enviam diretamente e não podem impor o modo. A lista de permissões está guardada, mas NÃO vale aqui.
cli-install-hooks-risky-event = # nota: { $path } tem hooks para `{ $event }`, um evento que o orvane não escreve. { $agent } rejeita TODOS os hooks, inclusive os do orvane, por um evento que não conhece: se ele relatar `hookCount: 0`, remova essa chave
cli-install-hooks-both-scopes = [orvane] nota: { $path } também tem hooks do orvane; o { $agent } executa os dois, então mantenha um só escopo ou instale ambos com as mesmas opções.
cli-install-hooks-not-ignored = [orvane] aviso: { $path } não é ignorado pelo git. Acrescente `{ $pattern }` ao .gitignore deste repositório (ou às suas exclusões globais) para que comandos próprios desta máquina nunca entrem em um commit.
cli-install-hooks-foreign-hook = # aviso: o hook `{ $command }` em { $path } menciona o orvane mas não é uma entrada dele; ficou ao lado da nossa, e o evento pode ser capturado duas vezes. Retire-o se ele chama o orvane.
cli-install-hooks-skipped = [orvane] aviso: { $path } foi deixado de lado: { $reason }
cli-install-mcp-token-kept = [orvane] a chave da ponte foi guardada em { $path }; a entrada MCP não leva token
cli-install-mcp-other-token = [orvane] aviso: { $path } já tem outra chave para os hooks desta instalação; a chave de --auth-token fica na entrada MCP
cli-install-mcp-has-login = [orvane] os hooks desta instalação entram por OIDC e continuam assim; a chave de --auth-token fica na entrada MCP
cli-install-mcp-other-version = [orvane] aviso: { $path } tem outra entrada MCP `{ $name }`, para a outra versão principal do OpenCode, e cada versão inicia as duas. Ela é sua e fica: retire-a se não precisa dela
cli-install-mcp-token-not-kept = [orvane] aviso: não foi possível guardar a chave em { $directory } ({ $reason }); ela fica na entrada MCP

cli-install-instructions-no-file = nota: não há CLAUDE.md nem AGENTS.md em { $directory }; criando CLAUDE.md. Se você usa Codex / OpenCode / Cursor / Gemini CLI / Antigravity CLI / Kimi Code / Kiro CLI, repita o comando com `--target AGENTS.md`.
cli-install-instructions-hidden = nota: { $path } existe, então o Claude Code lê esse arquivo em vez do AGENTS.md e não verá este bloco. Acrescente `{ $line }` a ele ou defina as instruções de projeto do Claude Code como `claude-md-and-agents-md`.
cli-install-instructions-would-write = # Seria gravado em: { $path }
cli-install-skills-folder = # Raiz das skills: { $path }
cli-install-skills-file = # Seria gravado: { $path }
cli-install-skills-rule = # Seria gravada a regra do Grok para o handoff no primeiro turno: { $path }

cli-setup-agent-needs-program = { $product } carrega um plugin que entrega os eventos ao orvane e por isso precisa do programa na própria máquina. Instale o orvane nela e execute `orvane install-hooks --agent { $agent } --apply`
cli-setup-agent-limits = [orvane] Os scripts para { $product } só enviam eventos: não guardam nenhum enquanto o servidor está parado e deixam de lado checkouts cujo .orvane.toml tem regras de captura. Para ter tudo, instale o orvane nessa máquina.
cli-setup-agent-extracted = ✓ { $count } script(s) de hooks extraído(s) para { $path }

cli-auth-enable-by-variable = auth: ORVANE_AUTH_TOKEN já exige um token; nada mudou. Um servidor que roda sem essa variável não pede token algum: remova-a daqui e repita o comando para guardar um em arquivo.
cli-auth-enable-by-setting = auth: [auth].bearer_token já exige um token; nada mudou.
cli-auth-enable-no-server = Esta máquina não tem um servidor próprio: ela usa { $url }. Execute `orvane auth enable` onde esse servidor roda.
cli-auth-enable-token =
    { $state ->
        [generated] auth: bearer token gerado em { $path } (só o dono pode lê-lo)
       *[other] auth: bearer token mantido em { $path } (só o dono pode lê-lo)
    }
cli-auth-enable-recorded = config: [auth].bearer_token_file registrado em { $path }
cli-auth-enable-named = config: o arquivo do token já consta em { $path }
cli-auth-enable-hooks-given = hooks: encontram o token sozinhos
cli-auth-enable-hooks-kept = hooks: têm uma chave própria para este servidor, em { $path }; sem esse arquivo usam o token
cli-auth-enable-mcp-renewed = mcp { $client }: registrado de novo em { $path }; lê o token sem guardá-lo
cli-auth-enable-mcp-other = mcp { $client }: aponta para { $url }, outro servidor; ficou como estava
cli-auth-enable-mcp-by-hand = mcp { $client }: precisa de uma mudança manual: { $reason }
cli-auth-enable-restart = Reinicie o servidor para que ele exija o token: `{ $command }`
cli-auth-enable-required = O servidor já exige o token.
cli-api-key-no-user = O servidor ainda não tem uma conta para { $user }. Crie uma antes: `{ $orvane } user add-human --username { $user }`

cli-check-diff-not-a-git-repository = `{ $value0 }` não está dentro de um repositório git
cli-check-diff-invalid-git-revision = revisão git inválida `{ $value0 }`: { $value1 }
cli-check-diff-no-changed-files = Nenhum arquivo alterado no diff do repositório.
cli-check-diff-no-matches = Nenhuma página da memória cita os { $value0 } arquivo(s) alterado(s).
cli-check-diff-matches-header = { $value0 } página(s) da memória para { $value1 } arquivo(s) alterado(s):
cli-check-diff-matched-files = arquivos: { $value0 }
cli-lint-slow-model = Ainda esperando: o modelo de linguagem compara páginas, o que pode levar minutos. `--no-llm` deixa isso de fora.
cli-lint-unreadable-checkout = Os arquivos que as páginas descrevem não foram comparados com este checkout: { $error }

cli-curator-curator-dry-run-for-project =
    { "" }
    Relatório do curador para { $value0 }
    { "" }

cli-bootstrap-no-directory = { $path } não é um diretório; --repo-path recebe aquele cuja história será coletada
cli-bootstrap-needs-marker = nesta máquina só são capturados repositórios com um .orvane.toml, e { $path } não tem nenhum. Crie um ali, mesmo vazio, para que seus textos possam ir ao servidor.
cli-bootstrap-no-git = nota: nenhum .git em { $path }; o bootstrap usa só README/docs/regras (sem a história de commits). Passe --repo-path ou rode `git init` para incluir commits.
cli-bootstrap-bad-since = --since não entende "{ $value }"; escreva "180 days ago" (ou weeks, months, years), ou uma data como 2025-03-01
cli-bootstrap-stayed =
    { $count ->
        [one] nota: { $count } arquivo fica aqui: .orvane.toml o mantém fora da memória, ele está fora do checkout ou não pode ser lido.
       *[other] nota: { $count } arquivos ficam aqui: .orvane.toml os mantém fora da memória, eles estão fora do checkout ou não podem ser lidos.
    }
cli-bootstrap-no-sources = nenhum material coletado: nem README, nem docs/, nem um commit que diga por quê (120 caracteres, ou um assunto como "fix: …"). Ou o caminho do repositório está errado, ou as opções --exclude-* juntas excluem tudo. Retire ao menos uma opção --exclude-* ou aponte --repo-path para um diretório com README, docs/ ou commits. Com um --max-input-tokens muito pequeno nada cabe.
cli-bootstrap-begins = Enviando { $sources } textos de { $workspace }/{ $project } a { $server }: cerca de { $tokens } tokens de entrada em { $calls } chamada(s) ao LLM, o que pode levar minutos. Se for interrompido, `orvane bootstrap --resume` continua.
cli-bootstrap-interrupted = a resposta não veio. O que o modelo já disse está guardado: o mesmo comando com --resume continua dali.
cli-bootstrap-planned = { "\u000A" }Simulação concluída para { $workspace }/{ $project }{ "\u000A" }
cli-bootstrap-done = { "\u000A" }Bootstrap concluído para { $workspace }/{ $project }{ "\u000A" }
cli-bootstrap-sources = Material levado ao LLM:
cli-bootstrap-commits =
    { $count ->
        [one] { "  " }- { $count } resumo de commit do git
       *[other] { "  " }- { $count } resumos de commits do git
    }
cli-bootstrap-readme = { "  " }- README
cli-bootstrap-docs =
    { $count ->
        [one] { "  " }- { $count } documento em docs/
       *[other] { "  " }- { $count } documentos em docs/
    }
cli-bootstrap-headers =
    { $count ->
        [one] { "  " }- { $count } cabeçalho de módulo Rust
       *[other] { "  " }- { $count } cabeçalhos de módulos Rust
    }
cli-bootstrap-rules =
    { $count ->
        [one] { "  " }- { $count } arquivo de regras do projeto (CLAUDE.md / AGENTS.md)
       *[other] { "  " }- { $count } arquivos de regras do projeto (CLAUDE.md / AGENTS.md)
    }
cli-bootstrap-tokens = { "  " }-> ~{ $tokens } tokens de entrada, por estimativa
cli-bootstrap-dropped =
    { $count ->
        [one] { "  " }   ({ $count } texto menos importante ficou de fora para caber no limite)
       *[other] { "  " }   ({ $count } textos menos importantes ficaram de fora para caber no limite)
    }
cli-bootstrap-calls =
    { $count ->
        [one] { "  " }-> { $count } chamada ao LLM
       *[other] { "  " }-> { $count } chamadas ao LLM em sequência
    }
cli-bootstrap-files = { "\u000A" }Arquivos entre eles, os mais importantes primeiro:
cli-bootstrap-more-files = { "  " }... mais { $count }
cli-bootstrap-nothing-sent = { "\u000A" }(simulação -- nenhuma chamada ao LLM, nenhuma página escrita)
cli-bootstrap-pages =
    { $count ->
        [one] { "\u000A" }{ $count } página gerada no wiki:
       *[other] { "\u000A" }{ $count } páginas geradas no wiki:
    }
cli-bootstrap-rationale = { "\u000A" }Justificativa: { $rationale }
cli-bootstrap-what-is-known = { "\u000A" }O que o orvane sabe agora{ "\u000A" }  Só o material listado acima. NÃO cada arquivo do projeto,{ "\u000A" }  NÃO cada commit desde o início, NÃO o comportamento em execução nem{ "\u000A" }  logs de testes. Conforme você usa o Claude Code (ou outro agente MCP),{ "\u000A" }  os hooks capturam o seu trabalho de verdade,{ "\u000A" }  e a consolidação refina o wiki com o tempo.

cli-embed-dry-run = simulação: geraria os embeddings de { $count } página(s); { $skipped } já em dia
cli-embed-failed = { $failed } página(s) sem embeddings por falha ({ $embedded } geradas, { $skipped } em dia); rode `orvane embed` de novo para tentar outra vez

cli-download-waiting = O servidor está empacotando; isso pode levar alguns minutos...
cli-download-received = { $size } recebidos
cli-download-checking = Verificando se está completo...
cli-backup-left-out = deixado de fora: { $note } (um link, ou um arquivo que o servidor não pode ler)

cli-backup-requesting-backup-from-server = pedindo o backup ao servidor
cli-backup-wrote-backup-to = ✓ backup gravado em { $value0 } ({ $value1 })
cli-backup-holds = Contém { $pages } página(s) com o histórico delas, e o banco de dados ({ $database }).
cli-backup-has-config = Contém também o config.toml, com as chaves que há nele. Tokens em arquivos próprios (auth-tokens/, auth.json) não estão nele: guarde-os em outro lugar.
cli-backup-lacks-config = Não contém config.toml: não há um no diretório de dados do servidor. Guarde o seu em outro lugar, e os tokens em auth-tokens/ e auth.json.

cli-export-okf-requesting-okf-bundle-from-server = pedindo o pacote OKF ao servidor
cli-export-okf-exported-okf-bundle-to-size-bytes = pacote OKF exportado para { $value0 } ({ $value1 } bytes)
cli-export-okf-change = nota: { $note }

cli-purge-still-in-archive = Ainda está em { $path }, empacotado antes de uma atualização. Apague esse arquivo se ninguém quiser voltar atrás; senão ele some sozinho depois de um mês.
cli-upgrade-nothing-published = Nenhuma versão do orvane é pública ainda. Onde alguém serve versões próprias, defina release_base_url no config.toml.
cli-upgrade-already-up-to-date-current = já atualizado ({ $value0 })
cli-upgrade-no-github-release-asset-for-this-os-arch = não há pacote publicado para este sistema
cli-upgrade-downloading-asset-tag = → baixando { $value0 } ({ $value1 })
cli-upgrade-checksum-ok = { "  " }✓ soma de verificação confere
cli-upgrade-replacing = → substituindo { $value0 }
cli-upgrade-hooks-stay = os hooks de { $agent } ficam como estão ({ $reason }); execute `orvane install-hooks --agent { $agent } --apply`
cli-upgrade-restarted-server = ✓ servidor reiniciado. A primeira inicialização pode levar alguns minutos: ele empacota a memória antes de o banco de dados ganhar uma nova forma.
cli-upgrade-restart-server = O servidor ainda executa o programa anterior. Para reiniciá-lo: { $command }
cli-upgrade-offers-earlier = A versão mais recente de lá é a { $tag }; este programa é o { $own }, que é mais novo. Para voltar mesmo assim: orvane upgrade --version { $tag }
cli-upgrade-as-root = → { $path } é do root: o sudo põe o novo programa lá
cli-upgrade-not-as-root = { $path } só pode ser substituído pelo root, e o sudo não o fez: { $reason }. Instale o orvane em ~/.local/bin, ou execute este comando onde o sudo funcione.
cli-upgrade-claude-plugin = → atualizando o plugin do orvane no Claude Code
cli-upgrade-plugin-updated = { "    " }✓ { $command }
cli-upgrade-plugin-failed = { "    " }⚠ { $command } falhou: { $reason }; execute-o você mesmo
cli-upgrade-codex-plugin = → o plugin do orvane para o Codex está instalado: execute `codex plugin marketplace upgrade orvane` e `codex plugin add { $value0 }` para atualizá-lo
cli-upgrade-remote-server = nota: o servidor { $value0 } parece remoto — esta atualização trocou só o programa local e os hooks; atualize o servidor remoto separadamente
cli-upgrade-upgraded-to-tag = ✓ atualizado para { $value0 }

cli-memory-in-use = recusado ({ $command }): um servidor está usando { $path }. Pare-o primeiro e repita.
cli-memory-in-use-stop = recusado ({ $command }): um servidor está usando { $path }. Pare-o primeiro (`{ $stop }`) e repita.

cli-restore-source-tarball-not-found = tarball de origem { $value0 } não encontrado
cli-restore-unpacking = { $files } arquivos descompactados
cli-restore-skipped = orvane: { $count } entrada(s) que não são dados foram ignoradas no pacote de pré-migração
cli-restore-left-out = orvane: { $count } arquivo(s) do diretório git da wiki no backup ficaram de fora, porque o git poderia executá-los ou segui-los ({ $files }); a configuração git da wiki foi refeita
cli-restore-backup-config-invalid-toml = o config.toml do backup não é TOML válido; os dados atuais não foram alterados
cli-restore-explicit-config-pepper-mismatch = A restauração parou antes da troca dos dados, porque as chaves de API do backup exigem outro pepper. Defina o [auth].token_pepper original na configuração explícita em { $value0 } ou por ORVANE_AUTH__TOKEN_PEPPER antes de tentar de novo.
cli-restore-restored = restaurado { $value0 } -> { $value1 }
cli-restore-holds = Contém { $pages } página(s) e { $sessions } sessão(ões), até { $date }. Nada nela se apaga pelo tempo que passou desde então.
cli-restore-restored-the-backup-s-config-toml = o config.toml do backup foi restaurado
cli-restore-kept-explicit-config = A configuração explícita em { $value0 } foi mantida. A cópia do backup está em { $value1 }. Revise-a antes de adotá-la, porque uma configuração pode executar comandos e redirecionar dados.
cli-restore-kept-config = o config.toml atual foi mantido; a cópia do backup está em { $value0 }. Uma configuração pode executar comandos e redirecionar dados: revise-a antes de adotá-la, ou repita com --with-config para restaurá-la no lugar.
cli-restore-ended = O que terminou desde então continua terminado: { $keys } chave(s), { $people } conta(s), { $rights } direito(s), { $projects } projeto(s) expurgado(s), { $sessions } sessão(ões) expurgada(s).
cli-restore-valid-again = Não havia aqui um banco de dados para comparar, por isso chaves, contas e direitos estão como em { $date }. O que foi revogado, desativado, fechado ou expurgado desde então volta a valer: veja `orvane api-key list` e `orvane user list` quando o servidor estiver rodando.

cli-reset-would-remove = removeria { $value0 }
cli-reset-dry-run-pass-confirm-to-wipe = (simulação; use --confirm para apagar)
cli-reset-done = A memória em { $path } está vazia agora. Configurações, tokens e modelos ficaram como estavam. A próxima sessão em um projeto traz de volta o que os agentes guardaram das anteriores, a não ser que `backfill_on_start = false` esteja no config.toml.

cli-reindex-opening-store-for-reindex = abrindo o banco de dados para reindexar
cli-reindex-opening-wiki = abrindo a wiki
cli-reindex-rebuilding-index-from-wiki = refazendo o índice a partir de wiki/
cli-reindex-left = { $files } arquivos por ler
cli-reindex-not-empty = recusado: o banco SQLite não está vazio ({ $value0 }). `orvane reindex` refaz um banco derivado limpo a partir dos arquivos da wiki; não conserta um índice existente. Um servidor que inicia sem banco de dados faz o mesmo, então talvez já esteja feito. Senão, pare o servidor, faça um backup, mova ou remova { $value1 } e repita. O que só existe no banco (sessões, eventos, passagens, usuários, auditoria, vetores, contadores) não é refeito a partir do Markdown.
cli-reindex-reindexed = { $value0 } páginas reindexadas em { $value1 } projeto(s) e { $value2 } workspace(s) de { $value3 }
cli-reindex-fault = diferente do que diz o arquivo: { $path } ({ $fault })
cli-reindex-more-faults = ... e mais { $count }; o log cita todos
cli-reindex-lost = Sessões, eventos, passagens e versões anteriores do banco de dados não estão nos arquivos e não voltaram. { $closed } projeto(s) continuam fechados a outros.

cli-compact-unconfirmed =
    compact regrava o banco de dados inteiro sob trava exclusiva: toda gravação espera até o fim, e é preciso espaço livre em disco mais ou menos do tamanho do próprio banco.

    Veja antes em `orvane status` quanto há para recuperar; depois:

    { "  " }orvane compact --confirm
cli-compact-done = Compactado: { $before } → { $after } ({ $reclaimed } recuperados).
cli-compact-nothing = Nada a recuperar — o banco não tinha páginas livres acumuladas. É o resultado normal quando não houve há pouco uma grande remoção.

cli-reclaim-ledger-versions-nothing = Nenhuma versão antiga de registros a recuperar.
cli-reclaim-ledger-versions-would-delete = Removeria { $versions } versão(ões) de { $paths } registro(s) de eventos, { $latest } delas atuais, com { $size } de texto.
cli-reclaim-ledger-versions-deleted = Removeu { $versions } versão(ões) de { $paths } registro(s) de eventos, { $latest } delas atuais, com { $size } de texto.
cli-reclaim-ledger-versions-apply = Nada foi mudado. Para aplicar: { $command }
cli-reclaim-ledger-versions-free-pages = Os bytes agora são páginas livres. Rode `orvane compact --confirm` para devolvê-los ao sistema de arquivos.

cli-backfill-progress = Sessão { $number } de { $all }: { $agent } { $session }
cli-backfill-imported = 📼 orvane importou { $sessions } sessão(ões) local(is) anterior(es) (~{ $events } eventos) para { $workspace }/{ $project }.
cli-backfill-nothing-new = orvane: { $workspace }/{ $project } já tem tudo das { $sessions } sessão(ões) local(is). Nada foi acrescentado.
cli-backfill-some-failed = { $failed } sessão(ões) falharam.
cli-backfill-some-capped = { $capped } sessão(ões) ficaram de fora (limite da importação).
cli-backfill-some-refused = { $refused } evento(s) ficaram de fora pelas regras do servidor.
cli-backfill-some-oversized = { $oversized } registro(s) não puderam ser lidos: estão danificados ou são longos demais.
cli-backfill-opt-out = Para desativar: ORVANE_BACKFILL_ON_START=false.
cli-backfill-orvane-capture-mode-is-allowlist-and-this-checkout-has-no-orvane-toml = orvane: o modo de captura é allowlist e este checkout não tem um .orvane.toml que o inclua (ou ele não pode ser lido) — nada a importar para { $value0 }/{ $value1 }.
cli-backfill-orvane-already-has-captured-sessions-nothing-to-backfill-use-force-to-imp = orvane: { $value0 }/{ $value1 } já tem sessões capturadas — nada a importar (use --force para importar mesmo assim).
cli-backfill-orvane-would-import-local-session-s-into-dry-run = orvane: importaria { $value0 } sessão(ões) local(is) para { $value1 }/{ $value2 } (simulação).
cli-backfill-orvane-no-local-session-history-found-to-backfill-for = orvane: nenhum histórico local de sessões para importar para { $value0 }/{ $value1 }.
cli-backfill-orvane-backfill-of-session-failed-error = orvane: a importação da sessão { $value1 } de { $value0 } falhou: { $value2 }
cli-backfill-backfill-failed-to-import-of-selected-session-s = não foi possível importar { $value0 } de { $value1 } sessão(ões) selecionada(s)
cli-backfill-server-profile-name-was-refused = o perfil de servidor `{ $value0 }` foi recusado ({ $value1 })
cli-backfill-no-answer = o que responde ali não recebe eventos como o orvane; verifique o endereço do servidor
cli-backfill-server-failed = o servidor não conseguiu gravar um evento; o log dele diz por quê. Repita o comando para continuar
cli-backfill-server-busy = o servidor não aceita mais eventos no momento. Repita o comando mais tarde para continuar
cli-backfill-unauthorized = você não pode escrever neste projeto; peça acesso a quem administra o servidor

cli-finalize-session-finalized-session-s-for = { $value0 } sessão(ões) de { $value1 } encerrada(s) em { $value2 }/{ $value3 }
cli-finalize-session-no-open-sessions-matched = Nenhuma sessão aberta de { $value0 } em { $value1 }/{ $value2 }
cli-finalize-session-orvane-could-not-replay-the-prompts-of-session-error-finalizing-without-t = orvane: não foi possível reenviar os pedidos da sessão { $value0 } ({ $value1 }); encerrando sem eles
cli-finalize-session-undelivered = eventos das suas sessões ainda esperam nesta máquina, então nenhuma foi encerrada. `orvane recover` diz o que impede a entrega
cli-finalize-session-refused = o servidor não encerrou a sessão { $session }; sessões de outros exigem --all-owners

cli-repair-backfill-timestamps-nothing = Nenhuma transcrição de { $workspace }/{ $project } nesta máquina diz quando foi a sessão ({ $unreadable } examinada(s)); nada a enviar.
cli-repair-backfill-timestamps-repaired = { $workspace }/{ $project }: { $repaired } sessão(ões) corrigida(s), { $skipped } ignorada(s), { $unreadable } transcrição(ões) sem horários.
cli-repair-backfill-timestamps-would-repair = { $workspace }/{ $project }: { $repaired } sessão(ões) seria(m) corrigida(s), { $skipped } ignorada(s), { $unreadable } transcrição(ões) sem horários.
cli-repair-backfill-timestamps-skipped = { "  " }ignoradas ({ $reason }): { $count }
cli-repair-backfill-timestamps-dry-run = { "  " }simulação: nada foi gravado. Repita com --confirm para aplicar.
cli-repair-backfill-timestamps-partly = { $repaired } sessão(ões) já tinham sido corrigidas antes disto; repita o comando para as outras

cli-llm-test-server-provider = --- provedor do servidor: { $provider } / { $model } ({ $latency } ms) ---
cli-llm-test-model = --- modelo: { $model } ---
cli-llm-test-usage = --- uso: entrada={ $input } saída={ $output } ---

cli-setup-will = orvane setup vai:
cli-setup-will-create = criar { $directory } com uma configuração e um token que o servidor pede a todos
cli-setup-will-keep = manter a instalação atual em { $directory }
cli-setup-will-install-service = iniciar o servidor agora e a cada login, como um serviço seu ({ $path })
cli-setup-will-end-process = encerrar o servidor que alguém iniciou à mão com os mesmos dados (processo { $process }): o serviço toma o lugar dele
cli-setup-will-move-service = tirar esse serviço do diretório de dados que ele atende agora: os agentes passarão a relatar a { $directory } e deixarão de ver o que está guardado lá
cli-setup-will-skip-service = não instalar serviço: { $reason }
cli-setup-will-connect = conectar estes agentes:
cli-setup-will-connect-none = não conectar nenhum agente: nenhum foi encontrado. Indique um com --agent <nome>
cli-setup-will-check = verificar se tudo funciona
cli-setup-others = Também suportados, fora deste plano (adicione com --agent <nome>): { $agents }
cli-setup-wiring-all = hooks, ferramentas MCP e skills
cli-setup-wiring-hooks = hooks e skills
cli-setup-wiring-plugin = nada a fazer, o plugin do orvane já traz tudo
cli-setup-found-session_store = as sessões dele estão em { $path }
cli-setup-found-config_dir = a pasta dele é { $path }
cli-setup-found-mcp_config = a configuração MCP dele é { $path }
cli-setup-found-program = instalado como { $path }
cli-setup-named = indicado com --agent
cli-setup-no-service-wanted = você usou --no-service
cli-setup-server-elsewhere = o servidor configurado { $url } não está nesta máquina
cli-setup-no-service-manager = nenhum systemd executa serviços seus aqui
cli-setup-server-answers = um servidor do orvane já responde em { $url } e continua no comando
cli-setup-foreign-server = outra coisa responde em { $url } ({ $reason }). Encerre-a, ou escolha outra porta com `bind = "127.0.0.1:PORTA"` em { $config }, e execute `{ $orvane } setup` de novo
cli-setup-other-data = nada foi alterado: o servidor em { $url } guarda a sua memória em { $other }, e uma segunda em { $own } só a esconderia. Para continuar com o que já existe, como um serviço seu: `{ $command }`
cli-setup-proceed = Prosseguir? [s/N]
cli-setup-proceed-or-choose = Prosseguir? [s/N], ou digite os números dos agentes a conectar (como 1 3):
cli-setup-no-terminal = nada foi alterado: não há terminal para confirmar este plano. Execute `{ $orvane } setup --yes` para realizá-lo
cli-setup-nothing-changed = nada foi alterado
cli-setup-no-such-number = nada foi alterado: { $answer } não é um número de agente de 1 a { $count }
cli-setup-part-server = Servidor
cli-setup-part-check = Verificação
cli-setup-no-service = sem serviço: { $reason }
cli-setup-service-installed = ✓ { $path } instalado e iniciado
cli-setup-service-updated = ✓ { $path } atualizado e servidor reiniciado
cli-setup-service-started = ✓ { $path } iniciado
cli-setup-service-running = ✓ já em execução, por { $path }
cli-setup-service-linger = Ele termina algum tempo depois do seu último logout. `loginctl enable-linger` o mantém em execução.
cli-setup-service-silent = o servidor não respondeu em { $url } em { $seconds } s. `journalctl --user -u orvane -n 20` diz por quê
cli-setup-has-plugin = O plugin do orvane traz hooks, ferramentas MCP e skills. `orvane install-hooks --agent { $agent } --apply` adicionaria hooks mesmo assim.
cli-setup-has-tools = ✓ as ferramentas MCP estão em { $path }
cli-setup-server-works = ✓ o servidor em { $url } responde, e suas ferramentas funcionam
cli-setup-problem = ✗ { $problem }
cli-setup-has-problems = o setup terminou com { $count } problema(s). Corrija-os e execute `{ $orvane } setup` de novo.
cli-setup-done = O orvane está configurado.
cli-setup-start-server = Falta um passo seu. Inicie o servidor e deixe-o em execução: `{ $orvane } serve --transport http`
cli-setup-no-agents = Nenhum agente está conectado ainda: `{ $orvane } setup --agent <nome>` conecta um.
cli-setup-paste = O { $agent } ainda não está conectado: só você muda as configurações dele. Ponha lá o que `{ $orvane } install-hooks --agent { $name }` e `{ $orvane } install-mcp --client { $name }` mostram; cada um diz onde.
cli-setup-ask = Reinicie { $agents } e pergunte: "{ $question }" Uma memória nova está vazia. Cada sessão a partir de agora a preenche.
cli-setup-page = Abra esta página para escolher seus agentes e aplicar:
cli-setup-page-over-ssh = Ela responde só nesta máquina. Por SSH, encaminhe antes a porta: ssh -L { $port }:127.0.0.1:{ $port } <host>
cli-setup-page-end = Ctrl-C a encerra.
cli-setup-page-idle = Ninguém usou a página por 15 minutos. Ela está fechada agora.
cli-setup-page-unused = A página está fechada. Nada foi alterado.
cli-setup-page-finishing = A configuração ainda está em andamento. Ela termina primeiro.
cli-setup-page-problems = a configuração terminou com problemas: execute `{ $orvane } setup` para vê-los aqui

cli-status-works = ✓ A memória funciona.
cli-status-server-reachable-unauthenticated = servidor acessível em { $url }, mas esta solicitação não foi autenticada
cli-status-server-reachable-forbidden = servidor acessível em { $url }, mas status exige permissões de root/administração em um servidor de vários usuários
cli-status-server-reachable-error = servidor acessível em { $url }, respondeu com o status { $status }
cli-status-server-reachable-unprocessed = servidor acessível em { $url }, mas a resposta não pôde ser processada
cli-status-client-version = orvane { $value0 } (cliente)
cli-status-major-version-mismatch = ⚠ O cliente é { $value0 }, mas o servidor é { $value1 }: entre versões principais diferentes, um pode não entender as solicitações do outro. Atualize o lado mais antigo.
cli-presentation-status-memory-capture = STATUS / memória e captura
cli-presentation-connection = Conexão
cli-presentation-server = { "  " }servidor:     { $value0 }
cli-presentation-data-dir = { "  " }dados:        { $value0 }
cli-presentation-archive = { "  " }guardado de antes da última atualização: { $value0 } ({ $value1 }), até { $value2 }
cli-presentation-db = { "  " }banco:        { $value0 }
cli-presentation-bind = { "  " }endereço:     { $value0 }
cli-presentation-auth-2 = { "  " }autenticação: { $value0 }
cli-auth-posture-token = token bearer
cli-auth-posture-loopback = nenhuma (loopback) — correção: `{ $value0 }`
cli-auth-posture-none = nenhuma — defina ORVANE_AUTH_TOKEN no servidor
cli-presentation-memory = Memória
cli-presentation-pages-all-versions = { "  " }páginas:      { $value0 } (todas as versões: { $value1 })
cli-presentation-sessions = { "  " }sessões:      { $value0 }
cli-presentation-observations = { "  " }observações:  { $value0 }
cli-presentation-search-index = Índice de busca
cli-presentation-fts-pages-observations = { "  " }fts:          páginas { $value0 }/{ $value1 }; observações { $value2 }/{ $value3 }
cli-presentation-embeddings-rows-latest-pages-missing = { "  " }embeddings:   { $value0 } linhas; faltam em { $value1 } páginas atuais
cli-presentation-unembeddable-empty-body-no-embedder-can-cover-these = { "    " }sem embedding possível: { $value0 } (texto vazio; nenhum modelo pode cobri-las)
cli-presentation-dim-rows = { "    " }{ $value0 }/{ $value1 } dim { $value2 }: { $value3 } linhas
cli-presentation-embed-failures-unresolved-recovered-since = { "    " }falhas de embedding: { $value0 } em aberto ({ $value1 } recuperadas desde então)
cli-presentation-storage-links = Armazenamento e links
cli-presentation-storage-on-disk-reclaimable-pct-1 = { "  " }em disco:     { $value0 }, dos quais { $value1 } recuperáveis ({ $value2 }%)
cli-presentation-filesystem-free = { "    " }livre no sistema de arquivos: { $value0 }
cli-presentation-would-return-it-blocks-writes-while-it-runs = { "    " }`{ $value0 }` devolveria esse espaço (bloqueia gravações enquanto roda)
cli-presentation-links-latest-page-links-unresolved-stale = { "  " }links:        { $value0 } de páginas atuais (sem destino: { $value1 }, desatualizados: { $value2 })
cli-presentation-typed-edges = { "    " }relações por tipo: { $value0 }
cli-presentation-wiki-format-migrated = { "  " }formato:      { $value0 }
cli-presentation-capture-delivery = Captura e entrega
cli-presentation-write-queue-queued-capacity = { "  " }gravações:    { $value0 }/{ $value1 } na fila
cli-status-waiting-sessions =
    { $count ->
        [one] { "  " }páginas:      { $count } sessão espera por sua página
       *[other] { "  " }páginas:      { $count } sessões esperam por suas páginas
    }
cli-status-pending-writes =
    { $count ->
        [one] { "  " }propostas:    { $count } proposta espera sua decisão: orvane pending-writes list --workspace { $workspace } --project { $project }
       *[other] { "  " }propostas:    { $count } propostas esperam sua decisão: orvane pending-writes list --workspace { $workspace } --project { $project }
    }
cli-presentation-spool = { "  " }fila local:
cli-presentation-pending = { "    " }pendentes:  { $value0 }
cli-presentation-oldest = { "    " }mais antigo: { $value0 }
cli-presentation-retries = { "    " }tentativas: { $value0 }
cli-presentation-ingest-server-this-process = { "  " }recepção (servidor, este processo):
cli-presentation-accepted = { "    " }aceitos:    { $value0 }
cli-presentation-dropped-capture-policy = { "    " }descartados: { $value0 } (política de captura)
cli-presentation-outcomes-stored-replayed-resumed-ignored-end-failed = { "    " }resultados: { $value0 } guardados, { $value1 } repetidos, { $value2 } retomados, { $value3 } fins ignorados, { $value4 } com falha
cli-presentation-drops-unauthorized-collision-invalid = { "    " }recusados:  { $value0 } sem autorização, { $value1 } por colisão, { $value2 } inválidos
cli-presentation-shed-saturated-rate-limited = { "    " }adiados:    { $value0 } por saturação, { $value1 } por limite de taxa
cli-presentation-last-write = { "    " }última gravação: { $value0 }
cli-presentation-capture-mode-allowlist-repositories-without-a-orvane-toml-marker-send-not = { "  " }modo de captura: allowlist — repositórios sem um marcador .orvane.toml não enviam nada
cli-presentation-optional-models = Modelos opcionais
cli-presentation-providers = { "  " }provedores:
cli-presentation-llm-default = { "    " }llm (padrão): { $value0 }
cli-presentation-llm = { "    " }llm:       { $value0 }
cli-presentation-embedding = { "    " }embedding: { $value0 }
cli-presentation-retry-hint = { "    " }tentar de novo: { $value0 }
cli-presentation-fallback-chain = { "    " }cadeia de alternativas:
cli-presentation-llm-task = { "    " }llm ({ $value0 }): { $value1 } · { $value2 }
cli-status-provider-disabled = desativado
cli-status-provider-unknown = { $value0 }: estado desconhecido (nenhuma chamada ainda)
cli-status-provider-ok = { $value0 } ok (última chamada: { $value1 })
cli-status-provider-error = { $value0 } com erro ({ $value1 })
cli-status-time-unknown = hora desconhecida
cli-status-last-error = último erro: { $value0 }
cli-status-local-spool-server-unreachable = fila local (servidor inacessível):
cli-status-local-spool = fila local:
cli-status-local-spool-server-unreachable-rendered = fila local (servidor inacessível): { $value0 }
cli-status-local-spool-rendered = fila local: { $value0 }
cli-status-pending = { "  " }pendentes:  { $value0 }
cli-status-oldest = { "  " }mais antigo: { $value0 }
cli-status-retries = { "  " }tentativas: { $value0 }
cli-status-the-spool-is-full-events-newly-captured-events-are-dropped-until-space-is-av = { "  " }A fila está cheia ({ $value0 } eventos): novos eventos capturados são descartados até haver espaço. Recoloque o servidor no ar para parar a perda.
cli-status-the-spool-is-full-events-newly-captured-events-are-dropped-until-space-is-av-reachable = { "  " }A fila está cheia ({ $value0 } eventos): novos eventos capturados são descartados até haver espaço.
cli-status-event-s-are-queued-locally-and-will-be-delivered-once-the-server-is-reachabl = { "  " }{ $value0 } evento(s) estão na fila local e serão entregues assim que o servidor estiver acessível de novo.
cli-status-event-s-are-queued-locally = { "  " }{ $value0 } evento(s) estão na fila local.
cli-status-files = { "  " }dados:      { $path } (banco de dados: { $size })
cli-status-no-files = { "  " }dados:      { $path } ainda não tem banco de dados

cli-doctor-server = ✓ o servidor em { $url } responde
cli-doctor-identity = · ele conhece você como { $name } ({ $level })
cli-doctor-connected = ✓ conectados: { $agents }
cli-doctor-place = · o trabalho neste diretório pertence a { $project }{ $why ->
        [chosen] , que foi escolhido para ele
        [run] , que foi escolhido para esta execução
        [repository] : o projeto tem este repositório
        [name] : um arquivo de marcação diz isso
        [earlier_work] , onde está o seu trabalho anterior neste repositório
        [folder] : o projeto tem esta pasta, ou uma com esse nome
        [closed_work] : um projeto novo, para as mesmas pessoas do projeto fechado em que você trabalha aqui
       *[other] : um projeto novo
    }
cli-doctor-coverage = · sessões de { $project }, nesta máquina/na memória: { $counts }
cli-doctor-mixed-capture = · { $count } sessão(ões) de { $agent } foram relatadas pelos hooks do orvane e por outro programa
cli-doctor-collision = · { $reason ->
        [cross_forge_collision] Um repositório em outro lugar tem o mesmo caminho que este, e o projeto { $project }.
        [multiple_projects] Vários projetos respondem pelo nome { $project }.
        [canonical_target_occupied] Outro projeto tem o nome que { $project } deveria receber conforme este repositório.
       *[other] O projeto { $project } pertence a outro repositório.
    }
cli-doctor-new-name = · O projeto { $project } passará a se chamar { $name } na próxima sessão ou página, conforme este repositório
cli-doctor-coverage-unknown = · As sessões deste projeto não puderam ser comparadas: { $reason }
cli-doctor-nothing-captured = { $product } trabalhou em { $project } { $count } vez(es) há pouco, mas nada disso chegou à memória.
cli-doctor-nothing-captured-fix = Inicie { $product } de novo: uma sessão aberta antes dos hooks não os tem. Se isso não ajudar: { $orvane } install-hooks --agent { $agent } --apply
cli-doctor-native-memory = · { $agent } guarda notas próprias em { $path } ({ $count }). { $status ->
        [excluded] O que ele lê ali fica fora da memória.
        [metadata-only] O que ele lê ali chega à memória sem o texto.
        [marker-invalid] As regras deste checkout não podem ser lidas, então o texto fica fora da memória.
       *[other] O que ele lê ali também pode chegar à memória.
    }
cli-doctor-plugin-version = { $product } tem a versão { $version } do plugin do orvane, e o próprio orvane é { $own }.
cli-doctor-plugin-version-fix = { $command }
cli-doctor-tools-beside-plugin = O { $product } tem as ferramentas do orvane duas vezes: do plug-in e de { $path }.
cli-doctor-tools-beside-plugin-fix = { $command }
cli-doctor-skills-beside-plugin = O { $product } tem as skills do orvane duas vezes: do plug-in e em { $path }.
cli-doctor-skills-beside-plugin-fix = { $orvane } uninstall --only skills --apply
cli-doctor-configuration-broken = A configuração não pode ser usada: { $reason }
cli-doctor-configuration-broken-fix = Corrija essa configuração e execute `{ $orvane } doctor` de novo.
cli-doctor-server-silent = Nenhum servidor responde em { $url }. O que os agentes relatam fica guardado até lá.
cli-doctor-server-silent-fix = { $command }
cli-doctor-server-starting = O servidor ainda está iniciando e não responde em { $url }.
cli-doctor-server-starting-fix = { $orvane } status
cli-doctor-server-outdated = O seu servidor está rodando, mas não responde em { $url }: travou, ou foi iniciado antes de o endereço mudar.
cli-doctor-server-outdated-fix = { $command }
cli-doctor-service-variable = O servidor não consegue iniciar, por causa de uma variável em { $path }: { $reason }
cli-doctor-service-variable-fix = Corrija-a lá, depois `{ $command }`
cli-doctor-bind-broken = Nenhum agente encontra um servidor em `bind = "{ $bind }"`: é preciso um host e uma porta.
cli-doctor-bind-broken-fix = { $command }
cli-doctor-remote-server-silent = O servidor em { $url } não responde. O que os agentes relatam fica guardado até lá.
cli-doctor-remote-server-silent-fix = Inicie-o lá, ou verifique a rede. `{ $orvane } healthcheck --url { $url }` pergunta de novo.
cli-doctor-server-elsewhere = O servidor responde em { $here }, mas esta máquina o procura em { $url }.
cli-doctor-server-elsewhere-fix = { $command }
cli-doctor-server-foreign = O que responde em { $url } não é o seu servidor do orvane: { $reason }
cli-doctor-server-foreign-fix = Encerre-o, ou use outra porta: `{ $command }`
cli-doctor-other-data = O servidor em { $url } guarda a sua memória em { $other }, não em { $own }: o que os agentes relatam vai para lá, e some da vista quando outro é iniciado.
cli-doctor-other-data-fix = { $command }
cli-doctor-settings-misplaced = As configurações { $settings } em { $path } não têm efeito: estão abaixo de uma [tabela] e não pertencem a nenhuma.
cli-doctor-settings-misplaced-fix = Mova-as para cima da primeira [tabela] desse arquivo e reinicie o servidor: `{ $command }`
cli-doctor-settings-unknown = Ninguém lê { $settings } em { $path }.
cli-doctor-settings-unknown-fix = Procure um erro de digitação, ou a [tabela] errada acima. Depois reinicie o servidor: `{ $command }`
cli-doctor-model-without-key = O modelo de linguagem { $model } não pode ser consultado: o servidor não encontra uma chave em { $variable }.
cli-doctor-model-without-key-fix = { $reads ->
        [elsewhere] Na máquina do servidor, ponha a linha { $variable }=<sua chave> onde o serviço dele lê as variáveis (~/.config/orvane/env), ou use `export` no terminal que inicia o servidor. Depois reinicie-o lá.
        [file] O seu serviço lê variáveis somente de ~/.config/orvane/env. Ponha lá a linha { $variable }=<sua chave>, sem `export`, e reinicie-o: `{ $command }`
       *[terminal] O servidor conhece as variáveis do terminal que o inicia: `export { $variable }=<sua chave>`, depois `{ $command }`
    }
cli-doctor-remote-server-foreign = O que responde em { $url } não é um servidor do orvane: { $reason }
cli-doctor-remote-server-foreign-fix = Verifique `server_url` em { $config }, e ORVANE_SERVER_URL.
cli-doctor-token-changed = O servidor em { $url } recusa o token do próprio arquivo: ele é mais novo que o servidor.
cli-doctor-token-changed-fix = Reinicie o servidor: `{ $command }`
cli-doctor-token-missing = { $path } deveria conter o token do servidor, mas falta ou está vazio. Sem ele nenhum servidor inicia.
cli-doctor-token-missing-fix = { $orvane } auth enable
cli-doctor-own-token-unknown = Seu servidor em { $url } pede um token, e esta máquina não tem nenhum para ele.
cli-doctor-own-token-unknown-fix = { $orvane } auth enable
cli-doctor-no-token = O servidor em { $url } não pede token a ninguém: qualquer programa desta máquina pode ler e alterar a sua memória.
cli-doctor-no-token-fix = { $orvane } auth enable
cli-doctor-token-refused = O servidor em { $url } não deixa esta máquina entrar.
cli-doctor-token-refused-fix = { $advice }
cli-doctor-login-refused = O servidor em { $url } não aceita o seu login; ele pode ter expirado.
cli-doctor-login-refused-fix = { $orvane } auth login oidc-device
cli-doctor-hook-token-refused = O servidor em { $url } recusa a chave em { $file }, que os seus agentes enviam: nada do que eles relatam chega. Sem esse arquivo eles usam o token do próprio servidor.
cli-doctor-hook-token-refused-fix = rm { $file }
cli-doctor-runs-waiting = { $count } conversa(s) de `orvane run` ainda não estão na memória.
cli-doctor-runs-waiting-fix = { $orvane } recover
cli-doctor-spool-full = { $count } eventos esperam por um servidor, e não cabem mais: o que os agentes fazem agora se perde.
cli-doctor-spool-full-fix = { $orvane } recover
cli-doctor-events-waiting = { $count } evento(s) de agentes esperam, embora o servidor responda.
cli-doctor-events-waiting-fix = { $orvane } recover
cli-doctor-other-version = O servidor é o orvane { $server }, este programa o { $own }.
cli-doctor-other-version-fix = { $command }
cli-doctor-remote-other-version = O servidor é o orvane { $server }, este programa o { $own }.
cli-doctor-remote-other-version-fix = Atualize o mais antigo.
cli-doctor-settings-changed = O servidor ainda usa as configurações de antes da mudança em { $path }.
cli-doctor-settings-changed-fix = { $place ->
        [elsewhere] Reinicie o servidor na máquina dele.
       *[here] { $command }
    }
cli-doctor-disk-read-only = O disco de { $path } está somente para leitura: nenhum servidor consegue guardar nada lá.
cli-doctor-disk-read-only-fix = O Linux deixa um disco assim depois de um erro: `sudo dmesg` diz qual. Inicie o servidor quando o disco aceitar mudanças de novo.
cli-doctor-disk-full = Só há { $free } livres para { $path }.
cli-doctor-disk-full-fix = Libere espaço nesse disco: sem ele nada mais pode ser guardado.
cli-doctor-events-failed = { $count } evento(s) de agentes não puderam ser guardados desde o início do servidor.
cli-doctor-events-failed-fix = O log do servidor diz por quê: `journalctl --user -u orvane`, se ele for o seu próprio serviço.
cli-doctor-events-refused = O servidor recusou { $count } evento(s) de agentes desde o seu início: vieram sem um token válido.
cli-doctor-events-refused-fix = Execute `{ $orvane } doctor` onde esses agentes trabalham.
cli-doctor-sessions-paused = As sessões esperam pelas suas páginas até { $time }, pois o modelo recusa: { $reason }
cli-doctor-sessions-paused-fix = { $orvane } llm-test --server
cli-doctor-model-failing = O modelo de linguagem { $model } falha: { $reason }
cli-doctor-model-failing-fix = { $orvane } llm-test --server
cli-doctor-embedding-failing = O modelo de embeddings { $model } falha, e as buscas vão só pelas palavras: { $reason }
cli-doctor-embedding-failing-fix = Verifique a chave e o endereço dele na configuração do servidor.
cli-doctor-meaning-waits = As buscas vão só pelas palavras, sem o modelo { $model }: { $reason }
cli-doctor-meaning-waits-fix = { $place ->
        [elsewhere] Reinicie o servidor na máquina dele, com acesso à rede se eles faltam. Com `embedding_provider = "none"` no config.toml dele, ele não quer esse modelo.
       *[here] Reinicie o servidor, com acesso à rede se eles faltam: `{ $command }`. Com `embedding_provider = "none"` em config.toml ele não quer esse modelo.
    }
cli-doctor-vectors-missing = { $count } página(s) ainda não têm vetor do modelo de embeddings { $model }: nenhuma busca as acha pelo sentido.
cli-doctor-vectors-missing-fix = { $orvane } embed --global
cli-doctor-reranker-failing = O reordenador falha ({ $reason }), e as buscas ficam na ordem delas.
cli-doctor-reranker-failing-fix = O log do servidor diz por quê.
cli-doctor-sessions-failed = Nenhum modelo pôde escrever as páginas de { $count } sessão(ões), da última vez por causa de: { $reason }
cli-doctor-sessions-failed-fix = { $orvane } call memory_consolidate '{ "{" }"session_id":"{ $session }"{ "}" }'
cli-doctor-page-waits = A página da sessão { $session } falhou { $count } vez(es) e será tentada de novo em { $time }: { $reason }
cli-doctor-page-waits-fix = { $orvane } call memory_consolidate '{ "{" }"session_id":"{ $session }"{ "}" }'
cli-doctor-review-waits = O que a sessão { $session } ensina não pôde ser apurado { $count } vez(es). Nova tentativa em { $time }: { $reason }
cli-doctor-review-waits-fix = { $orvane } auto-improve { $place } --session-id { $session }
cli-doctor-review-given-up = O que a sessão { $session } ensina não pôde ser apurado em { $count } tentativa(s): { $reason }
cli-doctor-review-given-up-fix = { $orvane } auto-improve { $place } --session-id { $session }
cli-doctor-comparison-waits = As sessões de { $project } não puderam ser comparadas { $count } vez(es). Nova tentativa em { $time }: { $reason }
cli-doctor-comparison-waits-fix = { $orvane } llm-test --server
cli-doctor-comparison-given-up = As sessões de { $project } não puderam ser comparadas em { $count } tentativa(s), e isso espera por novas: { $reason }
cli-doctor-comparison-given-up-fix = { $orvane } llm-test --server
cli-doctor-more-work-waits = Mais { $count } tarefa(s) do modelo de linguagem falharam.
cli-doctor-more-work-waits-fix = { $orvane } status --json
cli-doctor-history-failing = As mudanças de páginas não entram no histórico em { $path }: { $reason }
cli-doctor-history-failing-fix = Corrija isso e execute `{ $orvane } commit`.
cli-doctor-file-left-out = { $path } não faz parte do histórico da memória: { $reason }
cli-doctor-file-left-out-fix = Altere ou mova o arquivo. Depois ele entra por si mesmo.
cli-doctor-more-left-out = Mais { $count } arquivo(s) ficam fora do histórico.
cli-doctor-more-left-out-fix = { $orvane } status --json
cli-doctor-database-damaged = O banco de dados está danificado: { $reason }
cli-doctor-database-damaged-fix = Ponha-o de lado e comece de novo: `{ $command }`. Projetos e páginas voltam de wiki/ por si mesmos; o que os agentes relataram fica na pasta posta de lado.
cli-doctor-much-reclaimable = { $size } do arquivo do banco de dados são espaço vazio.
cli-doctor-much-reclaimable-fix = { $orvane } compact --confirm
cli-doctor-writes-waiting = { $count } mudanças esperam pelo banco de dados, quase tantas quantas cabem: logo os agentes serão recusados.
cli-doctor-writes-waiting-fix = Veja se o disco está lento ou cheio, e o que diz o log do servidor.
cli-doctor-index-incomplete = As buscas por palavras não acham { $count } página(s): elas faltam no índice.
cli-doctor-index-incomplete-fix = { $orvane } compact --confirm
cli-doctor-files-unread = { $count } página(s) da wiki ainda estão sendo lidas, e as buscas ainda não as acham.
cli-doctor-files-unread-fix = Espere um momento.
cli-doctor-file-fault = { $path }: { $reason }
cli-doctor-file-fault-fix = Corrija o arquivo. Depois ele é lido por si mesmo.
cli-doctor-file-gone = { $path } sumiu, mas nenhum commit o apaga, e por isso os agentes ainda leem a página.
cli-doctor-file-gone-fix = `{ $orvane } restore-page` traz o arquivo de volta de um dos `{ $orvane } checkpoints`, `{ $orvane } delete-page` apaga a página.
cli-doctor-more-file-faults = Mais { $count } arquivo(s) da wiki não são o que as suas páginas dizem.
cli-doctor-more-file-faults-fix = { $orvane } status --json
cli-doctor-data-shared = Outras contas desta máquina podem escrever em { $path } e ler o que você diz aos agentes.
cli-doctor-data-shared-fix = { $command }
cli-doctor-no-agents = Nenhum agente relata ao orvane.
cli-doctor-no-agents-fix = { $orvane } setup
cli-doctor-not-connected = { $product } está aqui, mas não relata ao orvane.
cli-doctor-not-connected-fix = { $orvane } setup --agent { $agent }
cli-doctor-settings-broken = { $product } não consegue ler sua configuração { $path }: { $reason }
cli-doctor-settings-broken-fix = Corrija o arquivo à mão e execute `{ $orvane } doctor` de novo.
cli-doctor-settings-broken-with-backup = { $product } não consegue ler sua configuração { $path }: { $reason }
cli-doctor-settings-broken-with-backup-fix = { $command }
cli-doctor-hooks-off = { $product } não executa hooks: `{ $setting }` diz isso em { $path }.
cli-doctor-hooks-off-fix = { $command }
cli-doctor-hooks-disabled = { $product } não executa hooks: `{ $setting }` diz isso em { $path }.
cli-doctor-hooks-disabled-fix = Retire `{ $setting }` desse arquivo.
cli-doctor-hooks-without-program = Os hooks de { $product } iniciam { $program }, que não existe mais.
cli-doctor-hooks-without-program-fix = { $orvane } install-hooks --agent { $agent } --apply
cli-doctor-hooks-twice = { $product } tem os hooks do orvane duas vezes em { $path } e relata tudo em dobro.
cli-doctor-hooks-twice-fix = { $orvane } install-hooks --agent { $agent } --apply
cli-doctor-hooks-in-two-files = { $product } tem os hooks do orvane em { $path } e em { $other }, e pode relatar tudo em dobro.
cli-doctor-hooks-in-two-files-fix = { $orvane } uninstall --only hooks --config-file { $file } --apply --yes
cli-doctor-hooks-beside-plugin = { $product } tem os hooks do orvane em { $path } e um plugin que traz os seus.
cli-doctor-hooks-beside-plugin-fix = { $command }
cli-doctor-hooks-elsewhere = { $product } relata a { $url }, onde nenhum servidor responde. O lugar do seu é { $own }.
cli-doctor-hooks-elsewhere-fix = { $orvane } install-hooks --agent { $agent } --server-url { $own } --apply
cli-doctor-hooks-away = { $product } relata a { $url }, que não responde. O que ele relata fica guardado até lá.
cli-doctor-hooks-away-fix = Inicie-o lá, ou verifique a rede. Para relatar a esta máquina: { $orvane } install-hooks --agent { $agent } --server-url { $own } --apply
cli-doctor-hooks-with-others = { $product } relata a { $url }, e não a { $own }.
cli-doctor-hooks-with-others-fix = Para usar a memória de { $own }: `{ $orvane } install-hooks --agent { $agent } --server-url { $own } --apply`, e o mesmo com `install-mcp --client { $agent }`
cli-doctor-no-tools = { $product } relata ao orvane, mas não tem as ferramentas para consultar.
cli-doctor-no-tools-fix = { $orvane } install-mcp --client { $agent } --apply
cli-doctor-tools-without-program = A entrada MCP de { $product } inicia { $program }, que não existe mais.
cli-doctor-tools-without-program-fix = { $orvane } install-mcp --client { $agent } --apply
cli-doctor-tools-elsewhere = A entrada MCP de { $product } leva a { $url }, onde nenhum servidor responde. O lugar do seu é { $own }.
cli-doctor-tools-elsewhere-fix = { $orvane } install-mcp --client { $agent } --server-url { $own } --apply
cli-doctor-tools-apart = { $product } relata a { $own }, mas suas ferramentas consultam { $url }, outro servidor.
cli-doctor-tools-apart-fix = { $orvane } install-mcp --client { $agent } --server-url { $own } --apply
cli-doctor-tools-away = A entrada MCP de { $product } leva a { $url }, que não responde.
cli-doctor-tools-away-fix = Inicie-o lá, ou verifique a rede. Para a memória desta máquina: { $orvane } install-mcp --client { $agent } --server-url { $own } --apply
cli-doctor-codex-trust = O Codex ignora { $count } dos hooks do orvane até você confiar neles.
cli-doctor-codex-trust-fix = Inicie o `codex` e aceite confiar neles, ou digite /hooks lá.
cli-doctor-marker-broken = { $path } não pode ser entendido: { $reason }. Até lá, o que os agentes fazem com arquivos aqui é guardado sem o conteúdo.
cli-doctor-marker-broken-fix = Corrija o arquivo e execute `{ $orvane } doctor` de novo.
cli-doctor-marker-conflicting = { $path } dá o nome do projeto de uma forma que os hooks dos agentes leem de outro jeito, e o trabalho deles pode ir parar em outro lugar.
cli-doctor-marker-conflicting-fix = Escreva `project = "nome"` (e `workspace = "nome"`) em linhas próprias, acima da primeira [tabela].
cli-doctor-capture-owner = ORVANE_CAPTURE_OWNER está definida: agentes iniciados aqui não relatam nada, pois se espera que outro programa o faça.
cli-doctor-capture-owner-fix = Se não houver esse programa: unset ORVANE_CAPTURE_OWNER
cli-doctor-project-unknown = A memória não conhece nenhum projeto { $project } no workspace { $workspace }.
cli-doctor-project-unknown-fix = Confira o nome. O projeto deste diretório é encontrado sem ele: { $orvane } doctor
cli-doctor-project-ambiguous = Vários projetos de { $workspace } atendem pelo nome { $project }.
cli-doctor-project-ambiguous-fix = { $command }
cli-doctor-muse-two-maps = { $path } tem `mcpServers` e `mcp_servers`, e por isso o Muse ignora todo servidor MCP.
cli-doctor-muse-two-maps-fix = Mova todos os servidores para um dos dois.
cli-doctor-muse-no-version = { $path } não tem `schema_version`, e por isso nenhum comando do Muse inicia.
cli-doctor-muse-no-version-fix = { $orvane } install-hooks --agent muse --apply
cli-doctor-hermes-not-allowed = O Hermes (perfil { $profile }) ignora os hooks do orvane para { $events }: ninguém os aprovou.
cli-doctor-hermes-not-allowed-fix = { $command }
cli-doctor-agentmemory-server = { $path } ainda inicia o agentmemory, como `{ $place }`. O `memory_consolidate` dele não é o do orvane.
cli-doctor-agentmemory-server-fix = Retire essa entrada do arquivo.
cli-doctor-agentmemory-rules = { $path } manda os agentes usarem o agentmemory (linhas { $first } a { $last }), cujas ferramentas não existem mais.
cli-doctor-agentmemory-rules-fix = Apague essas linhas. `{ $orvane } install-instructions` escreve as do orvane.

cli-auth-github-token-client-id-issuer-do-not-apply-to-auth-login-openai-oauth = --github-token / --client-id / --issuer não se aplicam a `auth login openai-oauth`
cli-auth-github-token-applies-only-to-auth-login-copilot = --github-token só se aplica a `auth login copilot`
cli-auth-issuer-is-required-for-auth-login-oidc-device = --issuer é obrigatório para `auth login oidc-device`
cli-auth-client-id-is-required-for-auth-login-oidc-device = --client-id é obrigatório para `auth login oidc-device`
cli-auth-issuer-applies-only-to-auth-login-oidc-device = --issuer só se aplica a `auth login oidc-device`
cli-auth-open-this-url-complete = Abra esta URL: { $value0 }
cli-auth-enter-code = Digite o código: { $value0 }
cli-auth-waiting-for-authorization = Aguardando a autorização...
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

cli-column-id = ID
cli-column-label = RÓTULO
cli-column-status = ESTADO
cli-column-preview = AMOSTRA
cli-column-project = PROJETO
cli-column-username = USUÁRIO
cli-column-name = NOME
cli-column-role = PAPEL
cli-column-level = NÍVEL

cli-user-creating = ao criar o usuário
cli-user-listing = ao listar os usuários
cli-user-resetting-password = ao trocar a senha
cli-user-disabling = ao desativar o usuário
cli-user-enabling = ao reativar o usuário
cli-user-patching = ao alterar o usuário
cli-user-created = ✓ usuário '{ $user }' criado
cli-user-reset-password = ✓ senha do usuário '{ $user }' trocada
cli-user-name = { "  " }nome:   { $name }
cli-user-email = { "  " }e-mail: { $email }
cli-user-role = { "  " }papel:  { $role }
cli-user-valid-key = Uma chave dessa pessoa continua valendo. Se outra pessoa pode tê-la criado: orvane api-key revoke { $key }
cli-user-store-now = Guarde esta senha temporária agora — ela NÃO será mostrada de novo. O usuário precisa trocá-la no próximo login.
cli-user-none = (nenhum usuário registrado)
cli-user-confirm-password = Trocar a senha do usuário '{ $user }'? A senha atual deixa de valer imediatamente. (s/N)
cli-user-confirm-disable = Desativar o usuário '{ $user }'? (s/N)
cli-user-disabled = ✓ usuário '{ $user }' desativado
cli-user-enabled = ✓ usuário '{ $user }' reativado
cli-user-updated = ✓ usuário '{ $user }' alterado ({ $status })

cli-api-key-creating = ao criar a chave de API
cli-api-key-listing = ao listar as chaves de API
cli-api-key-rotating = ao trocar a chave de API
cli-api-key-revoking = ao revogar a chave de API
cli-api-key-created = ✓ chave de API '{ $id }' ({ $label }) criada
cli-api-key-rotated = ✓ chave de API '{ $id }' ({ $label }) trocada
cli-api-key-store-now = Guarde este token agora — ele NÃO será mostrado de novo.
cli-api-key-none = (nenhuma chave de API)
cli-api-key-confirm-rotate = Trocar a chave de API '{ $id }'? Clientes com o segredo antigo serão recusados imediatamente. (s/N)
cli-api-key-confirm-revoke = Revogar a chave de API '{ $id }'? (s/N)
cli-api-key-revoked = ✓ chave de API '{ $id }' revogada

cli-grant-every-project = todos os projetos de { $workspace }
cli-grant-unchanged = { $user } já tem { $level } em { $target }; nada mudou.
cli-grant-given = { $user } agora tem { $level } em { $target }.
cli-grant-changed = { $user }: { $previous } -> { $level } em { $target }.
cli-grant-revoked = { $user } não tem mais nada em { $target }.
cli-grant-still-held = { $user } ainda tem { $level } em { $target }. Para tirar isso também: `{ $command }`
cli-grant-nothing-held = { $user } não tinha nada em { $target }; nada mudou.
cli-grant-listing = ao listar as permissões
cli-grant-none = (nenhuma permissão)
cli-grant-none-hint = Projetos abertos aceitam todos os usuários de qualquer forma; um projeto restrito sem permissões só aceita o root.

cli-project-setting-access = ao mudar o acesso ao projeto
cli-project-init-wants-terminal = `orvane project init` precisa de um terminal interativo
cli-project-init-exists = { $path } já existe, e não será sobrescrito
cli-project-init-workspace = Workspace
cli-project-init-project = Projeto
cli-project-init-question = { $what } [{ $usual }]: { "" }
cli-project-init-no-name = Digite um nome não vazio, sem '/', '\', espaços nem caracteres de controle.
cli-project-init-created = { $path } foi criado.
cli-project-init-commit = Faça commit dele, para que cada checkout e worktree deste repositório leve ao mesmo lugar.
cli-project-access-changed = { $project } agora é { $mode } (era { $previous }).
cli-project-access-unchanged = { $project } já era { $mode }; nada mudou.
cli-project-without-access = Estas pessoas trabalharam em { $project } e não têm permissão, então agora são recusadas:
cli-project-grant-hint = Dê permissão a quem deve manter o acesso: orvane user grant --user <nome> --workspace { $workspace } --project { $project } --level write

cli-planned-question = Continuar? [s/N]
cli-planned-preview = (simulação; nada foi gravado){ "\u000A" }Execute de novo com --confirm para aplicar:{ "\u000A" }{ "\u000A" }  { $command }
cli-project-warning = orvane: aviso: { $warning }
cli-project-new-readers = A partir daí estas pessoas também podem lê-lo: { $people }
cli-project-former-readers = Estas pessoas não podem mais lê-lo: { $people }
cli-list-projects-context = listando os projetos
cli-list-projects-none = Nenhum projeto encontrado.
cli-rename-project-context = renomeando o projeto
cli-rename-project-would = Renomearia { $workspace }/{ $from } → { $workspace }/{ $to } ({ $pages } páginas).
cli-rename-project-done = { $workspace }/{ $from } → { $workspace }/{ $to } renomeado ({ $pages } páginas agora com o novo nome).
cli-move-project-context = movendo o projeto
cli-move-project-would-move = Moveria { $from } → { $to }: { $pages } páginas e { $sessions } sessões, com seu histórico.
cli-move-project-would-merge = Uniria { $from } a { $to }, que já existe: { $pages } páginas e { $sessions } sessões, com seu histórico.
cli-move-project-moved = { $from } → { $to } movido: { $pages } páginas e { $sessions } sessões, com seu histórico.
cli-move-project-merged = { $from } unido a { $to }: { $pages } páginas e { $sessions } sessões, com seu histórico.
cli-move-project-conflicts = { $count } conflito(s) de caminho:
cli-move-project-refusal = Nada foi movido. Execute de novo com --confirm para continuar:{ "\u000A" }{ "\u000A" }  { $command }
cli-merge-project-context = unindo os projetos
cli-merge-project-source-needed = é preciso exatamente um de --from ou --from-project-id
cli-merge-project-target-needed = é preciso exatamente um de --into ou --into-project-id
cli-merge-project-would = Uniria { $from } -> { $into }: { $versions } versões de páginas, { $sessions } sessões, { $observations } observações, { $handoffs } handoffs, { $workstreams } workstreams, { $conflicts } conflitos de páginas.
cli-merge-project-done = Unido: { $from } -> { $into }: { $versions } versões de páginas, { $sessions } sessões, { $observations } observações, { $handoffs } handoffs, { $workstreams } workstreams, { $conflicts } conflitos de páginas.
cli-repair-split-context = unindo os dois projetos do checkout
cli-repair-split-done = Unido: { $workspace }/{ $project } agora é dono de { $identity }; o projeto vazio fica como { $workspace }/{ $archived }.
cli-purge-project-context = eliminando o projeto
cli-purge-project-would = Eliminaria { $project }: { $pages } páginas, { $sessions } sessões, { $observations } observações, { $handoffs } handoffs, { $embeddings } embeddings, { $workstreams } workstreams, { $runs } execuções gerenciadas.
cli-purge-project-done = Eliminado: { $project }: { $pages } páginas, { $sessions } sessões, { $observations } observações, { $handoffs } handoffs, { $embeddings } embeddings, { $workstreams } workstreams, { $runs } execuções gerenciadas.
cli-purge-project-refusal = purge-project é destrutivo e irreversível.{ "\u000A" }Execute de novo com --confirm para continuar:{ "\u000A" }{ "\u000A" }  { $command }
cli-purge-project-unnamed = aviso: purge-project --confirm sem --project ou --project-id está obsoleto e será recusado em uma versão futura. Este diretório corresponde a { $project }; para nomeá-lo: { $command }
cli-purge-session-context = eliminando a sessão
cli-purge-session-no-id = `--session-id { $id }` não é um UUID. Informe o valor completo de `sessions.id`; um prefixo ou o id de um workstream não serve.
cli-purge-session-would = Eliminaria a sessão de { $project }: { $observations } observações, { $handoffs } handoffs, { $pages } páginas, { $runs } execuções de auto-improve.
cli-purge-session-done = Eliminada a sessão de { $project }: { $observations } observações, { $handoffs } handoffs, { $pages } páginas, { $runs } execuções de auto-improve.
cli-purge-session-refusal = purge-session é destrutivo e irreversível.{ "\u000A" }Execute de novo com --confirm para continuar:{ "\u000A" }{ "\u000A" }  { $command }
cli-purge-other-observations = Mais { $count } observações em outros projetos, pelas suas sessões.
cli-purge-other-handoffs = Mais { $count } handoffs em outros projetos que perdem a referência à sessão (NULL, sem exclusão).
cli-purge-files-left = Removido do banco e do índice de busca. Aviso: os arquivos da wiki ou o seu histórico ainda o contêm, porque outro programa está trabalhando ali. O servidor tenta de novo a cada minuto, e `orvane commit` diz o que impede.
cli-purge-compacted = Banco compactado: espaço liberado recuperado.
cli-purge-gone = Removido do banco, do índice de busca, da wiki e do seu histórico. Backups e clones que você fez ainda o contêm. Use --compact para devolver o espaço ao disco.
cli-move-session-context = movendo a sessão
cli-move-session-would = Moveria a sessão { $session } de { $from } para { $to }:
cli-move-session-done = Sessão { $session } movida de { $from } para { $to }:
cli-move-session-would-all = Moveria { $moved } de { $total } sessão(ões) de { $from } para { $to }:
cli-move-session-done-all = { $moved } de { $total } sessão(ões) movidas de { $from } para { $to }:
cli-move-session-new-project = criaria o projeto { $project } (ausente; criado com --confirm)
cli-move-session-counts = { $observations } observações, { $handoffs } handoffs, { $jobs } tarefas de consolidação, { $runs } execuções de auto-improve; página: { $page } ({ $versions } versões)
cli-move-session-gathered = Tudo o que a sessão deixou vai para { $to }, de cada um destes projetos. Movê-la de volta depois não a divide de novo:
cli-reorg-context = movendo sessões para os projetos de seus diretórios
cli-reorg-nothing = Todas as sessões já estão no projeto certo do seu diretório; nada a fazer.
cli-reorg-would = { $count } sessão(ões) seriam movidas:
cli-reorg-done = { $count } sessão(ões) com { $observations } observações movidas para { $projects } projeto(s).
cli-audit-contamination-context = procurando sessões no lugar errado
cli-audit-contamination-nothing = Nenhuma contaminação estrutural encontrada (nenhuma sessão no projeto errado pelo cwd, nenhuma colisão de nomes de projetos).
cli-audit-contamination-found = Auditoria de contaminação: { $sessions } sessão(ões) no projeto errado, { $projects } projeto(s) com nome em colisão.
cli-audit-contamination-session = { "  " }a sessão { $session } caiu em { $project }, mas seu cwd ({ $directory }) corresponde ao projeto { $expected }; `orvane reorg` a move
cli-audit-contamination-project = { "  " }projeto { $project }: { $pages } página(s), { $sessions } sessão(ões); colide com { $others }. Adicione um marcador `.orvane.toml` ou execute `merge-project`.
cli-column-workspace = WORKSPACE
cli-column-project-id = ID DO PROJETO
cli-column-pages = PÁGINAS
cli-column-last-updated = ÚLTIMA ATUALIZAÇÃO
cli-column-session = SESSÃO
cli-column-observations = OBSERVAÇÕES
cli-column-handoffs = HANDOFFS
cli-column-page = PÁGINA
cli-column-directory = DIRETÓRIO

cli-message-context = acessando a caixa de mensagens
cli-message-unknown-project = Mensagens vão de um projeto a outro, e ambos precisam ser conhecidos aqui: `orvane list-projects` os lista.
cli-message-sent = Mensagem { $id } enviada de { $from } para { $to }.
cli-message-none = Nenhuma mensagem pendente em { $box } para { $workspace }/{ $project }.
cli-message-pending = Mensagens pendentes em { $box } para { $workspace }/{ $project } (as mais antigas primeiro):
cli-message-no-subject = (sem assunto)
cli-message-popped = Mensagem { $id } retirada para { $workspace }/{ $project }.
cli-message-unreadable-project = um projeto que você não pode ver
cli-message-from = { "  " }de: { $project } (agente: { $agent })
cli-message-sent-by = { "  " }enviada por: { $user }
cli-message-edited-by = { "  " }alterada enquanto esperava por: { $user }
cli-message-subject = { "  " }assunto: { $subject }
cli-message-nature = { "  " }natureza: { $nature }
cli-message-created = { "  " }criada: { $time }
cli-message-evidence = evidência: { $evidence }
cli-message-inbox-empty = Nenhuma mensagem pendente na caixa de entrada de { $workspace }/{ $project }.
cli-message-cancel-what = message cancel exige exatamente um de --id <MESSAGE_ID> ou --all
cli-message-cancelled =
    { $count ->
        [one] { $count } mensagem cancelada em { $workspace }/{ $project }.
       *[other] { $count } mensagens canceladas em { $workspace }/{ $project }.
    }

cli-run-no-directory = não foi possível ler o diretório atual; entre no diretório do seu projeto
cli-run-unknown-agent = valor inválido '{ $name }' para harness; esperado um de: { $names }, ou qualquer nome `claude*`
cli-run-missing-program = o executável `{ $program }` do { $harness } gerenciado não foi encontrado no PATH do host; instale-o ou passe `--executable`.
cli-run-how-to-install = A forma de instalá-lo indicada pelo fabricante: `{ $command }`
cli-run-no-wrapper = orvane: nenhum executável `{ $name }` foi encontrado no PATH; executando `{ $harness }`. Para usar um wrapper, coloque-o no PATH ou passe `--executable <caminho>`.
cli-run-env-no-value = valor inválido '{ $entry }' para --env; esperado KEY=VALUE
cli-run-env-no-name = valor inválido '{ $entry }' para --env; KEY não pode ser vazia
cli-run-env-blank-in-name = valor inválido '{ $entry }' para --env; KEY não pode conter espaços
cli-run-unknown-profile = perfil de execução { $name } desconhecido; perfis definidos: { $names }
cli-run-no-profiles =
    perfil de execução { $name } desconhecido; nenhum está definido. Adicione ao seu config.toml:

    { "  " }[run.profiles.{ $key }.env]
    { "  " }CLAUDE_CONFIG_DIR = "/absolute/path"
cli-run-not-started = ao abrir o workstream gerenciado; o agente não foi iniciado
cli-run-without-server = orvane: nada responde em { $server }. { $agent } inicia assim mesmo; o que for dito agora é salvo com o próximo `orvane run`, ou por `orvane recover`.
cli-run-server-out-of-reach = orvane: { $server } está fora de alcance: { $error }. { $agent } inicia mesmo assim; o que for dito agora é salvo quando isso voltar a funcionar, com o próximo `orvane run` ou com `orvane recover`.
cli-run-server-in-trouble = orvane: o servidor não consegue guardar esta conversa agora: { $error }. { $agent } inicia mesmo assim; o que for dito é salvo quando isso voltar a funcionar, com o próximo `orvane run` ou com `orvane recover`.
cli-run-not-saved = orvane: esta conversa ainda não está no servidor ({ $error }). O próximo `orvane run` a salva, ou `orvane recover`.
cli-run-saved-later = orvane: o servidor está inacessível, então esta conversa é salva com o próximo `orvane run`, ou por `orvane recover`.
cli-run-no-session = orvane: nenhuma sessão de { $agent } foi encontrada, então nada foi salvo. Conecte-o com `orvane install-hooks --agent { $name } --apply`.
cli-run-hidden-session = orvane: nenhuma sessão de { $agent } foi encontrada, então nada foi salvo. Se `{ $program }` define { $variable }, informe-a também ao orvane: `orvane run --env { $variable }=<pasta> ...`, ou um perfil de `orvane run`.
cli-run-no-session-here = orvane: nenhuma sessão de { $agent } foi encontrada neste checkout, então nada foi salvo.
cli-run-still-waits = orvane: uma conversa com { $agent } em { $directory } ainda não está no servidor ({ $error })
cli-run-other-server = ela pertence a { $server }, e este checkout usa outro servidor agora. `ORVANE_SERVER_URL={ $server } orvane recover` leva-a para lá
cli-recover-journal =
    { $pending ->
        [one] { "  " }registro: { $pending } entrada aguarda recuperação ({ $degraded } início(s) sem servidor, { $unfinished } importação(ões) de transcrição com falha)
       *[other] { "  " }registro: { $pending } entradas aguardam recuperação ({ $degraded } início(s) sem servidor, { $unfinished } importação(ões) de transcrição com falha)
    }
cli-recover-run = { "  " }[{ $kind }] { $harness } { $session } em { $workspace }/{ $project } — { $outcome }
cli-recover-run-events = { " " }({ $events } eventos)
cli-recover-no-session = (sem id de sessão)
cli-recover-server-away = nada responde em { $server }
cli-recover-summary =
    { $runs ->
        [one] { $events } evento(s) recuperado(s) em { $runs } entrada do registro; { $failed } com falha; { $remaining } restante(s)
       *[other] { $events } evento(s) recuperado(s) em { $runs } entradas do registro; { $failed } com falha; { $remaining } restante(s)
    }
cli-recover-try-again = as entradas com falha continuam no registro com o motivo; corrija a causa e execute `orvane recover` de novo (repetir é seguro: o que já foi importado não se duplica)
cli-workstreams-heading = Workstreams gerenciados de { $project }:
cli-workstreams-none = Nenhum workstream gerenciado para este checkout.
cli-workstreams-no-linked-harnesses = nenhum agente ligado
cli-rename-workstream-no-name = --to veio vazio; informe o novo nome do workstream
cli-rename-workstream-no-workstream = informe --from NOME ou --workstream-id ID para escolher o workstream a renomear
cli-rename-workstream-unknown = nenhum workstream deste checkout tem esse nome. `orvane workstreams` os lista
cli-rename-workstream-done = Workstream '{ $from }' renomeado para '{ $to }'.
cli-rename-workstream-same = O workstream '{ $to }' já tem esse nome.
cli-workstream-search-before-with-query = before_sequence não pode ser combinado com uma busca por texto
cli-workstream-search-event = ## Evento { $sequence } | { $agent } | { $label }
cli-workstream-search-source-record = Registro de origem: { $id }
cli-workstream-search-provenance = Procedência: { $metadata }
cli-workstream-search-tool-call = chamada de ferramenta passada (já concluída)
cli-workstream-search-tool-result = resultado de ferramenta passado (já concluído)
cli-workstream-search-compaction = compactação do agente
cli-workstream-search-checkpoint = estado do repositório
cli-workstream-search-annotation = nota da importação
cli-workstream-search-message = mensagem
cli-workstream-search-nothing = Nenhum evento correspondente neste workstream gerenciado.
cli-run-arguments-need-agent = argumentos do próprio agente exigem o nome dele; tente `orvane run codex ...`
cli-run-misplaced-option = orvane: { $option } foi para { $agent }. As opções do orvane ficam antes desse nome: `orvane run { $option } <valor> { $agent }`
cli-run-needs-agent = --executable exige um agente explícito; tente `orvane run --executable <caminho> codex`
cli-run-no-programs = há sessões deste checkout, mas os executáveis dos seus agentes não estão no PATH do host: { $names }
cli-run-no-agent = nenhuma sessão de um agente foi encontrada para este diretório; inicie um explicitamente, por exemplo com `orvane run claude`
cli-run-connecting = orvane: primeira execução gerenciada de { $harness } aqui — conectando os hooks e o MCP do orvane para que a captura e a memória funcionem (desative com --no-autowire ou ORVANE_RUN_AUTOWIRE=false).
cli-run-local-hooks = orvane: há hooks do orvane deste projeto em { $path }; as configurações de usuário do { $agent } não recebem outros por cima.
cli-run-no-hooks = orvane: não foi possível instalar os hooks de { $harness } ({ $error }); a execução continua. Instale-os com `orvane install-hooks --agent { $agent } --apply`.
cli-run-no-tools = orvane: não foi possível instalar o servidor MCP de { $harness } ({ $error }); a execução continua. Instale-o com `orvane install-mcp --client { $agent } --apply`.
cli-run-menu-heading = orvane: { $harness } terminou com sucesso no workstream '{ $workstream }'.
cli-run-menu-keeps = A troca mantém este workstream, suas opções e a mesma jail.
cli-run-menu-switch = { "  " }{ $number }) mudar para { $name }
cli-run-menu-again = { "  " }r) executar { $harness } de novo
cli-run-menu-quit = { "  " }q) sair (padrão)
cli-run-menu-prompt = Escolha [q]:
cli-run-menu-invalid = Escolha um número da lista, r ou q.
cli-continue-going-on = continuando { $project } em { $directory }
cli-continue-nothing = nenhum checkout está ligado a este servidor ainda; inicie um agente com `orvane show` ou `orvane run <agente>` primeiro
cli-continue-nothing-usable = nenhum checkout ligado ainda pode ser usado ({ $count } ignorados); escolha um com `orvane show`
cli-resume-going-on = retomando o workstream '{ $workstream }' com o agente '{ $harness }' de { $project } em { $directory }
cli-resume-nothing-here = nenhum workstream gerenciado para o checkout atual ({ $project }); inicie um aqui com `orvane run <agente>` primeiro
cli-resume-nothing = nenhum workstream gerenciado está disponível ({ $reason }); inicie um com `orvane run <agente>` primeiro
cli-resume-none-saved = nenhum checkout desta máquina tem um workstream salvo ainda
cli-resume-all-skipped =
    { $count ->
        [one] { $count } checkout desta máquina não pôde ser consultado
       *[other] { $count } checkouts desta máquina não puderam ser consultados
    }
cli-resume-no-match = nenhum workstream corresponde a '{ $search }' em nenhum checkout desta máquina
cli-resume-no-match-here = nenhum workstream corresponde a '{ $search }' no checkout atual
cli-resume-other-workspace = o checkout atual pertence a { $project }, não ao workspace '{ $workspace }'
cli-resume-other-server = este checkout agora usa outro servidor; execute `orvane run` nele para ligá-lo antes de retomar
cli-resume-needs-terminal = `orvane resume` precisa de um terminal; use `orvane workstreams` para listar um checkout em scripts
cli-run-sessions-heading = orvane: nenhuma sessão de { $harness } está ligada ao workstream '{ $workstream }'. Sessões anteriores deste checkout:
cli-run-sessions-entry = { "  " }{ $number }) { $session } (atualizada { $age })
cli-run-sessions-new = { "  " }0) Começar uma nova sessão de { $harness }
cli-run-sessions-prompt = Escolha [1]:
cli-run-sessions-invalid = Digite de 0 a { $count }.
cli-run-fresh-conflict = --fresh não pode ser combinado com opções do agente que escolhem, retomam, continuam ou copiam uma sessão
cli-run-fresh = orvane: iniciando uma nova sessão de { $harness } no workstream '{ $workstream }'
cli-run-session-gone = orvane: a sessão { $session } de { $harness } vinculada ao workstream não está mais entre os arquivos do agente; começando uma nova, à qual o workstream '{ $workstream }' passará a apontar
cli-run-newest-session = orvane: a sessão mais recente de { $harness } neste checkout é { $session } (atualizada { $age }); para continuá-la, encerre esta nova sessão e execute o mesmo comando com `{ $words }` logo após `{ $harness }`
cli-run-newest-long-session = orvane: a sessão mais recente de { $harness } neste checkout é { $session } (atualizada { $age }); para continuá-la, encerre esta nova sessão e retome aquela pelo id
cli-run-continues = orvane: continuando a sessão mais recente de { $harness } neste checkout, { $session }
cli-run-other-store = a sessão { $session } de { $harness } vinculada ao workstream foi iniciada em { $then }, mas este início usa { $now }; inicie com o mesmo { $variable } (ou o mesmo `orvane run --profile`) para retomá-la, ou use --fresh para começar uma nova sessão
cli-run-other-environment = a sessão { $session } de { $harness } vinculada ao workstream foi iniciada em { $then }, mas este início usa { $now }; inicie no ambiente original (ou com o mesmo `orvane run --profile`) para retomá-la, ou use --fresh para começar uma nova sessão
cli-run-without-history = orvane: não foi possível preparar o histórico da sessão anterior de { $agent } ({ $error }); continuando só com o resumo do workstream
cli-run-no-history = a sessão vinculada não está entre os arquivos do agente nesta máquina
cli-run-attaches = orvane: a sessão { $session } do Claude ainda está em execução em segundo plano; conectando a ela (`claude attach { $handle }`). Os argumentos do agente e o resumo do workstream não chegam a uma sessão já em execução
cli-run-moved = orvane: a sessão { $session } do Claude continuou em segundo plano na sessão { $next }; o workstream agora segue esta
cli-run-told-again = orvane: não foi possível confirmar o resumo do workstream; ele pode ser entregue de novo na próxima execução de { $harness }
cli-run-saved = orvane: o workstream '{ $workstream }' guardou { $count } novo(s) evento(s)
cli-run-cleared = orvane: a sessão { $session } do Claude foi limpa e continua na sessão { $next }; o workstream agora segue esta
cli-run-finalized = orvane: sessão { $session } de { $agent } finalizada
cli-run-not-finalized = orvane: não foi possível finalizar a sessão { $session } de { $agent } ({ $error }); execute `{ $command }`
cli-run-kiro-engines = a sessão { $session } do Kiro existe nos dois motores, que são incompatíveis; use --fresh com --agent-engine v2 ou --v3
cli-run-kiro-at-home = orvane: o Kiro v3 guardou esta sessão na pasta padrão apesar do KIRO_HOME; usando a pasta padrão para retomá-la
cli-run-no-folder = orvane: esta conversa não é salva, pois não é possível escrever no diretório de dados ({ $error })
cli-run-not-told = orvane: { $agent } não soube o que outros fizeram aqui, pois seus hooks não alcançam { $server }. `orvane doctor` diz por quê.
cli-run-busy = outro agente trabalha neste workstream, então o seu não foi iniciado. Comece outro com `orvane run --new <nome>`, ou assuma este com `--force-unlock` se aquele agente não existe mais.
cli-run-bad-workstream-name = um workstream não pode se chamar '{ $name }': o nome tem de 1 a 128 caracteres, em uma linha e sem barras
cli-run-new-project = orvane: '{ $project }' é um projeto novo. `orvane list-projects` mostra os que você tem.
cli-run-no-workstream = nenhum workstream deste checkout tem esse nome; o agente não foi iniciado. `orvane workstreams` os lista, e `--or-new` o começa.
cli-run-no-project = nenhum projeto tem esse id ali; o agente não foi iniciado. `orvane list-projects` mostra todos.
cli-http-launch-endpoint-hint = O endereço configurado { $value0 } não deu a resposta de saúde esperada do orvane. Outro serviço pode estar usando este endereço, ou a URL do servidor ou as rotas do proxy podem estar incorretas. Veja qual processo é dono da porta e confira a URL configurada do servidor (com o caminho base). Use uma porta livre para o orvane e atualize seus clientes do mesmo modo, ou mude o serviço em conflito de lugar; depois execute `orvane setup` para uma instalação local. O erro HTTP abaixo é a falha original do início.
cli-http-launch-route-hint = O endereço { $value0 } deu o JSON de saúde esperado, mas recusou o pedido de workstream gerenciado. Confira se o servidor aceita workstreams gerenciados e se o proxy encaminha esta rota e este método HTTP. O erro HTTP abaixo é a falha original do início.
cli-http-launch-response-hint = O endereço { $value0 } deu o JSON de saúde esperado, mas a CLI não conseguiu ler a resposta sobre o workstream gerenciado. A operação pode ter sido concluída. Examine a resposta do servidor ou do proxy antes de tentar de novo. Seguem os detalhes da resposta original.
cli-run-created = orvane: workstream { $workstream } criado
cli-run-selected = orvane: workstream existente { $workstream } selecionado
cli-run-busy-for-now = orvane: outro lançador está com este workstream; esperando um pouco, caso ele esteja terminando
cli-run-waiting-for-lease = orvane: o workstream está com { $owner } até { $until } — em geral, um lançador que saiu sem liberá-lo. Esperando { $seconds }s até que essa reserva expire (Ctrl-C para desistir; `--new <nome>` começa um workstream separado).
cli-run-still-held = o workstream continua ocupado: seu dono renovou a reserva, então outro lançador está em execução ali; encerre-o, ou passe `--new <nome>` para um workstream separado
cli-run-interrupted = orvane: execução gerenciada interrompida antes de o agente iniciar
cli-run-not-given-back = orvane: não foi possível liberar o workstream gerenciado após a falha do lançador; a reserva órfã expira sozinha em até 90 segundos
cli-run-heartbeat-refused = orvane: sinal de vida do workstream gerenciado recusado: { $error }; novas tentativas em silêncio
cli-run-heartbeat-unanswered = orvane: servidor indisponível; o sinal de vida do workstream gerenciado tentará de novo em silêncio
cli-run-heartbeat-restored = orvane: conexão com o servidor restabelecida; o sinal de vida do workstream gerenciado continua
cli-run-more-troubles = orvane: (mais { $count } avisos do workstream gerenciado enquanto o agente rodava)
cli-run-projects-heading = O nome do projeto deste checkout é ambíguo. Selecione o projeto existente a usar:
cli-run-projects-entry = { "  " }{ $number }. { $project }  [{ $id }]
cli-run-projects-more = Há mais correspondências; use --project-id se o seu projeto não aparece.
cli-run-projects-prompt = Selecione um número, ou Enter para cancelar:
cli-run-projects-cancelled = seleção do projeto cancelada; nenhuma execução gerenciada foi aberta
cli-run-projects-ambiguous = o nome do projeto é ambíguo; execute de novo com --project-id <id>. Escolhas autorizadas: { $choices }
cli-run-projects-none = não há projetos candidatos em que você possa escrever; peça ao operador o ID de um projeto autorizado e use --project-id <id>
cli-run-projects-listing = ao listar os projetos candidatos autorizados; atualize o servidor se este endpoint não existir
cli-run-projects-gone-heading = O projeto escolhido para este checkout não existe mais. Selecione o projeto existente a usar:
cli-run-projects-gone = o projeto escolhido para este checkout não existe mais; execute de novo com --project-id <id>. Escolhas autorizadas: { $choices }
cli-run-project-needs-server = este checkout trabalha em um projeto escolhido pelo seu id, e o servidor que o tem está fora; o agente não foi iniciado
cli-run-project-not-confirmed = o servidor não confirmou a seleção pelo ID do projeto; atualize o servidor antes de iniciar
cli-run-project-of-former = orvane: aqui está outro repositório, e não aquele para o qual { $project } foi escolhido; por isso vale o projeto dele. --project-id { $project_id } volta a escolher aquele
cli-run-project-not-remembered = orvane: não foi possível guardar o ID do projeto ({ $error }); use --project-id { $project_id } da próxima vez
cli-run-yolo-warning = ⚠  --yolo executa cada chamada de ferramenta sem confirmação. Um agente pode apagar
cli-run-yolo-dangers = { "   " }arquivos, executar qualquer comando e usar a rede sem supervisão.
cli-run-yolo-proceed = { "   " }Continuar? [S/n]
cli-run-yolo-jail = 🔒 O boxkeep está instalado. Executar esta sessão dentro dele? [S/n]
cli-run-yolo-refused = cancelado: --yolo não foi confirmado
cli-jail-missing = --jail: o boxkeep não pode ser usado nesta máquina (ele precisa de `boxkeep` e do seu sandbox, bwrap); recusando-se a executar sem ele — retire --jail para executar sem ele
cli-jail-wanted-and-refused = --jail e --no-jail não podem ser usados juntos
cli-jail-folders-need-it = --jail-map e --jail-rw-map precisam de uma execução no jail: acrescente --jail, ou --yolo e aceite a oferta do boxkeep
cli-jail-no-key = --jail não consegue passar ao agente o token do servidor que vem da configuração; use um ORVANE_AUTH_TOKEN com menos direitos nesta execução, ou execute sem --jail
cli-jail-server-profile = --jail não consegue levar ao agente o perfil de servidor `{ $name }` deste checkout: no jail, o token guardado não pode ser lido. Atualize o boxkeep, ou execute sem --jail
cli-jail-no-capture-mode = --jail: não é possível dizer a este boxkeep quais checkouts são gravados (--rw-map); atualize o boxkeep, ou execute sem --jail
cli-jail-not-offered = orvane: o boxkeep está instalado, mas não é oferecido: { $reason }
cli-jail-own-setting = --jail: `{ $item }` não está disponível pelo orvane; execute o boxkeep diretamente
cli-jail-unknown-toggle = --jail: opção desconhecida `{ $item }`; opções válidas: { $names }, além de `all`, `none` e um prefixo `no-` para desligar uma
cli-jail-old = --jail: o boxkeep instalado não conhece --{ $name }; é preciso o boxkeep { $version } ou mais novo
cli-jail-no-folders = este boxkeep não consegue montar outras pastas (--map / --rw-map); atualize o boxkeep ou retire --jail-map
cli-jail-refused-folder = não é possível montar { $folder } no jail: { $reason }
cli-jail-no-folder = a pasta não existe
cli-jail-not-a-folder = não é uma pasta
cli-jail-open-directory = aqui a jail não protegeria nada: o agente vê { $directory }, e com isso { $folder }. Inicie-o na pasta do seu projeto
cli-jail-closed-folder = isso exporia { $folder }
cli-jail-checkout = o checkout já está montado
cli-jail-github = Credenciais do GitHub CLI
cli-jail-github-note = configuração do gh e seu token, só leitura
cli-jail-aws = Credenciais da AWS
cli-jail-aws-note = ~/.aws, só leitura
cli-jail-kube = Credenciais do Kubernetes
cli-jail-kube-note = ~/.kube, só leitura
cli-jail-gcloud = Credenciais do Google Cloud
cli-jail-gcloud-note = ~/.config/gcloud, só leitura
cli-jail-docker-config = Credenciais de registros do Docker
cli-jail-docker-config-note = ~/.docker/config.json, só leitura
cli-jail-ssh = Chaves e agente SSH
cli-jail-ssh-note = ~/.ssh só leitura + SSH_AUTH_SOCK; necessário para git por SSH
cli-jail-worktree = Metadados da worktree ligada
cli-jail-worktree-note = com escrita, para o agente poder fazer commits aqui
cli-jail-docker = Socket do Docker
cli-jail-docker-note = ⚠ dá acesso de root à máquina
cli-jail-gpu = Dispositivos de GPU
cli-jail-gpu-note = /dev/dri, /dev/nvidia*
cli-jail-display = Tela X11/Wayland
cli-jail-display-note = programas gráficos e a área de transferência
cli-jail-pictures = Pasta de imagens
cli-jail-pictures-note = ~/Pictures, só leitura
cli-jail-tailscale = Socket do Tailscale
cli-jail-tailscale-note = alcançar sua tailnet
cli-jail-title = 🔒 boxkeep: o que o agente pode alcançar
cli-jail-hint = (Enter mantém as marcas)
cli-jail-folders-title = 🔒 boxkeep: outras pastas para o agente
cli-jail-folders-hint = (o boxkeep revisa o resto em seguida)
cli-jail-saved = suas escolhas de { $date }
cli-jail-new-rows = novo: { $names }
cli-jail-dropped = não é mais oferecido: { $names }
cli-jail-found = encontrado nesta máquina
cli-jail-pushes-over-ssh = origin recebe push por SSH
cli-jail-needed-to-commit = necessário para fazer commits aqui
cli-jail-origin-changed = origin recebe push por SSH desde a última vez
cli-jail-no-ssh = As chaves SSH ficam de fora: desde a última vez o endereço de `origin` passou a ser SSH, e um agente no sandbox pode fazer isso. Se foi você, diga `--jail=ssh` uma vez.
cli-jail-new-settings = { $file } decide o que o agente alcança, e é novo ou mudou desde a última vez. Confira-o e inicie de novo
cli-jail-new = novo
cli-jail-extra-folders = Outras pastas:
cli-jail-no-extra-folders = nenhuma
cli-jail-keys = números alternam · f pastas · all · none · reset · Enter inicia
cli-jail-keys-of-rows = números alternam · all · none · reset · Enter inicia
cli-jail-keys-of-folders = f pastas · reset · Enter inicia
cli-jail-no-folder-keys = este boxkeep não consegue montar outras pastas; atualize-o para usar `f`
cli-jail-unclear = `{ $item }` não é um número de linha entre 1 e { $rows }; pressione Enter para aceitar, ou digite números, `all` ou `none`
cli-jail-too-unclear = respostas não reconhecidas demais na lista do boxkeep
cli-jail-not-remembered = orvane: não foi possível guardar as escolhas do jail ({ $error }); elas valem só para esta execução
cli-jail-picker-title = 📁 Outras pastas para o jail — { $folder }
cli-jail-picker-nothing = { "  " }nenhuma pasta corresponde
cli-jail-picker-none = Nenhuma outra pasta selecionada
cli-jail-picker-chosen = Selecionadas: { $folders }
cli-jail-picker-keys = ↑↓ mover · Espaço seleciona · Ctrl+W ro/rw · Tab abre · ← sobe · Enter pronto · Esc cancela
cli-jail-picker-typing-keys = Tab completa · → abre · Enter seleciona · Esc volta
cli-jail-enters = orvane: executando de novo dentro do boxkeep ({ $access })
cli-jail-enters-bare = orvane: executando de novo dentro do boxkeep, sem mais pastas
cli-jail-credentials = credenciais: { $names }
cli-jail-capabilities = recursos: { $names }
cli-jail-forced-off = desligados: { $names }
cli-jail-others-off = todo o resto da lista desligado
cli-jail-folders = pastas: { $names }
cli-jail-project-file = mais o .boxkeep do projeto
cli-jail-reviews-rest = orvane: o boxkeep { $version } revisa o resto do acesso para { $harness } ({ $network })
cli-jail-forwarded-port = servidor de memória pela porta { $port }
cli-jail-full-network = rede completa, porque o servidor de memória não está nesta máquina
cli-jail-drift = o acesso que o boxkeep guardou para este projeto não corresponde mais a esta máquina: { $reason }. Revise-o com: { $command }
cli-jail-no-backend = o boxkeep não consegue iniciar seu sandbox nesta máquina: { $reason }
cli-jail-next-time = Da próxima vez, comece com as mesmas escolhas do jail:
cli-jail-add-env = acrescente de novo seus valores de --env
