#include "knowledge/profile/preference_clusters.h"

#include <algorithm>
#include <map>
#include <string_view>
#include <tuple>
#include <unordered_map>

#include "core/stem.h"

namespace orvane::knowledge {

using profile_evidence::Known;
using profile_evidence::Source;

std::string quote_of(const Known& said) {
  return std::string(SpokenText(said.quote).words());
}

namespace {

// Finds topics that are alike among thousands. Words are numbers here: comparing texts took most of
// the time.
class TopicIndex {
 public:
  // Puts the topic into the cluster with the one that is most like it, else into `new_cluster`.
  std::size_t add(const WordSet& words, std::size_t new_cluster) {
    Topic topic{.cluster = new_cluster};
    for (const std::string& word : words) {
      const auto [number, is_new] = numbers_.try_emplace(stem_of(word), holders_.size());
      if (is_new) holders_.emplace_back();
      topic.words.push_back(number->second);
    }
    // Topics that are alike have at least half of the words in common: one of those that are left
    // when the commonest ones are put aside. Nobody compares all that is said of "tests".
    std::vector<std::size_t> rare = topic.words;
    std::ranges::sort(rare, {}, [&](std::size_t word) { return holders_[word].size(); });
    rare.resize(rare.size() - (rare.size() + 1) / 2 + 1);
    std::ranges::sort(topic.words);
    double best = same_topic;
    for (const std::size_t word : rare) {
      for (const std::size_t each : holders_[word]) {
        const Topic& other = topics_[each];
        const double likeness = likeness_of(other.words, topic.words);
        if (likeness < best || (likeness == best && other.cluster >= topic.cluster)) continue;
        best = likeness;
        topic.cluster = other.cluster;
      }
    }
    for (const std::size_t word : topic.words) holders_[word].push_back(topics_.size());
    topics_.push_back(std::move(topic));
    return topics_.back().cluster;
  }

 private:
  using Words = std::vector<std::size_t>;  // in order
  struct Topic {
    Words words{};
    std::size_t cluster;
  };

  // As `likeness` of word sets, but 0 where it can't reach `same_topic`.
  static double likeness_of(const Words& a, const Words& b) {
    if (a.size() > 2 * b.size() || b.size() > 2 * a.size()) return 0;
    std::size_t shared = 0;
    for (auto x = a.begin(), y = b.begin(); x != a.end() && y != b.end();) {
      const auto order = *x <=> *y;
      shared += order == 0;
      if (order <= 0) ++x;
      if (order >= 0) ++y;
    }
    if (shared < std::min(a.size(), b.size())) return 0;
    return static_cast<double>(shared) / static_cast<double>(a.size() + b.size() - shared);
  }

  std::unordered_map<std::string, std::size_t> numbers_;
  std::vector<std::vector<std::size_t>> holders_;  // of each word: topics
  std::vector<Topic> topics_;
};

}  // namespace

// The oldest first, so that a new wording joins what there is.
std::vector<Cluster> clusters_of(std::vector<const Known*> evidence) {
  std::ranges::stable_sort(evidence, {}, [](const Known* said) {
    return std::tuple(said->observed_at, std::string_view(said->reference),
                      std::string_view(said->topic));
  });
  std::vector<Cluster> clusters;
  std::map<WordSet, std::size_t> cluster_of;  // a topic
  TopicIndex index;
  for (const Known* said : evidence) {
    const WordSet topic = words_of_key(said->topic);
    if (topic.empty()) continue;
    const auto [known, is_new] = cluster_of.try_emplace(topic);
    if (is_new) {
      known->second = index.add(topic, clusters.size());
      if (known->second == clusters.size()) clusters.emplace_back();
      clusters[known->second].topics.insert(topic);
    }
    clusters[known->second].members.push_back({said, topic});
  }
  return clusters;
}

double Cluster::likeness(const WordSet& topic) const {
  double best = 0;
  for (const WordSet& own : topics) best = std::max(best, orvane::likeness(own, topic));
  return best;
}

std::uint64_t Cluster::count_projects() const {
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
      if (latest && each->observed_at < *latest + micros_per_hour) continue;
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
    if (!pages.insert(quote_of(said) + '\n' + said.reference).second) return std::nullopt;
    return said.project_label + '\n' + said.reference;
  });
}

}  // namespace orvane::knowledge
