# As páginas de uma pasta.

web-folder-count = { $count ->
    [one] 1 página
   *[other] { $count } páginas
  } nesta pasta.
web-folder-showing = De { $first } a { $last }.
web-folder-sort = Ordem:
web-folder-by-time = Atualizadas há pouco
web-folder-by-title = Título
