# Searching the memory.

web-search-name = search
web-search-title = Search:
web-search-latest = Recently updated pages
web-search-everywhere = Search all projects
web-search-in = Search in
web-search-all-projects = All projects
web-search-kind = Kind
web-search-any-kind = Any kind
web-search-tier = Tier
web-search-any-tier = Any tier
web-search-hint = Search pages…
web-search-explain = Explain ranking
web-search-first = The first { $count } results
web-search-count = { $count ->
    [one] 1 result
   *[other] { $count } results
  }
web-search-none = Nothing found for “{ $query }”
web-search-none-why = Try other words, or fewer of them.
web-search-none-filtered = Kind or tier are narrowed down: try any.
web-search-no-pages = No pages here yet
web-search-explained-in-one = Ranking is explained within one project: choose it beside the words. All projects together are searched by words alone.
