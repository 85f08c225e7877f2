# What an agent did in a project.

web-agent-eyebrow = AGENT INSIGHTS
web-agent-lead = Sessions, consumption and capture coverage for { $project }.
web-agent-message = Message agent
web-agent-recorded = Recorded sessions
web-agent-without-end = { $count } without an end event
web-agent-tokens-note = Input + output + cache
web-agent-calls-note = Responses from this agent
web-agent-coverage = { $reporting } of { $all } sessions report usage
web-agent-gap = There is a visibility gap
web-agent-gap-why = { $count ->
    [one] 1 session has no reported usage. Update this agent's client and hooks to capture model responses while it works.
   *[other] { $count } sessions have no reported usage. Update this agent's client and hooks to capture model responses while it works.
  }
web-agent-activity = ACTIVITY
web-agent-sessions-lead = Open a session to inspect its captured responses and event timeline.
web-agent-session = Session
web-agent-state = State
web-agent-open = Open
web-agent-ended = Ended
web-agent-tokens = Tokens · input / output
web-agent-pages = Session pages
web-agent-newer = ← Newer sessions
web-agent-older = Older sessions →
web-agent-note = Token totals include reported historical sessions. Measured calls count only individually captured responses. An open session is not an online-status indicator.
