/*
 * Asks an HTTP service about changes to the wiki, or tells it of them. The constructor checks the
 * settings and reads the header values; `turn` then says whether a call comes before the change,
 * after it or not at all. `ask`, `ask_to_change` and `tell` all go through `call`, which turns a
 * missing answer or a status outside 2xx into an `AdmissionError`. They differ in what becomes of
 * that error and of the answer.
 */
#include "wiki/webhook.h"

#include <fmt/format.h>

#include <algorithm>
#include <chrono>
#include <system_error>

#include "base/files.h"
#include "base/http_redirects.h"
#include "base/log.h"
#include "base/text.h"

namespace orvane {
namespace {

constexpr log::Target log_admission{"orvane_wiki::admission"};

// One MiB, 1048576 bytes. The client gets it as its limit, and the log messages name it.
constexpr std::size_t answer_limit = 1024 * 1024;

// Each part may be missing, and then that part of the page stays as it was.
struct WebhookResponsePage {
  std::optional<json::Value> frontmatter;
  std::optional<std::string> body;

  static const record::Table& table() {
    using P = WebhookResponsePage;
    static const auto table = record::Table::of<P>("WebhookResponsePage", {
        record::optional<&P::frontmatter>("frontmatter"),
        record::optional<&P::body>("body"),
    });
    return table;
  }
};

struct WebhookResponseBody {
  std::optional<WebhookResponsePage> page;

  static const record::Table& table() {
    static const auto table = record::Table::of<WebhookResponseBody>("WebhookResponseBody", {
        record::optional<&WebhookResponseBody::page>("page"),
    });
    return table;
  }
};

// --- Settings ------------------------------------------------------------------------------------

[[noreturn]] void refuse(const WebhookConfig& webhook, std::string_view problem) {
  throw AdmissionError(AdmissionError::Kind::configuration,
                       fmt::format("admission webhook '{}' {}", webhook.name, problem));
}

void check_url(const WebhookConfig& webhook) {
  const std::string url = text::ascii_lower(text::trim(webhook.url));
  if (url.starts_with("http://") || url.starts_with("https://")) return;
  refuse(webhook,
         fmt::format("has unsupported URL scheme '{}'; only http:// and https:// are allowed",
                     webhook.url));
}

// "team/notes" passes; "team", "team/" and "a/b/c" do not. An empty list passes too, and means
// every project to `turn`.
void check_projects(const WebhookConfig& webhook) {
  for (const std::string& entry : webhook.projects) {
    const auto names = text::split(entry, '/');
    if (names.size() != 2 || names[0].empty() || names[1].empty()) {
      refuse(
          webhook,
          fmt::format("has an invalid projects entry '{}'; expected 'workspace/project'", entry));
    }
  }
}

void check_header_name(const WebhookConfig& webhook, const std::string& name) {
  if (!http::is_header_name(name))
    refuse(webhook, fmt::format("has an invalid header name '{}'", name));
  // In small letters, because the name is lowered before it is compared. `http_request` adds two
  // of these itself, and a second value from the settings would contradict it.
  constexpr std::string_view ours[] = {"host", "content-type", "content-length", "x-memory-op"};
  if (std::ranges::count(ours, text::ascii_lower(name)))
    refuse(webhook, fmt::format("may not set the reserved header '{}'", name));
}

// Runs while the webhook is built, so a later change of the file does not reach this object.
// Trimming drops the line break that editors leave at the end. The messages name the file but not
// the value.
std::string header_value(const WebhookConfig& webhook, const WebhookHeader& header) {
  const std::string file = header.value_file.string();
  std::string content;
  try {
    content = files::read(header.value_file);
  } catch (const std::system_error& error) {
    refuse(webhook, fmt::format("cannot read the value of header '{}' from {}: {}", header.name,
                                file, error.code().message()));
  }
  const std::string_view value = text::trim(content);
  if (value.empty())
    refuse(webhook, fmt::format("header '{}' value file {} is empty", header.name, file));
  if (!http::is_header_value(value)) {
    refuse(webhook,
           fmt::format("header '{}' value in {} is not a valid header value", header.name, file));
  }
  return std::string(value);
}

// -------------------------------------------------------------------------------------------------

bool is_outage(int status) {
  // Decides between "unavailable" and "refused" in `call`: 503 is an outage, 403 is a refusal.
  return status == 408 || status == 429 || status >= 500;
}

}  // namespace

Webhook::Webhook(const WebhookConfig& config, const Sanitizer& sanitizer)
    : config_(config), sanitizer_(sanitizer) {
  // Anything wrong in the settings throws here, so no webhook exists with a header half set or a
  // scheme that cannot be called.
  check_url(config);
  check_projects(config);
  for (const WebhookHeader& header : config.headers) {
    check_header_name(config, header.name);
    headers_.set(header.name, header_value(config, header));
  }
}

// The caller's wish to skip comes first, then the events, then the projects. Only a webhook that
// passes all three gets a call.
Webhook::Turn Webhook::turn(const AdmissionContext& context) const {
  if (std::ranges::count(context.skipped_webhooks, config_.name)) {
    log_admission.debug("admission skip (caller opt-out)", {{"webhook", config_.name}});
    return Turn::never;
  }
  if (!std::ranges::count(config_.events, context.op)) return Turn::never;
  const std::string place = context.workspace + "/" + context.project;
  const auto covers = [&](const std::string& entry) {
    // Without a project the place is "team/", which covers the entry "team/notes". Its slash keeps
    // "team2/notes" out.
    return context.project.empty() ? entry.starts_with(place) : entry == place;
  };
  if (!config_.projects.empty() && std::ranges::none_of(config_.projects, covers))
    return Turn::never;
  // A blocking webhook that may not refuse is still not waited for when the operation is a message
  // or handoff: it is told afterwards.
  const bool is_awaited = config_.blocking && (may_refuse() || !is_message_or_handoff(context.op));
  return is_awaited ? Turn::before : Turn::after;
}

// --- Asking --------------------------------------------------------------------------------------

struct Webhook::Answer {
  int status = 0;
  std::string body{};
  // Set when a status came but the body did not arrive whole, so `body` is empty then.
  std::optional<http::ClientError> failure{};  // why the body is not whole
};

void Webhook::ask(const AdmissionRequest& request) const {
  // An empty result is a failure that may be ignored, already logged by `call`. The body of the
  // answer is not looked at.
  if (consult(request, "admission notify")) {
    log_admission.debug("admission notify ok",
                        {{"webhook", config_.name}, {"op", record::name(request.ctx.op)}});
  }
}

// The request changes only after the whole answer has been read and parsed. Each return before
// that leaves the page as the caller made it.
void Webhook::ask_to_change(AdmissionRequest& request) const {
  const std::optional<Answer> answer = consult(request, "admission");
  if (!answer) return;
  // Has to come before the parsing, since a 204 has no body and would be logged as broken JSON.
  if (answer->status == 204) {
    log_admission.debug("admission no-op (204)", {{"webhook", config_.name}});
    return;
  }
  if (answer->failure && answer->failure->kind() == http::ClientError::Kind::too_long) {
    log_admission.warn("admission response exceeds cap; treating as no-op",
                       {{"webhook", config_.name}, {"cap", answer_limit}});
    return;
  }
  if (answer->failure) {
    log_admission.warn("admission response read failed; treating as no-op",
                       {{"webhook", config_.name}, {"error", answer->failure->what()}});
    return;
  }

  std::optional<WebhookResponsePage> page;
  try {
    // With a repeated key it would be unclear which value is meant, so such an answer is treated
    // like one that is not JSON.
    const json::Value body = json::parse(answer->body, json::RepeatedKeys::refused);
    page = record::from_json<WebhookResponseBody>(body).page;
  } catch (const std::runtime_error& error) {
    log_admission.warn("admission response not JSON; treating as no-op",
                       {{"webhook", config_.name}, {"error", without_secrets(error.what())}});
    return;
  }
  if (!page) return;
  // The two parts are replaced separately: an answer with only a `body` keeps the frontmatter of
  // the request.
  if (page->frontmatter) request.page.frontmatter = std::move(*page->frontmatter);
  if (page->body) request.page.body = std::move(*page->body);
  log_admission.debug("admission mutation applied", {{"webhook", config_.name}});
}

void Webhook::tell(const AdmissionRequest& request, std::stop_token stop) const {
  try {
    // Calls directly and not through `consult`, which would throw for a webhook that may refuse.
    call(request, "admission async", stop);
    log_admission.debug("admission async ok",
                        {{"webhook", config_.name}, {"op", record::name(request.ctx.op)}});
  } catch (const std::exception&) {
    // It is in the log, and what was done stays done.
  }
}

std::optional<Webhook::Answer> Webhook::consult(const AdmissionRequest& request,
                                                std::string_view step) const {
  try {
    return call(request, step);
  } catch (const AdmissionError&) {
    // Only here does `may_refuse` decide: either the failure reaches the caller and can stop the
    // change, or it becomes an empty result and the work goes on.
    if (may_refuse()) throw;
    return std::nullopt;
  }
}

Webhook::Answer Webhook::call(const AdmissionRequest& request, std::string_view step,
                              std::stop_token stop) const {
  Answer answer;
  try {
    http::Client client;
    http::Client::Response response = http::send_within_origin(client, http_request(request, stop));
    answer = {response.status, std::move(response.body)};
  } catch (const http::ClientError& error) {
    // Status 0 means that no answer came at all. With any other status the service did answer, and
    // only its body is lost.
    if (error.status() == 0) {
      log_admission.warn(fmt::format("{} request failed", step),
                         {{"webhook", config_.name}, {"error", error.what()}});
      throw AdmissionError(
          AdmissionError::Kind::unavailable,
          fmt::format("admission webhook {} request failed: {}", config_.name, error.what()));
    }
    answer = {error.status(), {}, error};
  }
  // This also returns an answer whose body failed: a 200 with two MiB comes back with `failure`
  // set, which `ask_to_change` has to check before it parses.
  if (answer.status >= 200 && answer.status < 300) return answer;

  const std::string status = http::status_text(answer.status);
  const std::string body = readable(answer);
  log_admission.warn(fmt::format("{} error response", step),
                     {{"webhook", config_.name}, {"status", status}, {"body", body}});
  throw AdmissionError(
      is_outage(answer.status) ? AdmissionError::Kind::unavailable : AdmissionError::Kind::refused,
      fmt::format("admission webhook {} status {}: {}", config_.name, status, body));
}

http::Client::Request Webhook::http_request(const AdmissionRequest& request,
                                            std::stop_token stop) const {
  const std::optional<Url> url = Url::parse(text::trim(config_.url));
  // `check_url` looked only at the scheme, so the rest can still be wrong. `call` catches this
  // like any other failure of the client.
  if (!url) throw http::ClientError(http::ClientError::Kind::other, "the URL cannot be parsed");
  http::Headers headers = headers_;
  headers.add("X-Memory-Op", record::name(request.ctx.op));
  headers.add("Content-Type", "application/json");
  // Keeps the time between 1 ms and 30 s: a setting of 0 becomes 1, and 60000 becomes 30000.
  const auto timeout = std::clamp<std::uint64_t>(config_.timeout_ms, 1, 30'000);
  return {
      .url = *url,
      .method = "POST",
      .headers = std::move(headers),
      .body = json::write(record::to_json(request)),
      .timeout = std::chrono::milliseconds(timeout),
      .body_limit = answer_limit,
      .stop = std::move(stop),
  };
}

// Text for the log and the error message. A body that was not read whole is replaced by the
// reason.
std::string Webhook::readable(const Answer& answer) const {
  if (!answer.failure) return without_secrets(answer.body);
  return answer.failure->kind() == http::ClientError::Kind::too_long
             ? fmt::format("<response body exceeds {} bytes>", answer_limit)
             : fmt::format("<failed to read response body: {}>", answer.failure->what());
}

// The values go out before the sanitizer sees the text, as it need not recognise them as secrets.
// With the header value "abc123", "bad key abc123" becomes "bad key [REDACTED]".
std::string Webhook::without_secrets(std::string_view text) const {
  std::string result = text::to_valid_utf8(text);
  // Pages about an error often show the request, our headers included.
  for (const auto& [name, value] : headers_)
    result = text::replace_all(std::move(result), value, "[REDACTED]");
  return sanitizer_.clean(result);
}

}  // namespace orvane
