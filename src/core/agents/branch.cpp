/*
 * Works out which records of a conversation were taken back. add stores each record with the index
 * of its parent, look walks from the last record to the start and marks what lies beside that way,
 * and is_taken_back reads the marks. look runs once, at the first question, so all records must be
 * added before it; later ones would count as kept.
 */
#include "core/agents/branch.h"

namespace orvane::transcripts {

void Branches::add(const Node& node) {
  const auto place_of = [&](std::string_view id) {
    const auto found = places_.find(std::string(id));
    return found == places_.end() ? none : found->second;
  };
  const std::size_t known = place_of(node.id);
  if (node.order == Node::Order::back_to) {
    // Nothing is removed: the next record just stands behind the parent of `id`, which leaves `id`
    // on a side branch.
    if (known != none) last_ = nodes_[known].parent;
    return;
  }
  const bool is_behind_last = node.order == Node::Order::behind_last;
  if (is_behind_last && known != none) return;  // written again, with more in it
  const std::size_t parent = is_behind_last ? last_ : place_of(node.parent);
  last_ = nodes_.size();
  nodes_.push_back({.parent = parent,
                    .is_first = is_behind_last ? parent == none : node.parent.empty(),
                    .is_prompt = node.is_prompt});
  places_.try_emplace(std::string(node.id), nodes_.size() - 1);
}

void Branches::look() {
  enum class Place { beside, on_way, before_prompt };  // of the way to the last record; there a prompt comes later
  std::vector<Place> places(nodes_.size(), Place::beside);
  bool is_asked = false, is_first_asked = false;
  for (std::size_t i = nodes_.empty() ? none : nodes_.size() - 1; i != none; i = nodes_[i].parent) {
    // The prompt itself is still on_way; only what comes before it is before_prompt.
    places[i] = is_asked ? Place::before_prompt : Place::on_way;
    is_asked |= nodes_[i].is_prompt;
    // Overwritten at each step, so in the end it speaks of the oldest record reached.
    is_first_asked = nodes_[i].is_first && nodes_[i].is_prompt;
  }
  std::vector<std::size_t> forks(nodes_.size(), none);  // where each left the way
  // Parents have lower indexes than their children, so a parent's fork and is_out are settled
  // before a child inherits them.
  for (std::size_t i = 0; i < nodes_.size(); ++i) {
    Known& node = nodes_[i];
    if (places[i] != Place::beside) continue;
    const bool has_parent = node.parent != none;
    if (has_parent) forks[i] = places[node.parent] == Place::beside ? forks[node.parent] : node.parent;
    // In "1<? 2<1 3<2? 4<3 5<2? 6<5" the way is 6, 5, 2, 1. Prompt 3 forks at 2, which lies before
    // prompt 5, so 3 is out and 4 with it.
    const bool is_replaced = forks[i] != none ? places[forks[i]] == Place::before_prompt : node.is_first && is_first_asked;
    node.is_out = (has_parent && nodes_[node.parent].is_out) || (node.is_prompt && is_replaced);
  }
  has_looked_ = true;
}

bool Branches::is_taken_back(std::string_view id) {
  if (!has_looked_) look();
  const auto found = places_.find(std::string(id));
  return found != places_.end() && nodes_[found->second].is_out;
}

}  // namespace orvane::transcripts
