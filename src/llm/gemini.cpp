/*
 * Puts questions to Google's `generateContent`, either with an API key or with a Google Cloud
 * account. The constructor checks location and address, so that wrong settings fail before the
 * first question. Each question then goes through `ask`, which builds the body, lets
 * `spare_members_` have it sent and reduces the answer to text, finish reason and usage.
 * `complete` hands that text on as it is, while `complete_json` insists on JSON and turns
 * everything else into an LlmError. With an account, `login_` supplies the token and, where the
 * environment names none, the project.
 */
#include "llm/gemini.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "base/text.h"
#include "llm/answer_text.h"
#include "llm/exchange.h"
#include "llm/model_rules.h"
#include "llm/schema_forms.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_gemini{"orvane_llm::gemini"};

using Kind = LlmError::Kind;

template <class... Values>
[[noreturn]] void refuse(fmt::format_string<Values...> text, Values&&... values) {
  throw LlmError(Kind::not_configured, fmt::format(text, std::forward<Values>(values)...));
}

// --- Where it is ---------------------------------------------------------------------------------

bool has_only(std::string_view text, std::string_view others) {
  // What passes is put into host names and paths as it stands, so slashes, blanks and capitals are
  // kept out: "us-central1" passes with "-" allowed, "US" and "a/b" don't. Empty text fails too,
  // which all_of alone would accept.
  return !text.empty() && std::ranges::all_of(text, [&](char c) {
    return (c >= 'a' && c <= 'z') || (c >= '0' && c <= '9') || others.find(c) != others.npos;
  });
}

// Dots and colons occur in project ids that have a domain in front.
constexpr std::string_view project_characters = "-.:";

std::string location_of(const ProviderConfig& config) {
  // With an API key there is no location, and the two variables may hold anything.
  if (config.kind != ProviderKind::vertex) return "";
  const std::string location = config.env.text("GOOGLE_CLOUD_LOCATION").value_or("global");
  if (!has_only(location, "-"))
    refuse("GOOGLE_CLOUD_LOCATION={} is not a Vertex AI location (e.g. global, us-central1)",
           location);
  // Checked here although only `project` uses it, so that a bad id fails at construction and not
  // at the first question.
  const auto project = config.env.text("GOOGLE_CLOUD_PROJECT");
  if (project && !has_only(*project, project_characters))
    refuse("GOOGLE_CLOUD_PROJECT={} is not a Google Cloud project id", *project);
  return location;
}

std::string base_url_of(const ProviderConfig& config, const std::string& location) {
  // Each default below applies only while the address is still empty, so their order decides: the
  // configured one wins, and the regional pattern comes last because it would take any location.
  // "us-central1" ends up at us-central1-aiplatform.googleapis.com.
  std::string url = config.base_url.value_or("");
  if (url.empty() && config.kind == ProviderKind::gemini)
    url = "https://generativelanguage.googleapis.com";
  if (url.empty() && location == "global") url = "https://aiplatform.googleapis.com";
  // Two of them are whole continents, with names of another kind.
  if (url.empty() && (location == "us" || location == "eu"))
    url = fmt::format("https://aiplatform.{}.rep.googleapis.com", location);
  if (url.empty()) url = fmt::format("https://{}-aiplatform.googleapis.com", location);
  // Called only for its exception: what is no URL is refused at construction.
  parsed_url(url);
  url = text::trim(url);
  while (url.ends_with('/')) url.pop_back();
  // `url` adds the version itself, so one that was configured is taken off: for `vertex`, an
  // address ending in "/v1/" loses first the slash and then "/v1".
  const std::string_view version = config.kind == ProviderKind::gemini ? "/v1beta" : "/v1";
  return url.ends_with(version) ? url.substr(0, url.size() - version.size()) : url;
}

// --- The answer ----------------------------------------------------------------------------------

struct GeminiPart {
  std::optional<std::string> text;
  std::optional<bool> thought;  // not part of the answer

  static const record::Table& table() {
    static const auto table = record::Table::of<GeminiPart>(
        "GeminiResponsePart", {
                                  record::optional<&GeminiPart::text>("text"),
                                  record::optional<&GeminiPart::thought>("thought"),
                              });
    return table;
  }
};

struct GeminiContent {
  std::optional<std::vector<GeminiPart>> parts;

  static const record::Table& table() {
    static const auto table = record::Table::of<GeminiContent>(
        "GeminiCandidateContent", {
                                      record::optional<&GeminiContent::parts>("parts"),
                                  });
    return table;
  }
};

struct GeminiCandidate {
  std::optional<GeminiContent> content;
  std::optional<std::string> finish_reason;

  static const record::Table& table() {
    static const auto table = record::Table::of<GeminiCandidate>(
        "GeminiCandidate", {
                               record::optional<&GeminiCandidate::content>("content"),
                               record::optional<&GeminiCandidate::finish_reason>("finishReason"),
                           });
    return table;
  }
};

struct GeminiResponse {
  std::optional<std::vector<GeminiCandidate>> candidates;
  // Kept as raw JSON because usage_in puts up with counts that it can't read, while a typed member
  // could fail the whole answer.
  json::Value usage;
  std::optional<std::string> model;
  std::optional<json::Value> feedback;  // of a question that was blocked

  static const record::Table& table() {
    using R = GeminiResponse;
    static const auto table =
        record::Table::of<R>("GeminiResponse", {
                                                   record::optional<&R::candidates>("candidates"),
                                                   record::defaulted<&R::usage>("usageMetadata"),
                                                   record::optional<&R::model>("modelVersion"),
                                                   record::optional<&R::feedback>("promptFeedback"),
                                               });
    return table;
  }
};

json::Object said(std::string_view text) {
  return {{"parts", json::Array{json::Object{{"text", text}}}}};
}

}  // namespace

// What `ask` leaves of a response. The finish reason is empty when the service gave none, and
// holds the block reason when the question itself was blocked.
struct Gemini::Answer {
  std::string text;
  std::string model;
  std::string finish_reason;
  std::optional<Usage> usage;
};

Gemini::Gemini(ProviderConfig config)
    : config_(std::move(config)),
      location_(location_of(config_)),
      base_url_(base_url_of(config_, location_)),
      key_(config_),
      login_(config_.env),
      spare_members_{"temperature", "thinkingConfig"} {}

std::string Gemini::project(const std::stop_token& stop) {
  // The environment wins over the credentials file. Its value has been checked in location_of,
  // whereas the one from the file is checked below, before it gets into a path.
  if (const auto chosen = config_.env.text("GOOGLE_CLOUD_PROJECT")) return *chosen;
  const auto found = login_.project(stop);
  const std::string file = login_.file().string();
  if (!found)
    refuse(
        "GOOGLE_CLOUD_PROJECT: the vertex provider needs a Google Cloud project and {} names none",
        file);
  if (!has_only(*found, project_characters))
    refuse("{} names project {}, which is not a Google Cloud project id; set GOOGLE_CLOUD_PROJECT",
           file, *found);
  return *found;
}

Url Gemini::url(const std::stop_token& stop) {
  std::string_view model = config_.model;
  // Both paths below contain "models/" already; a configured "models/x" would have it twice.
  if (model.starts_with("models/")) model.remove_prefix(7);
  const std::string name = percent_encode(model);
  if (config_.kind == ProviderKind::gemini)
    return parsed_url(fmt::format("{}/v1beta/models/{}:generateContent", base_url_, name));
  return parsed_url(
      fmt::format("{}/v1/projects/{}/locations/{}/publishers/google/models/{}:generateContent",
                  base_url_, project(stop), location_, name));
}

Gemini::Answer Gemini::ask(const Request& request, const json::Value& schema, const Call& call) {
  json::Object body;
  json::Array contents;
  for (const Message& message : request.messages) {
    json::Object content = said(message.text);
    // The protocol calls the assistant's side "model". The system text is no message here but has
    // a member of its own.
    content["role"] = message.role == Role::assistant ? "model" : "user";
    contents.push_back(std::move(content));
  }
  body["contents"] = std::move(contents);
  if (request.system) body["systemInstruction"] = said(*request.system);
  json::Object settings{{"maxOutputTokens", request.max_tokens}};
  if (request.temperature) settings["temperature"] = record::to_json(*request.temperature);
  // A budget of 0 turns thinking off.
  if (gemini_can_skip_thoughts(config_.model)) settings["thinkingConfig"] = {{"thinkingBudget", 0}};
  // A null schema means that free text is wanted.
  if (!schema.is_null()) {
    settings["responseMimeType"] = "application/json";
    settings["responseSchema"] = gemini_schema(schema);
  }

  // Built before anything is sent, so a missing project ends the call here.
  const Url url = this->url(call.stop);
  log_gemini.debug(fmt::format("POST {}", name()), {{"url", redact_url(url.text())}});
  const bool has_account = config_.kind == ProviderKind::vertex;
  const auto response = read_answer<GeminiResponse>(
      spare_members_.ask(std::move(settings), [&](const json::Object& sent) {
        // What goes out is what `spare_members_` passes in, not `settings`. The lambda can run
        // repeatedly: this member is overwritten, and the headers are copied and the token fetched
        // anew each time.
        body["generationConfig"] = sent;
        http::Headers headers = config_.headers;
        const std::string key = has_account ? login_.token(http_, call.stop) : key_.get();
        headers.set(has_account ? "authorization" : "x-goog-api-key",
                    has_account ? "Bearer " + key : key);
        try {
          return post_json(http_, url, std::move(headers), body, config_.timeout, call.stop);
        } catch (const LlmError& error) {
          // A 401 means that the token is no longer accepted although its time isn't up.
          // Forgetting it makes the next request for a token fetch a new one; the error itself
          // still goes to the caller.
          if (has_account && error.status() == 401) login_.forget(key, call.stop);
          throw;
        }
      }));

  Answer answer{.text = {}, .model = response.model.value_or(config_.model)};
  answer.usage = usage_in(response.usage, "promptTokenCount", "candidatesTokenCount");
  // Without candidates the text stays empty, and the block reason takes the place of the finish
  // reason, which `complete_json` then reports as a refusal.
  if (!response.candidates || response.candidates->empty()) {
    if (response.feedback) answer.finish_reason = json::text_of(*response.feedback, "blockReason");
    return answer;
  }
  // Only the first candidate is read. Its parts are joined without a separator, since they are
  // pieces of one text: `{"a":` and `1}` give `{"a":1}`. Thoughts are left out, as they would
  // spoil the JSON.
  const GeminiCandidate& first = response.candidates->front();
  answer.finish_reason = first.finish_reason.value_or("");
  if (first.content && first.content->parts)
    for (const GeminiPart& part : *first.content->parts)
      if (!part.thought.value_or(false)) answer.text += part.text.value_or("");
  return answer;
}

Completion Gemini::complete(const Request& request, const Call& call) {
  Answer answer = ask(request, {}, call);
  return {std::move(answer.text), std::move(answer.model), answer.usage};
}

JsonCompletion Gemini::complete_json(const Request& request, const json::Value& schema,
                                     const Call& call) {
  const Answer answer = ask(request, schema, call);
  // Has to come before the search for an object: in a text cut off after `{"a":{"b":1}`, the inner
  // object could be taken for the answer.
  if (answer.finish_reason == "MAX_TOKENS" || answer.finish_reason == "CONTINUATION")
    throw LlmError(Kind::truncated_response, config_.model);
  if (text::is_blank(answer.text)) {
    // An empty text with a reason such as SAFETY is a refusal; with STOP, or without a reason, it
    // is merely an answer without content.
    if (!answer.finish_reason.empty() && answer.finish_reason != "STOP")
      throw LlmError(Kind::unexpected_shape, "the model refused to answer");
    throw LlmError(Kind::unexpected_shape, "gemini response had no candidate text");
  }
  const std::string text = clean_answer(answer.text);
  // The whole text is tried first, and only then an object somewhere within it. A bare `null`
  // can't be told from a failed parse and goes on to the search as well.
  json::Value whole = json::parse_or_null(text);
  if (!whole.is_null()) return {std::move(whole), answer.usage};
  if (auto object = find_object(text)) return {*std::move(object), answer.usage};
  throw LlmError(Kind::unexpected_shape, "the gemini response did not contain a JSON object");
}

}  // namespace orvane::llm
