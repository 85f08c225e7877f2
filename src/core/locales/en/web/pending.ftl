# What was learned, and waits for somebody to decide.

web-pending-title = Pending writes
web-pending-lead = Auto-improvement proposals that wait for a decision. Open a proposal to read it, then approve or reject it.
web-pending-project = Project
web-pending-all-projects = All projects ({ $count })
web-pending-sort = Sort
web-pending-by-project = Project, then staged date
web-pending-by-confidence-asc = Confidence, low first
web-pending-by-confidence-desc = Confidence, high first
web-pending-by-staged-desc = Staged, newest first
web-pending-apply = Apply
web-pending-shown = shown ·
web-pending-in-projects = { $count ->
    [one] { $total } pending in 1 project
   *[other] { $total } pending in { $count } projects
  }
web-pending-cut = Only the oldest { $most } of this selection are listed: pick a project, or use
web-pending-update = update
web-pending-create = create
web-pending-rule = rule
web-pending-confidence = confidence { $percent }%
web-pending-staged = staged
web-pending-rule-note = This proposal writes under _rules/. Every agent session loads those pages as instructions. Read the full body before you approve it.
web-pending-replaces = This proposal replaces an existing page. Compare it before you approve it:
web-pending-current = current page
web-pending-rationale = Rationale
web-pending-body = Proposed body ({ $count } characters)
web-pending-approve = Approve
web-pending-reject = Reject
web-pending-reason = Reject reason
web-pending-reason-hint = Reject reason (optional)
web-pending-none = No pending proposals.
web-pending-none-why = What agents learn appears here when a person has to decide on it.
web-pending-approved = Approved
web-pending-rejected = Rejected
web-pending-conflict = The page changed after the proposal was staged. The proposal is now marked as a conflict.
web-pending-decided-already = Somebody has decided about this proposal meanwhile.
web-pending-signed-out = Your sign-in has ended. Sign in again, then decide.
web-pending-failed = The decision failed
web-pending-no-answer = The server does not answer. Check the connection and try again.
web-pending-only-reads = Whoever opens these pages with the server's token may only read. Below each proposal stand the commands that decide on it. To decide here, give people accounts: Documentation, "HTTPS in front of orvane".
