// The user's sign-ins: <data>/auth.json, an object with one entry for each service.
//
// The server, every command and every hook use the file at the same time, and a service takes each
// refresh token only once. So whoever renews an entry holds a lock of that entry over all of it:
// reading it again, asking the service, writing the answer. The file itself is locked only while it
// is written: people sign in and out whatever a service does. An entry that has gone or changed
// meanwhile is a user who did so, and stays as they left it.
#pragma once

#include <chrono>
#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <string_view>

#include "base/json.h"
#include "base/record.h"

namespace orvane::llm {

// How long to wait for others who change the file.
struct Waiting {
  std::chrono::steady_clock::time_point end =
      std::chrono::steady_clock::now() + std::chrono::minutes(1);
  std::stop_token stop{};
};

// All of it throws an LlmError for a file that can't be used, and Stopped.
class SignIns {
 public:
  explicit SignIns(const std::filesystem::path& data_dir) : file_(data_dir / "auth.json") {}

  const std::filesystem::path& file() const { return file_; }

  // Nothing when nobody has signed in to that service.
  template <record::Record Entry>
  std::optional<Entry> find(std::string_view name) const {
    return decoded<Entry>(name, value_of(name));
  }

  void store(std::string_view name, const json::Value& entry) const;
  void remove(std::string_view name) const;

  // Lets `change` put a new token into the entry, as it is now, and stores it. A disk that is full
  // costs nobody the sign-in: this process then goes on with the new token, and tries to store it
  // at each later use.
  template <record::Record Entry>
  std::optional<Entry> renew(std::string_view name, const Waiting& patience,
                             const std::function<void(Entry&)>& change) const {
    const auto change_value = [&](const json::Value& value) {
      auto entry = decoded<Entry>(name, value);
      if (!entry) return value;
      change(*entry);
      const json::Value written = record::to_json(*entry);
      json::Value changed = value;  // with what other versions keep there
      for (const auto& member : written.get_object())
        changed.get_object()[member.key()] = member.value();
      return changed;
    };
    return decoded<Entry>(name, renew_value(name, patience, change_value));
  }

 private:
  using Change = std::function<json::Value(const json::Value&)>;

  template <record::Record Entry>
  static std::optional<Entry> decoded(std::string_view name, const json::Value& value) {
    if (json::text_of(value, "type") != "oauth") return std::nullopt;
    try {
      return record::from_json<Entry>(value);
    } catch (const record::Error& error) {
      refuse_entry(name, error);
    }
  }
  [[noreturn]] static void refuse_entry(std::string_view name, const record::Error& error);

  json::Value value_of(std::string_view name) const;
  json::Value renew_value(std::string_view name, const Waiting& patience,
                          const Change& change) const;

  const std::filesystem::path file_;
};

}  // namespace orvane::llm
