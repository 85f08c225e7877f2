# What a session searched for, and what it got.

web-retrievals-title = Retrieval history
web-retrievals-timeline = ‹ Session timeline
web-retrievals-lead = Each memory_query this session ran, newest first, with the hits it returned and their relevance scores. Recording is opt-in (retrieval.record_history); a session that ran before it was enabled, or with it off, shows nothing or only part of its queries here.
web-retrievals-none = No retrievals recorded for this session.
web-retrievals-results = Results
web-retrievals-limit = Limit
web-retrievals-floor = Min relevance
web-retrievals-duration = Duration (ms)
web-retrievals-streams = Streams
web-retrievals-filters = Filters
web-retrievals-relevance = relevance
web-retrievals-explanation = ranking explanation
web-retrievals-no-hits = No hits returned.
