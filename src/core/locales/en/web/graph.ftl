# Which pages and projects are linked.

web-graph-title = Link graph
web-graph-of-project = { $project } link graph
web-graph-lead = Resolved wikilinks whose endpoints sit in different projects. An edge is shown only when both ends are readable.
web-graph-project-lead = Latest pages in this project and the resolved wikilinks between them.
web-graph-cut = Shown are the { $shown } pages with most links, of { $total }.
web-graph-no-links = No cross-project links yet.
web-graph-no-pages = No pages in this project yet.
web-graph-edges = Edges
web-graph-from = From
web-graph-to = To
