# Lines of work that go on when the agent changes.

web-workstreams-title = Linhas de trabalho
web-workstreams-lead = O que acontece em todos os projetos: primeiro o que pede atenção, depois o mais recente.
web-workstreams-page = Página
web-workstreams-name = Linha de trabalho
web-workstreams-status = Estado
web-workstreams-run = Última execução
web-workstreams-evidence = Registros
web-workstreams-activity = Atividade
web-workstreams-not-launched = Nunca iniciada
web-workstreams-started = Começou
web-workstreams-ended = {"; terminou"}
web-workstreams-none = Nenhuma linha de trabalho nesta página.
web-workstreams-none-why = Um agente iniciado em uma continua de onde o último parou:
