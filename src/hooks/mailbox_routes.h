// GET /messages and POST /messages/send, /messages/pop and /messages/cancel: what agents' tools do with the mail between
// projects, for commands and other programs.
#pragma once

#include "auth/auth_state.h"
#include "base/http_router.h"
#include "wiki/mailbox.h"

namespace orvane::hooks {

struct SendMessageRequest {
  std::string from_workspace;
  std::string from_project;
  std::string to_workspace;
  std::string to_project;
  std::string body;
  messages::Nature nature = messages::Nature::unknown;
  std::optional<std::string> subject;
  std::optional<std::string> evidence;
  static const record::Table& table();
};
struct SentMessage {
  std::string message_id;
  static const record::Table& table();
};

struct ListMessagesQuery {
  std::string workspace;
  std::string project;
  std::uint64_t limit = 50;
  std::string box = "inbox";
  static const record::Table& table();
};
struct MessageList {
  std::vector<messages::Message> messages;
  static const record::Table& table();
};

struct PopMessageRequest {
  std::string workspace;
  std::string project;
  std::optional<std::string> agent;
  std::optional<std::string> message_id;
  static const record::Table& table();
};
struct PoppedMessage {
  std::optional<messages::Message> message;
  std::optional<std::string> security_notice;
  static const record::Table& table();
};

struct CancelMessagesRequest {
  std::string workspace;
  std::string project;
  std::optional<std::string> message_id;  // without one, all that nobody has read yet
  static const record::Table& table();
};
struct CancelledMessages {
  std::uint64_t cancelled = 0;
  static const record::Table& table();
};

// `prefix` stands before each path: operators have the same routes below /admin.
http::Router mailbox_routes(Store& store, AuthState& auth, AdmissionChain& admission, const Sanitizer& sanitizer,
                            std::string_view prefix = {});

}  // namespace orvane::hooks
