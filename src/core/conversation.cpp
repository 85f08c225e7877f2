#include "core/conversation.h"

#include <fmt/format.h>

#include "base/bounded_map.h"
#include "core/secrets/known_secrets.h"

namespace orvane {
namespace {

thread_local secrets::KnownSecrets* here = nullptr;

// Never beyond one conversation: whoever may write but not read would try words until one becomes a placeholder. And in
// memory alone: from digests in a file, weak passwords could be guessed.
std::shared_ptr<secrets::KnownSecrets> known_in(std::string_view who, std::string_view session) {
  using Known = std::shared_ptr<secrets::KnownSecrets>;
  constexpr std::size_t most = 1000;
  static std::mutex lock;
  static BoundedMap<std::string, Known> conversations(most);
  if (session.empty()) return nullptr;
  const std::string name = fmt::format("{}\n{}", who, session);
  const std::lock_guard guard(lock);
  const Known* const found = conversations.find(name);
  const Known known = found ? *found : std::make_shared<secrets::KnownSecrets>();
  conversations.erase(name);  // added anew, it outlasts those that nobody has gone on with
  return conversations.get_or_add(name, known);
}

}  // namespace

Conversation::Conversation(std::string_view who, std::string_view session)
    : known_(known_in(who, session)), around_(here) {
  here = known_.get();
}
Conversation::~Conversation() { here = around_; }

bool Conversation::knows_secrets() const { return known_ && !known_->is_empty(); }

secrets::KnownSecrets* Conversation::known_here() { return here; }

}  // namespace orvane
