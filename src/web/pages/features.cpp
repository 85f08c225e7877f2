/*
 * Builds the list of features, with the state that each has on this server and texts from the
 * localizer it is given. A table of rows holds an id, a heading and a state for each feature; the
 * states are chosen from the site and its configuration, anew with every call. A loop then joins
 * message names from id, state and variant and looks up the texts. Rows meant for operators get
 * one common set of closed texts for everybody else, so their state doesn't show.
 */
#include "web/pages/features.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "knowledge/meaning.h"

namespace orvane::web {
namespace {

struct Row {
  std::string_view id;  // names its messages, too: web-features-<id>, -detail and -next
  std::string_view heading;
  // Empty where the state depends on more than a choice between names; approval() then writes the
  // text.
  std::string state;  // web-features-is-<state>
  bool is_for_operators = false;
  // Its beginning, -detail or -next, tells which of the two texts it replaces. Empty leaves both
  // with their usual names.
  std::string_view variant{};  // of the detail or the next step, where there are two
};

// Which proposals wait for a person.
std::string approval(const AutoImproveSettings& settings, const Localizer& texts) {
  // Approval for everything is asked first, as the folders matter only without it.
  if (settings.require_approval) return texts.text("web-features-is-approved-by-hand");
  std::vector<std::string> folders;
  // Blank entries are left out, so that a list with nothing but spaces in it reads as no folders
  // at all, and not as approval for a folder without a name.
  for (const std::string& folder : settings.require_approval_prefixes)
    if (!text::trim(folder).empty()) folders.push_back(folder);
  if (folders.empty()) return texts.text("web-features-is-approved-by-itself");
  return texts.text("web-features-is-approved-by-folder", {{"folders", fmt::format("{}", fmt::join(folders, ", "))}});
}

}  // namespace

const record::Table& Feature::table() {
  using record::required;
  static const auto table = record::Table::of<Feature>("Feature", {
      required<&Feature::id>("id"),
      required<&Feature::title>("title"),
      required<&Feature::state>("state"),
      required<&Feature::detail>("detail"),
      required<&Feature::next_step>("next_step"),
      required<&Feature::guide>("guide"),
  });
  return table;
}

// The result keeps the order of the rows. An id is part of the message names, and features_for()
// in guides.cpp picks some features by it, so a changed id has to change in those places too.
std::vector<Feature> features(const Visit& visit, const Localizer& texts) {
  const Site& site = visit.site;
  const Config& config = site.config;
  const auto choose = [](bool is_so, std::string_view yes, std::string_view no) { return std::string(is_so ? yes : no); };
  // Embeddings and reranking show their state to everybody, but the next step differs between
  // operators and others.
  const std::string_view reader = visit.is_operator ? "-next" : "-next-for-others";
  const AutoImproveSchedulerSettings& learning = config.auto_improve.scheduler;
  // Being switched on isn't enough: with an interval or a number of sessions of 0 nothing would
  // run by itself, so the state is by-hand.
  const bool learns = learning.enabled && learning.interval_secs > 0 && learning.max_sessions_per_tick > 0;
  const bool sweeps = config.maintenance.enabled && config.maintenance.forget_sweep_interval_secs > 0;
  const Row rows[] = {
      {"knowledge", "recall-project-routing-and-memory-pages", "available"},
      {"capture", "capture-and-agent-integration", "ready"},
      {"tokens", "token-accounting-and-investigation", "reported-by-clients"},
      {"themes", "themes-and-responsive-navigation", "chosen-in-the-browser"},
      {"inbox", "agent-inbox-and-directed-messages", "up-to-the-project"},
      {"handoffs", "handoffs-and-compaction-recovery", "up-to-project-and-owner"},
      {"workstreams", "managed-sessions-and-workstreams", "for-operators", true},
      {"embeddings", "embeddings-and-reranking",
       choose(site.ranker.meaning && site.ranker.meaning->space(), "configured", "not-configured"), false, reader},
      {"reranking", "embeddings-and-reranking", choose(site.ranker.reranking, "configured", "not-configured"), false, reader},
      {"consolidation", "llm-consolidation-and-provider-fallback",
       choose(config.consolidate_on_session_end, "on-at-session-end", "by-hand"), true,
       site.has_model ? "-detail" : "-detail-without-model"},
      {"learning", "learning-and-proposal-review",
       site.has_model ? choose(learns, "scheduled", "by-hand") : "without-model", true},
      {"review", "learning-and-proposal-review", "", true},
      {"assistant", "capture-exclusions-and-assistant-text", choose(config.capture_assistant, "on-by-default", "off-by-default"),
       true},
      {"backfill", "handoffs-and-compaction-recovery", choose(config.backfill_on_start, "on-by-default", "off-by-default"), true},
      {"retention", "backup-retention-and-deployment", choose(sweeps, "scheduled", "off"), true},
      {"human-login", "authentication-team-access-and-the-management-console",
       choose(site.auth.people_sign_in(), "on-since-start", "off-since-start"), true},
      {"observation-recall", "recall-project-routing-and-memory-pages",
       choose(config.retrieval.observation_stream, "on", "off")},
      {"management", "authentication-team-access-and-the-management-console", "not-included", true},
      {"external-clients", "external-clients-and-lifecycle-capture", "unknown-clients"},
      {"capture-policy", "capture-exclusions-and-assistant-text", "set-by-clients"},
      {"documentation", "documentation-and-changelog-access-for-agents", "available"},
  };
  std::vector<Feature> found;
  for (const Row& row : rows) {
    const std::string name = fmt::format("web-features-{}", row.id);
    const bool is_closed = row.is_for_operators && !visit.is_operator;
    // Title and guide stay the row's own even when it is closed. For backfill an operator gets
    // web-features-backfill-detail, and others get web-features-closed-detail.
    const std::string of = is_closed ? "web-features-closed" : name;
    // A variant changes one text and leaves the other alone. Consolidation without a model takes
    // web-features-consolidation-detail-without-model, while its next step is still
    // web-features-consolidation-next.
    const bool varies_detail = row.variant.starts_with("-detail"), varies_next = row.variant.starts_with("-next");
    Feature feature{.id = std::string(row.id),
                    .title = texts.text(name),
                    .detail = texts.text(of + std::string(varies_detail && !is_closed ? row.variant : "-detail")),
                    .next_step = texts.text(of + std::string(varies_next ? row.variant : "-next")),
                    .guide = fmt::format("features#{}", row.heading)};
    // Closed is decided before the state is looked at; otherwise the review row would show the
    // folders from approval() to everybody.
    if (is_closed)
      feature.state = texts.text("web-features-closed");
    else
      feature.state = row.state.empty() ? approval(config.auto_improve, texts) : texts.text("web-features-is-" + row.state);
    found.push_back(std::move(feature));
  }
  return found;
}

}  // namespace orvane::web
