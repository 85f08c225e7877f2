// What stands around messages between projects, whoever sends or reads them: secrets are taken out, long texts are cut,
// webhooks are asked before and told after.
#pragma once

#include <stop_token>

#include "core/caller.h"
#include "core/sanitize.h"
#include "store/projects/scope.h"
#include "store/sessions/messages.h"
#include "store/store.h"
#include "wiki/admission.h"

namespace orvane {

class Mailbox {
 public:
  // In characters. What is longer is cut.
  static constexpr std::size_t longest_body = 8000, longest_subject = 200;

  // All of them have to outlive it.
  Mailbox(Store& store, AdmissionChain& admission, const Sanitizer& sanitizer)
      : store_(store), admission_(admission), sanitizer_(sanitizer) {}

  struct Sent {
    Uuid id;
    json::Object cut;  // texts that were too long, by their names, with their lengths before and after
  };
  // `draft` needs no scopes. Fails as messages::send does.
  Sent send(messages::Draft draft, const ResolvedScope& from, const ResolvedScope& to, const Caller& caller);
  // Nothing when there is none for this reader, or when the one who asked has gone meanwhile: nobody would have read
  // the message, and it waits on.
  std::optional<messages::Message> pop(messages::Reader reader, const ResolvedScope& project,
                                       const std::optional<Uuid>& id, const Caller& caller,
                                       const std::stop_token& gone);
  std::uint64_t cancel(const ResolvedScope& sender, const std::optional<Uuid>& id, const Caller& caller);
  // Puts a message that is held back into the queue, with other words. False when nobody holds it any more.
  bool correct(const Uuid& id, messages::Correction correction, const ResolvedScope& from, const ResolvedScope& to,
               const Caller& caller);

 private:
  // Without secrets, and not too long. `cut` learns what was lost.
  void prepare(std::string& text, std::size_t longest, const std::string& name, json::Object& cut) const;
  AdmissionContext admit(AdmissionOp op, const ResolvedScope& project, const Caller& caller,
                         const ResolvedScope* from = nullptr, std::optional<AgentKind> to_agent = {});

  Store& store_;
  AdmissionChain& admission_;
  const Sanitizer& sanitizer_;
};

}  // namespace orvane
