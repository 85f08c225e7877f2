# Lines of work that go on when the agent changes.

web-workstreams-title = Managed workstreams
web-workstreams-lead = Operational state across projects, ordered by attention and recent activity.
web-workstreams-page = Page
web-workstreams-name = Workstream
web-workstreams-status = Status
web-workstreams-run = Latest run
web-workstreams-evidence = Evidence
web-workstreams-activity = Activity
web-workstreams-not-launched = Not launched
web-workstreams-started = Started
web-workstreams-ended = {"; ended"}
web-workstreams-none = No managed workstreams on this page.
web-workstreams-none-why = An agent that is started in one goes on where the last one stopped:
