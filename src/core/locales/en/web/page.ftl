# A page of the wiki: what it says, and what it rests on.

web-page-pinned = pinned
web-page-expired = expired
web-page-updated = Updated
web-page-created = Created
web-page-history = History
web-page-supersedes = Supersedes
web-page-last-edited-by = Last edited by
web-page-navigation = Page navigation
web-page-on-this-page = On this page
web-page-cited-by = Cited by
web-page-no-links-here = No page links here yet.
web-page-cites = Cites
web-page-and-more = and { $count } more
web-page-evidence = Knowledge evidence
web-page-evidence-and-validity = Knowledge evidence and validity
web-page-version = Version
web-page-evidence-note = Evidence applies to this indexed version. Recorded citations do not establish truth.
web-page-expiration = Expiration
web-page-no-expiration = No recorded expiration; validity is not independently verified.
web-page-expired-note = · Expired: excluded from normal retrieval, pending retention sweep.
web-page-sources = Readable sources
web-page-citations = { $count ->
    [one] 1 recorded citation.
   *[other] { $count } recorded citations.
  } Missing records mean unknown, not unsupported. Sources can be unavailable, private or no longer retained.
web-page-evidence-pages = Evidence pages
web-page-newer-sources = ← Newer sources
web-page-older-sources = Older sources →
web-page-observation = Observation { $id }
web-page-session = Session { $id }
web-page-no-source = Recorded citation; no verifiable source link
web-page-contradictions = Declared contradictions
web-page-contradictions-note = { $count } live readable edges; at most 20 shown. These are declared relationships, not an adjudication of correctness. Absence does not prove consistency.
web-page-contradicts = This page contradicts
web-page-contradicted-by = Contradicted by
web-page-why-retrieved = Why was this page retrieved?
web-page-query = Query:
web-page-search-again = Search with this context ↗
web-page-opened-directly = Opened directly: no retrieval query was supplied. A direct URL does not establish a retrieval reason.
web-page-explain = Recompute explanation
web-page-explain-note = Search context is carried in the URL. Recompute explicitly to inspect the current ranker; configured embedding/reranking providers may be contacted.
web-page-found-again = Recomputed now with the current index, permissions and configured providers. This is not a historical snapshot of the original search.
web-page-not-found-again = Recomputed now: this page is outside the current result window. It may have changed or expired.
web-page-found-by-words = Recomputed now: cross-project FTS-only retrieval, position { $position }. This stream has no hybrid RRF explanation.
