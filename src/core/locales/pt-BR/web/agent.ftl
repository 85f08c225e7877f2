# O que um agente fez num projeto.

web-agent-eyebrow = SOBRE O AGENTE
web-agent-lead = Sessões, consumo e cobertura da captura em { $project }.
web-agent-message = Enviar mensagem
web-agent-recorded = Sessões registradas
web-agent-without-end = { $count } sem evento de fim
web-agent-tokens-note = Entrada + saída + cache
web-agent-calls-note = Respostas deste agente
web-agent-coverage = { $reporting } de { $all } sessões informam o uso
web-agent-gap = Falta visibilidade
web-agent-gap-why = { $count ->
    [one] 1 sessão não informou o uso. Atualize o cliente e os hooks deste agente para capturar as respostas enquanto ele trabalha.
   *[other] { $count } sessões não informaram o uso. Atualize o cliente e os hooks deste agente para capturar as respostas enquanto ele trabalha.
  }
web-agent-activity = ATIVIDADE
web-agent-sessions-lead = Abra uma sessão para ver suas respostas e a linha do tempo.
web-agent-session = Sessão
web-agent-state = Estado
web-agent-open = Aberta
web-agent-ended = Terminada
web-agent-tokens = Tokens · entrada / saída
web-agent-pages = Páginas de sessões
web-agent-newer = ← Sessões mais novas
web-agent-older = Sessões mais antigas →
web-agent-note = Os totais incluem sessões antigas que informaram o uso. As chamadas medidas contam só respostas capturadas uma a uma. Uma sessão aberta não quer dizer que o agente está ativo.
