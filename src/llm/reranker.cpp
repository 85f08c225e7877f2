/*
 * Scores how well candidates fit a query, either by asking a language model or with a model on
 * this machine; build_reranker picks one by the configured name. Both shorten query and candidates
 * to the same limits and return one entry per candidate, in the order given. The language model
 * may leave entries empty, while the local one returns all scores or throws. The local one also
 * limits how many searches run at once, splits each among threads and reports its outcome to
 * ProviderHealth. What the rerankers borrow from Chains must outlive them.
 */
#include "llm/reranker.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <fmt/format.h>
#include <future>
#include <mutex>
#include <semaphore>
#include <thread>

#include "base/embedded.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "llm/decisions.h"
#include "llm/local/local_reranker.h"
#include "llm/local_models.h"
#include "llm/structured.h"
#include "llm/token_estimate.h"

namespace orvane::llm {
namespace {

using Kind = LlmError::Kind;

constexpr log::Target log_reranker{"orvane_llm::reranker"};

constexpr std::size_t longest_query = 1000;
constexpr std::size_t longest_title = 200;
constexpr std::size_t longest_text = 600;

// --- By a language model -------------------------------------------------------------------------

struct Judgement {
  // Unsigned, but 0 can still arrive; rerank drops it.
  std::uint64_t candidate;
  float relevance;

  static const record::Table& table() {
    static const auto table = record::Table::of<Judgement>(
        "LlmRerankJudgement",
        {
            record::required<&Judgement::candidate>("candidate")
                .says("1-based index into the candidate list as presented in the prompt.\n"
                      "Indices, not ids: shorter to emit and impossible to hallucinate\n"
                      "into a different project's path."),
            record::required<&Judgement::relevance>("relevance").says("Relevance in `[0, 1]`."),
        });
    return table;
  }
};

struct Judgements {
  std::vector<Judgement> scores;

  static const record::Table& table() {
    static const auto table = record::Table::of<Judgements>(
        "LlmRerankResponse", {
                                 record::required<&Judgements::scores>("scores").says(
                                     "Exactly one judgement per candidate."),
                             });
    return table;
  }
};

class ModelReranker : public Reranker {
 public:
  explicit ModelReranker(Model& model) : model_(model) {}

  std::string_view name() const override { return "llm"; }
  std::string_view model() const override { return model_.model(); }

  // Sends the candidates as a numbered JSON list and puts the answers back by number. A candidate
  // that the model passed over keeps an empty score.
  std::vector<std::optional<float>> rerank(std::string_view query,
                                           const std::vector<RerankCandidate>& candidates,
                                           const std::stop_token& stop) override {
    json::Array numbered;
    for (const RerankCandidate& candidate : candidates) {
      const RerankCandidate seen = shown(candidate);
      // The size before the push plus one: the first candidate gets 1. The id is not sent.
      numbered.push_back(
          {{"candidate", numbered.size() + 1}, {"title", seen.title}, {"text", seen.text}});
    }
    const json::Value question{{"query", shown_query(query)}, {"candidates", std::move(numbered)}};
    const Request request{.system = std::string(embedded::text("llm/prompts/rerank.txt")),
                          .messages = {{Role::user, json::write(question)}},
                          .max_tokens = 4000};
    const auto answer = complete_structured<Judgements>(
        model_, request, {.workload = Workload::rerank, .stop = stop});

    std::vector<std::optional<float>> scores(candidates.size());
    for (const Judgement& judgement : answer.scores) {
      // With three candidates, 0 and 4 are unknown. This check has to come before the index below.
      const bool is_known = judgement.candidate >= 1 && judgement.candidate <= scores.size();
      // Written as a negation so that NaN, which fails every comparison, is dropped too.
      if (!is_known || !(judgement.relevance >= 0 && judgement.relevance <= 1)) continue;
      auto& score = scores[judgement.candidate - 1];
      // When a candidate is judged twice, the first judgement counts.
      if (!score) score = judgement.relevance;
    }
    return scores;
  }

 private:
  Model& model_;
};

// --- On this machine -----------------------------------------------------------------------------

class LocalModelReranker : public Reranker {
 public:
  LocalModelReranker(const std::filesystem::path& directory, ProviderHealth& health)
      : reranker_(directory), health_(health) {}

  std::string_view name() const override { return "local"; }
  std::string_view model() const override { return reranking_model().id; }

  std::vector<std::optional<float>> rerank(std::string_view query,
                                           const std::vector<RerankCandidate>& candidates,
                                           const std::stop_token& stop) override {
    // Needed by score(), which would otherwise have zero threads and divide by that. It also keeps
    // an empty search from waiting for a turn.
    if (candidates.empty()) return {};
    const std::string question = shown_query(query);
    std::vector<std::string> documents;
    std::size_t bytes = 0;
    for (const RerankCandidate& candidate : candidates) {
      documents.push_back(document_of(shown(candidate)));
      // The query counts once for each candidate: 100 bytes of query and three candidates add 300.
      bytes += question.size() + documents.back().size();
    }
    const RerankRecord record(health_, bytes);
    // Stands outside the try: a search that is stopped while waiting leaves without having called
    // record.end().
    const Turn turn(turns_, stop);
    try {
      std::vector<std::optional<float>> scores = score(question, documents, stop);
      record.end();
      return scores;
    } catch (const Stopped&) {
      // Recorded as an error, but the Stopped itself goes on, so that callers can tell it from a
      // failure.
      const LlmError error(Kind::unexpected_shape, "rerank cancelled before completion");
      record.end(&error);
      throw;
    } catch (const std::exception& failure) {
      // Other failures are passed on as an LlmError, the same one that is recorded.
      const LlmError error(Kind::unexpected_shape, describe(failure));
      record.end(&error);
      throw error;
    }
  }

 private:
  // Two searches at once leave the machine some room for other work.
  class Turn {
   public:
    // The semaphore can't wait for a stop token, so the wait is cut into steps of 20 ms with a
    // look at the token after each. If this throws, the destructor does not run, and no turn is
    // given back that was never taken.
    Turn(std::counting_semaphore<>& turns, const std::stop_token& stop) : turns_(turns) {
      while (!turns_.try_acquire_for(std::chrono::milliseconds(20)))
        if (stop.stop_requested()) throw Stopped();
    }
    ~Turn() { turns_.release(); }
    // A copy would give the same turn back twice.
    Turn(const Turn&) = delete;
    Turn& operator=(const Turn&) = delete;

   private:
    std::counting_semaphore<>& turns_;
  };

  // With only one of the two there is no line break to mislead the model with an empty line.
  static std::string document_of(const RerankCandidate& candidate) {
    if (text::is_blank(candidate.title)) return candidate.text;
    if (text::is_blank(candidate.text)) return candidate.title;
    return candidate.title + "\n" + candidate.text;
  }

  // Each thread takes a run of neighbours.
  std::vector<std::optional<float>> score(const std::string& query,
                                          const std::vector<std::string>& documents,
                                          const std::stop_token& stop) const {
    // Half of the hardware threads, from 1 to 4, but no more than there are documents. The lower
    // limit also covers hardware_concurrency() returning 0 when it doesn't know.
    const std::size_t threads = std::min(
        documents.size(), std::clamp<std::size_t>(std::thread::hardware_concurrency() / 2, 1, 4));
    // Rounded up: 10 documents on 4 threads make runs of 3, 3, 3 and 1. 5 documents make runs of
    // 2, 2 and 1, so only three threads start.
    const std::size_t length = (documents.size() + threads - 1) / threads;
    std::vector<std::future<std::vector<float>>> parts;
    // The lambdas refer to locals of this method. That holds even when a part throws, because a
    // future from std::async waits in its destructor for its thread.
    for (std::size_t from = 0; from < documents.size(); from += length)
      parts.push_back(std::async(std::launch::async, [&, from] {
        const std::size_t to = std::min(from + length, documents.size());
        return reranker_.score(query,
                               {documents.begin() + static_cast<std::ptrdiff_t>(from),
                                documents.begin() + static_cast<std::ptrdiff_t>(to)},
                               stop);
      }));
    std::vector<std::optional<float>> scores;
    // Collected in the order of starting, not of finishing, so that each score stays with its
    // document.
    for (auto& part : parts)
      for (const float score : part.get()) scores.emplace_back(score);
    // Too few scores are taken as a stop, since the missing ones could not be matched to their
    // documents.
    if (scores.size() < documents.size()) throw Stopped();
    return scores;
  }

  // Used by several threads at once, within a search and across searches.
  const LocalReranker reranker_;
  ProviderHealth& health_;
  // Three turns from 12 hardware threads on, otherwise two.
  std::counting_semaphore<> turns_{std::thread::hardware_concurrency() >= 12 ? 3 : 2};
};

// -------------------------------------------------------------------------------------------------

[[noreturn]] void refuse(const std::string& text) {
  throw std::runtime_error(text);
}

}  // namespace

// Without an error the run counts as a success. The tokens are an estimate from the bytes, as no
// exact count is at hand.
void RerankRecord::end(const LlmError* error) const {
  using std::chrono::duration_cast, std::chrono::microseconds;
  health_.record_rerank(
      {.elapsed = duration_cast<microseconds>(std::chrono::steady_clock::now() - begin_),
       .estimated_input = tokens_of_bytes(bytes_),
       .error = error});
}

std::string shown_query(std::string_view query) {
  return text::shortened(query, longest_query);
}

// The id stays whole; only the texts are shortened.
RerankCandidate shown(const RerankCandidate& candidate) {
  return {candidate.id, text::shortened(candidate.title, longest_title),
          text::shortened(candidate.text, longest_text)};
}

// Returns null when no reranker is configured. The name is trimmed and lowered first, so ` Local `
// works as well. Settings that don't suffice throw.
std::unique_ptr<Reranker> build_reranker(const Config& config, const ProcessEnv& env,
                                         Chains& models) {
  const std::string kind = text::ascii_lower(text::trim(config.reranker.value_or("")));
  if (kind.empty()) return nullptr;
  if (kind == "llm") {
    Model* const model = models.find(Workload::rerank);
    if (!model)
      refuse("ORVANE_RERANKER=llm requires ORVANE_LLM_PROVIDER or an llm.rerank provider");
    return std::make_unique<ModelReranker>(*model);
  }
  if (kind == "decisions-choice") {
    // Needs the variable itself and the global llm_model: neither an llm.rerank task nor another
    // provider's key counts here.
    const auto key = env.text("OPENAI_API_KEY");
    const std::string_view model =
        text::trim(config.llm_model ? std::string_view(*config.llm_model) : "");
    if (!key || model.empty())
      refuse("ORVANE_RERANKER=decisions-choice requires OPENAI_API_KEY and llm_model");
    if (model.size() > 128) refuse("invalid Decisions configuration");
    return std::make_unique<DecisionsReranker>(std::string(model), *key, models.recorder());
  }
  // The id of the local model is accepted as a name too.
  if (kind == "local" || kind == reranking_model().id) {
    const std::filesystem::path directory = config.data_dir / "models";
    // Outside the try below, so its errors keep their own type; only failures to load become
    // not_configured.
    check_model(directory, reranking_model());
    log_reranker.warn(
        "nobody has published a digest of this model's files: they are used as they are",
        {{"model", reranking_model().id}});
    try {
      return std::make_unique<LocalModelReranker>(directory / reranking_model().directory,
                                                  models.recorder());
    } catch (const std::exception& error) {
      throw LlmError(Kind::not_configured, describe(error));
    }
  }
  refuse(fmt::format(
      "ORVANE_RERANKER={} is not supported (only `llm`, `decisions-choice`, or `local`)", kind));
}

}  // namespace orvane::llm
