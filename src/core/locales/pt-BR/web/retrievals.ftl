# O que uma sessão buscou, e o que recebeu.

web-retrievals-title = Histórico de buscas
web-retrievals-timeline = ‹ Linha do tempo da sessão
web-retrievals-lead = Cada memory_query desta sessão, as mais novas primeiro, com os resultados e sua relevância. O registro é opcional (retrieval.record_history); uma sessão anterior a ele mostra nada, ou só parte das buscas.
web-retrievals-none = Nenhuma busca registrada nesta sessão.
web-retrievals-results = Resultados
web-retrievals-limit = Limite
web-retrievals-floor = Relevância mínima
web-retrievals-duration = Duração (ms)
web-retrievals-streams = Fontes
web-retrievals-filters = Filtros
web-retrievals-relevance = relevância
web-retrievals-explanation = explicação da ordem
web-retrievals-no-hits = Nenhum resultado.
