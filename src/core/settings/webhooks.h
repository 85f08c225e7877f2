// [[admission_webhooks]]: outside services that are asked or told before memory changes.
#pragma once

#include <cstdint>
#include <filesystem>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

enum class FailurePolicy { ignore, reject };
const record::Names& names_of(FailurePolicy);

enum class AdmissionOp {
  write_page,
  consolidate,
  delete_page,
  delete_event_ledger,
  purge_project,
  purge_session,
  purge_workspace,
  move_project,
  move_session,
  handoff_begin,
  handoff_accept,
  handoff_cancel,
  message_send,
  message_pop,
  message_cancel,
};
const record::Names& names_of(AdmissionOp);

// The value of a header stands in a file: configurations are shown and copied.
struct WebhookHeader {
  std::string name;
  std::filesystem::path value_file;  // absolute once loaded

  static const record::Table& table();
};

struct WebhookConfig {
  std::string name;
  std::string url;
  std::uint64_t timeout_ms = 2000;
  FailurePolicy failure_policy = FailurePolicy::ignore;
  std::vector<AdmissionOp> events;
  bool blocking = true;
  std::vector<std::string> projects;
  std::vector<WebhookHeader> headers;

  static const record::Table& table();
};

}  // namespace orvane
