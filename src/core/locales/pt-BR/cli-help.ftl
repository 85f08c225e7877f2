# Ajuda da linha de comando. Os IDs seguem o caminho de comandos e argumentos, nunca nomes traduzidos.

cli-help-root-about = A memória dos seus agentes de programação, na sua própria máquina
cli-help-root-language-help = Idioma dos textos para pessoas (en ou pt-BR)
cli-help-root-data-dir-help = Usa outro diretório de dados
cli-help-root-data-dir-long-help =
    Usa outro diretório de dados.

    O padrão é o diretório `orvane` no diretório local de dados de aplicativos do usuário, por exemplo `~/.local/share/orvane`. O carregador da configuração também respeita `ORVANE_DATA_DIR`.
cli-help-root-config-help = Caminho de um arquivo de configuração específico (padrão: `<data_dir>/config.toml`)

cli-help-root-setup-about = Faz o orvane funcionar nesta máquina em um passo: o diretório de dados, o servidor como um serviço seu, e hooks, ferramentas MCP e skills para cada agente presente. Mostra o plano e pergunta antes. Repetir não altera nada que funcione
cli-help-root-setup-yes-help = Realiza o plano sem perguntar
cli-help-root-setup-agent-help = Conecta este agente no lugar dos que forem encontrados. Pode ser repetida
cli-help-root-setup-no-service-help = Não instala nem inicia um serviço: o servidor roda de outra forma
cli-help-root-setup-plan-help = Imprime o plano e não altera nada
cli-help-root-setup-json-help = Com `--plan`, imprime-o como JSON para outros programas
cli-help-root-setup-absolute-paths-help = Escreve caminhos absolutos nos hooks, no lugar dos que começam com "$HOME"
cli-help-root-setup-web-help = Mostra o plano como uma página no navegador e o realiza para os agentes que você escolher ali. Só você pode abrir a página
cli-help-root-setup-no-open-help = Com `--web`, imprime o endereço da página e não abre o navegador
cli-help-root-setup-stop-on-stdin-eof-help = Com `--web`, termina quando a entrada padrão se fecha: para programas que iniciam este
cli-help-root-doctor-about = Diz o que impede o orvane de funcionar nesta máquina, e o que digitar contra isso. Não altera nada
cli-help-root-doctor-brief = Diz o que impede o orvane de funcionar aqui
cli-help-root-doctor-workspace-help = Workspace do projeto cujas sessões são comparadas. Padrão: o do diretório atual
cli-help-root-doctor-project-help = Projeto cujas sessões são comparadas. Padrão: o do diretório atual
cli-help-root-doctor-since-days-help = Por quantos dias uma sessão conta como recente; 0: sempre
cli-help-root-doctor-json-help = Imprime o relatório como JSON

cli-help-root-init-about = Prepara a estrutura do diretório de dados
cli-help-root-init-brief = Cria o diretório de dados e o seu config.toml
cli-help-root-init-force-help = Sobrescreve o `config.toml`, se já existir
cli-help-root-init-force-long-help =
    Sobrescreve o `config.toml`, se já existir.

    O que o arquivo antigo diz em `[auth]`, como o pepper dos tokens, e o seu `data_dir` são mantidos.

cli-help-root-healthcheck-about = Consulta o endpoint leve que indica se o servidor está ativo, para verificações de contêineres
cli-help-root-healthcheck-brief = Pergunta se um servidor está ativo
cli-help-root-healthcheck-url-help = Consulta esta URL base remota em vez do endereço local de escuta
cli-help-root-healthcheck-timeout-ms-help = Tempo máximo de espera por `GET /healthz`, em milissegundos

cli-help-root-handoffs-about = Lista os handoffs abertos entre agentes, para que um esquecido possa ser cancelado pelo id
cli-help-root-handoffs-brief = Lista o que agentes deixaram à próxima sessão
cli-help-root-handoffs-workspace-help = Workspace a inspecionar (por padrão, o escopo resolvido)
cli-help-root-handoffs-project-help = Projeto a inspecionar (por padrão, o escopo resolvido)
cli-help-root-handoffs-limit-help = Número máximo de handoffs a listar
cli-help-root-handoffs-json-help = Emite JSON em vez da lista para leitura
cli-help-root-handoffs-expire-all-help = Expira todos os handoffs abertos do escopo em vez de listá-los
cli-help-root-handoffs-expire-all-long-help =
    Expira todos os handoffs abertos do escopo em vez de listá-los.

    Diferente da limpeza automática, NÃO poupa handoffs manuais nem os de outro diretório — é justamente deles que um acúmulo é feito, então respeitar essas exceções não limparia nada. Combine com `--older-than-days` para manter os recentes.

    É uma mudança de estado, não uma exclusão: o resumo e a origem permanecem, e o handoff apenas deixa de ser entregue. Requer `--confirm`.
cli-help-root-handoffs-older-than-days-help = Com `--expire-all`, expira apenas handoffs com pelo menos esta idade em dias
cli-help-root-handoffs-confirm-help = OBRIGATÓRIO com `--expire-all`

cli-help-root-backfill-about = Importa, uma única vez, o histórico de sessões que os agentes já têm nesta máquina para um projeto ainda vazio no orvane, para que instalar os hooks no meio de um projeto não comece sem memória. Não faz nada se o projeto já tiver sessões, exceto com `--force`
cli-help-root-backfill-brief = Traz as sessões que os agentes já tinham
cli-help-root-backfill-workspace-help = Nome do workspace. Por padrão, o do escopo resolvido do projeto atual
cli-help-root-backfill-project-help = Nome do projeto. Por padrão, o do escopo resolvido do projeto atual
cli-help-root-backfill-session-help = Importa apenas a sessão com este id do agente, em vez de todas as sessões locais do projeto
cli-help-root-backfill-force-help = Importa mesmo que o projeto já tenha sessões. Desligado por padrão: a importação automática é feita uma única vez, em um projeto vazio
cli-help-root-backfill-dry-run-help = Mostra o que seria importado, sem importar nada
cli-help-root-backfill-max-sessions-help = Importa no máximo este número das sessões locais mais recentes
cli-help-root-backfill-json-help = Emite o relatório em JSON em vez de texto para leitura
cli-help-root-backfill-quiet-help = Omite a linha de resumo (usado pela importação automática no início da sessão, que roda em segundo plano)
cli-help-root-backfill-auto-help = Interno: esta execução foi iniciada pelo hook de início de sessão. Respeita `backfill_on_start` e anota que a importação automática deste checkout já foi tentada. Não é para uso manual
cli-help-root-backfill-inflight-claim-help = Interno: identifica o dono da importação automática em andamento. O hook de início de sessão o cria e o passa ao processo que inicia
cli-help-root-backfill-live-session-help = Interno: a sessão cujo início provocou esta execução. Os hooks dela a relatam
cli-help-root-backfill-server-url-help = Interno: entrega ao servidor para o qual o hook foi instalado, em vez do configurado. Definido pelo hook de início de sessão para que a importação não dependa do ambiente do agente
cli-help-root-backfill-server-profile-help = Interno: entrega a este perfil de servidor registrado, com o token guardado dele. Definido pelo hook de início de sessão quando o marcador do repositório escolhe um perfil

cli-help-root-backfill-session-summaries-about = Mostra ou escreve as páginas de resumo que faltam a sessões encerradas
cli-help-root-backfill-session-summaries-brief = Escreve resumos que faltam a sessões
cli-help-root-backfill-session-summaries-ended-before-days-help = Seleciona sessões encerradas há mais do que este número de dias
cli-help-root-backfill-session-summaries-limit-help = Número máximo de sessões selecionadas em uma requisição
cli-help-root-backfill-session-summaries-after-help = Continua a partir do next_cursor que o lote anterior devolveu
cli-help-root-backfill-session-summaries-workspace-help = Nome do workspace. Omita-o junto com --project para selecionar em todos os escopos
cli-help-root-backfill-session-summaries-project-help = Nome do projeto. Exige --workspace
cli-help-root-backfill-session-summaries-confirm-help = Escreve as páginas. Sem esta opção, só mostra o que seria feito

cli-help-root-finalize-session-about = Encerra manualmente a última sessão aberta de um agente neste projeto
cli-help-root-finalize-session-brief = Encerra à mão a sessão de um agente
cli-help-root-finalize-session-agent-help = Agente cuja sessão encerrar. Aceita qualquer agente que a memória conheça — diferente de `install-hooks`/`setup-agent`, limitados aos agentes com instalador próprio
cli-help-root-finalize-session-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo, ou `default`
cli-help-root-finalize-session-project-help = Nome do projeto. Se omitido, é deduzido do projeto atual
cli-help-root-finalize-session-all-owners-help = Encerra também sessões de OUTROS operadores
cli-help-root-finalize-session-all-owners-long-help =
    Encerra também sessões de OUTROS operadores.

    Por padrão, só as suas sessões (e as sem dono) são consideradas, para que nada encerre a sessão em andamento de um colega. Use isto para recuperar a sessão de alguém da equipe que terminou sem avisar.
cli-help-root-finalize-session-all-help = Encerra todas as sessões abertas que correspondam, em vez de só a última
cli-help-root-finalize-session-session-id-help = Encerra exatamente a sessão com este id em vez da "última aberta" (ainda sujeito a `--all-owners`). Use isto quando houver outras sessões do mesmo agente abertas no projeto (por exemplo, vários terminais com o Kiro CLI no mesmo repositório) — escolher a "última" poderia encerrar a sessão errada, ainda em uso
cli-help-root-finalize-session-reopen-help = Encerra de novo uma sessão já encerrada (requer `--session-id`)
cli-help-root-finalize-session-reopen-long-help =
    Encerra de novo uma sessão já encerrada (requer `--session-id`).

    Use isto quando a conversa continuou depois de encerrada e trouxe coisas novas: agentes que não avisam o fim da sessão (Antigravity CLI, Kiro, ZCode, Pool) continuam relatando sob o mesmo id, mas a busca normal só vê sessões abertas e nada encontraria. Com `--reopen` ela também encontra a sessão encerrada e refaz o encerramento normal (página de resumo atualizada, handoff e, se ativada, a consolidação). Se nada de novo chegou desde então, não muda nada.
cli-help-root-finalize-session-json-help = Emite um resumo em JSON

cli-help-root-search-about = Busca texto completo na wiki via FTS5
cli-help-root-search-brief = Busca nas páginas
cli-help-root-search-query-help = Consulta FTS5 (por exemplo, `"wiki brindlow"` ou `rápido OR lento`)
cli-help-root-search-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-search-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-search-global-help = Busca nas páginas da wiki de todos os projetos, e não só do atual. Cada resultado mostra o seu `workspace/projeto`
cli-help-root-search-limit-help = Número máximo de resultados
cli-help-root-search-json-help = Emite os resultados como JSON

cli-help-root-recent-about = Lista as páginas da wiki atualizadas mais recentemente
cli-help-root-recent-brief = Lista as páginas que mudaram por último
cli-help-root-recent-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-recent-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-recent-global-help = Lista as páginas atualizadas mais recentemente de todos os projetos, e não só do atual. Cada página mostra o seu `workspace/projeto`
cli-help-root-recent-limit-help = Número máximo de páginas
cli-help-root-recent-json-help = Emite os resultados como JSON

cli-help-root-read-page-about = Busca e exibe o corpo completo de uma página da wiki. Aceita `--path` (caminho exato) ou uma consulta posicional, que busca com FTS5 e exibe a página mais relevante
cli-help-root-read-page-brief = Mostra uma página
cli-help-root-read-page-query-help = Consulta FTS5 para encontrar a página (busca e exibe o melhor resultado). Ignorada quando `--path` é informado
cli-help-root-read-page-path-help = Caminho exato na wiki (por exemplo, `notes/foo.md`). Tem precedência sobre `query`
cli-help-root-read-page-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-read-page-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-read-page-json-help = Emite a página como JSON (inclui o frontmatter)

cli-help-root-call-about = Chama uma ferramenta MCP do servidor configurado a partir do shell, ou lista as ferramentas e os esquemas dos seus argumentos quando nenhuma é indicada. Para agentes que não conseguem carregar MCP
cli-help-root-call-brief = Chama uma das ferramentas da memória
cli-help-root-call-tool-help = Nome da ferramenta MCP (por exemplo, `memory_query`). Omita-o para listar as ferramentas do servidor com os esquemas dos seus argumentos
cli-help-root-call-arguments-help = Os argumentos da ferramenta como um objeto JSON (por exemplo, '{ "{" }"query":"wal mode"{ "}" }'). Uma chamada que não indica `workspace`, `project`, `project_id` nem `global` vale para o projeto atual, quando a ferramenta aceita um

cli-help-root-write-page-about = Grava ou atualiza uma página da wiki de forma atômica (e a indexa no armazenamento)
cli-help-root-write-page-brief = Escreve ou altera uma página
cli-help-root-write-page-path-help = Caminho relativo na wiki (por exemplo, `notes/foo.md`)
cli-help-root-write-page-body-help = Corpo em Markdown. Use `-` para ler da entrada padrão
cli-help-root-write-page-title-help = Título opcional da página; caso contrário, derivado do primeiro `# título` do corpo ou do nome do arquivo
cli-help-root-write-page-kind-help = Tipo semântico: fact | rule | decision | gotcha (gravado no frontmatter)
cli-help-root-write-page-tag-help = Tag a acrescentar à lista `tags` do frontmatter; pode ser repetida
cli-help-root-write-page-tier-help = Camada (`working`, `episodic`, `semantic`, `procedural`)
cli-help-root-write-page-pinned-help = Fixa a página para que a limpeza por decaimento a ignore
cli-help-root-write-page-applies-to-help = Somente entradas de perfil (caminhos `profile/...`): tag de stack (`rust`, `typescript`, ...) que limita a entrada a projetos dessa stack; pode ser repetida
cli-help-root-write-page-enforced-by-help = Somente entradas de perfil: o que já garante a entrada (por exemplo, `pre-push hook`), o que a mantém fora do resumo de início de sessão
cli-help-root-write-page-workspace-help = Nome do workspace (criado automaticamente se não existir)
cli-help-root-write-page-project-help = Nome do projeto no workspace. Quando omitido, é detectado a partir do projeto atual, como em read-page/search

cli-help-root-delete-page-about = Exclui uma única página da wiki. O servidor resolve o workspace e o projeto com exatidão, para que a exclusão em um projeto que existe em vários workspaces nunca atinja o lugar errado sem aviso
cli-help-root-delete-page-brief = Exclui uma página
cli-help-root-delete-page-path-help = Caminho exato na wiki a excluir (por exemplo, `notes/foo.md`)
cli-help-root-delete-page-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`. A resolução é anunciada em stderr, para que uma colisão de nomes entre workspaces nunca desvie a exclusão sem aviso
cli-help-root-delete-page-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual (como em write-page/read-page)
cli-help-root-delete-page-dry-run-help = Mostra o alvo e encerra sem excluir

cli-help-root-auto-improve-about = Executa a melhoria automática para uma sessão concluída
cli-help-root-auto-improve-brief = Aprende com uma sessão concluída
cli-help-root-auto-improve-session-id-help = UUID da sessão concluída a revisar
cli-help-root-auto-improve-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-auto-improve-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-auto-improve-min-observations-help = Substitui `[auto_improve].min_observations` nesta execução
cli-help-root-auto-improve-min-session-duration-secs-help = Substitui `[auto_improve].min_session_duration_secs` nesta execução
cli-help-root-auto-improve-min-confidence-help = Substitui `[auto_improve].min_confidence` nesta execução
cli-help-root-auto-improve-max-input-tokens-help = Substitui `[auto_improve].max_input_tokens` nesta execução
cli-help-root-auto-improve-max-proposals-help = Substitui `[auto_improve].max_proposals_per_run` nesta execução
cli-help-root-auto-improve-include-raw-fallback-help = Inclui o contexto bruto de reserva quando o revisor o aceita
cli-help-root-auto-improve-json-help = Emite somente o relatório em JSON

cli-help-root-auto-improve-report-about = Mostra um relatório, somente leitura, da melhoria automática
cli-help-root-auto-improve-report-brief = Relata o que foi aprendido e o que foi recusado
cli-help-root-auto-improve-report-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-auto-improve-report-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-auto-improve-report-days-help = Período considerado, em dias
cli-help-root-auto-improve-report-limit-help = Número máximo de linhas em cada tabela de contagem
cli-help-root-auto-improve-report-stage-help = Propõe o relatório como página, para aprovação posterior
cli-help-root-auto-improve-report-json-help = Emite somente JSON

cli-help-root-pending-writes-about = Revisa, aprova ou rejeita propostas pendentes da melhoria automática
cli-help-root-pending-writes-brief = Aprova ou rejeita o que as revisões propõem
cli-help-root-pending-writes-list-about = Lista as propostas, das mais novas às mais antigas
cli-help-root-pending-writes-list-status-help = Somente propostas com este estado: pending, approved, rejected, conflict ou failed
cli-help-root-pending-writes-list-limit-help = Número máximo de propostas, até 200
cli-help-root-pending-writes-list-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-pending-writes-list-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-pending-writes-list-json-help = Emite JSON em vez de texto
cli-help-root-pending-writes-show-about = Mostra uma proposta com seus motivos e a página que ela escreveria
cli-help-root-pending-writes-show-id-help = Id da proposta, como mostrado por `orvane pending-writes list`
cli-help-root-pending-writes-show-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-pending-writes-show-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-pending-writes-show-json-help = Emite JSON em vez de texto
cli-help-root-pending-writes-diff-about = Mostra a página atual e a proposta
cli-help-root-pending-writes-diff-id-help = Id da proposta, como mostrado por `orvane pending-writes list`
cli-help-root-pending-writes-diff-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-pending-writes-diff-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-pending-writes-diff-json-help = Emite JSON em vez de texto
cli-help-root-pending-writes-approve-about = Escreve a página proposta
cli-help-root-pending-writes-approve-id-help = Id da proposta, como mostrado por `orvane pending-writes list`
cli-help-root-pending-writes-approve-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-pending-writes-approve-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-pending-writes-approve-json-help = Emite JSON em vez de texto
cli-help-root-pending-writes-reject-about = Rejeita a proposta, para que revisões futuras não a repitam
cli-help-root-pending-writes-reject-id-help = Id da proposta, como mostrado por `orvane pending-writes list`
cli-help-root-pending-writes-reject-reason-help = O motivo. As revisões futuras ficam sabendo
cli-help-root-pending-writes-reject-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; sem ele, `default`
cli-help-root-pending-writes-reject-project-help = Nome do projeto. Se omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-pending-writes-reject-json-help = Emite JSON em vez de texto

cli-help-root-profile-about = Consulta e cuida do perfil entre projetos: como você costuma trabalhar, entregue a cada projeto como padrão abaixo do arquivo de regras do repositório. Exige o token root em um servidor com vários usuários
cli-help-root-profile-brief = Vê e altera o que vale em todos os seus projetos
cli-help-root-profile-status-about = Mostra se o perfil está ligado, onde fica e como está configurado
cli-help-root-profile-status-workspace-help = Workspace cujo perfil consultar quando `[profile] share = "workspace"`
cli-help-root-profile-status-user-help = Operador cujo perfil privado consultar quando há um perfil por usuário (`share = "user"`)
cli-help-root-profile-list-about = Lista as entradas do perfil
cli-help-root-profile-list-workspace-help = Workspace cujo perfil consultar quando `[profile] share = "workspace"`
cli-help-root-profile-list-user-help = Operador cujo perfil privado consultar quando há um perfil por usuário (`share = "user"`)
cli-help-root-profile-show-about = Mostra uma entrada (o prefixo `profile/` e o sufixo `.md` são opcionais)
cli-help-root-profile-show-path-help = Caminho da entrada, por exemplo `tools/pnpm` ou `tools/pnpm.md`
cli-help-root-profile-show-workspace-help = Workspace cujo perfil consultar quando `[profile] share = "workspace"`
cli-help-root-profile-show-user-help = Operador cujo perfil privado consultar quando há um perfil por usuário (`share = "user"`)
cli-help-root-profile-forget-about = Remove uma entrada (o prefixo `profile/` e o sufixo `.md` são opcionais). O git guarda o histórico, e a colheita deixa o assunto em paz até que você o diga de novo
cli-help-root-profile-forget-path-help = Caminho da entrada, por exemplo `tools/pnpm` ou `tools/pnpm.md`
cli-help-root-profile-forget-workspace-help = Workspace cujo perfil consultar quando `[profile] share = "workspace"`
cli-help-root-profile-forget-user-help = Operador cujo perfil privado consultar quando há um perfil por usuário (`share = "user"`)
cli-help-root-profile-review-about = Mostra cada entrada com suas evidências, os hábitos que ainda não bastam e as entradas que a colheita deixa em paz
cli-help-root-profile-review-workspace-help = Workspace cujo perfil consultar quando `[profile] share = "workspace"`
cli-help-root-profile-review-user-help = Operador cujo perfil privado consultar quando há um perfil por usuário (`share = "user"`)
cli-help-root-profile-rebuild-about = Relê desde o início cada projeto que contribui e refaz o perfil com o que encontra (pode ser repetido)
cli-help-root-profile-rebuild-long-about =
    Relê desde o início cada projeto que contribui e refaz o perfil com o que encontra (pode ser repetido).

    Acrescenta e atualiza entradas e nunca remove uma: remova as que não quer com `profile forget`.
cli-help-root-profile-apply-about = Escreve as entradas do perfil que servem a este repositório em um bloco próprio do seu arquivo de regras e faz das suas escolhas usuais regras firmes aqui. Só o bloco entre os delimitadores `orvane:profile` é tocado; executar de novo o substitui
cli-help-root-profile-apply-target-help = Arquivo de regras a escrever, relativo à raiz do repositório se não for absoluto. Padrão: `AGENTS.md` quando existe; senão `CLAUDE.md`, a menos que só importe `AGENTS.md`; senão um novo `AGENTS.md`
cli-help-root-profile-apply-dry-run-help = Mostra o bloco e o destino em vez de escrever
cli-help-root-profile-apply-remove-help = Remove o bloco em vez de escrevê-lo
cli-help-root-profile-apply-user-help = Operador cujo perfil privado usar quando há um perfil por usuário (`share = "user"`)

cli-help-root-serve-about = Executa o servidor MCP (com monitoramento de arquivos) por stdio ou HTTP
cli-help-root-serve-brief = Executa o servidor
cli-help-root-serve-enable-session-management-help = Oferece as rotas `/management/v1` para que usuários conectados pelo navegador consultem suas sessões e excluam as que são suas. Desativado por padrão; exige `--transport http`
cli-help-root-serve-enable-self-service-keys-help = Permite que usuários conectados pelo navegador emitam e revoguem suas próprias chaves de API `orv_` em `/management/v1/credentials`. Desativado por padrão; exige `--transport http`
cli-help-root-serve-transport-help = Transporte pelo qual o servidor MCP é oferecido
cli-help-root-serve-bind-help = Endereço de escuta para `--transport http` (padrão: o da configuração)
cli-help-root-serve-allow-insecure-no-auth-help = PERIGOSO: permite HTTP sem criptografia e sem autenticação em um endereço que não é de loopback
cli-help-root-serve-allow-insecure-no-auth-long-help =
    PERIGOSO: permite HTTP sem criptografia e sem autenticação em um endereço que não é de loopback.

    Só para HTTP. Desnecessário em endereços de loopback; prefira ORVANE_AUTH_TOKEN ou um endereço de loopback.
cli-help-root-serve-allow-insecure-human-auth-help = PERIGOSO: permite login de pessoas por HTTP sem criptografia em um endereço que não é de loopback
cli-help-root-serve-allow-insecure-human-auth-long-help =
    PERIGOSO: permite login de pessoas por HTTP sem criptografia em um endereço que não é de loopback.

    Só para HTTP. Quem conseguir interceptar a conexão pode ler ou modificar senhas, cookies de sessão, credenciais de API e dados da memória.
cli-help-root-serve-no-watcher-help = Não monitora os arquivos; útil para depuração temporária
cli-help-root-serve-force-help = PERIGOSO: inicia mesmo quando outro processo detém a trava de instância única do servidor
cli-help-root-serve-force-long-help =
    PERIGOSO: inicia mesmo quando outro processo detém a trava de instância única do servidor.

    Só para quem tem certeza de que o servidor anterior não existe mais (um processo travado, ou um sistema de arquivos em que travas não são confiáveis): dois servidores ativos no mesmo diretório de dados corrompem a wiki e o índice.
cli-help-root-serve-revoke-api-keys-help = Revoga todas as chaves de API antes de iniciar, para quando o `token_pepper` delas se perdeu ou vazou
cli-help-root-serve-workspace-help = Nome do workspace (criado automaticamente)
cli-help-root-serve-workspace-long-help =
    Nome do workspace (criado automaticamente).

    Ao contrário dos comandos de cliente, não considera o arquivo marcador: o servidor não tem um diretório de trabalho do chamador de onde partir, e este é o valor fixo para eventos de hooks que chegam sem um workspace utilizável.
cli-help-root-serve-project-help = Nome do projeto dentro do workspace (criado automaticamente)
cli-help-root-serve-enable-web-help = Oferece a interface web em `/web`. Desativado por padrão. A página inicial de uma SPA própria é pública para que possa mostrar o login por senha; `/api/v1` e a wiki integrada, gerada no servidor, continuam protegidas por uma sessão web ou por um Bearer de máquina
cli-help-root-serve-enable-api-help = Oferece apenas a API JSON `/api/v1`, somente leitura. Desativado por padrão
cli-help-root-serve-enable-api-long-help =
    Oferece apenas a API JSON `/api/v1`, somente leitura. Desativado por padrão.

    `--enable-web` inclui esta API. Use esta opção para programas auxiliares fora do navegador que não devem expor a interface web.
cli-help-root-serve-web-ui-dir-help = Oferece este diretório estático em /web no lugar da interface integrada
cli-help-root-serve-web-ui-dir-long-help =
    Oferece este diretório estático em /web no lugar da interface integrada.

    A API de frontend /api/v1, somente leitura, continua disponível quando --enable-web está ativado.
cli-help-root-serve-base-path-help = Caminho base sob o qual toda a superfície HTTP é oferecida (padrão: o da configuração). Vazio (o padrão da configuração) mantém todas as rotas na raiz do host. Defina, por exemplo, `/wiki` para hospedar o orvane em um subcaminho da URL atrás de um proxy reverso que preserva o prefixo; então `/mcp`, `/api/v1`, `/hook` e a interface web ficam todos sob ele (`/wiki/mcp`, `/wiki/api/v1`, …). O valor é normalizado para `/<core>` (com barra no início e sem barra no fim); `/` e `` significam a raiz
cli-help-root-serve-web-slug-help = Caminho em que a interface web é montada, DENTRO de `--base-path`. O padrão é `/web` (a API `/api/v1`, somente leitura, fica sempre em `<base>/api/v1`). Defina `/` para oferecer a interface na própria raiz base (por exemplo, `/wiki` em vez de `/wiki/web`). O servidor insere um `<base href>` normalizado no HTML, para que a interface integrada e uma SPA própria de `--web-ui-dir` encontrem seus arquivos sob o prefixo sem uma nova compilação
cli-help-root-serve-http-stateful-help = Executa o transporte HTTP no modo com estado (sessão): o servidor emite um `Mcp-Session-Id` no `initialize` e o exige em todas as requisições seguintes, com respostas em formato SSE. Desativado por padrão — o transporte HTTP não guarda estado e retorna JSON simples, de modo que clientes sem estado (OpenCode `type: "remote"`, `curl`) funcionam sem um adaptador stdio `mcp-remote`. Ative apenas para clientes que precisam de continuidade de sessão ou de fluxos SSE iniciados pelo servidor. Não tem efeito com `--transport stdio`
cli-help-root-serve-cors-allow-origin-help = Origem que pode chamar /api/v1 a partir de outra origem (CORS). Repita a opção para várias origens ou defina ORVANE_CORS_ALLOW_ORIGINS como uma lista separada por vírgulas. Deve ser uma origem completa (por exemplo, https://wiki.example.com); `*` é recusado (a especificação de CORS proíbe credenciais com curinga). Vazio = somente a mesma origem
cli-help-root-serve-mcp-tool-profile-help = Restringe as ferramentas MCP em todo o servidor (`core` oferece apenas o perfil diário de 8 ferramentas em stdio e `/mcp`, e `?profile=full` não pode ampliá-lo)

cli-help-root-mcp-bridge-about = Ponte MCP interna de stdio para HTTP: acompanha a sessão do Claude Code ou, com `--no-session-id`, serve sem sessão qualquer outro cliente MCP por stdio
cli-help-root-mcp-bridge-server-url-help = URL base de um orvane remoto ou endpoint `/mcp` completo
cli-help-root-mcp-bridge-no-session-id-help = Funciona como simples ponte de stdio para HTTP, sem enviar a identidade da sessão, para clientes MCP que não sejam Claude Code nem Muse Code. Sem esta opção, a ponte envia o id de sessão do `--agent` que a iniciou e se recusa a iniciar quando ele falta
cli-help-root-mcp-bridge-agent-help = O agente que inicia esta ponte e, com isso, a única variável da qual o id de sessão é lido: `claude-code` (o padrão) lê `CLAUDE_CODE_SESSION_ID`, `muse` lê `MUSE_SESSION_ID`. A outra variável nunca é consultada; assim, não se envia um id herdado do terminal de outro agente
cli-help-root-mcp-bridge-profile-help = Restringe as ferramentas MCP da ponte (`core` acrescenta `profile=core` à URL do servidor e aplica localmente a lista de 8 ferramentas; `full` descreve todas por extenso)
cli-help-root-mcp-bridge-channel-help = Liga a ponte a um canal de avisos para a sessão que a iniciou. `inbox` declara o recurso experimental `claude/channel` do Claude e envia à sessão em andamento um aviso com o número de mensagens pendentes sempre que ele muda. Desligado por padrão: os canais do Claude são uma prévia de pesquisa e esta ponte não está na lista permitida do Claude; por isso ela só é carregada com `--dangerously-load-development-channels server:<nome>`, e a opção precisa ser explícita

cli-help-root-workstream-save-about = Oculto: leva o que um agente disse ao seu workstream
cli-help-root-workstream-save-agent-help = O agente
cli-help-root-workstream-save-session-help = O id que ele mesmo dá à sessão
cli-help-root-workstream-save-silence-help = Segundos durante os quais ela mantém seu lugar sem dizer nada
cli-help-root-workstream-save-ended-help = A sessão terminou
cli-help-root-read-files-about = Interno: lê, dentro de limites, arquivos feitos por outra pessoa
cli-help-root-hook-drain-about = Envio oculto da fila de hooks, usado pelos hooks nativos de fim de sessão

cli-help-root-lint-about = Examina a wiki (páginas antigas / duplicadas + contradições por LLM, se houver)
cli-help-root-lint-brief = Procura páginas antigas, duplas e contraditórias
cli-help-root-lint-dry-run-help = Mostra os achados, mas não grava `wiki/_lint/report.md`
cli-help-root-lint-no-llm-help = Faz só as verificações por regras, sem procurar contradições com o LLM. Dá resultados rápidos, sem gastar tokens, quando há um provedor configurado
cli-help-root-lint-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-lint-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-lint-repo-help = Checkout git em que conferir os `source_files` (por padrão, o do diretório atual)

cli-help-root-check-diff-about = Mostra as páginas da memória que citam em `source_files` arquivos alterados no git
cli-help-root-check-diff-brief = Acha páginas sobre arquivos que você alterou
cli-help-root-check-diff-base-help = Revisão git ou intervalo (`A..B` ou `A...B`). Por padrão, o que difere de `HEAD` e não foi commitado; sem isso, `HEAD~1..HEAD`
cli-help-root-check-diff-repo-help = Checkout git a examinar (por padrão, o do diretório atual)
cli-help-root-check-diff-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-check-diff-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-check-diff-json-help = Emite só JSON, para programas

cli-help-root-curator-about = Mostra, por regras, do que a wiki poderia abrir mão
cli-help-root-curator-brief = Relata o que a wiki poderia dispensar
cli-help-root-curator-dry-run-help = Só mostra o relatório, sem propor nada. É o padrão sem outra opção
cli-help-root-curator-stage-help = Propõe o relatório como página, à espera de aprovação
cli-help-root-curator-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-curator-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-curator-json-help = Emite só JSON, para programas

cli-help-root-bootstrap-about = Leva ao wiki a história de um projeto que já existe: um LLM resume o git log, o README, docs/ e os cabeçalhos dos módulos nas primeiras páginas. Rode uma vez, ao adotar o orvane em um projeto com algum tempo de vida. Requer ORVANE_LLM_PROVIDER configurado no servidor
cli-help-root-bootstrap-brief = Faz as primeiras páginas a partir do git
cli-help-root-bootstrap-repo-path-help = Caminho, neste cliente, cuja história será coletada (o servidor nunca vê este caminho). Por padrão, `git rev-parse --show-toplevel` a partir do diretório atual (funciona em qualquer subdiretório do projeto)
cli-help-root-bootstrap-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default` — a mesma regra dos hooks, para que as páginas fiquem onde ficam as sessões
cli-help-root-bootstrap-project-help = Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto do git, depois do nome do diretório atual (não de `--repo-path`): a mesma regra dos hooks, para que as páginas fiquem no projeto das futuras sessões
cli-help-root-bootstrap-project-long-help =
    Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto do git, depois do nome do diretório atual (não de `--repo-path`): a mesma regra dos hooks, para que as páginas fiquem no projeto das futuras sessões.

    Diretórios com ponto no início são mantidos como estão — `~/.config` vira o projeto `.config`, como nas sessões iniciadas ali. Passe `--project` para escolher outro.
cli-help-root-bootstrap-max-input-tokens-help = Total máximo de tokens de texto enviados ao LLM em uma execução. Quando o material coletado passa disso, o menos importante sai primeiro (cabeçalhos de módulos, depois commits antigos, depois documentos). O padrão é 150K, para que o modelo veja o máximo do projeto; com a divisão ligada (o padrão), cada chamada leva no máximo `--chunk-input-tokens` disso, mais até 16K tokens de saída. Reduza se o custo importa. Com `--chunk-input-tokens 0`, tudo vai em uma só chamada, que pede até 64K tokens de saída; o total + 64K precisa caber na janela de contexto do modelo (o padrão de 150K não cabe em uma janela de 200K)
cli-help-root-bootstrap-chunk-input-tokens-help = Máximo estimado de tokens de entrada por chamada ao LLM. Quando o material passa disso, são feitas várias chamadas em sequência em vez de um prompt gigante (evita os limites de contexto dos provedores). `0` desliga a divisão (uma só chamada com tudo)
cli-help-root-bootstrap-exclude-git-help = Deixa de fora a história de commits do git
cli-help-root-bootstrap-exclude-readme-help = Deixa de fora o README
cli-help-root-bootstrap-exclude-docs-help = Deixa de fora docs/**/*.md
cli-help-root-bootstrap-exclude-code-help = Deixa de fora os cabeçalhos de módulos (comentários `//!` no início dos arquivos Rust `**/*.rs`)
cli-help-root-bootstrap-since-help = Só commits desde então: "180 days ago" (ou weeks, months, years), ou uma data como 2025-03-01. Útil quando o repositório tem anos e só a história recente interessa. Por padrão, sem limite
cli-help-root-bootstrap-dry-run-help = Simulação: coleta o material, monta o prompt e mostra o que *seria* enviado, sem chamar o provedor nem escrever no wiki. Útil para conferir a seleção antes de pagar por uma execução real
cli-help-root-bootstrap-force-help = Repete o bootstrap de um projeto que já tem a página de manifesto. Sem esta opção, `bootstrap` se recusa a rodar duas vezes no mesmo projeto (o manifesto é `wiki/bootstrap.md`)
cli-help-root-bootstrap-resume-help = Continua um bootstrap interrompido: aproveita as partes já prontas do mesmo material em vez de refazê-las

cli-help-root-embed-about = Permite achar páginas pelo que significam: gera os embeddings das que ainda não têm
cli-help-root-embed-dry-run-help = Mostra o que seria gerado, sem mudar nada
cli-help-root-embed-force-help = Gera de novo também os das páginas em dia. Sem `--project`, os de todos os projetos do workspace
cli-help-root-embed-global-help = Gera os embeddings das páginas de todos os projetos
cli-help-root-embed-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-embed-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual

cli-help-root-forget-sweep-about = Esquece agora o que ninguém lê há muito tempo, como o servidor faz sozinho uma vez por dia
cli-help-root-forget-sweep-brief = Esquece agora o que ninguém lê há muito tempo
cli-help-root-forget-sweep-dry-run-help = Mostra o que seria esquecido, sem mudar nada
cli-help-root-forget-sweep-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-forget-sweep-project-help = Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual

cli-help-root-backup-about = Grava wiki/, db/ e o config.toml do diretório de dados em um tarball compactado
cli-help-root-backup-brief = Guarda toda a memória em um arquivo
cli-help-root-backup-long-about =
    Grava wiki/, db/ e o config.toml do diretório de dados em um tarball compactado.

    O servidor continua trabalhando enquanto isso, e `orvane restore` traz tudo de volta, aqui ou em outra máquina. Ficam de fora: os tokens de root e dos hooks, arquivos de configuração fora do diretório de dados, logs, e modelos de linguagem, que podem ser baixados de novo.
cli-help-root-backup-to-help = Tarball de destino (`.tar.gz`)

cli-help-root-restore-about = Restaura um tarball de backup no diretório de dados
cli-help-root-restore-brief = Traz a memória de volta de tal arquivo
cli-help-root-restore-from-help = Tarball de origem
cli-help-root-restore-force-help = Sobrescreve um diretório de dados que não está vazio
cli-help-root-restore-with-config-help = Substitui o `config.toml` atual pelo do backup. Sem a opção, uma configuração existente é mantida e a do backup é gravada ao lado como `config.toml.from-backup` para revisão: uma configuração pode executar comandos e redirecionar dados, por isso adote só a de um backup em que você confia
cli-help-root-restore-accept-legacy-api-key-pepper-help = Confirma que o pepper de tokens configurado é o original de um backup anterior ao verificador que já contém chaves de API
cli-help-root-restore-pre-migration-package-help = Restaura de um pacote de pré-migração feito na inicialização: extrai `wiki/`, `db/memory.sqlite`, `db/memory.sqlite-wal` e `config.toml`, e ignora as entradas que não são dados

cli-help-root-export-okf-about = Exporta a wiki de um projeto como tarball de um pacote OKF v0.3
cli-help-root-export-okf-brief = Exporta páginas de um projeto a outros programas
cli-help-root-export-okf-workspace-help = Workspace em que está o projeto
cli-help-root-export-okf-project-help = Projeto a exportar
cli-help-root-export-okf-to-help = Tarball de destino (`.tar.gz`)

cli-help-root-upgrade-about = Substitui este programa por outra versão: baixa, confere o `.sha256`, coloca no lugar em um só passo, depois renova os hooks dos agentes e reinicia o servidor. Instalações por gerenciador de pacotes (Homebrew, AUR, …) e contêineres são recusados
cli-help-root-upgrade-refresh-hooks-about = Segunda metade oculta de `upgrade`, executada pelo programa novo: renova os hooks dos agentes e reinicia o servidor
cli-help-root-upgrade-version-help = Fixa uma versão específica (com ou sem `v` inicial). O padrão é a mais recente
cli-help-root-upgrade-force-help = Baixa e substitui mesmo quando a versão instalada já é a pedida

cli-help-root-reset-about = Apaga o conteúdo de wiki/, db/ e raw/ no diretório de dados
cli-help-root-reset-brief = Apaga toda a memória
cli-help-root-reset-confirm-help = Obrigatório para apagar de fato. Sem a opção, só simula

cli-help-root-reindex-about = Refaz o índice SQLite a partir do Markdown em wiki/ (a garantia de que o banco pode ser refeito dos arquivos). Recria workspaces e projetos pelo manifesto `_meta.md` de cada um e reindexa todas as páginas. Execute com o servidor parado, em um diretório de dados recém-migrado (limpo)
cli-help-root-reindex-brief = Refaz um banco perdido com os arquivos da wiki

cli-help-root-compact-about = Recupera páginas livres do banco de dados. Não apaga nada.
cli-help-root-compact-brief = Devolve espaço livre ao disco
cli-help-root-compact-long-about =
    Recupera páginas livres do banco de dados. Não apaga nada.

    Refaz os índices de busca e grava de novo o banco inteiro, para que as páginas livres voltem ao disco. `orvane status` diz quanto há para recuperar. Toda gravação espera até o fim, e é preciso espaço livre em disco mais ou menos do tamanho do próprio banco.
cli-help-root-compact-confirm-help = OBRIGATÓRIO. Não porque a compactação destrua algo, mas porque bloqueia toda gravação enquanto roda

cli-help-root-reclaim-ledger-versions-about = Remove do banco de dados as versões antigas de registros de eventos
cli-help-root-reclaim-ledger-versions-brief = Apaga versões antigas de registros de eventos
cli-help-root-reclaim-ledger-versions-long-about =
    Remove do banco de dados as versões antigas de registros de eventos.

    Só são consideradas páginas cujo conteúdo é um registro de eventos; uma página sua chamada `log-2026-09.md` mantém o histórico. O arquivo do registro contém tudo o que é apagado.

    Diz o que removeria e não muda nada sem `--confirm`.
cli-help-root-reclaim-ledger-versions-confirm-help = Apaga de fato. Sem isto, o comando só diz o que removeria
cli-help-root-reclaim-ledger-versions-drop-latest-help = Remove também a versão atual de cada registro
cli-help-root-reclaim-ledger-versions-compact-help = Depois devolve o espaço ao disco, como faz `orvane compact`

cli-help-root-repair-backfill-timestamps-about = Dá às sessões importadas sem horários próprios os das transcrições desta máquina. Só simula por padrão; `--confirm` aplica
cli-help-root-repair-backfill-timestamps-brief = Corrige os horários de sessões importadas
cli-help-root-repair-backfill-timestamps-workspace-help = Nome do workspace. Por padrão, o do projeto atual
cli-help-root-repair-backfill-timestamps-project-help = Nome do projeto. Por padrão, o projeto atual
cli-help-root-repair-backfill-timestamps-confirm-help = Aplica os horários. Sem esta opção, o comando só mostra o que mudaria
cli-help-root-repair-backfill-timestamps-json-help = Mostra o(s) relatório(s) do servidor em JSON, em vez do resumo

cli-help-root-llm-test-about = Testa um provedor LLM enviando um prompt
cli-help-root-llm-test-brief = Testa um modelo de linguagem
cli-help-root-llm-test-server-help = Testa o provedor configurado no próprio servidor, em vez de montar um com o ambiente deste shell
cli-help-root-llm-test-server-long-help =
    Testa o provedor configurado no próprio servidor, em vez de montar um com o ambiente deste shell.

    A dica que o servidor e `/web` mostram usa esta forma: um servidor em um contêiner ou em outra máquina tem as chaves, e um `llm-test` local falha mesmo com o servidor em ordem. Não aceita `--provider`/`--model`/`--prompt`/`--base-url`/`--api-key`: o teste usa o que está configurado no servidor, e um cliente não pode apontá-lo para outra URL nem lhe dar uma chave.
cli-help-root-llm-test-provider-help = Provedor a testar
cli-help-root-llm-test-model-help = Identificador do modelo (ex.: `claude-haiku-4-5`, `gpt-5.4-mini`, `llama3.1:8b`)
cli-help-root-llm-test-prompt-help = Prompt a enviar
cli-help-root-llm-test-structured-help = Pede uma pequena resposta por JSON Schema em vez de texto
cli-help-root-llm-test-base-url-help = Outra URL base (obrigatória para openai-compat)
cli-help-root-llm-test-api-key-help = Outra chave de API (por padrão, a do ambiente)
cli-help-root-auth-login-about = Faz login em um provedor
cli-help-root-auth-login-provider-help = Provedor em que fazer login
cli-help-root-auth-login-timeout-secs-help = Deixa de esperar pela autorização no navegador ou dispositivo depois deste número de segundos
cli-help-root-auth-login-github-token-help = Token do GitHub a guardar para o Copilot, no lugar da autorização por dispositivo
cli-help-root-auth-login-client-id-help = Client id público OAuth/OIDC. Obrigatório para `oidc-device`; na autorização por dispositivo do `copilot`, vale antes de ORVANE_COPILOT_CLIENT_ID
cli-help-root-auth-login-issuer-help = URL do emissor OIDC para o login `oidc-device`, por exemplo um realm do Keycloak (`https://sso.example.org/realms/orvane`). Os endpoints vêm de `<emissor>/.well-known/openid-configuration`. O emissor e os dois endpoints precisam usar `https`; `http` simples só é aceito em loopback
cli-help-root-auth-logout-about = Remove as credenciais armazenadas de um provedor
cli-help-root-auth-logout-provider-help = Provedor do qual sair
cli-help-root-auth-status-about = Mostra o estado das autenticações armazenadas, sem exibir segredos

cli-help-root-status-about = Diz se a memória funciona: o que está guardado, o que espera, qual modelo responde e o que fazer
cli-help-root-status-json-help = Emite o relatório em JSON em vez de texto

cli-help-root-recover-about = Recupera o histórico perdido durante uma indisponibilidade do servidor: envia os eventos que os hooks guardaram e salva as conversas de `orvane run` que esperam aqui. Pode ser executado novamente com segurança
cli-help-root-recover-brief = Traz o que uma queda do servidor reteve
cli-help-root-recover-json-help = Imprime em stdout o relatório em JSON, legível por máquina

cli-help-root-commit-about = Adiciona e registra a árvore da wiki no git
cli-help-root-commit-brief = Guarda o estado atual da wiki no histórico
cli-help-root-commit-message-help = Mensagem do commit

cli-help-root-checkpoints-about = Lista os checkpoints git recentes da wiki para recuperação
cli-help-root-checkpoints-brief = Lista estados anteriores da wiki
cli-help-root-checkpoints-limit-help = Número máximo de checkpoints a listar
cli-help-root-checkpoints-json-help = Emite os checkpoints como JSON em vez de linhas legíveis

cli-help-root-restore-page-about = Restaura uma única página da wiki a partir de um checkpoint git e a reindexa
cli-help-root-restore-page-brief = Traz de volta um estado anterior de uma página
cli-help-root-restore-page-path-help = Caminho exato na wiki a restaurar (por exemplo, `notes/foo.md`)
cli-help-root-restore-page-from-help = Checkpoint/revisão git de onde restaurar
cli-help-root-restore-page-page-id-help = UUID da versão retida da página a restaurar, inclusive uma versão preservada por `merge-project`. Não pode ser usado com `--from`
cli-help-root-restore-page-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-restore-page-project-help = Nome do projeto. Quando omitido, é derivado do projeto atual
cli-help-root-restore-page-json-help = Emite a resposta do servidor como JSON

cli-help-root-hook-about = Relata um evento da sessão de um agente, lido da entrada padrão. Os agentes o executam sozinhos depois que `orvane install-hooks` os configurou
cli-help-root-hook-brief = Relata um evento (os agentes o executam sozinhos)
cli-help-root-hook-event-help = Evento de ciclo de vida, por exemplo `pre-tool-use`, `session-start`
cli-help-root-hook-agent-help = Nome do agente ao qual atribuir o evento, por exemplo `claude-code`
cli-help-root-hook-server-url-help = URL base do servidor de hooks do orvane. Vazia ou omitida, vale a `server_url` da configuração desta instalação
cli-help-root-hook-auth-token-help = Token bearer opcional (`Authorization: Bearer <token>`)
cli-help-root-hook-project-strategy-help = Estratégia de projeto padrão, gravada por `install-hooks --project-strategy`. Só vale quando um marcador `.orvane.toml` não fixa a sua própria `project_strategy`
cli-help-root-hook-check-capture-help = Examina a política de captura sem guardar nem enviar nada e sem contatar o servidor
cli-help-root-hook-capture-mode-help = Modo de captura gravado por `install-hooks --capture-mode`. Com `allowlist`, um repositório sem marcador `.orvane.toml` não emite nenhum evento: ele é descartado antes de chegar à fila local ou à rede
cli-help-root-hook-capture-assistant-help = Permite capturar a resposta do assistente: no evento `stop` de um agente compatível, anexa um trecho limitado e sem segredos da última resposta. Gravado no comando `stop` por `install-hooks --capture-assistant`; o servidor também precisa ativar `capture_assistant`. Não tem efeito em outros eventos
cli-help-root-hook-expected-profile-help = Não captura nada, a menos que este repositório leve exatamente a este perfil de servidor. Um plugin gerado que repassa um repositório com perfil de servidor informa aqui o nome que leu do marcador; se o diretório não levar a esse perfil, nada é emitido, em vez de ir para o servidor padrão ou para outro perfil. O valor é um nome de perfil válido, nunca um token
cli-help-root-hook-chain-command-b64-help = Comando `statusLine` do usuário, em Base64, a executar depois de observar os dados `statusline` do Antigravity CLI. Recebe exatamente os mesmos bytes de entrada; a saída, os erros e o código de saída dele são repassados sem alteração

cli-help-root-server-about = Gerencia os perfis locais de servidores, que o `.orvane.toml` de um repositório escolhe com `server = "<name>"` para enviar a captura dos seus hooks, e os comandos de projeto executados nele, a outro servidor orvane
cli-help-root-server-brief = Dá nomes a outros servidores para checkouts
cli-help-root-server-add-about = Registra um perfil de servidor ou substitui o que tem o mesmo nome
cli-help-root-server-add-name-help = Nome do perfil, pelo qual um repositório o escolhe: letras minúsculas, dígitos, `-`, `_`
cli-help-root-server-add-url-help = URL do servidor, por exemplo `https://memory.example.com`
cli-help-root-server-add-root-help = Diretório que pode escolher este perfil (pode ser repetido; absoluto ou `~/`). Obrigatório quando há mais de um perfil
cli-help-root-server-add-auth-token-help = Bearer token deste servidor. Prefira `--auth-token-stdin`, que o deixa fora do histórico do shell e da lista de processos
cli-help-root-server-add-auth-token-stdin-help = Lê o bearer token da primeira linha da entrada padrão
cli-help-root-server-list-about = Lista os perfis de servidores (nunca mostra um token)
cli-help-root-server-list-json-help = Escreve a lista em JSON
cli-help-root-server-remove-about = Remove um perfil de servidor e o token guardado para ele
cli-help-root-server-remove-name-help = Nome do perfil a remover

cli-help-root-uninstall-about = Remove as conexões do orvane (hooks, MCP, instruções e skills gerenciadas nos diretórios padrão) de todos os agentes detectados. Só simula sem `--apply`
cli-help-root-uninstall-brief = Tira o orvane das configurações dos agentes
cli-help-root-uninstall-apply-help = Altera os arquivos de fato. Sem a opção, imprime o plano de remoção e termina (simulação)
cli-help-root-uninstall-purge-data-help = Depois de remover as conexões, apaga a memória e tudo o que se refere a ela (recusa enquanto um servidor os usa). Só vale com `--apply`
cli-help-root-uninstall-only-help = Limita a uma parte. Sem a opção: hooks + mcp + instructions + skills
cli-help-root-uninstall-mcp-name-help = Filtro opcional pelo nome da entrada do servidor MCP. A remoção nunca se guia só pelo nome; com a opção, a entrada precisa corresponder ao nome e a `--mcp-url`
cli-help-root-uninstall-mcp-url-help = URL do endpoint MCP que identifica as entradas do orvane. O padrão é o endpoint local, o servidor configurado e aqueles a que os hooks instalados enviam
cli-help-root-uninstall-yes-help = Não pede confirmação quando há um terminal
cli-help-root-uninstall-profile-help = Perfil do OMP cuja extensão e entrada MCP remover, como `omp --profile` o chama. Vale mais que `OMP_PROFILE` e `PI_PROFILE`; os arquivos do perfil padrão também são limpos
cli-help-root-uninstall-config-file-help = Retira apenas o que está neste arquivo, ou abaixo deste diretório

cli-help-root-backup-agents-about = Guarda configurações, skills e plugins dos agentes de IA em um arquivo portátil
cli-help-root-backup-agents-brief = Guarda as configurações dos seus agentes
cli-help-root-backup-agents-to-help = Arquivo de destino (`.tar.gz`)
cli-help-root-backup-agents-agents-help = Lista de agentes a incluir, separados por vírgulas (por exemplo `claude,codex,antigravity`). O padrão são todos os detectados
cli-help-root-backup-agents-scope-help = Escopo a guardar: `global`, `project` ou `both`
cli-help-root-backup-agents-include-secrets-help = Não oculta segredos nas configurações MCP; o resto é sempre copiado como está. Todo arquivo tem modo 0600, pois instruções e plugins também podem conter segredos
cli-help-root-backup-agents-dry-run-help = Mostra o que seria guardado sem criar o arquivo

cli-help-root-restore-agents-about = Restaura configurações, skills e plugins dos agentes de IA a partir de um arquivo
cli-help-root-restore-agents-brief = Traz de volta as configurações dos seus agentes
cli-help-root-restore-agents-from-help = Arquivo de origem (`.tar.gz`)
cli-help-root-restore-agents-agents-help = Lista opcional de agentes a restaurar, separados por vírgulas. O padrão são todos os presentes no arquivo
cli-help-root-restore-agents-scope-help = Escopo a restaurar: `global`, `project` ou `both`
cli-help-root-restore-agents-apply-help = Grava de fato os arquivos restaurados (o padrão é só inspecionar)
cli-help-root-restore-agents-force-help = Sobrescreve arquivos existentes mesmo que sejam diferentes

cli-help-root-completions-about = Escreve um script com que o seu shell completa comandos e opções com Tab. Veja em `docs/shell-completions.md` onde instalá-lo
cli-help-root-completions-brief = Faz o shell completar comandos com Tab
cli-help-root-completions-shell-help = Shell para o qual gerar o script

cli-help-root-install-hooks-about = Imprime (ou aplica) a configuração de hooks de ciclo de vida para a CLI de um agente
cli-help-root-install-hooks-brief = Faz um agente relatar suas sessões
cli-help-root-install-hooks-agent-help = De qual agente gerar os hooks
cli-help-root-install-hooks-hooks-dir-help = Diretório com os scripts de hooks de `orvane setup-agent`, para agentes em uma máquina sem o orvane: os hooks chamam esses scripts no lugar do programa. Não vale para plugins gerados (OpenCode, OMP, Pi, OpenClaw)
cli-help-root-install-hooks-server-url-help = URL do servidor para o qual os hooks farão POST. O padrão é o `server_url` configurado / ORVANE_SERVER_URL, se definido; senão, o loopback. Se nenhum dos dois estiver configurado, o modo de aplicação também reutiliza a entrada MCP do orvane que o agente já tem
cli-help-root-install-hooks-auth-token-help = Bearer token dos hooks: cada chamada leva `Authorization: Bearer <token>`, como o servidor exige quando ORVANE_AUTH_TOKEN está definido nele. Gere um com `orvane generate-auth-token`
cli-help-root-install-hooks-apply-help = **Altera** a configuração de hooks do agente no próprio lugar em vez de imprimir o trecho ou plugin. Idempotente: substitui as entradas do orvane e preserva o resto. Uma cópia com data e hora é gravada ao lado do original antes de cada alteração
cli-help-root-install-hooks-config-file-help = Outro caminho para as configurações, o plugin ou a extensão do agente. Para o OpenClaw, é o diretório do pacote gerado; para a Cline CLI, o diretório de hooks
cli-help-root-install-hooks-project-strategy-help = Estratégia de projeto padrão gravada nos hooks instalados. `repo-root` faz cada sessão obter o projeto a partir da raiz do repositório git principal, sem um marcador `.orvane.toml` por repositório. O `project_strategy` do marcador continua valendo mais. `basename` não grava nada. Sem a opção, um novo `--apply` mantém a estratégia gravada antes
cli-help-root-install-hooks-capture-assistant-help = Captura um trecho limpo da última resposta do assistente pelo hook Stop nativo. Disponível para Claude Code, Codex, OpenCode 2, Antigravity CLI e Pi. O servidor também precisa de `capture_assistant = true`. Um novo `--apply` mantém a escolha anterior. Desligado por padrão
cli-help-root-install-hooks-as-user-help = Marca os hooks instalados com um nome de usuário registrado, para quem opera o servidor. É só informação: o servidor atribui os eventos pela chave de API passada em `--auth-token`. Fluxo recomendado:
cli-help-root-install-hooks-as-user-long-help =
    Marca os hooks instalados com um nome de usuário registrado, para quem opera o servidor. É só informação: o servidor atribui os eventos pela chave de API passada em `--auth-token`. Fluxo recomendado:

    ```bash
    # 1. Crie uma chave de API para o usuário (ela é mostrada uma vez):
    orvane api-key add --username ana --label claude-hooks
    # 2. Ligue essa chave aos hooks do agente:
    orvane install-hooks --apply --agent claude-code \
      --as-user ana --auth-token <chave de API da ana>
    ```

    Sem a opção, os hooks não levam o nome; a atribuição continua vindo do token de cada requisição.
cli-help-root-install-hooks-scope-help = Onde gravar a configuração dos hooks. Para o Claude Code, `project` é o `.claude/settings.local.json` do diretório atual, e `CLAUDE_CONFIG_DIR` não conta. Para a Cline CLI, é `.cline/hooks` no checkout atual. Não combina com `--config-file`, que já diz o caminho
cli-help-root-install-hooks-capture-mode-help = Guarda o modo de captura desta instalação. Com `allowlist`, um repositório sem marcador `.orvane.toml` não envia evento algum, de nenhum agente. Fica no diretório de dados, e um novo `--apply` não o desfaz. Sem a opção, o modo guardado continua; `--capture-mode denylist` volta ao padrão
cli-help-root-install-hooks-no-capture-prompts-help = Não instala o hook `UserPromptSubmit` do Claude Code. O texto dos prompts fica de fora antes de chegar à fila local ou à rede. Um novo `--apply` mantém essa escolha; `--capture-prompts` volta a capturar prompts
cli-help-root-install-hooks-capture-prompts-help = Volta a capturar os prompts do Claude Code depois de uma instalação com `--no-capture-prompts`. Só vale para o Claude Code
cli-help-root-install-hooks-profile-help = Perfil do OMP em que instalar, como `omp --profile` o chama: `~/.omp/profiles/<profile>/agent/extensions/`. Vale mais que `OMP_PROFILE` e `PI_PROFILE`; `default` é o perfil padrão
cli-help-root-install-hooks-absolute-paths-help = Grava nos comandos dos hooks os caminhos absolutos do programa e do diretório de dados em vez da forma `"$HOME/..."`. `ORVANE_HOOK_ABSOLUTE_PATHS=1` faz o mesmo

cli-help-root-install-mcp-about = Imprime os trechos de registro do servidor MCP para qualquer cliente suportado. Os valores atuais estão listados em `--client`; veja docs/mcp-install.md para o guia completo
cli-help-root-install-mcp-brief = Dá a um agente as ferramentas da memória
cli-help-root-install-mcp-client-help = Para qual cliente MCP gerar a configuração
cli-help-root-install-mcp-server-url-help = URL do servidor a que o cliente deve se conectar: a URL base (`https://host:49374`, o mesmo valor que `install-hooks --server-url` aceita) ou o endpoint MCP completo (`…/mcp`); o sufixo `/mcp` que faltar é acrescentado. O padrão é o `server_url` configurado / ORVANE_SERVER_URL mais `/mcp`, se definido; senão, o loopback
cli-help-root-install-mcp-name-help = Nome amigável que o cliente mostra para esta entrada
cli-help-root-install-mcp-auth-token-help = Bearer token a gravar na configuração do cliente, como cabeçalho `Authorization: Bearer <token>`. Sem a opção, vale o token da configuração
cli-help-root-install-mcp-apply-help = **Altera** o arquivo de configuração do cliente no próprio lugar em vez de só imprimir o trecho. Idempotente: substitui a entrada de nome `<name>` (padrão `orvane`) e preserva os outros servidores MCP do usuário. Uma cópia com data e hora é gravada ao lado do original antes de cada alteração
cli-help-root-install-mcp-config-file-help = Outro caminho para o arquivo de configuração. Sem a opção, é detectado para cada cliente (por exemplo `~/.claude.json` para o Claude Code)
cli-help-root-install-mcp-session-aware-help = Para o Claude Code, registra uma ponte stdio do orvane que repassa o id da sessão atual ao servidor HTTP. Isso permite `[auto_scope] mode = "per_session"` para sessões simultâneas do Claude Code
cli-help-root-install-mcp-flavor-help = Fixa o dialeto dos esquemas de ferramentas na URL MCP instalada, para um cliente cujo provedor responde 400 aos esquemas padrão do orvane. Kimi Code e Kiro já recebem o seu; esta opção vale mais
cli-help-root-install-mcp-tool-profile-help = Fixa o conjunto de ferramentas MCP na entrada instalada (`core` mostra as 8 ferramentas do dia a dia e recusa as outras em `tools/call`; `full` descreve todas por extenso)

cli-help-root-install-instructions-about = Instala o trecho de uso do orvane e as Agent Skills gerenciadas no projeto (ou em qualquer arquivo Markdown ou diretório de skills que você indicar). Idempotente: os marcadores `<!-- orvane:start -->` / `<!-- orvane:end -->` delimitam o bloco, e um novo comando o substitui no mesmo lugar
cli-help-root-install-instructions-brief = Diz aos agentes de um projeto como usar a memória
cli-help-root-install-instructions-target-help = Arquivo Markdown a gravar. Sem a opção, vale o `CLAUDE.md` ou o `AGENTS.md` que já existir em $PWD; se existirem os dois, ambos; se não existir nenhum, o comando cria `CLAUDE.md` (a convenção do Claude Code) e avisa que quem usa Codex, OpenCode, Cursor ou Gemini deve preferir `--target AGENTS.md`
cli-help-root-install-instructions-print-help = Mostra o trecho na saída padrão em vez de alterar arquivos. O padrão AQUI é alterar. As skills não são mostradas; para isso use `install-skills --print`
cli-help-root-install-instructions-no-skills-help = Não instala nem atualiza as Agent Skills gerenciadas do orvane
cli-help-root-install-instructions-compact-help = Grava um trecho compacto, que deixa os detalhes para as Agent Skills instaladas
cli-help-root-install-instructions-skills-scope-help = Escopo em que instalar as skills gerenciadas do orvane
cli-help-root-install-instructions-skills-agent-help = Família de diretórios de skills em que instalar as skills gerenciadas do orvane
cli-help-root-install-instructions-skills-target-dir-help = Outro diretório raiz para as skills gerenciadas
cli-help-root-install-instructions-skills-force-help = Sobrescreve skills de mesmo nome que não são do orvane

cli-help-root-install-skills-about = Instala as Agent Skills gerenciadas do orvane nos diretórios de skills dos agentes
cli-help-root-install-skills-brief = Instala as skills que os agentes usam para isso
cli-help-root-install-skills-scope-help = Instala skills do projeto ou skills globais do usuário
cli-help-root-install-skills-agent-help = Em qual família de diretórios de skills instalar
cli-help-root-install-skills-target-dir-help = Outro diretório raiz para as skills. Com ele, `--scope` e `--agent` não contam, e os diretórios das skills ficam abaixo dessa raiz
cli-help-root-install-skills-print-help = Mostra os caminhos e o conteúdo de cada SKILL.md sem gravar arquivos
cli-help-root-install-skills-force-help = Sobrescreve skills de mesmo nome que não têm o marcador do orvane. Sem a opção elas ficam como estão, e o comando termina com um erro que diz o que fazer

cli-help-root-setup-agent-about = Configuração de um agente para instalações com docker: extrai os scripts de hooks para um diretório montado do host E mostra o trecho de configuração correspondente. O host não precisa ter o orvane, só o `curl`
cli-help-root-setup-agent-brief = Conecta um agente sem instalar o orvane lá
cli-help-root-setup-agent-agent-help = De qual agente extrair e gerar os hooks
cli-help-root-setup-agent-to-help = Diretório para onde os scripts de hooks são copiados. Com docker, é o caminho dentro do contêiner; monte ali um diretório do host. Exemplo: docker run --rm -v $HOME/.orvane:/host orvane setup-agent --to /host/hooks ...
cli-help-root-setup-agent-host-prefix-help = Diretório que os comandos dos hooks devem citar na configuração gerada. O padrão é o de `--to`. Use a opção quando o caminho no host (onde o agente roda) for outro que no contêiner. Exemplo: --to /host/hooks --host-prefix $HOME/.orvane/hooks
cli-help-root-setup-agent-server-url-help = URL do servidor para o qual o agente fará POST. O padrão é o `server_url` configurado / ORVANE_SERVER_URL, se definido; senão, o loopback
cli-help-root-setup-agent-auth-token-help = Bearer token dos hooks, guardado ao lado dos scripts em um arquivo que só o dono pode ler. Sem a opção, vale o token da configuração
cli-help-root-setup-agent-source-help = Diretório com scripts de hooks próprios, organizado como o de `--to`. O padrão são os scripts embutidos no programa

cli-help-root-generate-auth-token-about = Gera um bearer token hexadecimal aleatório para ORVANE_AUTH_TOKEN
cli-help-root-generate-auth-token-brief = Gera um token aleatório
cli-help-root-generate-auth-token-bytes-help = Número de bytes aleatórios de entropia. O token sai em hexadecimal, com o dobro de caracteres. 32 bytes (256 bits) bastam para qualquer modelo de ameaça de um homelab

cli-help-root-auth-about = Gerencia a autenticação desta instalação
cli-help-root-auth-brief = Entra em contas e protege o servidor desta máquina
cli-help-root-auth-enable-about = Passa a exigir um bearer token no servidor desta instalação. Idempotente: cria `<data_dir>/auth-tokens/default` (só o dono pode lê-lo) se faltar, registra `[auth].bearer_token_file`, entrega o token aos hooks pelos arquivos de credenciais e registra de novo a entrada MCP do Claude Code como a ponte stdio `orvane mcp-bridge`. O token nunca é mostrado nem gravado na configuração de um agente. Reinicie o servidor depois
cli-help-root-auth-enable-no-mcp-help = Não mexe nos registros MCP dos agentes; cuida só do token, da chave da configuração e dos arquivos de credenciais dos hooks

cli-help-root-user-about = Gerencia os usuários e suas permissões em projetos. Todos os subcomandos exigem o token de root. As chaves de API ficam em `api-key`
cli-help-root-user-brief = Gerencia pessoas e o que podem fazer
cli-help-root-user-add-human-about = Cria um usuário e mostra uma senha temporária uma única vez. O usuário precisa trocá-la no próximo login. Não emite chave de API
cli-help-root-user-add-human-username-help = Nome de usuário, que não muda
cli-help-root-user-add-human-name-help = Nome de exibição, opcional
cli-help-root-user-add-human-email-help = E-mail, opcional
cli-help-root-user-add-human-role-help = Papel: `user` (padrão) ou `root`
cli-help-root-user-add-human-json-help = Mostra JSON. A senha temporária aparece exatamente uma vez
cli-help-root-user-list-about = Lista todos os usuários registrados. Senhas e hashes nunca são mostrados
cli-help-root-user-list-json-help = Mostra a resposta como JSON em vez de uma tabela
cli-help-root-user-reset-password-about = Troca a senha do usuário por uma nova, temporária, encerra as sessões web dele e exige uma troca no próximo login. Não revoga chaves de API
cli-help-root-user-reset-password-username-help = Nome do usuário cuja senha será trocada
cli-help-root-user-reset-password-yes-help = Não pede confirmação
cli-help-root-user-reset-password-json-help = Mostra a resposta como JSON em vez de texto
cli-help-root-user-disable-about = Desativa uma conta: o usuário não consegue entrar, todas as sessões dele terminam e as chaves de API dele são recusadas até a conta ser reativada
cli-help-root-user-disable-username-help = Nome do usuário da conta a desativar
cli-help-root-user-disable-yes-help = Não pede confirmação
cli-help-root-user-enable-about = Reativa uma conta, com as chaves de API que não foram revogadas. O usuário precisa entrar de novo
cli-help-root-user-enable-username-help = Nome do usuário da conta a reativar
cli-help-root-user-patch-about = Altera nome de exibição, e-mail e/ou papel (`root` ou `user`)
cli-help-root-user-patch-username-help = Nome do usuário a alterar
cli-help-root-user-patch-name-help = Novo nome de exibição. Um texto vazio o apaga
cli-help-root-user-patch-email-help = Novo e-mail. Um texto vazio o apaga
cli-help-root-user-patch-role-help = Novo papel: `root` ou `user`
cli-help-root-user-patch-json-help = Mostra a resposta como JSON em vez de texto
cli-help-root-user-grant-about = Dá a um usuário `read` ou `write` em um projeto, ou com `--all-projects` em todos os projetos de um workspace, ou muda o nível que ele tem. As permissões decidem o acesso a projetos `restricted`; um projeto `open` aceita todos os usuários — veja `orvane project access`
cli-help-root-user-grant-user-help = O usuário, pelo nome
cli-help-root-user-grant-workspace-help = O workspace em que o projeto está. Padrão: `default`
cli-help-root-user-grant-project-help = O projeto, pelo nome. Obrigatório, a menos que se use `--all-projects`
cli-help-root-user-grant-all-projects-help = Vale para todos os projetos do workspace, presentes e futuros, em vez de um só. Nunca é presumido: omitir `--project` é um erro
cli-help-root-user-grant-level-help = `read` ou `write`. Obrigatório: um nível que não foi dito não é adivinhado
cli-help-root-user-revoke-about = Tira o que um usuário tem em um projeto, ou com `--all-projects` a permissão dele no workspace inteiro
cli-help-root-user-revoke-user-help = O usuário, pelo nome
cli-help-root-user-revoke-workspace-help = O workspace em que o projeto está. Padrão: `default`
cli-help-root-user-revoke-project-help = O projeto, pelo nome. Obrigatório, a menos que se use `--all-projects`
cli-help-root-user-revoke-all-projects-help = Tira a permissão no workspace inteiro em vez da de um projeto. As que o usuário tem em projetos do workspace continuam valendo
cli-help-root-user-grants-about = Lista permissões: as de um usuário com `--user`, senão todas as do servidor
cli-help-root-user-grants-user-help = Só as permissões deste usuário. Sem isso, todas as do servidor
cli-help-root-user-grants-json-help = Mostra a resposta como JSON em vez de uma tabela

cli-help-root-api-key-about = Gerencia as chaves de API `orv_`. Todos os subcomandos exigem o token de root e `[auth].token_pepper`
cli-help-root-api-key-brief = Gerencia as chaves de agentes e programas
cli-help-root-api-key-add-about = Cria uma chave `orv_` e mostra o segredo uma única vez
cli-help-root-api-key-add-username-help = Nome do usuário como quem a chave autentica
cli-help-root-api-key-add-label-help = Rótulo para quem opera o servidor (por exemplo, `codex-laptop`)
cli-help-root-api-key-add-json-help = Mostra a resposta como JSON em vez de texto
cli-help-root-api-key-list-about = Lista as chaves de API (só os dados delas; os segredos nunca aparecem)
cli-help-root-api-key-list-json-help = Mostra a resposta como JSON em vez de uma tabela
cli-help-root-api-key-rotate-about = Troca o segredo. O anterior é recusado imediatamente
cli-help-root-api-key-rotate-id-help = Id da chave a trocar
cli-help-root-api-key-rotate-yes-help = Não pede confirmação
cli-help-root-api-key-rotate-json-help = Mostra a resposta como JSON em vez de texto
cli-help-root-api-key-revoke-about = Revoga a chave. Pode ser repetido
cli-help-root-api-key-revoke-id-help = Id da chave a revogar
cli-help-root-api-key-revoke-yes-help = Não pede confirmação

cli-help-root-project-about = Configurações de projetos. `project access` torna um projeto `open` (qualquer usuário) ou `restricted` (root e quem tem permissão). Exige o token de root
cli-help-root-project-brief = Lista, altera e fecha projetos
cli-help-root-project-init-about = Escreve o arquivo `.orvane.toml`, que diz a que projeto este checkout pertence
cli-help-root-project-access-about = Torna um projeto `open` ou `restricted`
cli-help-root-project-access-workspace-help = O workspace em que o projeto está. Padrão: `default`
cli-help-root-project-access-project-help = O projeto, pelo nome
cli-help-root-project-access-mode-help = `open` (qualquer usuário autenticado) ou `restricted` (root e quem tem permissão). Obrigatório: um modo que não foi dito não é adivinhado
cli-help-root-project-grants-about = Lista quem tem permissão em um projeto
cli-help-root-project-grants-workspace-help = O workspace em que o projeto está. Padrão: `default`
cli-help-root-project-grants-project-help = O projeto, pelo nome
cli-help-root-project-grants-json-help = Mostra a resposta como JSON em vez de uma tabela

cli-help-root-render-plugins-about = Gera os plugins de marketplace em `plugins/` e seus catálogos (ferramenta de quem mantém o projeto)
cli-help-root-render-plugins-out-help = Raiz do repositório onde `plugins/` e os catálogos são gravados

cli-help-root-list-projects-about = Lista todos os pares workspace/projeto que o servidor conhece
cli-help-root-list-projects-brief = Lista todos os projetos do servidor
cli-help-root-list-projects-workspace-help = Lista só os projetos deste workspace. Omita para listar todos
cli-help-root-list-projects-json-help = Emite JSON em lugar da tabela

cli-help-root-rename-project-about = Renomeia um projeto em seu workspace. Marcadores, checkouts e links com o nome antigo continuam a levar a ele
cli-help-root-rename-project-brief = Dá outro nome a um projeto
cli-help-root-rename-project-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-rename-project-from-help = Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-rename-project-project-id-help = Id do projeto (UUID), em lugar do nome. Aparece em `list-projects`
cli-help-root-rename-project-to-help = Novo nome do projeto. Não pode ser vazio nem conter barras
cli-help-root-rename-project-dry-run-help = Mostra o que mudaria, sem gravar
cli-help-root-rename-project-json-help = Mostra o relatório em JSON

cli-help-root-move-project-about = Move um projeto para outro workspace, com suas páginas, sessões e histórico
cli-help-root-move-project-brief = Move um projeto para outro workspace
cli-help-root-move-project-from-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-move-project-project-help = Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-move-project-project-id-help = Id do projeto (UUID), em lugar do nome. Aparece em `list-projects`
cli-help-root-move-project-to-workspace-help = Workspace de destino. É criado se não existir
cli-help-root-move-project-confirm-help = Executa sem perguntar. Sem esta opção você vê o plano, e a pergunta vem no terminal
cli-help-root-move-project-dry-run-help = Mostra o que mudaria, sem gravar
cli-help-root-move-project-force-help = Também enquanto um agente trabalha no projeto
cli-help-root-move-project-on-conflict-help = O que fazer quando os dois projetos têm no mesmo caminho páginas diferentes
cli-help-root-move-project-allow-lossy-merge-help = Se o destino tem um projeto com esse nome, une-se a ele
cli-help-root-move-project-json-help = Mostra o relatório em JSON

cli-help-root-merge-project-about = Une um projeto a outro do mesmo workspace, sem perdas. Sem `--confirm`, mostra uma simulação exata do servidor
cli-help-root-merge-project-brief = Une um projeto a outro
cli-help-root-merge-project-workspace-help = Workspace que contém os dois projetos. Por padrão, o do marcador mais próximo, depois `default`
cli-help-root-merge-project-from-help = Nome do projeto de origem. Exclui `--from-project-id`
cli-help-root-merge-project-from-project-id-help = UUID do projeto de origem, para um nome que vários projetos têm
cli-help-root-merge-project-into-help = Nome do projeto de destino. Exclui `--into-project-id`
cli-help-root-merge-project-into-project-id-help = UUID do projeto de destino, para um nome que vários projetos têm
cli-help-root-merge-project-confirm-help = Aplica a união. Omita para uma simulação exata
cli-help-root-merge-project-dry-run-help = Mostra o que mudaria, sem gravar
cli-help-root-merge-project-force-help = Também enquanto um agente trabalha no projeto de origem
cli-help-root-merge-project-json-help = Mostra o relatório em JSON

cli-help-root-repair-split-about = Une um checkout dividido em dois pela chegada do remoto git: leva a identidade do repositório do projeto vazio ao projeto que tem as sessões
cli-help-root-repair-split-brief = Une um checkout dividido em dois projetos
cli-help-root-repair-split-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-repair-split-project-id-help = O projeto que tem as sessões do checkout
cli-help-root-repair-split-from-project-id-help = O projeto vazio que tem a identidade do repositório
cli-help-root-repair-split-archive-name-help = Nome para o projeto vazio quando ele tinha o nome derivado do remoto (por padrão, `<nome>-split-<AAAAMMDD>`)
cli-help-root-repair-split-json-help = Mostra o relatório em JSON

cli-help-root-purge-project-about = Exclui um projeto: suas páginas, sessões, observações, handoffs, embeddings, workstreams gerenciados e arquivos da wiki, também do histórico da wiki
cli-help-root-purge-project-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-purge-project-project-help = Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-purge-project-project-id-help = Id do projeto (UUID), em lugar do nome. Aparece em `list-projects`
cli-help-root-purge-project-confirm-help = Executa sem perguntar. Sem esta opção você vê o plano, e a pergunta vem no terminal
cli-help-root-purge-project-dry-run-help = Mostra o que seria excluído e encerra
cli-help-root-purge-project-force-help = Elimina mesmo que um workstream gerenciado deste projeto ainda tenha uma execução ativa
cli-help-root-purge-project-compact-help = Também devolve o espaço ao disco: regrava o banco inteiro, o que leva minutos e exige tanto espaço livre quanto ele ocupa
cli-help-root-purge-project-json-help = Mostra o relatório em JSON

cli-help-root-purge-session-about = Exclui definitivamente UMA sessão e tudo o que deriva dela
cli-help-root-purge-session-brief = Exclui uma sessão e tudo o que veio dela
cli-help-root-purge-session-session-id-help = UUID completo da sessão
cli-help-root-purge-session-workspace-help = Nome do workspace. Por padrão, o `workspace` do marcador `.orvane.toml` mais próximo; senão, `default`
cli-help-root-purge-session-project-help = Nome do projeto. Quando omitido, vem do `project` do marcador `.orvane.toml` mais próximo, depois do remoto git, depois do nome do diretório atual
cli-help-root-purge-session-confirm-help = Executa sem perguntar. Sem esta opção você vê o plano, e a pergunta vem no terminal
cli-help-root-purge-session-dry-run-help = Mostra o que seria excluído e encerra
cli-help-root-purge-session-compact-help = Também devolve o espaço ao disco: regrava o banco inteiro, o que leva minutos e exige tanto espaço livre quanto ele ocupa
cli-help-root-purge-session-json-help = Mostra o relatório em JSON

cli-help-root-move-session-about = Move uma sessão, ou todas as que tocam um projeto, para outro projeto
cli-help-root-move-session-brief = Move sessões para outro projeto
cli-help-root-move-session-session-id-help = A sessão a mover. O que ela deixou em outros projetos vem junto
cli-help-root-move-session-from-project-help = Move todas as sessões que tocam este projeto
cli-help-root-move-session-from-workspace-help = Workspace de `--from-project`
cli-help-root-move-session-to-help = Projeto de destino
cli-help-root-move-session-to-workspace-help = Workspace de destino (por padrão, o de origem)
cli-help-root-move-session-pages-help = O que acontece com a página da sessão: `move` a leva junto, `regenerate` faz com que seja reescrita
cli-help-root-move-session-confirm-help = Executa sem perguntar. Sem esta opção você vê o plano, e a pergunta vem no terminal
cli-help-root-move-session-dry-run-help = Mostra o que mudaria, sem gravar
cli-help-root-move-session-force-help = Também uma sessão ainda aberta ou à espera de consolidação
cli-help-root-move-session-create-help = Cria o destino se ele ainda não existe
cli-help-root-move-session-json-help = Mostra o relatório em JSON

cli-help-root-reorg-about = Move sessões para os projetos que contêm seus diretórios. As páginas das sessões vêm junto; nada mais muda
cli-help-root-reorg-brief = Move sessões aos projetos dos seus diretórios
cli-help-root-reorg-confirm-help = Executa sem perguntar. Sem esta opção você vê o plano, e a pergunta vem no terminal
cli-help-root-reorg-dry-run-help = Mostra o que mudaria, sem gravar
cli-help-root-reorg-json-help = Mostra o relatório em JSON

cli-help-root-audit-contamination-about = Procura no banco prováveis contaminações entre projetos (só leitura)
cli-help-root-audit-contamination-brief = Procura sessões no projeto errado
cli-help-root-audit-contamination-workspace-help = Restringe a auditoria a um workspace (use com `--project`)
cli-help-root-audit-contamination-project-help = Restringe a auditoria a um projeto (use com `--workspace`)
cli-help-root-audit-contamination-json-help = Emite o relatório em JSON em lugar de texto

cli-help-root-message-about = Envia, lista, retira e cancela mensagens entre projetos
cli-help-root-message-brief = Envia e lê mensagens entre projetos

cli-help-root-message-send-about = Deixa uma mensagem para os agentes de outro projeto
cli-help-root-message-send-from-workspace-help = Workspace da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-send-from-project-help = Projeto da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-send-to-workspace-help = Workspace do destinatário
cli-help-root-message-send-to-project-help = Projeto do destinatário. Precisa existir
cli-help-root-message-send-subject-help = Uma linha que aparece na caixa de entrada
cli-help-root-message-send-nature-help = Como você sabe o que diz. `measured` exige `--evidence`
cli-help-root-message-send-evidence-help = O que a sustenta: uma consulta, um `arquivo:linha`, o id de uma mensagem
cli-help-root-message-send-body-help = A mensagem. Lida da entrada padrão quando omitida
cli-help-root-message-send-json-help = Mostra a resposta em JSON

cli-help-root-message-list-about = Lista mensagens que ninguém leu ainda, sem retirar nenhuma
cli-help-root-message-list-workspace-help = Workspace da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-list-project-help = Projeto da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-list-outbox-help = As que o projeto enviou, em lugar das que recebeu
cli-help-root-message-list-limit-help = O máximo de mensagens a mostrar
cli-help-root-message-list-json-help = Mostra a resposta em JSON

cli-help-root-message-pop-about = Retira a mensagem mais antiga, ou a que tem um id. Ninguém a recebe de novo
cli-help-root-message-pop-workspace-help = Workspace da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-pop-project-help = Projeto da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-pop-id-help = A mensagem a retirar
cli-help-root-message-pop-agent-help = O agente que a lê, para mensagens a um tipo de agente
cli-help-root-message-pop-json-help = Mostra a resposta em JSON

cli-help-root-message-cancel-about = Retira mensagens que o projeto enviou e ninguém leu
cli-help-root-message-cancel-workspace-help = Workspace da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-cancel-project-help = Projeto da caixa de mensagens. Por padrão, o do diretório atual
cli-help-root-message-cancel-id-help = A mensagem a cancelar
cli-help-root-message-cancel-all-help = Todas as que você enviou deste projeto
cli-help-root-message-cancel-json-help = Mostra a resposta em JSON

cli-help-root-run-about = Iniciar um agente em um workstream: o próximo agente sabe onde este parou. As opções do orvane ficam antes do nome do agente; tudo o que vem depois é do próprio agente
cli-help-root-run-brief = Inicia um agente que sabe o que outros fizeram
cli-help-root-run-workspace-help = Workspace que contém o workstream gerenciado. O padrão é o `workspace` do marcador `.orvane.toml` mais próximo, senão `default`
cli-help-root-run-project-help = Outro projeto. O padrão é o projeto do repositório atual
cli-help-root-run-project-id-help = Seleciona um projeto existente pelo ID e o guarda para este checkout. Requer um servidor que aceite a seleção gerenciada pelo ID do projeto
cli-help-root-run-workstream-help = Selecionar um workstream existente pelo nome em vez do atual
cli-help-root-run-new-help = Criar e selecionar um novo workstream com este nome
cli-help-root-run-or-new-help = Com `--workstream NOME`: criar NOME como `--new NOME` faria quando ainda não existe, em vez de falhar. Um NOME existente continua como de costume
cli-help-root-run-executable-help = Usar outro executável para o agente
cli-help-root-run-yolo-help = Desativar as perguntas de permissão do agente com a opção perigosa equivalente dele
cli-help-root-run-jail-help = Executar tudo isto dentro do boxkeep. `--jail` sozinho dá ao agente as credenciais de que este checkout precisa; `--jail=LISTA`, exatamente as opções listadas com vírgulas (`github`, `aws`, `ssh`, `gpu`, `docker`, …; `no-X` desliga uma; `all`; `none`)
cli-help-root-run-no-jail-help = Nunca executar de novo dentro do boxkeep: omite a oferta do boxkeep com `--yolo` (o aviso do `--yolo` continua)
cli-help-root-run-jail-map-help = Montar esta pasta só para leitura dentro do boxkeep (pode ser repetida), por exemplo um projeto vizinho. Recusa sua pasta pessoal, pastas de credenciais e o diretório de dados do orvane. Precisa de `--jail`, ou de `--yolo` e da oferta do boxkeep
cli-help-root-run-jail-rw-map-help = O mesmo, e o agente pode escrever nela
cli-help-root-run-fresh-help = Começar uma nova sessão do agente no workstream selecionado em vez de retomar uma existente
cli-help-root-run-force-unlock-help = Encerrar à força a reserva ativa do workstream selecionado antes de iniciar. Use só quando o processo anterior não existe mais
cli-help-root-run-no-autowire-help = Não instalar automaticamente, na primeira vez, os hooks e o MCP do orvane para este agente. Também com `run_autowire = false` no config.toml
cli-help-root-run-no-exit-prompt-help = Voltar ao shell quando o agente termina, sem oferecer o menu para trocar ou repetir. Também com `[run] exit_prompt = false` no config.toml
cli-help-root-run-require-server-help = Recusar-se a iniciar quando o servidor orvane está inacessível. Sem esta opção o agente inicia assim mesmo, e o que for dito é salvo depois. Também com `run.require_server = true` no config.toml
cli-help-root-run-profile-help = Aplicar um perfil de ambiente de `[run.profiles.<nome>.env]` no config.toml. Uma entrada posterior de `--env-file` ou `--env` vence na mesma chave
cli-help-root-run-env-help = Variável de ambiente extra para o agente, `KEY=VALUE`. Pode ser repetida
cli-help-root-run-env-file-help = Arquivo com linhas KEY=VALUE, aplicadas antes das entradas de `--env`
cli-help-root-run-harness-help = Agente a iniciar: claude, codex, opencode, pi, crush, omp, kimi, command-code, kiro, grok, antigravity, copilot ou gemini. Um programa seu cujo nome começa com `claude` também serve
cli-help-root-run-native-args-help = Argumentos do próprio agente, repassados byte a byte e em ordem

cli-help-root-workstreams-about = Listar os workstreams gerenciados recentes que podem ser selecionados neste checkout
cli-help-root-workstreams-brief = Lista os workstreams deste checkout
cli-help-root-workstreams-workspace-help = Workspace que contém os workstreams gerenciados. O padrão é o `workspace` do marcador `.orvane.toml` mais próximo, senão `default`
cli-help-root-workstreams-project-help = Outro projeto. O padrão é o projeto do repositório atual
cli-help-root-workstreams-project-id-help = Seleciona um projeto existente pelo ID, em vez de um nome ou da escolha guardada
cli-help-root-workstreams-limit-help = Máximo de workstreams, o atual primeiro e depois os de atividade mais recente
cli-help-root-workstreams-json-help = Emitir JSON em vez de linhas legíveis

cli-help-root-rename-workstream-about = Renomear um workstream gerenciado do checkout atual. Só muda o nome: o histórico, os agentes ligados e o workstream que um simples `orvane run` retoma ficam como estão
cli-help-root-rename-workstream-brief = Dá outro nome a um workstream
cli-help-root-rename-workstream-workspace-help = Workspace que contém o workstream gerenciado. O padrão é o `workspace` do marcador `.orvane.toml` mais próximo, senão `default`
cli-help-root-rename-workstream-project-help = Outro projeto. O padrão é o projeto do repositório atual
cli-help-root-rename-workstream-from-help = Nome atual do workstream a renomear. Os nomes são únicos dentro de um checkout, portanto não há ambiguidade onde `run --workstream` funciona
cli-help-root-rename-workstream-workstream-id-help = Id estável do workstream a renomear, como `workstreams` o mostra. Útil quando o nome atual é difícil de digitar
cli-help-root-rename-workstream-to-help = Novo nome. As mesmas regras de `run --new`: não vazio, no máximo 128 caracteres, sem caracteres de controle e sem barras
cli-help-root-rename-workstream-json-help = Emitir JSON em vez de uma linha legível

cli-help-root-workstream-search-about = Pesquisar todo o histórico visível de eventos de um workstream gerenciado
cli-help-root-workstream-search-brief = Busca no que foi dito e feito em um workstream
cli-help-root-workstream-search-query-help = Consulta em linguagem natural ou FTS. Omita para ver os eventos mais recentes
cli-help-root-workstream-search-workstream-id-help = Workstream a pesquisar, pelo id que `workstreams` mostra. Processos gerenciados o recebem pelo ambiente, portanto agentes normalmente não precisam informá-lo
cli-help-root-workstream-search-limit-help = Máximo de eventos
cli-help-root-workstream-search-before-sequence-help = Mostrar a página de eventos anteriores a esta sequência. Não pode ser combinada com uma consulta de texto
cli-help-root-workstream-search-json-help = Emitir JSON em vez de blocos legíveis

cli-help-root-continue-about = Retomar, de qualquer lugar, o checkout gerenciado iniciado por último, sem `cd` e sem escolher de uma lista
cli-help-root-continue-brief = Continua o último, de qualquer lugar
cli-help-root-continue-workspace-help = Considerar só checkouts deste workspace
cli-help-root-continue-yolo-help = Desativar as perguntas de permissão com a opção perigosa equivalente do agente. Repassado a `run`
cli-help-root-continue-fresh-help = Começar uma nova sessão do agente em vez de retomar a ligada. Repassado a `run`

cli-help-root-resume-about = Escolher interativamente um workstream gerenciado do checkout atual e iniciar o agente
cli-help-root-resume-brief = Escolhe um workstream deste checkout e continua
cli-help-root-resume-workspace-help = Exigir que o checkout atual pertença a este workspace; com `--all`, considerar só os checkouts que pertencem a ele
cli-help-root-resume-all-help = Listar os workstreams de todos os checkouts ligados nesta máquina em vez de só o atual
cli-help-root-resume-limit-help = Máximo de workstreams correspondentes a mostrar (o padrão é todos)
cli-help-root-resume-search-help = Busca inicial por nome de workstream, sem distinguir maiúsculas; digite para editá-la
cli-help-root-resume-yolo-help = Desativar as perguntas de permissão com a opção perigosa equivalente do agente. Repassado a `run`
cli-help-root-resume-fresh-help = Começar uma nova sessão do agente em vez de retomar a ligada. Repassado a `run`

cli-help-root-show-about = Escolhe um projeto local e um agente instalado e o inicia naquele checkout, sem o `cd` que `run` exige
cli-help-root-show-brief = Escolhe um projeto e um agente, e o inicia lá
cli-help-root-show-workspace-help = Lista apenas os projetos locais deste workspace
cli-help-root-show-no-scan-help = Usa apenas os checkouts conhecidos, sem procurar nos diretórios logo abaixo do atual
cli-help-root-show-json-help = Escreve os projetos e agentes como JSON em vez de perguntar. Necessário quando não há terminal
cli-help-root-show-yolo-help = Desativa os pedidos de permissão do agente com a opção equivalente dele. Repassado a `run`
cli-help-root-show-fresh-help = Começa uma nova sessão do agente em vez de continuar uma existente. Repassado a `run`
cli-help-root-show-native-args-help = Argumentos do próprio agente, repassados como estão e na mesma ordem
