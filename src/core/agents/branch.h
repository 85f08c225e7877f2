// People go back in a conversation and ask anew. Their agents keep what was taken back, on a branch of its own: only
// what leads to the last record was said.
#pragma once

#include <cstddef>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace orvane::transcripts {

// The place of a record in its conversation.
struct Node {
  std::string_view id;
  std::string_view parent;  // empty for the first
  bool is_prompt = false;   // that a person has typed
  // For agents that name no parents: the record stands behind the one before it; or it is none, and the next one takes
  // the place of `id`.
  enum class Order { by_parent, behind_last, back_to } order = Order::by_parent;
};

class Branches {
 public:
  // All records in their order, each once.
  void add(const Node& node);
  // Whether the record was taken back. What agents do at once stands on branches, too: a new one counts only where the
  // user has asked something else in its place.
  bool is_taken_back(std::string_view id);

 private:
  static constexpr std::size_t none = static_cast<std::size_t>(-1);

  struct Known {
    std::size_t parent = none;
    bool is_first = false;  // else its parent may be in another file
    bool is_prompt = false;
    bool is_out = false;
  };
  void look();

  std::vector<Known> nodes_;
  std::size_t last_ = none;  // behind which the next one stands
  std::unordered_map<std::string, std::size_t> places_;
  bool has_looked_ = false;
};

}  // namespace orvane::transcripts
