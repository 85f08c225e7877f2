/*
 * Has a language model write a prose digest of a project, and falls back on the plain snapshot
 * when no digest can be had. The handler reads the snapshot, notes which pages were shown, works
 * out how long the project has been idle and sends both to the model under a time limit. Each
 * answer carries the briefing; if the model is missing, too slow or failing, `prose` is null and
 * `reason` says why. A stop that the time limit did not cause is passed on as an exception.
 */
#include <fmt/format.h>

#include "base/embedded.h"
#include "base/log.h"
#include "llm/chains.h"
#include "llm/deadline.h"
#include "mcp/reasoning.h"
#include "mcp/tools.h"
#include "store/pages/pages.h"
#include "store/search/project_snapshot.h"

namespace orvane::mcp {
namespace {

constexpr log::Target log_server{"orvane_mcp::server"};

constexpr std::uint64_t usual_recent_pages = 10;

struct ExploreArgs {
  std::optional<std::string> focus;
  std::optional<std::uint64_t> recent_pages_limit;
  std::optional<std::string> project;
  std::optional<std::string> workspace;
  std::optional<ReasoningTier> reasoning;

  static const record::Table& table() {
    using A = ExploreArgs;
    static const auto table = record::Table::of<A>(
        "ExploreArgs",
        {
            record::optional<&A::focus>("focus").says(
                "Optional topic to bias the digest toward (e.g. \"recent rules\",\n"
                "\"pending handoffs\", or a free-form question). When absent the\n"
                "digest covers the project broadly."),
            record::optional<&A::recent_pages_limit>("recent_pages_limit")
                .count()
                .says("How many recently-updated pages the underlying briefing should\n"
                      "consider (default 10)."),
            record::optional<&A::project>("project").says(
                "Project to explore. Session-aware clients may omit it for the current\n"
                "project. Static MCP clients must pass it together with `workspace` for\n"
                "every project-scoped call."),
            record::optional<&A::workspace>("workspace")
                .says("Workspace to explore together with `project`. Session-aware clients may\n"
                      "omit both for the current project; static MCP clients must pass both."),
            record::optional<&A::reasoning>("reasoning")
                .says(
                    "Reasoning effort for the LLM digest: one of `minimal` (default), `low`,\n"
                    "`medium`, `high`, `max`. Higher tiers give the model a larger token budget.\n"
                    "Inert when no LLM provider is configured (the briefing-only path). An\n"
                    "unknown value is rejected."),
        });
    return table;
  }
};

// How long nobody has worked here: the digest is as long as that was.
struct Gap {
  // The defaults describe a project without activity, which lets `since` return an empty pair of
  // braces for that case.
  std::optional<double> hours_since_last{};
  std::string bucket = "none";
  std::string description = "no prior activity recorded for this project";

  // A missing time and one that does not parse are treated alike: both give the bucket `none` and
  // no hours.
  static Gap since(const std::optional<std::string>& last) {
    const auto time = last ? parse_rfc3339(*last) : std::nullopt;
    if (!time) return {};
    constexpr double day = 24;
    // The conversion to double comes before the division, or fractions would be lost. A gap of
    // 5,400,000,000 microseconds is 5,400 seconds and so 1.5 hours, which lands in `today`.
    const double hours =
        static_cast<double>(now_micros() - *time) / static_cast<double>(micros_per_second) / 3600;
    const auto days = [&] { return fmt::format("{:.1f} days since last observation", hours / day); };
    if (hours < 1)
      return {hours, "fresh", fmt::format("{:.1f} minutes since last observation", hours * 60)};
    if (hours < day)
      return {hours, "today", fmt::format("{:.1f} hours since last observation", hours)};
    // Upper bounds are exclusive. 72 hours is `recent` and reads as 3.0 days, 240 hours is
    // `dormant`, and exactly 720 hours, or 30.0 days, is already `stale`.
    return {hours, hours < 7 * day ? "recent" : hours < 30 * day ? "dormant" : "stale", days()};
  }

  static const record::Table& table() {
    static const auto table = record::Table::of<Gap>("TimeGap", {
        record::optional<&Gap::hours_since_last>("hours_since_last"),
        record::required<&Gap::bucket>("bucket"),
        record::required<&Gap::description>("description"),
    });
    return table;
  }
};

// The switch has no default, so a compiler can warn when a tier is added and not handled. `max`
// breaks out to the final return, which also covers a value outside the enumerators.
std::uint32_t digest_tokens(ReasoningTier tier) {
  switch (tier) {
    case ReasoningTier::minimal: return 16'000;
    case ReasoningTier::low: return 24'000;
    case ReasoningTier::medium: return 32'000;
    case ReasoningTier::high: return 48'000;
    case ReasoningTier::max: break;
  }
  return 64'000;
}

// The user message holds the snapshot as JSON, then the gap, then the focus if one was given. The
// snapshot is the same JSON value that the caller gets back, so prose and briefing rest on the
// same data.
llm::Request digest_request(const ExploreArgs& args, const json::Value& briefing, const Gap& gap) {
  std::string question = fmt::format(
      "## Project state snapshot\n\n```json\n{}\n```\n\n## Time gap\n\nBucket: `{}` — {}.\n\n",
      json::write_pretty(briefing), gap.bucket, gap.description);
  if (args.focus)
    question += fmt::format(
        "## Focus\n\nThe user is specifically interested in: {}\n\nBias the digest toward this topic "
        "while still covering anything urgent (pending handoffs, recently-changed rules).\n",
        *args.focus);
  return {.system = std::string(embedded::text("mcp/prompts/explore.txt")),
          .messages = {{llm::Role::user, std::move(question)}},
          .max_tokens = digest_tokens(args.reasoning.value_or(ReasoningTier::minimal)),
          .temperature = 0.2f};
}

json::Value explore(const ExploreArgs& args, ToolContext& context) {
  const Reader reader = context.reader();
  std::vector<Uuid> shown;
  // Filled inside the read callback but declared outside it, because the model call below needs
  // the workspace and project ids after the read is over.
  ResolvedScope project{};
  const auto snapshot = context.store.read([&](db::Connection& db) {
    project = scope_to_read(db, args, context);
    auto read = ProjectSnapshot::read(db, project.ids, reader,
                                      args.recent_pages_limit.value_or(usual_recent_pages));
    // The snapshot lists pages by path, while the notes want version ids, so each path is looked
    // up in the same read. Paths without a latest version are skipped, and a page found on more
    // than one list is added once for each.
    for (const auto* list : {&read.rules, &read.slots, &read.recent_pages, &read.pinned})
      for (const SnapshotPage& page : *list)
        if (const auto id = pages::latest_id(db, project.ids, page.path)) shown.push_back(*id);
    return read;
  });
  // Noted before the model is even looked for: the briefing is part of the answer either way, so
  // these pages count as shown even if no prose comes.
  context.notes.shown(shown, context.key);

  const json::Value briefing = record::to_json(snapshot);
  const auto without_prose = [&](const std::string& reason) {
    return json::Value{{"prose", nullptr}, {"reason", reason}, {"briefing", briefing}};
  };
  // No model registry and a registry without a model for this workload both end in a null pointer,
  // and so in the same answer.
  llm::Model* const model =
      context.models ? context.models->find(llm::Workload::query_answer) : nullptr;
  if (!model)
    return without_prose("no LLM provider configured; returning structured briefing instead");
  const Gap gap = Gap::since(snapshot.last_observation_at);
  // Joins the time limit with the caller's own stop, so that one token can end the model call for
  // either reason.
  const llm::Deadline deadline(longest_call, context.stop);
  try {
    const llm::Completion digest =
        model->complete(digest_request(args, briefing, gap),
                        {.workload = llm::Workload::query_answer,
                         .scope = {.workspace = project.workspace, .project = project.project},
                         .stop = deadline.token()});
    return {{"prose", digest.text}, {"gap", record::to_json(gap)}, {"briefing", briefing}};
  } catch (const llm::Stopped&) {
    // Both reasons arrive as the same exception, and only the deadline can tell them apart.
    // Running out of time still earns an answer; a stop from outside must go on up, or a cancelled
    // call would look finished.
    if (!deadline.has_passed()) throw;
    return without_prose("the model took too long; returning structured briefing instead");
  } catch (const LlmError& error) {
    // The label is built from the error's class and status alone, and the same text goes to the
    // log and to the caller.
    const std::string label = failure_label(error.class_name(), error.status());
    log_server.warn("memory_explore LLM call failed; degrading to briefing " + label);
    return without_prose("LLM call failed: " + label);
  }
}

}  // namespace

Tool memory_explore() {
  // Marked as reaching out although it is a reading tool, because the snapshot is sent to a model.
  constexpr Effects effects{.reads_only = true, .repeats_harmlessly = true, .reaches_out = true};
  return Tool::of<ExploreArgs>("memory_explore", "Explore memory", effects, explore);
}

}  // namespace orvane::mcp
