# The pages of a folder.

web-folder-count = { $count ->
    [one] 1 page
   *[other] { $count } pages
  } in this folder.
web-folder-showing = Showing { $first }–{ $last }.
web-folder-sort = Sort:
web-folder-by-time = Recently updated
web-folder-by-title = Title
