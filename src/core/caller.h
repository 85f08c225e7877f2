// Who is calling.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/uuid.h"

namespace orvane {

enum class AuthLevel {
  anonymous,  // the server asks nobody who they are
  root,
  user,
};
const record::Names& names_of(AuthLevel);

// What a caller says, or is known, to be. Blank texts count as absent.
struct ActorContext {
  std::optional<std::string> agent{};
  std::optional<std::string> user{};
  std::optional<std::string> name{};
  std::optional<std::string> email{};
  std::optional<std::string> session_id{};  // the agent's own
  std::optional<std::string> issuer{};
  std::optional<std::string> sub{};
  std::optional<std::string> client{};

  // The one form in which stored rows name their owner: "user:anna", or "oidc:8:issuer-a42" with the
  // issuer's length before it. An issuer and subject count more than a user name.
  std::optional<std::string> identity_key() const;
  // What such a key says of its owner.
  static ActorContext of_identity(std::string_view key);

  // The directory below _slots/ that belongs to this identity: "u-anna".
  std::optional<std::string> slot_namespace() const;

  static const record::Table& table();
};

// Made once for each request, by whoever checked its credentials.
struct Caller {
  ActorContext actor{};
  AuthLevel level = AuthLevel::anonymous;
  std::optional<Uuid> user_id{};  // of a user with an account here
  bool is_confined = false;       // an agent in a sandbox: it works for that one, and manages nothing
  // Names of admission webhooks that this request leaves out: one that is broken must not lock out the
  // operator, and one that writes pages itself must not be asked about them.
  std::vector<std::string> skipped_webhooks{};
};

}  // namespace orvane
