/*
 * Carries messages between projects through the same steps each time: texts are cleaned and cut,
 * webhooks are asked, the store is changed in one write, and webhooks are told. Asking comes
 * before the write, so a refusal leaves the store as it was. Telling comes after it, and only when
 * something has changed.
 */
#include "wiki/mailbox.h"

#include "base/text.h"
#include "core/clip.h"

namespace orvane {
namespace {

// In characters.
constexpr std::size_t longest_evidence = 1000;

}  // namespace

AdmissionContext Mailbox::admit(AdmissionOp op, const ResolvedScope& project, const Caller& caller,
                                const ResolvedScope* from, std::optional<AgentKind> to_agent) {
  AdmissionContext context{.workspace = project.workspace,
                           .project = project.project,
                           .actor = caller.actor,
                           .op = op,
                           .to_agent = to_agent,
                           .skipped_webhooks = caller.skipped_webhooks};
  if (from) {
    context.from_workspace = from->workspace;
    context.from_project = from->project;
  }
  // Nothing is returned that the callers could check, so a refusal has to reach them as an
  // exception, which ends the operation before its write.
  admission_.admit(context);
  return context;
}

void Mailbox::prepare(std::string& text, std::size_t longest, const std::string& name, json::Object& cut) const {
  text = sanitizer_.clean(text);  // before it is cut: half of a secret is not recognised
  // Counted in code points after the cleaning, not in bytes: a body of 9000 is noted as 9000 and
  // 8000. A text of just the longest length leaves no entry.
  if (const std::size_t length = text::count_code_points(text); length > longest)
    cut[name] = {{"original_chars", length}, {"stored_chars", longest}};
  text = clip(text, longest, "message " + name);
}

Mailbox::Sent Mailbox::send(messages::Draft draft, const ResolvedScope& from, const ResolvedScope& to, const Caller& caller) {
  draft.from = from.ids;
  draft.to = to.ids;
  Sent sent;
  prepare(draft.body, longest_body, "body", sent.cut);
  if (draft.subject) prepare(*draft.subject, longest_subject, "subject", sent.cut);
  if (draft.evidence) prepare(*draft.evidence, longest_evidence, "evidence", sent.cut);
  // Comes after the cleaning, so a text that is blank only then is dropped too. The body is not
  // looked at here.
  for (auto* const text : {&draft.subject, &draft.evidence})
    if (*text && text::is_blank(**text)) text->reset();
  AdmissionContext context = admit(AdmissionOp::message_send, to, caller, &from, draft.to_agent);
  sent.id = store_.write("send_message", [&](db::Connection& db) { return messages::send(db, draft, now_micros()); });
  // The id exists only since the write, so webhooks learn it when they are told, not when they are
  // asked.
  context.message_id = sent.id.text();
  admission_.notify(context);
  return sent;
}

std::optional<messages::Message> Mailbox::pop(messages::Reader reader, const ResolvedScope& project,
                                              const std::optional<Uuid>& id, const Caller& caller,
                                              const std::stop_token& gone) {
  reader.project = project.ids;
  AdmissionContext context = admit(AdmissionOp::message_pop, project, caller);
  auto message = store_.write("pop_message", [&](db::Connection& db) {
    auto claimed = messages::claim(db, reader, id, now_micros());
    // Looked at after the claim, so that a reader who leaves while it runs is noticed too. The
    // rollback puts the message back, and the empty result keeps webhooks from being told.
    if (gone.stop_requested()) {
      db.roll_back_at_end();
      claimed.reset();
    }
    return claimed;
  });
  if (message) {
    context.message_id = message->id;
    admission_.notify(context);
  }
  return message;
}

std::uint64_t Mailbox::cancel(const ResolvedScope& sender, const std::optional<Uuid>& id, const Caller& caller) {
  const AdmissionContext context = admit(AdmissionOp::message_cancel, sender, caller);
  const std::uint64_t cancelled = store_.write("cancel_messages", [&](db::Connection& db) {
    return messages::cancel(db, sender.ids, id, caller.actor.identity_key(), now_micros());
  });
  // Told once, however many messages were cancelled, and without their ids.
  if (cancelled > 0) admission_.notify(context);
  return cancelled;
}

bool Mailbox::correct(const Uuid& id, messages::Correction correction, const ResolvedScope& from,
                      const ResolvedScope& to, const Caller& caller) {
  json::Object cut;
  prepare(correction.body, longest_body, "body", cut);
  prepare(correction.subject, longest_subject, "subject", cut);
  correction.by = caller.actor.identity_key();
  // To webhooks a corrected message is a send like any other, so new words can't get past them.
  AdmissionContext context = admit(AdmissionOp::message_send, to, caller, &from);
  const bool is_changed = store_.write("correct_message", [&](db::Connection& db) {
    return messages::release(db, to.ids, id, correction, now_micros());
  });
  if (is_changed) {
    context.message_id = id.text();
    admission_.notify(context);
  }
  return is_changed;
}

}  // namespace orvane
