/*
 * Turns one text into a vector of length 1 by asking a web service for it. `embed` cleans the text
 * and gives it to `answer`, which has `question` build the request, posts it and, unless the call
 * is awaited, repeats it after a pause while the service is busy. Google has its own URL, body and
 * answer, so it branches off both where the request is built and where the vector is looked for.
 * Whatever comes back is checked against the configured dimension before it is scaled.
 */
#include "llm/embedding_service.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <utility>

#include "base/digest.h"
#include "base/log.h"
#include "base/pause.h"
#include "base/text.h"
#include "llm/error.h"
#include "llm/exchange.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using Kind = LlmError::Kind;

constexpr log::Target log_embedding{"orvane_llm::embedding"};

// Applied twice: to the caller's text in `embed`, and again when the request is built, because a
// prefix has been put before the text by then.
constexpr std::size_t longest_text = 8000;
// A search goes on without vectors; the back-fill has all the time.
constexpr auto awaited_timeout = 5s;
constexpr auto timeout = 60s;

// Another text before the pages makes other vectors of them.
std::string marked_model(const EmbedderConfig& config) {
  // The mark goes into the name of the vector space alone; requests still carry the plain
  // `config_.model`. A model "m" with a prefix becomes "m+dp1-" and 16 hex digits. The query
  // prefix has no part in it, as it changes no stored vector.
  if (config.document_prefix.empty()) return config.model;
  return config.model + "+dp1-" + digest::sha256_hex(config.document_prefix).substr(0, 16);
}

// How long to wait before retry number `attempt`, the first being 1. Nothing when it is no use.
std::optional<std::chrono::seconds> delay_after(const LlmError& refusal, int attempt,
                                                std::chrono::seconds waited) {
  // A failure without a status compares unequal to both numbers, so timeouts and unreadable
  // answers are not repeated.
  if ((refusal.status() != 429 && refusal.status() != 503) || attempt > 5) return std::nullopt;
  const auto wish = refusal.retry_after();
  // A wish of 1500 ms is rounded up to 2 s, and one of 90 s is cut to 32 s. Without a wish the
  // delays are 2, 4, 8, 16 and 32 s.
  const auto delay = wish ? std::min(std::chrono::ceil<std::chrono::seconds>(*wish), 32s)
                          : std::chrono::seconds(1 << attempt);
  // The five doubled delays add up to exactly 62 s, so they all fit. After one wish of 32 s a
  // second one would make 64 s, and the retries end.
  return waited + delay <= 62s ? std::optional(delay) : std::nullopt;
}

// Such an error is permanent and has no status. It is thrown after `answer` has returned, so it
// starts no retry.
[[noreturn]] void refuse_shape(std::string text) {
  throw LlmError(Kind::unexpected_shape, std::move(text));
}

// {"data": [{"embedding": [...]}]}, of Google {"embedding": {"values": [...]}}
const json::Value* find_vector(const json::Value& answer) {
  if (const json::Value* embedding = json::find(answer, "embedding"))
    return json::find(*embedding, "values");
  const json::Value* data = json::find(answer, "data");
  // Each request carries one text, so the first element is the one wanted. The emptiness check
  // must come before `front()`.
  if (!data || !data->is_array() || data->as_array().empty()) return nullptr;
  return json::find(data->as_array().front(), "embedding");
}

}  // namespace

// The base class is initialised before the members, so `config` is still whole when its kind,
// model and dimension are read.
EmbeddingService::EmbeddingService(EmbedderConfig config)
    : Embedder({std::string(record::name(config.kind)), marked_model(config), config.dimension}),
      config_(std::move(config)) {
  // `config` has been moved from by now; only `config_` may be read here.
  if (config_.copilot) copilot_.emplace(*config_.copilot);
}

EmbeddingService::Question EmbeddingService::ask_google(std::string text, Side side) const {
  std::string_view model = config_.model;
  // The URL below adds "models/" itself, so "models/x" and "x" lead to the same place.
  if (model.starts_with("models/")) model.remove_prefix(7);
  // Its second generation is told in words what the text is for.
  const bool in_words = model.find("embedding-2") != model.npos;
  // Inserted before the text is shortened, so the instruction counts towards `longest_text`.
  // Models told in words get no `taskType` below.
  if (in_words)
    text.insert(0, side == Side::query ? "task: search result | query: " : "title: none | text: ");
  json::Object body{
      {"content", {{"parts", json::Array{{{"text", text::shortened(text, longest_text)}}}}}}};
  if (!in_words) body["taskType"] = side == Side::query ? "RETRIEVAL_QUERY" : "RETRIEVAL_DOCUMENT";
  // `embed` refuses an answer of another length, so the wanted one is always asked for here.
  body["outputDimensionality"] = config_.dimension;

  std::string_view base = config_.base_url;
  if (base.empty()) base = "https://generativelanguage.googleapis.com";
  while (base.ends_with('/')) base.remove_suffix(1);
  Question question{
      parsed_url(fmt::format("{}/v1beta/models/{}:embedContent", base, percent_encode(model))),
      {},
      std::move(body)};
  question.headers.set("x-goog-api-key", config_.key);
  return question;
}

// The prefix goes in first and the shortening follows, so both together keep to `longest_text`.
// `stop` matters only for Copilot, whose access is requested here.
EmbeddingService::Question EmbeddingService::question(std::string_view text, Side side,
                                                      const std::stop_token& stop) {
  std::string whole =
      (side == Side::query ? config_.query_prefix : config_.document_prefix) + std::string(text);
  if (config_.kind == EmbedderKind::google) return ask_google(std::move(whole), side);

  whole = text::shortened(whole, longest_text);
  const bool is_voyage = config_.kind == EmbedderKind::voyage;
  // Voyage gets a list with one text, the others the bare string.
  json::Value input = is_voyage ? json::Value(json::Array{json::Value(whole)}) : json::Value(whole);
  json::Object body{{"input", std::move(input)}, {"model", config_.model}};
  // These models shorten their vectors when asked to.
  if (config_.kind == EmbedderKind::openai && config_.model.starts_with("text-embedding-3"))
    body["dimensions"] = config_.dimension;
  // Copilot's access brings its own URL and headers, so the configured base URL and key are not
  // used.
  if (copilot_) {
    CopilotAccess::Request access = copilot_->request("/embeddings", stop);
    return {std::move(access.url), std::move(access.headers), std::move(body)};
  }
  std::string_view base = config_.base_url;
  if (base.empty()) base = is_voyage ? "https://api.voyageai.com/v1" : "https://api.openai.com/v1";
  Question question{api_url(base, "embeddings"), {}, std::move(body)};
  // Without a key the header is left out altogether, rather than sent as a bare "Bearer ".
  if (!config_.key.empty()) question.headers.set("authorization", "Bearer " + config_.key);
  return question;
}

json::Value EmbeddingService::answer(std::string_view text, Side side, const EmbeddingCall& call) {
  std::chrono::seconds waited{0};
  for (int attempt = 1;; ++attempt) {
    // Built anew for each attempt, so that Copilot's access is requested again after a long pause.
    // It stands outside the `try`: a failure to build the request goes straight to the caller.
    const Question question = this->question(text, side, call.stop);
    try {
      const auto response = post_json(http_, question.url, question.headers, question.body,
                                      call.is_awaited ? awaited_timeout : timeout, call.stop);
      json::Value answer = json_of(response);
      // Some services report failures with a status of success.
      if (const json::Value* error = json::find(answer, "error"); error && !error->is_null())
        throw refusal(response, json::write(question.body), question.headers);
      return answer;
    } catch (const LlmError& error) {
      // An error reported with status 200 lands here too, but gets no delay and is thrown on.
      const auto delay = delay_after(error, attempt, waited);
      if (call.is_awaited || !delay) throw;
      // The status can be read without a check because a delay exists only for 429 and 503.
      log_embedding.debug("embeddings 429/503; retrying", {{"provider", space().provider},
                                                           {"attempt", attempt},
                                                           {"delay", delay->count()},
                                                           {"status", *error.status()}});
      waited += *delay;
      // `Stopped` is no `LlmError`, so callers can tell the end of a call from a failure.
      if (!pause_for(*delay, call.stop)) throw Stopped();
    }
  }
}

std::vector<float> EmbeddingService::embed(std::string_view text, Side side,
                                           const EmbeddingCall& call) {
  // People look for whole error messages, with the token that was refused.
  const json::Value answer =
      this->answer(config_.sanitizer.clean_beginning(text, longest_text), side, call);
  const json::Value* numbers = find_vector(answer);
  if (!numbers || !numbers->is_array()) refuse_shape("the answer has no embedding");
  std::vector<float> vector;
  // Summed as double, since the square of a large float may not fit into a float.
  double squares = 0;
  for (const json::Value& number : numbers->as_array()) {
    if (!number.is_number()) refuse_shape("non-numeric embedding value in the answer");
    vector.push_back(number.to_number<float>());
    squares += double{vector.back()} * vector.back();
  }
  if (vector.size() != config_.dimension)
    refuse_shape(fmt::format("expected dim {}, got {}", config_.dimension, vector.size()));
  // Such a vector is near to nothing, or to everything.
  if (!(squares > 0) || !std::isfinite(squares)) refuse_shape("degenerate embedding norm");
  // Scales to length 1: {3, 4} has squares of 25 and becomes {0.6, 0.8}. The check above also
  // catches NaN, for which `squares > 0` is false; without it this would divide by zero or spread
  // NaN.
  for (float& number : vector) number = static_cast<float>(number / std::sqrt(squares));
  return vector;
}

}  // namespace orvane::llm
