// How many tokens a text takes, roughly: each model counts in its own way.
#pragma once

#include <cstdint>

namespace orvane::llm {

constexpr std::uint64_t bytes_per_token = 4;

constexpr std::uint64_t tokens_of_bytes(std::uint64_t bytes) {
  return (bytes + bytes_per_token - 1) / bytes_per_token;
}

}  // namespace orvane::llm
