/*
 * Merges groups of near-duplicate cold pages into one page per group, with the text written by a
 * model. work() runs at intervals: it waits for a quiet time and goes through the projects, where
 * dream() picks clusters with choose() and hands them to merge() one after another. merge() asks
 * for admission, then the model, and write() stores the result, provided the sources haven't
 * changed. Activity is checked again before each merge, so the pass gives way when somebody
 * returns. Clusters are known by their survivor, and those given up are remembered between passes.
 */
#include "knowledge/upkeep/dream.h"

#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/embedded.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "knowledge/ask.h"
#include "knowledge/literals.h"
#include "knowledge/sessions/compiled_page.h"
#include "knowledge/sessions/link_guard.h"
#include "knowledge/sessions/prompt_sections.h"
#include "store/clock.h"
#include "store/search/page_vectors.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_dream{"orvane_consolidate::dream"};

struct MergedText {
  std::string title;
  std::string body_markdown;

  static const record::Table& table() {
    using M = MergedText;
    static const auto table =
        record::Table::of<M>(
            "DreamMergedPage",
            {
                record::required<&M::title>("title").says("A short title for the merged page."),
                record::required<&M::body_markdown>("body_markdown")
                    .says(
                        "The merged page body in Markdown. Must contain only facts present in the\n"
                        "provided members — the prompt forbids inventing anything."),
            })
            .refuses_unknown()
            .says("The answer of a merge: ONE page for the whole cluster, and no other fields.");
    return table;
  }
};

// What the model is shown of a page. Of a longer one the end would be lost, so those are left
// alone.
constexpr std::size_t longest_body = 6000;
// Pages that merge at once: no model reads hundreds. The next pass goes on with the rest.
constexpr std::size_t most_together = 10;
// Clusters among which those to merge are chosen.
constexpr std::size_t most_clusters = 100;

llm::Request request_for(const std::vector<PageToMerge>& pages,
                         const std::optional<std::string>& language) {
  std::string text = "Merge these near-duplicate memory pages into one.\n\n";
  for (const auto& [path, page] : pages)
    text += fmt::format("### Page: {}\n\n{}\n\n", path, page.body);
  return {.system = in_language(embedded::text("knowledge/prompts/dream.txt"), language),
          .messages = {{llm::Role::user, std::move(text)}},
          .max_tokens = 4000,
          .temperature = 0.1f};
}

// Plain ASCII ranges, independent of the locale. Bytes of other letters don't count as word
// characters.
bool is_word_character(char c) {
  return (c >= '0' && c <= '9') || (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_';
}

// Not as a part of a longer word.
bool contains_word(std::string_view text, std::string_view word) {
  // Goes on one character after a failed match, so overlapping places are tried too. `word` must
  // not be empty, as its first and last characters are read.
  for (std::size_t at = text.find(word); at != text.npos; at = text.find(word, at + 1)) {
    const std::size_t end = at + word.size();
    // A boundary is needed where the word itself begins or ends with a word character: "v1" isn't
    // found in "rev1" or "v12", while "--all" is found in "x--all".
    const bool begins =
        at == 0 || !is_word_character(word.front()) || !is_word_character(text[at - 1]);
    const bool ends =
        end == text.size() || !is_word_character(word.back()) || !is_word_character(text[end]);
    if (begins && ends) return true;
  }
  return false;
}

std::vector<std::string> lost_words(const std::vector<PageToMerge>& pages,
                                    std::string_view merged) {
  constexpr std::size_t most_of_a_page = 48;
  std::vector<std::string> lost;
  for (const auto& [path, page] : pages)
    for (std::string& word : literals_in(page.body, most_of_a_page, LiteralsOf::page))
      if (!contains_word(merged, word) && std::ranges::count(lost, word) == 0)
        lost.push_back(std::move(word));
  return lost;
}

// Pages that say nearly the same are about as long as what is made of them.
bool is_too_short(const std::vector<PageToMerge>& pages, std::string_view merged) {
  std::size_t longest = 0;
  for (const auto& [path, page] : pages) longest = std::max(longest, text::trim(page.body).size());
  // Too short is less than a quarter of the longest source: against 4,000 bytes, 999 fail and
  // 1,000 pass. If the sources are blank as well, the first test lets an empty text through, hence
  // the second.
  return text::trim(merged).size() * 4 < longest || text::is_blank(merged);
}

// From its page that is farthest from everything that is not cold.
void order_by_isolation(db::Connection& db, const Scope& project, const VectorSpace& space,
                        const std::vector<ColdPage>& cold, std::vector<ColdCluster>& clusters) {
  // Taken from the full list of cold pages, not from the clusters alone, so a cold page outside
  // them doesn't count as a neighbour either.
  std::set<Uuid> cold_ids;
  for (const ColdPage& page : cold) cold_ids.insert(page.page.id);
  std::map<Uuid, std::vector<float>> vectors;
  for (const ColdCluster& cluster : clusters) {
    // The entry marks a page as wanted; without a stored vector it stays empty and lies 1 from
    // everything.
    vectors.emplace(cluster.survivor.page.id, std::vector<float>());
    for (const ColdPage& other : cluster.others)
      vectors.emplace(other.page.id, std::vector<float>());
  }
  each_stored_vector(db, project.project, space,
                     [&](const Uuid& page, const std::vector<float>& vector) {
                       if (const auto wanted = vectors.find(page); wanted != vectors.end())
                         wanted->second = vector;
                     });
  // A second walk, since the members' vectors must be complete before others are compared with
  // them. Just those are kept in memory, not the vectors of the whole project.
  std::map<Uuid, float> nearest;
  each_stored_vector(db, project.project, space,
                     [&](const Uuid& page, const std::vector<float>& vector) {
                       if (cold_ids.contains(page)) return;
                       for (const auto& [id, own] : vectors) {
                         float& distance = nearest.try_emplace(id, 2.0f).first->second;
                         distance = std::min(distance, cosine_distance(own, vector));
                       }
                     });
  const auto isolation = [&](const ColdCluster& cluster) {
    // No page outside the cold ones has a vector: clusters count as equal and keep their order.
    // Otherwise one such vector has given each member an entry, so at() finds it.
    if (nearest.empty()) return 1.0f;
    float most = nearest.at(cluster.survivor.page.id);
    // Pages with nearest distances of 0.2 and 0.5 give their cluster 0.5, which puts it ahead of
    // one at 0.3.
    for (const ColdPage& other : cluster.others) most = std::max(most, nearest.at(other.page.id));
    return most;
  };
  std::ranges::stable_sort(clusters, std::greater(), isolation);
}

bool skip(const PageToMerge& survivor, std::string_view why, const std::exception& error) {
  log_dream.warn(why, {{"path", survivor.path}, {"error", describe(error)}});
  return false;
}

std::uint64_t or_default(std::uint64_t setting, std::uint64_t usual) {
  return setting ? setting : usual;
}

}  // namespace

// --- When ----------------------------------------------------------------------------------------

bool Dreamer::is_anybody_at_work(Micros since) const {
  if (active_projects_ && active_projects_->last_call() > since) return true;
  return wiki_.store().read(
      [&](db::Connection& db) { return projects::last_active(db, since).has_value(); });
}

void Dreamer::work(const std::stop_token& stop) {
  const DreamSettings& settings = config_.dream;
  const auto micros = [](std::uint64_t seconds) {
    return static_cast<Micros>(seconds) * micros_per_second;
  };
  const Micros now = now_micros();
  const auto pause = std::chrono::seconds(or_default(settings.interval_secs, 3600));
  if (last_ && Clock::now() - *last_ < pause) return;
  const auto space = meaning_.space();
  if (!clock::look(wiki_.store())) return;  // nobody seems to be at work by a clock that is ahead
  if (!space || is_anybody_at_work(now - micros(or_default(settings.idle_window_secs, 300))))
    return;
  // Set once nothing stands in the way, so a call that found people at work doesn't use up the
  // interval. Set before the work, so a pass that fails waits its turn too.
  last_ = Clock::now();

  DreamReport sum;
  for (const projects::Project& project : wiki_.store().read(projects::all)) {
    if (stop.stop_requested() || sum.cancelled) break;
    try {
      const DreamReport report = dream(project, *space, stop);
      sum.merged += report.merged;
      sum.superseded += report.superseded;
      sum.cancelled = report.cancelled;
    } catch (const llm::Stopped&) {
      // A stop is no failure of the project, so it ends the pass without a warning.
      return;
    } catch (const std::exception& error) {
      log_dream.warn("dream pass failed for scope", {{"workspace", project.workspace_name},
                                                     {"project", project.name},
                                                     {"error", describe(error)}});
    }
  }
  log_dream.info("dream pass tick completed", {{"merged", sum.merged},
                                               {"superseded", sum.superseded},
                                               {"cancelled", sum.cancelled},
                                               {"elapsed_ms", (now_micros() - now) / 1000}});
}

// --- What ----------------------------------------------------------------------------------------

std::vector<Dreamer::Choice> Dreamer::choose(db::Connection& db, const Scope& project,
                                             const VectorSpace& space) const {
  const DreamSettings& settings = config_.dream;
  const std::vector<ColdPage> cold = cold_pages(db, project, config_.decay, now_micros());
  if (cold.size() < or_default(settings.min_cold_pages, 2)) return {};
  std::vector<ColdCluster> clusters =
      cold_clusters(db, project, cold, space, {settings.min_pts, settings.max_eps});
  // Goes by survivor, so a cluster that was given up may return once another page survives in it.
  std::erase_if(clusters, [&](const ColdCluster& cluster) {
    return given_up_.contains(cluster.survivor.page.id);
  });
  if (clusters.empty()) return {};
  // Both cuts come before the ordering, which compares the members with the other vectors of the
  // project. A cluster of 25 keeps its survivor and 9 others.
  clusters.resize(std::min(clusters.size(), most_clusters));
  for (auto& [survivor, others, radius] : clusters)
    others.resize(std::min(others.size(), most_together - 1));
  order_by_isolation(db, project, space, cold, clusters);

  std::vector<Choice> choices;
  for (ColdCluster& cluster : clusters) {
    if (choices.size() == or_default(settings.max_clusters_per_run, 8)) break;
    auto pages = read_cluster(db, project, cluster);
    // One page that is too long rules out its cluster. Such clusters take no place in the run,
    // since the limit above counts choices.
    const bool is_fit = pages && std::ranges::all_of(*pages, [](const PageToMerge& one) {
                          return one.page.body.size() <= longest_body;
                        });
    if (is_fit) choices.push_back({std::move(cluster), *std::move(pages)});
  }
  return choices;
}

DreamReport Dreamer::dream(const projects::Project& project, const VectorSpace& space,
                           const std::stop_token& stop) {
  // Activity after this moment cancels the pass, however quiet it was before.
  const Micros begin = now_micros();
  // The read ends before a model is asked, so pages may change meanwhile; write() finds that out.
  const auto choices =
      wiki_.store().read([&](db::Connection& db) { return choose(db, project.scope, space); });
  DreamReport report;
  for (const Choice& choice : choices) {
    report.cancelled = stop.stop_requested() || is_anybody_at_work(begin);
    if (report.cancelled) break;
    if (!merge(project, choice, stop)) continue;
    ++report.merged;
    // A cluster of 4 pages adds 1 to merged and 3 to superseded.
    report.superseded += choice.cluster.others.size();
  }
  // One checkpoint covers the merges of this project, including those done before a cancellation.
  if (report.merged > 0)
    wiki_.history().checkpoint(
        fmt::format("dream: merged {} near-duplicate page(s)", report.superseded));
  return report;
}

bool Dreamer::merge(const projects::Project& project, const Choice& choice,
                    const std::stop_token& stop) {
  const std::vector<PageToMerge>& pages = choice.pages;
  const PageToMerge& survivor = pages.front();
  try {
    // Asked before the model, so a refusal costs no answer.
    admission_.admit({.workspace = project.workspace_name,
                      .project = project.name,
                      .op = AdmissionOp::consolidate},
                     survivor.path);
  } catch (const std::exception& error) {
    return skip(survivor, "dream pass: admission rejected survivor rewrite; skipping cluster",
                error);
  }

  MergedText merged;
  try {
    merged = ask<MergedText>(model_, request_for(pages, config_.consolidation.output_language),
                             {.workload = llm::Workload::dream,
                              .scope = {project.workspace_name, project.name},
                              .stop = stop});
    // Thrown as the model's error so that the handler below treats it like an unusable answer.
    if (is_too_short(pages, merged.body_markdown))
      throw LlmError(LlmError::Kind::unexpected_shape,
                     "the merged page leaves out most of what the pages say");
  } catch (const LlmError& error) {
    // An answer that came too late was paid for as well.
    const bool has_cost = error.kind() == LlmError::Kind::http && !error.is_unreachable();
    // Giving up spares the cost of asking again for a cluster that is likely to fail again. Other
    // failures leave it free for a later pass.
    if (has_cost || error.failure_class() == FailureClass::permanent)
      given_up_.insert(survivor.page.id);
    return skip(survivor, "dream pass: LLM merge failed; skipping cluster", error);
  }
  return write(project.scope, pages, merged.title, std::move(merged.body_markdown));
}

bool Dreamer::write(const Scope& project, const std::vector<PageToMerge>& pages,
                    std::string_view title, std::string body) {
  const PageToMerge& survivor = pages.front();
  // Taken before links are removed and the body is moved away, so it tells what the model left
  // out.
  const std::vector<std::string> lost = lost_words(pages, body);
  // The survivor's other fields carry over; an unusable title leaves its own in place.
  json::Value frontmatter = survivor.page.frontmatter;
  if (!frontmatter.is_object()) frontmatter = json::Object();
  if (std::string usable = usable_title(title); !usable.empty())
    frontmatter.get_object()["title"] = std::move(usable);
  // They told of the survivor alone.
  frontmatter.get_object().erase("summary");
  frontmatter.get_object().erase("abstract");
  try {
    wiki_.store().read([&](db::Connection& db) {
      remove_dead_links(db, project, survivor.path, body, frontmatter);
    });
    std::vector<GuardedWrite> writes =
        knowledge::merge(project, pages, merge_by_model, std::move(body), std::move(frontmatter));
    // The reference points into `writes`, so it must be used before the move below. min can only
    // lower the class: one already beneath model_generated stays as it is.
    TrustClass& trust = *writes.front().page.trust;
    trust = std::min(trust, TrustClass::model_generated);
    const Wiki::Outcome outcome = wiki_.write_all(std::move(writes), {});
    // A source changed since it was read. The cluster isn't given up, so a later pass can choose
    // it with the new text.
    if (const auto* conflict = std::get_if<pages::Conflict>(&outcome)) {
      log_dream.debug("dream pass: source changed during merge; skipping cluster",
                      {{"path", survivor.path}, {"index", conflict->index}});
      return false;
    }
  } catch (const std::exception& error) {
    return skip(survivor, "dream pass: the merged pages could not be written; skipping cluster",
                error);
  }
  // A warning and no failure, as the merge is written by now.
  if (!lost.empty())
    log_dream.warn(
        "dream pass: merged body lacks keep-tokens its sources had; restore-page recovers them",
        {{"path", survivor.path}, {"dropped", lost.size()}});
  return true;
}

}  // namespace orvane::knowledge
