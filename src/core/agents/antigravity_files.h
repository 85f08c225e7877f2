// Antigravity keeps a directory for each conversation. What its hooks don't tell is there: the
// transcript, and what tools have put out.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane {

class AntigravityFiles {
 public:
  // `roots` are further directories with conversations, beside those in the user's home.
  AntigravityFiles(const std::filesystem::path& home,
                   const std::vector<std::filesystem::path>& roots);

  // A file of the payload's conversation, if it exists. Payloads also name paths, but anybody can
  // write one: only the id of the conversation counts, and no link below the roots is followed.
  std::optional<std::filesystem::path> find(const json::Value& payload,
                                            const std::filesystem::path& name) const;

 private:
  std::vector<std::filesystem::path> roots_;
};

// Empty unless it is one that can name a directory.
std::string_view antigravity_conversation(const json::Value& payload);

// Puts what the tool has put out into the payload of its event, if the agent has not done so.
void add_antigravity_output(json::Value& payload, const AntigravityFiles& files);

}  // namespace orvane
