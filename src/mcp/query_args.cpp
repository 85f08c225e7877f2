/*
 * Turns the arguments of a query into a QueryPlan and refuses those that contradict each other.
 * plan_query checks the values, builds the filter and then settles on one reach: everywhere,
 * several projects, or one project, which may be searched as of a past instant. The defaults of a
 * project play no part in that step; result_limit and relevance_floor accept them as an argument.
 * Refusals are thrown as invalid_params errors. The tables at the end describe the arguments to
 * callers and repeat rules that the functions above enforce, so the two have to change together.
 */
#include "mcp/query_args.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>

#include "base/text.h"
#include "mcp/error.h"
#include "mcp/tool.h"

namespace orvane::mcp {
namespace {

// Used when the call, the project and the configuration all leave the limit open. The description
// of `limit` below quotes this number and the next.
constexpr std::uint64_t usual_limit = 10;
constexpr std::uint64_t highest_limit = 100;

// Never returns, so the code after a call to it can take the checked condition for granted.
[[noreturn]] void refuse(const std::string& message) {
  throw Error(Error::invalid_params, message);
}

pages::Filter filter_of(const QueryArgs& args) {
  pages::Filter filter{given(args.kind), given(args.tier), given(args.path_prefix),
                       given(args.tag)};
  check_filter("kind", filter.kind, 64);
  check_filter("path_prefix", filter.path_prefix, 1024);
  check_filter("tag", filter.tag, 128);
  check_filter("tier", filter.tier, 16);
  // The tier has to be one of a fixed set, so `Semantic` is lowered to `semantic` before it is
  // looked up. Kinds may be custom and are not checked against a list.
  if (filter.tier) {
    filter.tier = text::ascii_lower(*filter.tier);
    if (!record::find<Tier>(*filter.tier))
      refuse("tier must be working, episodic, semantic or procedural");
  }
  return filter;
}

// NaN fails both comparisons and so counts as out of range.
bool is_relevance(float value) {
  return value >= 0 && value <= 1;
}

}  // namespace

// A filter that was not given passes. Length is counted in code points, not bytes: a kind of 64
// `é` is accepted though it takes 128 bytes.
void check_filter(std::string_view name, const std::optional<std::string>& text, std::size_t most) {
  if (!text) return;
  bool has_controls = false;
  // next_code_point takes the character off the front of `rest`, which is what moves the loop on.
  for (std::string_view rest = *text; !rest.empty();)
    has_controls |= text::is_control(text::next_code_point(rest));
  if (!has_controls && text::count_code_points(*text) <= most) return;
  refuse(fmt::format("{} must be at most {} characters and contain no control characters", name,
                     most));
}

// The first value that is set wins: the call's, the project's, the configured one, then 10. With
// 30 from the project and 20 configured the limit is 30. The result is held between 1 and 100, so
// 0 becomes 1 and 500 becomes 100, and the cast to a signed type cannot overflow.
std::int64_t result_limit(const std::optional<std::uint64_t>& asked, const Config& config,
                          const project_settings::RetrievalDefaults& project) {
  const std::uint64_t configured = config.retrieval.default_result_limit.value_or(usual_limit);
  const std::uint64_t limit = asked.value_or(project.result_limit.value_or(configured));
  return static_cast<std::int64_t>(std::clamp<std::uint64_t>(limit, 1, highest_limit));
}

// The call's floor goes before the project's, and that before the configured one. Only the floor
// so chosen is examined: if it is out of range the result is no floor at all, and the next source
// is not tried. A floor of 0 still counts as one and needs a reranker.
std::optional<float> relevance_floor(const QueryArgs& args, const Config& config,
                                     const project_settings::RetrievalDefaults& project) {
  std::optional<float> floor = args.min_relevance;
  if (!floor) floor = project.min_relevance;
  if (!floor) floor = config.retrieval.min_relevance;
  if (!floor || !is_relevance(*floor)) return std::nullopt;
  // Comes after the check for a floor, so a server without a reranker refuses only queries that
  // have one. The floor may come from stored settings that the caller never saw, hence the three
  // places in the message.
  if (!config.reranker) {
    refuse(
        "min_relevance needs a configured reranker: without one there is no calibrated relevance "
        "score to filter on (the fused ranking is not one). Configure a reranker, or remove the "
        "floor (the call's min_relevance, the project's [retrieval] min_relevance, or the global "
        "[retrieval] min_relevance)");
  }
  return floor;
}

QueryPlan plan_query(const QueryArgs& args, const ToolContext& context) {
  // The caller's own value is refused when out of range, whatever the reach; relevance_floor
  // passes over such a value without an error.
  if (args.min_relevance && !is_relevance(*args.min_relevance))
    refuse("min_relevance must be between 0.0 and 1.0");
  // The limit is worked out without the project's defaults here, from the call and the
  // configuration alone. `has_filter` is set below, once the filter has been checked.
  QueryPlan plan{.reach = Reach::one_project,
                 .query = {.text = args.query,
                           .limit = result_limit(args.limit, context.config),
                           .filter = filter_of(args),
                           .includes_expired = args.include_expired.value_or(false),
                           .includes_superseded = args.include_superseded.value_or(false),
                           .explains = args.explain.value_or(false)},
                 .has_filter = false};
  const pages::Filter& filter = plan.query.filter;
  plan.has_filter = filter.kind || filter.tier || filter.path_prefix || filter.tag;

  // Either name is enough to count as naming a project, so `workspace` alone already conflicts
  // with `global` and `scopes`.
  const bool names_project = given(args.workspace) || given(args.project);
  const bool names_several = !args.scopes.empty();
  const auto as_of = given(args.as_of);
  // Looks only at a `global` that the caller passed. The session's preference for searching
  // everywhere needs no check, as `as_of` switches it off just below.
  if (as_of && (names_several || args.global.value_or(false)))
    refuse("as_of cannot be combined with global or scopes");
  // The preference holds only for a call that says nothing of where or when to search. Without
  // these conditions a call that names a project would be refused below for a `global` it never
  // passed.
  const bool prefers_everywhere =
      !names_project && !names_several && !as_of && context.active.searches_everywhere;
  // A `global` in the call overrides the preference in both directions: with false, a session that
  // prefers to search everywhere stays with one project.
  if (args.global.value_or(prefers_everywhere)) {
    if (names_project || names_several)
      refuse("global cannot be combined with workspace/project/scopes");
    // Only a floor in the call itself is refused; one from the configuration was not asked for
    // with this query.
    if (args.min_relevance) {
      refuse(
          "min_relevance is not supported for global (cross-project) queries: they are FTS-only, "
          "with no calibrated reranker score to filter on");
    }
    plan.reach = Reach::everywhere;
    // Dropped without an error, as the description of `include_superseded` tells callers.
    plan.query.includes_superseded = false;
  } else if (names_several) {
    if (names_project) refuse("scopes cannot be combined with workspace/project");
    plan.reach = Reach::several_projects;
  } else if (as_of) {
    if (args.min_relevance) {
      refuse(
          "min_relevance is not supported for as_of (time-travel) queries: they do not run the "
          "reranker, so there is no calibrated score to filter on");
    }
    // The reach stays at one project, since `global` and `scopes` were ruled out above. A text
    // that cannot be parsed leaves the field empty and is refused; otherwise the query would
    // quietly search the present.
    plan.query.as_of = parse_rfc3339(*as_of);
    if (!plan.query.as_of) {
      refuse(fmt::format(
          "as_of must be an ISO-8601 instant: '{}' is none; write 2026-06-01T00:00:00Z", *as_of));
    }
  }
  return plan;
}

const record::Table& ProjectArg::table() {
  // Both names are required, so an entry in `scopes` cannot lean on the current project for the
  // half that is missing.
  static const auto table = record::Table::of<ProjectArg>(
      "MemoryScopeArg",
      {
          record::required<&ProjectArg::project>("project").says(
              "Project to read inside the workspace."),
          record::required<&ProjectArg::workspace>("workspace").says("Workspace to read."),
      });
  return table;
}

const record::Table& QueryArgs::table() {
  using A = QueryArgs;
  // Only `query` is required. plan_query does not read `pin_first`, `answer` or `reasoning`, so a
  // plan says nothing of them and whoever uses them has to go back to the arguments. The
  // combinations ruled out in these texts are the ones that plan_query refuses.
  static const auto table = record::Table::of<A>(
      "QueryArgs",
      {
          record::required<&A::query>("query")
              .alias("q search")
              .says("What to search for: a question or keywords in your own words, or an FTS5\n"
                    "query expression such as `\"exact phrase\"` or `quick OR slow`."),
          record::optional<&A::limit>("limit").alias("n top_k").count().says(
              "Maximum number of hits to return (default 10, max 100)."),
          record::optional<&A::min_relevance>("min_relevance")
              .says("Minimum calibrated reranker relevance (`0.0..=1.0`) a hit must have to be\n"
                    "returned: hits scoring below it are excluded before `limit` is applied,\n"
                    "so fewer than `limit` hits (or none) may come back. Needs a configured\n"
                    "reranker: a query that sets it without one is rejected, because the fused\n"
                    "rank is not a relevance score. Overrides the project's stored\n"
                    "`min_relevance` and the global `[retrieval] min_relevance`. Applies to the\n"
                    "normal single-project and `scopes` search; rejected on `global` and `as_of`\n"
                    "queries. Omit it for the project's or the global floor, if any."),
          record::optional<&A::kind>("kind").says(
              "Keep only pages of this semantic kind (ASCII case-insensitive).\n"
              "Custom kinds are accepted. Applied before ranking."),
          record::optional<&A::tier>("tier").says(
              "Keep only pages in this memory tier: `working`, `episodic`,\n"
              "`semantic`, or `procedural`. Applied before ranking."),
          record::optional<&A::path_prefix>("path_prefix")
              .says("Keep only pages whose project-relative path starts with this literal\n"
                    "prefix. `%`, `_`, and backslash have no wildcard meaning."),
          record::optional<&A::tag>("tag").says(
              "Keep only pages whose frontmatter `tags` array contains this exact\n"
              "string (ASCII case-insensitive). Applied before ranking."),
          record::optional<&A::project>("project").says(
              "Project to search. Session-aware clients may omit it for the current\n"
              "project. Static MCP clients must pass it together with `workspace` for\n"
              "every project-scoped call. Omit it for `global=true`."),
          record::optional<&A::workspace>("workspace")
              .says("Workspace to search together with `project`. Session-aware clients may\n"
                    "omit both for the current project; static MCP clients must pass both.\n"
                    "Omit both for `global=true`."),
          record::defaulted<&A::scopes>("scopes").says(
              "Explicit multi-project scopes to search. Use this when a task\n"
              "needs context from a client project plus shared practice/project\n"
              "knowledge. Cannot be combined with `workspace`/`project`."),
          record::optional<&A::global>("global").says(
              "Search EVERY project in every workspace in one call (cross-project\n"
              "global search). Use it when you don't know which project holds the\n"
              "knowledge, such as notes on shared infrastructure or operations. When\n"
              "true, omit `project`, `workspace` and `scopes`; each hit says its\n"
              "workspace and project."),
          record::optional<&A::include_expired>("include_expired")
              .says("Also return pages whose `expires_at` TTL has passed (hidden by\n"
                    "default; they are deleted by the next forget sweep). Default false."),
          record::optional<&A::include_superseded>("include_superseded")
              .says("Also return superseded (older) page versions, not just the current\n"
                    "one. Each such hit is labelled `superseded: true`. Use it for the history\n"
                    "of a page, or for an answer that a later edit removed. Ignored on\n"
                    "`global` search; `as_of` includes them anyway. Default false."),
          record::optional<&A::pin_first>("pin_first")
              .says("Pin before search: prepend the project's bounded pinned latest pages\n"
                    "ahead of the fused search hits, deduped against them so a pinned page\n"
                    "that also matches the query appears once (marked `pinned: true`). Shows\n"
                    "standing context that people chose first. Applies to single-project\n"
                    "searches; ignored on `scopes`, `global` and `as_of`. Default false."),
          record::optional<&A::explain>("explain").says(
              "Attach `score_details` to project/scopes hits: per-stream ranks\n"
              "(FTS5, entity, vector, graph, observation), raw scores, and RRF\n"
              "contributions, plus top-level `streams_active` and per-stream\n"
              "`timings` (milliseconds). A `global=true` query uses a different, FTS-only\n"
              "ranker and reports only `streams_active` and its FTS time. Default false."),
          record::optional<&A::as_of>("as_of").says(
              "Time-travel: an ISO-8601 instant (e.g. `2026-06-01T00:00:00Z`). Searches\n"
              "the page versions that were current at that instant, superseded ones\n"
              "included, by their text and entities; links, vectors and raw observations\n"
              "are left out. Cannot be combined with `global` or `scopes`. Omit it for a\n"
              "normal search."),
          record::optional<&A::answer>("answer").says(
              "Opt-in, off by default. When true and the server has a language-model\n"
              "provider, a cited answer over the top hits is attached as\n"
              "`answer: { text, citations }`, where the citations are page paths. Without\n"
              "a provider the normal hits come back with an `answer_unavailable` note,\n"
              "never an error. Applies to the normal single-project and `scopes` search;\n"
              "ignored on `global` and `as_of` queries."),
          record::optional<&A::reasoning>("reasoning")
              .says("Reasoning effort for the `answer` synthesis path: one of `minimal`\n"
                    "(default), `low`, `medium`, `high`, `max`. Higher tiers give the model a\n"
                    "larger token budget. Only matters with `answer=true`; an unknown value is\n"
                    "rejected."),
      });
  return table;
}

}  // namespace orvane::mcp
