/*
 * Groups evidence of preferences by topic, and counts in how many projects and sessions a group
 * was said. `clusters_of` takes the evidence in order of time and puts each item into the cluster
 * with the likest topic, or into a new one. Clusters keep pointers to the evidence, which has to
 * outlive them. Both counts pass over certain repeats of the same words, so that copies don't look
 * like agreement.
 */
#include "consolidate/preference_clusters.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <tuple>
#include <unordered_map>

namespace orvane::consolidate {

using profile_evidence::Known;
using profile_evidence::Source;

std::string quote_of(const Known& said) {
  return std::string(SpokenText(said.quote).words());
}

// The oldest first, so that a new wording joins what there is.
std::vector<Cluster> clusters_of(std::vector<const Known*> evidence) {
  // Reference and topic break ties of time, because the order decides which clusters arise.
  std::ranges::stable_sort(evidence, {}, [](const Known* said) {
    return std::tuple(said->observed_at, std::string_view(said->reference),
                      std::string_view(said->topic));
  });
  std::vector<Cluster> clusters;
  std::unordered_map<std::string, std::set<std::size_t>> clusters_with;  // a word
  for (const Known* said : evidence) {
    const WordSet topic = words_of_key(said->topic);
    if (topic.empty()) continue;
    // Topics that are alike have half of the words in common: one of those that are left when the
    // commonest ones are put aside. Nobody compares all that is said of "tests".
    std::vector<const std::set<std::size_t>*> holders;
    // A new word gets an empty set here. An unordered_map doesn't move its elements when it grows,
    // so the pointers stay valid.
    for (const std::string& word : topic) holders.push_back(&clusters_with[word]);
    std::ranges::sort(holders, {}, [](const auto* clusters) { return clusters->size(); });
    // Of 5 words the 3 rarest stay: a topic that shares 3 of the 5 lacks only 2, so at least one
    // of those kept leads to it.
    holders.resize(topic.size() - (topic.size() + 1) / 2 + 1);
    std::set<std::size_t> possible;
    for (const auto* found : holders) possible.insert(found->begin(), found->end());
    std::size_t chosen = clusters.size();
    double best = 0;
    for (const std::size_t each : possible) {
      const double likeness = clusters[each].likeness(topic);
      // `possible` is in ascending order, so among equally like clusters the oldest wins.
      if (likeness < same_topic || likeness <= best) continue;
      best = likeness;
      chosen = each;
    }
    if (chosen == clusters.size()) clusters.emplace_back();
    clusters[chosen].members.push_back({said, topic});
    clusters[chosen].topics.insert(topic);
    for (const std::string& word : topic) clusters_with[word].insert(chosen);
  }
  return clusters;
}

// The nearest wording counts, so a cluster can grow towards topics that are unlike its first one.
double Cluster::likeness(const WordSet& topic) const {
  double best = 0;
  for (const WordSet& own : topics) best = std::max(best, similarity(own, topic));
  return best;
}

std::uint64_t Cluster::count_projects() const {
  constexpr Micros hour = 3600 * micros_per_second;
  std::map<std::string, std::vector<const Known*>> by_quote;
  for (const Member& member : members) by_quote[quote_of(*member.said)].push_back(member.said);
  std::set<std::string> projects;
  for (auto& [quote, said] : by_quote) {
    std::ranges::stable_sort(said, {}, [](const Known* each) {
      return std::tuple(each->observed_at, std::string_view(each->project_label));
    });
    std::set<std::string> pages;
    std::optional<Micros> latest;
    for (const Known* each : said) {
      if (each->source == Source::page && !pages.insert(each->reference).second) continue;
      // `latest` moves only when a saying counts. The same words at 0, 40 and 70 minutes in three
      // projects give two projects: 40 is within an hour of 0, and 70 is not.
      if (latest && each->observed_at < *latest + hour) continue;
      latest = each->observed_at;
      projects.insert(each->project_label);
    }
  }
  return projects.size();
}

std::uint64_t Cluster::count_sessions() const {
  std::set<std::string> pages;  // with the same words in several projects: copies
  return count_distinct(members, [&](const Member& member) -> std::optional<std::string> {
    const Known& said = *member.said;
    if (!member.is_by_page()) return said.reference;
    // A page counts once per project, but the same words under the same reference in a second
    // project get no key.
    if (!pages.insert(quote_of(said) + '\n' + said.reference).second) return std::nullopt;
    return said.project_label + '\n' + said.reference;
  });
}

}  // namespace orvane::consolidate
