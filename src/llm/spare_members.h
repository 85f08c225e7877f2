// Members that a request can do without. What a service takes differs by model and by month: one
// that refuses a member by its name is asked once more without it, and from then on never gets it.
#pragma once

#include <initializer_list>
#include <mutex>
#include <set>
#include <string_view>

#include "base/json.h"
#include "llm/error.h"

namespace orvane::llm {

class SpareMembers {
 public:
  SpareMembers(std::initializer_list<std::string_view> names) : names_(names) {}

  // `send` takes the body and throws an LlmError for a refusal.
  template <class Send>
  auto ask(json::Object body, Send send) {
    leave_out(body);
    try {
      return send(body);
    } catch (const LlmError& error) {
      if (!learn(error, body)) throw;
    }
    leave_out(body);
    return send(body);
  }

 private:
  void leave_out(json::Object& body) const;
  // Whether the service has refused a member that is there and can go.
  bool learn(const LlmError& error, const json::Object& body);

  const std::set<std::string_view> names_;
  mutable std::mutex lock_;
  std::set<std::string_view> refused_;
};

}  // namespace orvane::llm
