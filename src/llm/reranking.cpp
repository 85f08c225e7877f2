/*
 * Asks a reranker for scores and turns failures into an empty list, on which the search keeps its
 * order. scores() turns away calls not worth making, cuts the list and takes a place among the
 * running calls; ask() then sets the deadline, calls the reranker and checks what comes back.
 * Threads share the count of running calls and the Patience, which ask() tells of a timeout and
 * scores() consults before the next call.
 */
#include "llm/reranking.h"

#include <algorithm>

#include "base/error.h"
#include "base/log.h"
#include "llm/deadline.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_reranker{"orvane_llm::reranker"};

constexpr int most_in_flight = 4;

}  // namespace

std::vector<std::optional<float>> Reranking::ask(std::string_view query,
                                                 const std::vector<RerankCandidate>& candidates,
                                                 const std::stop_token& stop) {
  const std::string_view name = reranker_->name(), model = reranker_->model();
  const auto begin = Patience::Clock::now();
  const Deadline deadline(timeout_, stop);
  try {
    auto scores = reranker_->rerank(query, candidates, deadline.token());
    // Counts the usable scores. A missing one or a NaN fails this test just as 1.2 does, and a
    // single bad one drops the whole list, since judged and unjudged pages can't be put in one
    // order.
    const auto scored = std::ranges::count_if(
        scores, [](const auto& score) { return score && *score >= 0 && *score <= 1; });
    if (scored == std::ssize(candidates)) return scores;
    log_reranker.warn("reranker returned incomplete or invalid scores; keeping pre-rerank order",
                      {{"reranker", name},
                       {"model", model},
                       {"scored", scored},
                       {"candidates", candidates.size()}});
  } catch (const Stopped&) {
    // The caller has stopped the search, which says nothing about the reranker: no warning, and
    // Patience is not told.
    if (!deadline.has_passed()) return {};
    patience_.waited_in_vain(begin);
    log_reranker.warn("reranker timed out; keeping pre-rerank order",
                      {{"reranker", name},
                       {"model", model},
                       {"timeout_secs", static_cast<double>(timeout_.count()) / 1000}});
  } catch (const LlmError& error) {
    log_reranker.warn("reranker failed; keeping pre-rerank order",
                      {{"reranker", name},
                       {"model", model},
                       {"error_class", error.class_name()},
                       {"error_status", error.status().value_or(0)}});
  } catch (const std::exception& error) {
    log_reranker.warn("reranker failed; keeping pre-rerank order",
                      {{"reranker", name}, {"model", model}, {"error", describe(error)}});
  }
  return {};
}

std::vector<float> Reranking::scores(std::string_view query,
                                     std::vector<RerankCandidate> candidates,
                                     const std::stop_token& stop) {
  // A single candidate has no order to change.
  if (candidates.size() < 2 || patience_.is_exhausted()) return {};
  if (candidates.size() > most_candidates) candidates.resize(most_candidates);
  // The destructor gives the place back on each way out, also when the call is turned away. While
  // four calls run, a fifth gets number 5 and leaves.
  struct Place {
    std::atomic<int>& taken;
    const int number = ++taken;
    ~Place() { --taken; }
  } const place{in_flight_};
  if (place.number > most_in_flight) {
    log_reranker.debug("reranker concurrency limit reached; keeping pre-rerank order",
                       {{"reranker", reranker_->name()},
                        {"model", reranker_->model()},
                        {"max_in_flight", most_in_flight}});
    return {};
  }
  std::vector<float> scores;
  for (const auto& score : ask(sanitizer_.clean(query), candidates, stop)) scores.push_back(*score);
  return scores;
}

}  // namespace orvane::llm
