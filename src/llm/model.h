// A language model that can be asked:
//
//   const llm::Completion answer =
//       model.complete({.messages = {{llm::Role::user, "ping"}}}, {.workload = llm::Workload::lint,
//       .stop = stop});
//
// A provider's own protocol, several of them in a chain, and what the server hands to its
// components (llm/chains.h) are all a Model. Calls block, for minutes if need be: never ask one
// inside Store::read or Store::write. Any number of threads may ask at once.
//
// They throw an LlmError, or llm::Stopped (llm/error.h).
#pragma once

#include <cstdint>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/record.h"
#include "base/uuid.h"

namespace orvane::llm {

// What a call serves. The order is that of reports.
enum class Workload {
  unspecified,
  consolidation,
  rerank,
  auto_improve,
  bootstrap,
  query_answer,
  lint,
  profile,
  dream,
  experience,
};
const record::Names& names_of(Workload);

// By its name in the configuration, which has "_" where reports have "-".
std::optional<Workload> find_task(std::string_view configured_name);

enum class Role { user, assistant };
const record::Names& names_of(Role);

struct Message {
  Role role = Role::user;
  std::string text;
};

struct Request {
  std::optional<std::string> system{};
  std::vector<Message> messages{};
  std::uint32_t max_tokens = 1024;  // of the answer
  std::optional<float> temperature{};
};

// Who the call works for. Gateways may be told; background calls of one project are limited.
struct CallScope {
  std::optional<std::string> workspace{};
  std::optional<std::string> project{};
  std::optional<std::string> user{};
};

struct Call {
  Workload workload = Workload::unspecified;
  CallScope scope{};
  std::stop_token stop{};
  // Somebody waits for the answer, though the workload is one of the background.
  bool is_awaited = false;
  Uuid id = Uuid::generate();

  // These calls go before all others.
  bool is_foreground() const {
    return is_awaited || workload == Workload::rerank || workload == Workload::query_answer;
  }
};

// In tokens, as the provider counts them.
struct Usage {
  std::uint32_t input = 0;
  std::uint32_t output = 0;
};

struct Completion {
  std::string text;
  std::string model;  // the one that answered, by its own account
  std::optional<Usage> usage{};
};

struct JsonCompletion {
  json::Value value;
  std::optional<Usage> usage{};
};

// How one provider of a chain does.
struct CandidateHealth {
  std::string provider;
  std::string model;
  bool last_selected = false;
  std::optional<std::string> last_success_at;
  std::optional<std::string> last_error_at;
  std::optional<std::uint16_t> last_error_status;
  std::optional<std::string> last_error_class;
  // While it is left out after a failure.
  std::optional<std::string> circuit_open_until;
  std::optional<std::string> circuit_reason;

  static const record::Table& table();
};

class Model {
 public:
  virtual ~Model() = default;

  // The provider, by its name in the configuration.
  virtual std::string_view name() const = 0;
  // The configured model.
  virtual std::string_view model() const = 0;

  virtual Completion complete(const Request& request, const Call& call) = 0;
  // An answer that should fit the JSON Schema. Nobody has checked that it does: see
  // llm/structured.h.
  virtual JsonCompletion complete_json(const Request& request, const json::Value& schema,
                                       const Call& call) = 0;

  // Of a chain; nothing for a single provider.
  virtual std::vector<CandidateHealth> candidates() const { return {}; }
};

}  // namespace orvane::llm
