# As versões de uma página.

web-history-name = histórico
web-history-title = Histórico de { $page }
web-history-lead = { $count ->
    [one] 1 versão. Nada aqui pode mudá-la.
   *[other] { $count } versões, as mais novas primeiro. As substituídas ficam guardadas; nada aqui pode mudá-las.
  }
web-history-changes = Mudanças de { $from } para { $to }
web-history-first = A primeira versão, { $version }
web-history-no-changes = As mudanças não aparecem: { $why }.
web-history-cut = As mudanças continuam; aqui estão as primeiras 2000 linhas.
web-history-same = As duas versões têm o mesmo texto.
web-history-only-line-ends = As versões diferem só nas quebras de linha.
web-history-versions = Versões { $first }–{ $last } de { $total }
web-history-from = De
web-history-to = Para
web-history-version = Versão
web-history-written = Escrita
web-history-author = Autor
web-history-page-title = Título
web-history-size = Tamanho
web-history-from-version = Comparar de { $version }
web-history-to-version = Comparar até { $version }
web-history-latest = atual
web-history-replaced = substituiu { $version }
web-history-characters = { $count } caracteres
web-history-previous = vs anterior
web-history-compare = Comparar as escolhidas
