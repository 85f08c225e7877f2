# Os guias.

web-guides-eyebrow = APRENDA E CONFIGURE
web-guides-title = Documentação
web-guides-lead = Entenda cada recurso, ative o que precisa e confira se funciona.
web-guides-search = Buscar nos guias
web-guides-hint = Encontre um recurso, comando ou configuração…
web-guides-count = { $count ->
    [one] 1 guia. A busca inclui o texto dos guias, que estão em inglês e não fazem parte da memória dos projetos.
   *[other] { $count } guias. A busca inclui o texto dos guias, que estão em inglês e não fazem parte da memória dos projetos.
  }
web-guides-for-agents = Markdown para agentes →
web-guides-none = Nenhum guia tem todas essas palavras
web-guides-none-why = Tente menos palavras, ou outras.
web-guides-all = Todos os guias
web-guides-start = Comece aqui
web-guides-learning = Aprendizado e busca
web-guides-access = Acesso e integração
web-guides-operations = Operação
