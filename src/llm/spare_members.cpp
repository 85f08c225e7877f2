/*
 * Strips from a request the members that the service has refused by name, and learns new ones from
 * its errors; both work on one set behind a lock.
 */
#include "llm/spare_members.h"

#include "base/log.h"
#include "base/text.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_members{"orvane_llm::spare_members"};

}  // namespace

void SpareMembers::leave_out(json::Object& body) const {
  const std::lock_guard guard(lock_);
  for (const std::string_view name : refused_) body.erase(name);
}

bool SpareMembers::learn(const LlmError& error, const json::Object& body) {
  if (error.status() != 400 && error.status() != 422) return false;
  const std::string text = text::ascii_lower(error.detail());
  bool has_learned = false;
  // Names count only if the body holds them; case is ignored.
  for (const std::string_view name : names_) {
    if (!body.contains(name) || text.find(text::ascii_lower(name)) == text.npos) continue;
    log_members.info("the service takes no such member; leaving it out from now on",
                     {{"member", name}});
    const std::lock_guard guard(lock_);
    // True only for a new name, so a repeated refusal brings no further attempt.
    has_learned |= refused_.insert(name).second;
  }
  return has_learned;
}

}  // namespace orvane::llm
