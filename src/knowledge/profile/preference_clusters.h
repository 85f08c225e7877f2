// What people have shown in their projects, by topic: "Use pnpm" and "never use pnpm" belong
// together.
#pragma once

#include <cstdint>
#include <optional>
#include <set>
#include <string>
#include <vector>

#include "core/topic_words.h"
#include "store/learning/profile_evidence.h"

namespace orvane::knowledge {

// A statement, with the words of its topic.
struct Member {
  const profile_evidence::Known* said;
  WordSet topic;

  bool is_by_page() const { return said->source == profile_evidence::Source::page; }
};

// All that was said about one topic, in whatever wording.
struct Cluster {
  std::vector<Member> members;
  std::set<WordSet> topics;

  // With the topic that is most like it.
  double likeness(const WordSet& topic) const;
  // In how many projects people have said it. The same words in several of them within an hour were
  // sent there by a program, and a page counts once.
  std::uint64_t count_projects() const;
  // Pages count like sessions.
  std::uint64_t count_sessions() const;
};

std::vector<Cluster> clusters_of(std::vector<const profile_evidence::Known*> evidence);

// The words of a quote: equal for copies of it.
std::string quote_of(const profile_evidence::Known& said);

// How many values there are. `value_of` gives an optional text for each.
template <class Members, class Value>
std::uint64_t count_distinct(const Members& members, const Value& value_of) {
  std::set<std::string> values;
  for (const auto& member : members)
    if (std::optional<std::string> value = value_of(member)) values.insert(*std::move(value));
  return values.size();
}

}  // namespace orvane::knowledge
