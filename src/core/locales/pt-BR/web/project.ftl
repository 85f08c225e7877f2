# Um projeto: o que seus agentes fizeram e aprenderam.

web-project-eyebrow = PROJETO
web-project-lead = Entenda seus agentes, veja as sessões e encontre chamadas caras.
web-project-message-agent = Enviar mensagem a um agente
web-project-sections = Seções do projeto
web-project-tools = Ferramentas do projeto
web-project-overview = Visão geral
web-project-agents = Agentes
web-project-sessions = Sessões
web-project-knowledge = Conhecimento
web-project-graph = Grafo de ligações
web-project-at-a-glance = EM RESUMO
web-project-overview-title = Visão geral do projeto
web-project-overview-lead = Captura, atividade e mensagens pendentes. Escolha uma aba para ver os detalhes.
web-project-summary = Resumo da captura do projeto
web-project-sessions-note = Atividade registrada
web-project-events = Eventos capturados
web-project-events-note = Sessões com mais eventos primeiro
web-project-pages = Páginas compiladas
web-project-pages-note = Conhecimento para consulta
web-project-open = Sessões abertas
web-project-open-note = Só as que não terminaram
web-project-tokens = Tokens (entrada / saída)
web-project-tokens-note = Totais informados das sessões
web-project-open-means = Aberta quer dizer que nenhum fim de sessão chegou: o agente pode estar ativo ou ter sido interrompido.
web-project-open-inbox = Abrir caixa de entrada ↗
web-project-mailbox = Caixa de entrada
web-project-pending = { $count } à espera
web-project-from = de
web-project-oldest = Aqui estão as mais antigas; a caixa de entrada tem todas.
web-project-agents-read = Um agente deste projeto as lê com
web-project-no-messages = Nenhuma mensagem espera neste projeto.
web-project-fleet = SEUS AGENTES
web-project-fleet-title = Um projeto. Todos os agentes.
web-project-fleet-lead = Veja quem trabalhou aqui, para onde foram os tokens e o que pede atenção.
web-project-fleet-note = Aberta quer dizer que nenhum fim de sessão chegou, não que um agente esteja ativo. Uso não informado é desconhecido, nunca zero.
web-project-recorded = { $count ->
    [one] 1 sessão registrada
   *[other] { $count } sessões registradas
  }
web-project-open-count = { $count ->
    [one] 1 aberta
   *[other] { $count } abertas
  }
web-project-none-open = Nenhuma sessão aberta
web-project-reported-tokens = Tokens informados
web-project-measured-calls = Chamadas medidas
web-project-coverage = Cobertura do uso
web-project-coverage-sessions = { $reporting }/{ $all } sessões
web-project-coverage-label = Sessões que informam o uso de tokens
web-project-input = { $count } de entrada
web-project-output = { $count } de saída
web-project-cache = { $count } de cache
web-project-no-usage = Uso ainda não informado. Verifique a captura deste agente.
web-project-explore = Ver sessões
web-project-message = Mensagem
web-project-no-agents = Seus agentes vão aparecer aqui
web-project-no-agents-why = Uma sessão capturada registra seu agente neste projeto.
web-project-compiled = MEMÓRIA COMPILADA
web-project-knowledge-lead = Percorra as páginas ou busque na memória deste projeto.
web-project-search-label = Buscar na memória deste projeto
web-project-search-hint = Buscar na memória do projeto…
web-project-project-pages = Páginas do projeto
web-project-page-list = Páginas
web-project-top-folder = (raiz)
web-project-view-all = Ver todas as { $count }
web-project-no-pages = Nenhuma página ainda.
web-project-system = Sistema
web-project-recent = Atividade recente
web-project-no-memory = Nenhuma página de memória ainda.
web-project-no-memory-yet = Este projeto tem { $sessions } sessões e { $events } eventos capturados. As páginas aparecem depois da consolidação; os agentes já recebem o contexto atual por MCP.
web-project-no-capture = Nada foi capturado neste projeto ainda. Inicie uma sessão de um agente com os hooks ativos e volte depois.
web-project-recent-eyebrow = ATIVIDADE RECENTE
web-project-sessions-lead = Abra uma sessão para ver as respostas dos modelos e os eventos capturados.
