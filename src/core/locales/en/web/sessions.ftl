# Sessions in tables.

web-sessions-agent = Agent
web-sessions-started = Started
web-sessions-duration = Duration
web-sessions-events = Events
web-sessions-tokens = Tokens
web-sessions-open = open
web-sessions-in-out = { $input } in / { $output } out
web-sessions-none = No sessions recorded yet.
