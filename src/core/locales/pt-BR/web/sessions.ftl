# Sessões em tabelas.

web-sessions-agent = Agente
web-sessions-started = Início
web-sessions-duration = Duração
web-sessions-events = Eventos
web-sessions-tokens = Tokens
web-sessions-open = aberta
web-sessions-in-out = { $input } de entrada / { $output } de saída
web-sessions-none = Nenhuma sessão registrada ainda.
