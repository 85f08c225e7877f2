// What hooks tell of an agent's calls of language models: they read its transcript, which the server
// doesn't see, and add what is new to the payload of an event.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"
#include "store/sessions/usage.h"

namespace orvane::hooks {

constexpr std::string_view token_calls_member = "_orvane_usage_calls";  // a list of TokenCall
constexpr std::string_view token_total_member = "_orvane_usage";        // a TokenTotal

constexpr std::size_t most_token_calls = 256;  // in one event
constexpr std::size_t most_call_tools = 16;
constexpr std::uint64_t most_tokens = 1'000'000'000;

// 1 to 128 letters, digits, "-", "_", "." and ":". So are the ids of turns, answers and tools too;
// others are not stored.
bool is_call_id(std::string_view id);

struct TokenTool {
  std::string id;
  std::string name;
  usage::ToolRelation relation;
  std::optional<bool> is_error;

  static const record::Table& table();
};

struct TokenCallContext {
  std::optional<std::string> turn_id;
  std::optional<std::string> response_id;
  std::optional<std::string> recorded_at;
  std::vector<TokenTool> tools;

  static const record::Table& table();
};

struct TokenCounts {
  std::uint64_t input_tokens = 0;
  std::uint64_t output_tokens = 0;
  std::uint64_t cache_write_tokens = 0;
  std::uint64_t cache_read_tokens = 0;

  std::uint64_t sum() const;
  void raise_to(const TokenCounts& other);  // where that has more
  bool operator==(const TokenCounts&) const = default;
};
constexpr std::uint64_t TokenCounts::*all_token_counts[] = {
    &TokenCounts::input_tokens, &TokenCounts::output_tokens, &TokenCounts::cache_write_tokens,
    &TokenCounts::cache_read_tokens};

struct TokenCall : TokenCounts {
  std::string call_id;
  std::optional<std::string> model;
  std::optional<TokenCallContext> context;

  static const record::Table& table();
};

// Of a whole session.
struct TokenTotal : TokenCounts {
  std::optional<std::string> model{};

  bool operator==(const TokenTotal&) const = default;

  static const record::Table& table();
};

}  // namespace orvane::hooks
