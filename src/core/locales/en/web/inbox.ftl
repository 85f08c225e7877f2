# Messages that wait for agents, and writing them.

web-inbox-eyebrow = KEEP WORK MOVING
web-inbox-title = Agent inbox
web-inbox-viewing = Viewing mailbox:
web-inbox-no-project = Create a project to start exchanging messages with agents.
web-inbox-new = ＋ New message
web-inbox-waiting = Waiting for agents
web-inbox-queued = queued
web-inbox-opening = Opening a mailbox does not collect its messages.
web-inbox-waiting-projects = Projects with queued messages
web-inbox-none-waiting = No messages waiting for agents in projects you can access.
web-inbox-mailbox = PROJECT MAILBOX
web-inbox-received = Received
web-inbox-sent = Sent
web-inbox-state = Message state
web-inbox-all = All messages
web-inbox-pending = Awaiting collection
web-inbox-claimed = Collected
web-inbox-cancelled = Cancelled
web-inbox-editing = Editing
web-inbox-filter = Filter
web-inbox-held = { $count } held for editing.
web-inbox-held-note = { $count ->
    [one] Agents cannot collect it until it is saved or discarded.
   *[other] Agents cannot collect them until they are saved or discarded.
  }
web-inbox-held-show = { $count ->
    [one] Show it
   *[other] Show them
  }
web-inbox-untitled = Untitled message
web-inbox-any-agent = Any project agent
web-inbox-collected-note = Collected by an agent. This is not confirmation that the request has been completed.
web-inbox-edit = Edit
web-inbox-held-hint = Held while it is edited. Agents cannot collect it until it is saved or discarded.
web-inbox-resume = Continue editing
web-inbox-discard = Discard changes
web-inbox-empty = A little breathing room
web-inbox-empty-state = No messages match this state in the selected mailbox.
web-inbox-empty-received = No messages received by this project yet.
web-inbox-empty-sent = No messages sent from this project yet.
web-inbox-empty-advice = Choose an agent and leave a clear request for its next inbox check.
web-inbox-pages = Message pages
web-inbox-newer = ← Newer
web-inbox-older = Older →
web-inbox-direct = DIRECT TO AN AGENT
web-inbox-compose = New message
web-inbox-needs-scripts = Writing needs JavaScript in this browser. In a terminal this does the same:
web-inbox-from = From project
web-inbox-to = To project
web-inbox-to-hint = Defaults to the source project. Choose another project for a cross-project message.
web-inbox-to-agent = To agent
web-inbox-select-agent = Select a registered agent…
web-inbox-no-agents = No registered agents in this project
web-inbox-agents-hint = Only agents registered in the destination project are shown.
web-inbox-no-agents-hint = No agents registered in this project yet. Capture a session or choose another destination project.
web-inbox-token-note = Your current browser sign-in permits reading. To send this message, re-enter a token with write access. The token is cleared after this request and is never saved.
web-inbox-token = Write access token
web-inbox-token-hint = Used only for this message
web-inbox-subject = Subject
web-inbox-optional = optional
web-inbox-subject-hint = What needs to happen?
web-inbox-message = Message
web-inbox-message-hint = Describe the request, relevant context, and what a successful result looks like.
web-inbox-plain = Plain text · secrets are scrubbed
web-inbox-delivery = Queued for this agent's next inbox check. Sending a message does not start an agent or execute its contents.
web-inbox-send = Queue message

web-inbox-sending = Queuing message…
web-inbox-queued-for = Message queued for
web-inbox-view-sent = View sent messages →
web-inbox-unconfirmed = Delivery is unconfirmed. Check Sent before trying again to avoid a duplicate.
web-inbox-expired = Your session expired. Sign in again, then repeat this.
web-inbox-refused = The request was refused.
web-inbox-no-answer = No answer from the server. Reload to see whether the change was applied.
web-inbox-editor-note = This message is held while you edit it. Agents cannot collect it until you save or discard.
web-inbox-save = Save and requeue
web-inbox-saving = Saving…
web-inbox-returning = Returning to the queue…

web-inbox-error-stale = Refresh the inbox and try again.
web-inbox-error-agent = Select a registered agent.
web-inbox-error-no-session = That agent has no registered session in the recipient project.
web-inbox-error-length = Enter a message up to 8,000 characters and a subject up to 200 characters.
web-inbox-error-full = This inbox is full. An agent must collect pending mail first.
web-inbox-error-not-queued = The message could not be queued. Check project access and message admission policy.
web-inbox-error-id = That is not a message id.
web-inbox-error-elsewhere = That message is not in this mailbox.
web-inbox-error-sender = You cannot edit mail sent from a project you cannot write to.
web-inbox-error-collected = An agent already collected this message, or it is no longer queued.
web-inbox-error-not-held = This message is no longer being edited.
web-inbox-error-not-saved = The message could not be saved. Check project access and message admission policy.
