# The guides.

web-guides-eyebrow = LEARN & CONFIGURE
web-guides-title = Documentation
web-guides-lead = Understand each feature, enable what you need, and verify that it works.
web-guides-search = Search docs
web-guides-hint = Find a feature, command, or configuration key…
web-guides-count = { $count ->
    [one] 1 guide. Search includes guide content. These are product guides, separate from project memory.
   *[other] { $count } guides. Search includes guide content. These are product guides, separate from project memory.
  }
web-guides-for-agents = Markdown for agents →
web-guides-none = No guide has all these words
web-guides-none-why = Try fewer or other words.
web-guides-all = All guides
web-guides-start = Start here
web-guides-learning = Learning & retrieval
web-guides-access = Access & integration
web-guides-operations = Operations
