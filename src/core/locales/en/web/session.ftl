# What happened in a session, event by event.

web-session-title = Session
web-session-name = session { $id }
web-session-all-of-agent = ← All { $agent } sessions
web-session-retrievals = Retrievals
web-session-timeline = Session timeline
web-session-started = started
web-session-ended = , ended
web-session-open = , still open
web-session-note = Captured observations, in order. They were sanitized when captured and are shown as plain text.
web-session-elsewhere = This session also left { $count ->
    [one] 1 observation
   *[other] { $count } observations
  } in another project, not shown here.
web-session-scrubber = Session scrubber
web-session-first = « First
web-session-previous = ‹ Prev
web-session-range = { $first }–{ $last } of { $total }
web-session-next = Next ›
web-session-last = Last »
web-session-jump = Jump to
web-session-scrub = Scrub through the session
web-session-go = Go
web-session-no-events = No observations on this page.
