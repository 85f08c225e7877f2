# The versions of a page.

web-history-name = history
web-history-title = History of { $page }
web-history-lead = { $count ->
    [one] 1 version. Nothing here can change it.
   *[other] { $count } versions, newest first. Superseded versions stay in the record; nothing here can change them.
  }
web-history-changes = Changes from { $from } to { $to }
web-history-first = The first version, { $version }
web-history-no-changes = No changes are shown: { $why }.
web-history-cut = The changes go on; here are the first 2000 lines.
web-history-same = Both versions have the same text.
web-history-only-line-ends = The versions differ only in their line ends.
web-history-versions = Versions { $first }–{ $last } of { $total }
web-history-from = From
web-history-to = To
web-history-version = Version
web-history-written = Written
web-history-author = Author
web-history-page-title = Title
web-history-size = Size
web-history-from-version = Diff from { $version }
web-history-to-version = Diff to { $version }
web-history-latest = latest
web-history-replaced = replaced { $version }
web-history-characters = { $count } chars
web-history-previous = vs previous
web-history-compare = Compare selected
