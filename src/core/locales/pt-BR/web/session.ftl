# O que aconteceu numa sessão, evento por evento.

web-session-title = Sessão
web-session-name = sessão { $id }
web-session-all-of-agent = ← Todas as sessões de { $agent }
web-session-retrievals = Buscas
web-session-timeline = Linha do tempo da sessão
web-session-started = iniciada
web-session-ended = , terminada
web-session-open = , ainda aberta
web-session-note = Eventos capturados, em ordem. Segredos foram retirados na captura; aqui tudo aparece como texto simples.
web-session-elsewhere = Esta sessão também deixou { $count ->
    [one] 1 evento
   *[other] { $count } eventos
  } em outro projeto, que não aparecem aqui.
web-session-scrubber = Navegação da sessão
web-session-first = « Início
web-session-previous = ‹ Anterior
web-session-range = { $first }–{ $last } de { $total }
web-session-next = Próxima ›
web-session-last = Fim »
web-session-jump = Ir para
web-session-scrub = Percorrer a sessão
web-session-go = Ir
web-session-no-events = Nenhum evento nesta página.
