// While nobody works, a language model merges cold pages that say nearly the same ([dream] in the
// configuration). People can read on what it made, and undo it from the history.
#pragma once

#include <chrono>
#include <cstdint>
#include <optional>
#include <set>
#include <stop_token>

#include "core/active_projects.h"
#include "core/settings.h"
#include "knowledge/meaning.h"
#include "knowledge/upkeep/merging.h"
#include "llm/model.h"
#include "store/projects/projects.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct DreamReport {
  std::uint64_t merged = 0;      // clusters
  std::uint64_t superseded = 0;  // pages that went into others
  bool cancelled = false;        // somebody began to work
};

class Dreamer {
 public:
  // All of them have to outlive it.
  Dreamer(Wiki& wiki, AdmissionChain& admission, const Config& config, llm::Model& model,
          const Meaning& meaning, const ActiveProjects* active_projects = nullptr)
      : wiki_(wiki),
        admission_(admission),
        config_(config),
        model_(model),
        meaning_(meaning),
        active_projects_(active_projects) {}

  // For a thread of its own, again every minute or so: goes through all projects when nobody has
  // worked for a while, and the last time is long enough ago.
  void work(const std::stop_token& stop);

  DreamReport dream(const projects::Project& project, const VectorSpace& space,
                    const std::stop_token& stop);

 private:
  using Clock = std::chrono::steady_clock;

  struct Choice {
    ColdCluster cluster;
    std::vector<PageToMerge> pages;
  };
  // Those that lie farthest from everything else come first.
  std::vector<Choice> choose(db::Connection& db, const Scope& project,
                             const VectorSpace& space) const;
  // Both return whether the cluster is one page now.
  bool merge(const projects::Project& project, const Choice& choice, const std::stop_token& stop);
  bool write(const Scope& project, const std::vector<PageToMerge>& pages, std::string_view title,
             std::string body);
  bool is_anybody_at_work(Micros since) const;

  Wiki& wiki_;
  AdmissionChain& admission_;
  const Config& config_;
  llm::Model& model_;
  const Meaning& meaning_;
  std::optional<Clock::time_point> last_;
  const ActiveProjects* const active_projects_;
  // Versions of pages whose merge the model got wrong: it would be paid for again each time.
  std::set<Uuid> given_up_;
};

}  // namespace orvane::knowledge
