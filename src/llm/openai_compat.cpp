/*
 * Gets text or a JSON object from services that speak OpenAI's protocol but may not know schemas.
 * The configuration is checked before the chat is built, so a bad one fails at construction. For
 * an object, complete_json() first sends the schema as a response format and, if that brings none,
 * asks again with the schema written into the system prompt. wasted_ is kept between calls and
 * ends the first way for services that keep ignoring schemas.
 */
#include "llm/openai_compat.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/log.h"
#include "base/text.h"
#include "llm/answer_text.h"
#include "llm/schema_forms.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_compat{"orvane_llm::openai_compat"};

using Kind = LlmError::Kind;

[[noreturn]] void refuse(std::string text) {
  throw LlmError(Kind::not_configured, std::move(text));
}

// Returns the configuration unchanged or throws.
ProviderConfig checked(ProviderConfig config, bool tells_about_call) {
  if (!config.base_url)
    refuse("openai-compat needs the address of its service: set llm_base_url or LLM_BASE_URL");
  // An optional that is unset doesn't equal true, so only an explicit true is refused.
  if (config.compat_stream == true)
    refuse(
        "ORVANE_LLM_COMPAT_STREAM (llm_compat_stream) must be false or unset: openai-compat Chat "
        "Completions does not support SSE responses");
  // With a session header neither the id nor the metadata is sent, so there is nothing for the
  // user's headers to clash with.
  if (!tells_about_call) return config;
  for (const auto& [name, value] : config.headers) {
    const bool is_id = name == "x-request-id";
    // The metadata names are refused even while the user has that metadata switched off.
    if (!is_id && !std::ranges::count(OpenAiChat::metadata_headers, name)) continue;
    refuse(fmt::format(
        "LLM headers (llm_headers or a profile's headers) must not set {}: the openai-compat "
        "provider {}",
        name,
        is_id
            ? "sends it itself on every chat attempt with the logical operation id"
            : "reserves it for the per-operation request metadata (llm_request_metadata_headers)"));
  }
  return config;
}

}  // namespace

// Needs both a fitting status and a telling text: a 400 with "no such model" is no refusal of
// schemas. True also means that the error has a status, which by_schema() relies on for its log.
bool refuses_schemas(const LlmError& error) {
  if (error.status() != 400 && error.status() != 422 && error.status() != 501) return false;
  const std::string text = text::ascii_lower(error.detail());
  // The last two are for llama.cpp's server, which refuses some schemas and takes others.
  constexpr std::string_view marks[] = {"response_format",   "json_schema", "structured output",
                                        "structured-output", "json schema", "parse grammar"};
  return std::ranges::any_of(marks,
                             [&](std::string_view mark) { return text.find(mark) != text.npos; });
}

// The dialect keeps only a view of session_header, so its characters must outlive this object.
OpenAiCompat::OpenAiCompat(ProviderConfig config, std::string_view session_header)
    : chat_(checked(std::move(config), session_header.empty()),
            {.is_compatible = true,
             .tells_about_call = session_header.empty(),
             .session_header = session_header}) {}

Completion OpenAiCompat::complete(const Request& request, const Call& call) {
  return completion_of(chat_.ask(request, call));
}

JsonCompletion OpenAiCompat::complete_json(const Request& request, const json::Value& schema,
                                           const Call& call) {
  constexpr int most_wasted = 2;  // one may be an accident
  bool is_wasted = false;
  // Once the count has reached the limit, this branch, the only place here that resets it, isn't
  // entered again.
  if (chat_.config().compat_strict && wasted_ < most_wasted)
    if (auto answer = by_schema(request, schema, call, is_wasted)) {
      // Only wasted answers in a row count.
      wasted_ = 0;
      return *std::move(answer);
    }
  JsonCompletion answer = in_words(request, schema, call);
  // Reached only if the words brought an object. If in_words() throws, the count stays, as the
  // fault may not lie with the schema.
  if (is_wasted) ++wasted_;
  return answer;
}

// Returns nothing where asking in words may still help, and throws otherwise. is_wasted tells the
// caller whether an answer was given but was useless; a refused format doesn't count as that.
std::optional<JsonCompletion> OpenAiCompat::by_schema(const Request& request,
                                                      const json::Value& schema, const Call& call,
                                                      bool& is_wasted) {
  try {
    JsonCompletion answer = chat_.ask_by_schema(request, strict_schema(schema), call);
    if (answer.value.is_object()) return answer;
    is_wasted = true;
    log_compat.debug("compat strict: non-object response, falling back to tolerant parser");
  } catch (const LlmError& error) {
    // A model's refusal without text is of the second kind too, so it is asked again in words.
    // Truncated and empty answers are not, and go on to the caller.
    is_wasted = error.kind() == Kind::serde || error.kind() == Kind::unexpected_shape;
    if (is_wasted)
      log_compat.debug("compat strict parse-shape mismatch, falling back to tolerant parser",
                       {{"error", error.class_name()}});
    else if (refuses_schemas(error))
      log_compat.debug("compat endpoint rejected response_format, falling back to tolerant parser",
                       {{"status", *error.status()}});
    else
      throw;
  }
  return std::nullopt;
}

// Takes the request by value because it adds to the system prompt.
JsonCompletion OpenAiCompat::in_words(Request request, const json::Value& schema,
                                      const Call& call) {
  const std::string wish =
      "Return ONE JSON object matching this JSON Schema exactly:\n\n" + json::write(schema);
  // The user's own prompt stays in front: "Be brief." becomes "Be brief.", an empty line and the
  // wish.
  request.system =
      text::is_blank(request.system.value_or("")) ? wish : *request.system + "\n\n" + wish;
  const ChatAnswer answer = chat_.ask(request, call);
  // Cut-off and blank answers throw here, before any search for an object.
  const std::string text = clean_answer(answer.whole_text());
  json::Value whole = json::parse_or_null(text);
  if (whole.is_object()) return {std::move(whole), answer.usage};
  if (auto object = find_object(text)) return {*std::move(object), answer.usage};
  log_compat.debug("no balanced JSON object found", {{"total_len", text.size()}});
  throw LlmError(Kind::unexpected_shape, "openai-compat response did not contain a JSON object");
}

}  // namespace orvane::llm
