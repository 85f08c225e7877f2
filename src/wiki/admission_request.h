// What admission webhooks are sent: one form for all operations.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "core/agent_kind.h"
#include "core/caller.h"
#include "core/settings/webhooks.h"

namespace orvane {

// What agents hand to each other. No page is about it.
inline bool is_message_or_handoff(AdmissionOp op) {
  return op >= AdmissionOp::handoff_begin;
}

// Who does what, where.
struct AdmissionContext {
  std::string workspace{};
  std::string project{};  // empty where a whole workspace is meant
  std::optional<std::string> destination_workspace{};
  std::optional<std::string> destination_project{};
  ActorContext actor{};
  AdmissionOp op{};
  bool partial_failure = false;  // it is done, but some files could not be removed

  // Of a message.
  std::optional<std::string> message_id{};
  std::optional<AgentKind> to_agent{};
  std::optional<std::string> from_workspace{};
  std::optional<std::string> from_project{};

  // Names of webhooks that the caller leaves out. Not sent.
  std::vector<std::string> skipped_webhooks{};

  static const record::Table& table();
};

struct AdmissionPage {
  std::string path{};
  json::Value frontmatter{};  // null where there is no page
  std::string body{};

  static const record::Table& table();
};

struct AdmissionRequest {
  AdmissionPage page{};
  AdmissionContext ctx{};

  static const record::Table& table();
};

}  // namespace orvane
