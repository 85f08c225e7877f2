# Buscar na memória.

web-search-name = busca
web-search-title = Busca:
web-search-latest = Páginas atualizadas há pouco
web-search-everywhere = Buscar em todos os projetos
web-search-in = Buscar em
web-search-all-projects = Todos os projetos
web-search-kind = Tipo
web-search-any-kind = Qualquer tipo
web-search-tier = Nível
web-search-any-tier = Qualquer nível
web-search-hint = Buscar páginas…
web-search-explain = Explicar a ordem
web-search-first = Os primeiros { $count } resultados
web-search-count = { $count ->
    [one] 1 resultado
   *[other] { $count } resultados
  }
web-search-none = Nada encontrado para “{ $query }”
web-search-none-why = Tente outras palavras, ou menos palavras.
web-search-none-filtered = O tipo ou o nível está restrito: tente qualquer um.
web-search-no-pages = Nenhuma página aqui ainda
web-search-explained-in-one = A ordem é explicada dentro de um projeto: escolha-o ao lado das palavras. Em todos juntos a busca vai só pelas palavras.
