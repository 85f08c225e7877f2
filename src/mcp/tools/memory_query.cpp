/*
 * Searches the stored pages for a question and, if asked to, has a model write an answer from the
 * hits. A plan decides the reach: everywhere, several named projects or a single one. The searches
 * run inside one store read and leave their finds in the members of Query; reranking, choosing and
 * answering follow outside of it, as each step builds on what the one before has left there. Last
 * of all the call notes which pages were shown and, where settings allow, keeps the query for
 * later.
 */
#include <algorithm>
#include <chrono>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/agent_kind.h"
#include "core/match_snippet.h"
#include "core/project_names.h"
#include "core/sanitize.h"
#include "knowledge/meaning.h"
#include "knowledge/ranked_search.h"
#include "llm/chains.h"
#include "llm/deadline.h"
#include "llm/reranking.h"
#include "llm/structured.h"
#include "mcp/query_answer.h"
#include "mcp/query_args.h"
#include "mcp/tools.h"
#include "store/learning/profile.h"
#include "store/search/observation_search.h"
#include "store/search/retrieval_history.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {
namespace {

constexpr log::Target log_server{"orvane_mcp::server"};

// Counts the names as given, before duplicates are dropped: 26 entries for the same project are
// refused as well.
constexpr std::size_t most_scopes = 25;
constexpr std::int64_t most_pinned = 10;  // and at most every other hit: the rest is what was asked for
// Of the first hit's rank. What fits less is read in vain: among 1,300 questions none was answered by it, and every
// sixth hit was of that kind.
constexpr double least_rank = 0.2;
// Of a preference that has no word of the question. Among a few of them some is always the nearest, and every search in every
// project would bring it: from here on, four of five wrong ones stay away and nine of ten right ones come.
constexpr double least_cosine = 0.2;
// In bytes, applied to the cleaned query and only for the history.
constexpr std::size_t longest_kept_query = 4096;
// Entries kept per session when the configuration names no number.
constexpr std::int64_t usual_history = 500;
constexpr std::size_t longest_answer = 32'000;  // more than any model is allowed to write

// One call on its way from the question to the answer.
class Query {
 public:
  // plan_ is made from the parameters and begin_ is declared before it, so the time spent planning
  // counts towards the call.
  Query(const QueryArgs& args, ToolContext& context)
      : args_(args),
        context_(context),
        plan_(plan_query(args, context)),
        reader_(context.reader()) {}

  // The order matters: choosing fills answer_.hits, the model is shown those hits, and remembering
  // records them together with the time taken by all of it.
  json::Value run() {
    // Adding the meaning comes before the read, so that the store is not held meanwhile. A search
    // everywhere goes without it.
    if (context_.meaning && plan_.reach != Reach::everywhere)
      context_.meaning->add_to(plan_.query, context_.stop);
    context_.store.read([&](db::Connection& db) {
      switch (plan_.reach) {
        case Reach::everywhere:
          return search_everywhere(db);
        case Reach::several_projects:
          return search_projects(db, named_projects(db));
        case Reach::one_project:
          return search_project(db);
      }
    });
    if (plan_.reach != Reach::everywhere) choose_hits();
    if (args_.answer.value_or(false)) answer();
    remember();
    return record::to_json(answer_);
  }

 private:
  // These hits go straight into the answer and bypass found_, which is why run skips choose_hits
  // for this reach. Each hit brings its own scope, from which the names of workspace and project
  // are looked up.
  void search_everywhere(db::Connection& db) {
    const PageResults results = page_search::everywhere(db, plan_.query, reader_, context_.config);
    for (const PageHit& hit : results.hits) {
      const auto project = projects::require(db, hit.scope);
      answer_.global_hits.push_back({project.workspace_name, project.name, hit.path, hit.title,
                                     snippet_html(hit.snippet), hit.rank, hit.trust});
    }
    explain(results);
  }

  // Returns each project once, in the order of first mention, however often it is named. named_ is
  // filled alongside, so that choose_hits can label a hit with the names of its project.
  std::vector<Scope> named_projects(db::Connection& db) {
    if (args_.scopes.size() > most_scopes)
      throw ScopeError(ScopeError::Kind::too_many_scopes, most_scopes);
    std::vector<Scope> projects;
    for (const ProjectArg& named : args_.scopes) {
      ResolvedScope scope = scope::by_names(db, named.workspace, named.project, context_.viewer, Access::read);
      if (std::ranges::count(projects, scope.ids) > 0) continue;
      projects.push_back(scope.ids);
      named_.push_back(std::move(scope));
    }
    return projects;
  }

  // Sets project_, on which the shared searches, the model's call scope and the history all
  // depend; for the other reaches it stays empty.
  void search_project(db::Connection& db) {
    project_ = scope_to_read(db, args_, context_);
    const auto defaults = project_settings::retrieval_defaults(db, project_->ids.project, reader_.sessions.owner);
    // The limit from the plan is replaced, because the project's own defaults are known only now.
    // It must happen before the first search and before the number of pinned pages is worked out.
    plan_.query.limit = result_limit(args_.limit, context_.config, defaults);
    search_projects(db, {project_->ids}, defaults);
    // A question about the past ends with the project's own pages: no hint, no shared scopes and
    // no pinned pages.
    if (plan_.query.as_of) return;
    // "decisions" is no kind: an empty answer would say that nothing was decided.
    if (plan_.has_filter && pages::recent(db, project_->ids, reader_, plan_.query.filter, 1).empty())
      answer_.hint = "no page here has what kind, tier, path_prefix and tag ask for together: search without them";
    search_shared(db, scope::global(), "global");
    search_profile(db);
    // Half of the limit, rounded up, and no more than most_pinned: a limit of 5 allows 3 pinned
    // pages, a limit of 40 allows 10.
    if (args_.pin_first.value_or(false))
      pinned_ = pages::recent_pinned(db, project_->ids, reader_, plan_.query.filter,
                                     std::min((plan_.query.limit + 1) / 2, most_pinned));
  }

  // Fills found_ for one project or several. Raw observations are only a fallback for when no page
  // matched, and only if neither a filter nor as_of is in play.
  void search_projects(db::Connection& db, const std::vector<Scope>& projects,
                       const project_settings::RetrievalDefaults& defaults = {}) {
    // Without a floor nothing is filtered by relevance later on, so questions with as_of are never
    // cut that way.
    if (!plan_.query.as_of) floor_ = relevance_floor(args_, context_.config, defaults);
    // A copy, because plan_.query.limit must keep what the caller is to get: with a limit of 10
    // the reranker may be given llm::most_candidates hits, and choose_hits still stops at 10.
    PageQuery query = plan_.query;
    // The reranker may find the best of them far behind.
    if (is_reranked()) query.limit = std::max<std::int64_t>(query.limit, llm::most_candidates);
    PageResults results = page_search::in_projects(db, projects, query, reader_, context_.config);
    found_ = std::move(results.hits);
    explain(results);
    // Observations know nothing of kinds and tags.
    if (results.has_match || plan_.has_filter || plan_.query.as_of) return;
    for (const Scope& project : projects) add_raw_hits(db, project);
  }

  // The limit covers all projects together. If it is 10 and the first project yields 7, the second
  // can add 3, so projects named earlier take precedence.
  void add_raw_hits(db::Connection& db, const Scope& project) {
    for (const auto& hit :
         observation_search::in_project(db, project, plan_.query, reader_, context_.config)) {
      if (std::ssize(answer_.raw_hits) == plan_.query.limit) return;
      answer_.raw_hits.push_back({hit.id.text(), hit.kind, hit.title, snippet_html(hit.snippet),
                                  hit.rank, rfc3339(hit.created_at)});
    }
  }

  // What holds for every project.
  void search_shared(db::Connection& db, const scope::FullName& name, std::string_view kind) {
    const auto shared = scope::find(db, name, context_.viewer, Access::read);
    // The scope may not exist, or may be the very project that was just searched; its hits would
    // then appear twice.
    if (!shared || shared->ids == project_->ids) return;
    for (const PageHit& hit :
         page_search::in_projects(db, {shared->ids}, plan_.query, reader_, context_.config).hits) {
      // A hit found by word or by entity stays however small its cosine is. Among the rest, one
      // with a cosine of 0.15 is dropped, while one without any cosine counts as 1 and stays.
      if (!hit.details.fts_rank && !hit.details.entity_rank && hit.details.cosine.value_or(1) < least_cosine) continue;
      SearchHit& shown = answer_.global_scope_hits.emplace_back(SearchHit::of(hit));
      shown.workspace = shared->workspace;
      shown.project = shared->project;
      shown.scope = kind;
    }
  }

  // The profile only adds to the answer. If its scope cannot be resolved, that is logged and the
  // hits found so far are kept.
  void search_profile(db::Connection& db) {
    if (!project_settings::profile_participation(db, project_->ids.project, reader_.sessions.owner).consumes) return;
    try {
      const auto name = profile_scope(db, context_.config, context_.viewer, project_->workspace);
      // A profile that lives in the global project has been covered by the search of the global
      // scope.
      const bool is_searched = name && name->project == project_names::global;
      if (name && !is_searched) search_shared(db, *name, "profile");
    } catch (const ScopeError& error) {
      log_server.warn("could not resolve the profile scope; skipping its hits",
                      {{"error", describe(error)}});
    }
  }

  // --- Outside of the database: models take their time -------------------------------------------

  bool is_reranked() const { return context_.reranking && !plan_.query.as_of; }

  // Turns found_ and pinned_ into the hits of the answer. Filtering comes first, while found_
  // still has all candidates; pinned pages are placed next and take up part of the limit, and the
  // found ones fill the rest.
  void choose_hits() {
    if (is_reranked())
      rerank();
    else if (floor_ && !found_.empty())
      answer_.relevance_filter_unavailable =
          "min_relevance could not be applied: the server's reranker does not work, and its log "
          "says why; the hits are returned unfiltered in fused order";
    // Whoever says how many wants them all.
    if (!is_reranked() && !args_.limit && !found_.empty())
      std::erase_if(found_, [least = least_rank * found_.front().rank](const PageHit& hit) { return hit.rank > least; });
    const auto limit = static_cast<std::size_t>(plan_.query.limit);
    for (const pages::Preview& page : pinned_) {
      answer_.hits.push_back(SearchHit::of(page));
      answer_.hits.back().pinned = true;
    }
    for (const PageHit& hit : found_) {
      if (answer_.hits.size() >= limit) break;
      // A pinned page that was also found is shown once, in its pinned place.
      if (std::ranges::count(answer_.hits, hit.id.text(), &SearchHit::id) > 0) continue;
      SearchHit& shown = answer_.hits.emplace_back(SearchHit::of(hit));
      // named_ is filled only when several projects were named. For a single project nothing
      // matches, and the hit goes without these labels.
      if (const auto named = std::ranges::find(named_, hit.scope, &ResolvedScope::ids); named != named_.end()) {
        shown.workspace = named->workspace;
        shown.project = named->project;
      }
      if (args_.explain.value_or(false) && !plan_.query.as_of) shown.score_details = hit.details;
    }
  }

  // Lets the reranker score found_ in place and then applies the floor, if there is one. The time
  // is noted only if explain has put timings into the answer beforehand.
  void rerank() {
    const auto begin = std::chrono::steady_clock::now();
    const std::size_t judged = knowledge::judge(found_, plan_.query.text, *context_.reranking, context_.stop);
    const std::chrono::duration<double, std::milli> taken = std::chrono::steady_clock::now() - begin;
    if (answer_.timings) answer_.timings->rerank_ms = taken.count();
    if (!floor_) return;
    // As soon as one hit was scored, those without a score fall away too, since nothing shows that
    // they reach the floor. If none was scored, the same rule would empty the whole list, so the
    // hits stay and the answer says that they are unfiltered.
    if (judged > 0) {
      std::erase_if(found_, [&](const PageHit& hit) {
        return !hit.details.rerank_score || *hit.details.rerank_score < *floor_;
      });
    } else if (!found_.empty()) {
      answer_.relevance_filter_unavailable =
          "min_relevance could not be applied: the reranker scored no hit this query (a transient "
          "rerank failure, or too few candidates to rank); the hits are returned unfiltered in "
          "fused order";
    }
  }

  // Failing here costs the caller only the written answer: the hits are already in place, and
  // answer_unavailable gives the reason. Only a stop that did not come from the deadline leaves
  // this method as an exception.
  void answer() {
    const auto unavailable = [&](std::string why) { answer_.answer_unavailable = std::move(why); };
    if (plan_.reach == Reach::everywhere)
      return unavailable("answer synthesis is not supported for global (cross-project) queries");
    if (plan_.query.as_of)
      return unavailable("answer synthesis is not supported for as_of (time-travel) queries");
    llm::Model* const model =
        context_.models ? context_.models->find(llm::Workload::query_answer) : nullptr;
    if (!model)
      return unavailable(
          "no LLM provider configured on the server; returning hits without a "
          "synthesized answer");
    const AnswerPrompt prompt =
        answer_prompt(args_.query, snippets(), args_.reasoning.value_or(ReasoningTier::minimal),
                      context_.config.query_answer.max_context_tokens);
    // Set before the check for a request, so that the caller also sees the context when the budget
    // left no room for evidence.
    answer_.answer_context = prompt.context;
    if (!prompt.request)
      return unavailable(
          "answer context budget leaves no meaningful evidence; returning hits "
          "without an answer");
    // The search has used up part of longest_call, and the model gets what remains, so that both
    // together keep to one limit.
    const auto passed = std::chrono::duration_cast<std::chrono::milliseconds>(
        std::chrono::steady_clock::now() - begin_);
    const llm::Deadline deadline(longest_call - passed, context_.stop);
    try {
      const llm::CallScope scope =
          project_ ? llm::CallScope{project_->workspace, project_->project} : llm::CallScope{};
      // The model's text is not taken as it comes: checked compares the citations with the
      // evidence in the prompt and yields nothing if they do not fit.
      auto answer = prompt.checked(llm::complete_structured<AnswerSynthesis>(
          *model, *prompt.request,
          {.workload = llm::Workload::query_answer, .scope = scope, .stop = deadline.token()}));
      if (!answer)
        return unavailable(
            "answer citations did not identify unambiguous supplied evidence; "
            "returning hits without an answer");
      if (text::is_blank(answer->answer))
        return unavailable("the model's answer is empty; returning hits without an answer");
      answer_.answer = {text::shortened(answer->answer, longest_answer),
                        std::move(answer->citations)};
    } catch (const llm::Stopped&) {
      // Stopped has two causes. If the deadline has passed, the hits are still wanted; otherwise
      // the call itself was stopped and the exception has to travel on.
      if (!deadline.has_passed()) throw;
      unavailable("the model took too long; returning hits without an answer");
    } catch (const LlmError& error) {
      const std::string label = failure_label(error.class_name(), error.status());
      log_server.warn("memory_query answer synthesis failed; returning hits without an answer " +
                      label);
      unavailable("answer synthesis failed: " + label);
    }
  }

  // Takes the project's hits first and the shared ones after them, in the order shown. Hit ids
  // must be the text of a UUID, as they are turned back into one here.
  std::vector<Snippet> snippets() const {
    std::vector<Snippet> snippets;
    std::vector<Uuid> pages;
    for (const auto* hits : {&answer_.hits, &answer_.global_scope_hits})
      for (const SearchHit& hit : *hits) {
        pages.push_back(*Uuid::parse(hit.id));
        snippets.push_back(
            {pages.back(), hit.path, hit.title, snippet_text(hit.snippet, "", ""), hit.superseded});
      }
    // One read fetches the evidence for all pages. A page for which none comes back keeps its
    // snippet and simply goes without.
    const auto evidence =
        context_.store.read([&](db::Connection& db) { return answer_evidence(db, pages); });
    for (Snippet& snippet : snippets)
      if (const auto known = evidence.find(snippet.id); known != evidence.end())
        snippet.evidence = known->second;
    return snippets;
  }

  // sources_ is set even if no explanation was asked for, because the history records it. Setting
  // timings here is also what makes rerank report its own.
  void explain(const PageResults& results) {
    sources_ = fmt::to_string(fmt::join(results.sources, ","));
    if (!args_.explain.value_or(false)) return;
    answer_.streams_active.emplace(results.sources.begin(), results.sources.end());
    if (!plan_.query.as_of) answer_.timings = results.times;
  }

  // --- Afterwards --------------------------------------------------------------------------------

  void remember() const {
    if (plan_.reach == Reach::everywhere || plan_.query.as_of) return;
    std::vector<Uuid> pages;
    for (const auto* hits : {&answer_.hits, &answer_.global_scope_hits})
      for (const SearchHit& hit : *hits) pages.push_back(*Uuid::parse(hit.id));
    // Takes place for one project and for several alike; what follows needs a single project.
    context_.notes.shown(pages, context_.key);
    const RetrievalSettings& settings = context_.config.retrieval;
    const bool keeps_history = settings.record_history && context_.caller.actor.session_id;
    // The query is passed on if there is a history to keep or if earlier queries carry weight in
    // the ranking. With neither, it is not even cleaned.
    if (!project_ || (!keeps_history && settings.query_signal_weight <= 0)) return;
    // People look for passwords, too.
    const std::string clean = context_.sanitizer.clean(args_.query);
    context_.notes.searched(context_.key, project_->ids, clean, {pages.begin(), pages.end()});
    if (keeps_history) keep_history(clean);
  }

  // Builds the whole entry first and hands it to a named write, whose failure has a message of its
  // own. Only answer_.hits are recorded, not those from the shared scopes.
  void keep_history(std::string_view clean) const {
    retrieval_history::Entry entry{
        .query = std::string(text::trim(text::first_bytes(clean, longest_kept_query))),
        .source = sources_,
        .result_limit = static_cast<std::uint32_t>(plan_.query.limit),
        .min_relevance = floor_,
        .filters = filters(),
        .duration_us = std::chrono::duration_cast<std::chrono::microseconds>(
                           std::chrono::steady_clock::now() - begin_)
                           .count(),
        .notice = answer_.relevance_filter_unavailable};
    // A query of which nothing is left after cleaning and trimming makes no entry.
    if (entry.query.empty()) return;
    for (const SearchHit& hit : answer_.hits) {
      entry.hits.push_back({.page_path = hit.path, .page_version = hit.id});
      const auto found =
          std::ranges::find(found_, hit.id, [](const PageHit& f) { return f.id.text(); });
      // A pinned page that was not found by the search has no counterpart in found_ and is
      // recorded without a relevance.
      if (found != found_.end()) entry.hits.back().relevance = found->details.rerank_score;
      if (hit.score_details)
        entry.hits.back().explanation = json::write(record::to_json(*hit.score_details));
    }
    const auto most =
        context_.config.retrieval.history_retention_per_session.value_or(usual_history);
    // Everything that the function uses is captured by value, since it must not depend on this
    // Query still being there when it runs.
    context_.notes.write("record_retrieval_history", "recording retrieval history failed",
                         [=, scope = project_->ids, own = *context_.caller.actor.session_id,
                          who = context_.reader().sessions](db::Connection& db) {
                           retrieval_history::record(db, scope, sessions::id_for(db, own, who), entry,
                                                     static_cast<std::int64_t>(most));
                         });
  }

  // Records only the filters that were set: a kind of "notes" alone gives {"kind":"notes"}. With
  // none set the result is empty and not "{}".
  std::optional<std::string> filters() const {
    json::Object filters;
    const pages::Filter& filter = plan_.query.filter;
    const auto add = [&](std::string_view name, const std::optional<std::string>& value) {
      if (value) filters[name] = *value;
    };
    add("kind", filter.kind);
    add("tier", filter.tier);
    add("path_prefix", filter.path_prefix);
    add("tag", filter.tag);
    if (plan_.query.includes_expired) filters["include_expired"] = true;
    if (plan_.query.includes_superseded) filters["include_superseded"] = true;
    return filters.empty() ? std::nullopt : std::optional(json::write(filters));
  }

  // Declared first and therefore initialised first; the deadline and the recorded duration both
  // count from here.
  const std::chrono::steady_clock::time_point begin_ = std::chrono::steady_clock::now();
  const QueryArgs& args_;
  ToolContext& context_;
  // Not constant: run adds the meaning to its query, and search_project replaces its limit.
  QueryPlan plan_;
  const Reader reader_;
  std::optional<ResolvedScope> project_;  // if it is one
  std::vector<ResolvedScope> named_;      // several: hits say which
  // Empty means that no floor applies, which is different from a floor of 0: that one still drops
  // hits without a score.
  std::optional<float> floor_;
  // Candidates in ranked order, possibly more than the limit. The history looks up rerank scores
  // here, so they have to outlast choose_hits.
  std::vector<PageHit> found_;
  std::vector<pages::Preview> pinned_;
  std::string sources_;
  QueryAnswer answer_;
};

json::Value query(const QueryArgs& args, ToolContext& context) {
  return Query(args, context).run();
}

}  // namespace

Tool memory_query() {
  constexpr Effects effects{.reads_only = true, .repeats_harmlessly = true, .reaches_out = true};
  return Tool::of<QueryArgs>("memory_query", "Search memory", effects, query);
}

}  // namespace orvane::mcp
