# Que páginas e projetos estão ligados.

web-graph-title = Grafo de ligações
web-graph-of-project = Grafo de ligações de { $project }
web-graph-lead = Ligações entre páginas de projetos diferentes. Só aparecem quando você pode ler as duas pontas.
web-graph-project-lead = Páginas deste projeto e as ligações entre elas.
web-graph-cut = Aparecem as { $shown } páginas com mais ligações, de { $total }.
web-graph-no-links = Nenhuma ligação entre projetos ainda.
web-graph-no-pages = Nenhuma página neste projeto ainda.
web-graph-edges = Ligações
web-graph-from = De
web-graph-to = Para
