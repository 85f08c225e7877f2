// The conversation whose texts a thread is cleaning. What is taken out of one of them is known in all others, where nothing
// else tells it:
//
//   const Conversation conversation(who, session);
//   sanitizer.clean("the password is ...");
//
// It holds for every sanitizer that the thread uses meanwhile, since a text passes several on its way.
#pragma once

#include <memory>
#include <string_view>

namespace orvane {

namespace secrets {
class KnownSecrets;
}

class Conversation {
 public:
  // `who` leads it, and `session` is the agent's own name for it. Without that, each text stands alone.
  Conversation(std::string_view who, std::string_view session);
  ~Conversation();
  Conversation(const Conversation&) = delete;
  Conversation& operator=(const Conversation&) = delete;

  // Some may stand in texts that were cleaned before they were known.
  bool knows_secrets() const;

  // Of the thread's conversation, or null.
  static secrets::KnownSecrets* known_here();

 private:
  const std::shared_ptr<secrets::KnownSecrets> known_;
  secrets::KnownSecrets* const around_;
};

}  // namespace orvane
