/*
 * Tries the default model with one message and reports the time it took together with the size of
 * the reply or the error. Having no model gives 503, a failed call 502, and a stop during the call
 * 503 again.
 */
#include "admin/llm_probe.h"

#include <chrono>

#include "base/text.h"
#include "core/clip.h"
#include "core/sanitize.h"
#include "knowledge/sessions/worker.h"
#include "llm/chains.h"

namespace orvane::admin {

http::Response llm_test(const Services& services, const http::Request& request) {
  llm::Model* const model =
      services.models ? services.models->find(llm::Workload::unspecified) : nullptr;
  if (!model)
    return http::Response::json({{"error",
                                  "this server has no default LLM provider configured; set one in "
                                  "its config and restart it"}},
                                503);

  // A steady clock keeps a change of the system time during the call out of the latency.
  const auto start = std::chrono::steady_clock::now();
  const auto latency_ms = [&] {
    const auto elapsed = std::chrono::steady_clock::now() - start;
    return std::chrono::duration_cast<std::chrono::milliseconds>(elapsed).count();
  };
  try {
    const llm::Completion answer =
        model->complete({.messages = {{llm::Role::user, "ping"}}, .temperature = 0.2f},
                        {.stop = request.gone, .is_awaited = true});
    // The model has just answered, so a paused session worker can go on; a failed call leaves the
    // worker as it is.
    if (services.session_worker) services.session_worker->resume();
    // Of the reply only its length goes out, in code points and not in bytes.
    return http::Response::json({{"ok", true},
                                 {"provider", model->name()},
                                 {"model", answer.model},
                                 {"latency_ms", latency_ms()},
                                 {"reply_chars", text::count_code_points(answer.text)}});
  } catch (const LlmError& error) {
    const bool is_answer = error.kind() == LlmError::Kind::provider;
    // Cleaning comes before cutting, so that it sees the whole text and not a piece that ends at
    // the limit.
    const std::string whole = Sanitizer().clean(is_answer ? error.detail() : error.what());
    std::string message(first_characters(whole, 1024));
    // The dots mark a real cut: 1024 characters go out as they are, 1025 become 1024 and the dots.
    if (message.size() < whole.size()) message += "...";
    // It keeps its default when the error has no status, so the key is in the answer either way.
    json::Value status;
    if (error.status()) status = *error.status();
    return http::Response::json({{"ok", false},
                                 {"provider", model->name()},
                                 {"model", model->model()},
                                 {"latency_ms", latency_ms()},
                                 {"error", message},
                                 {"status", status}},
                                502);
  } catch (const llm::Stopped&) {
    return http::Response::json({{"error", "the server is stopping"}}, 503);
  }
}

}  // namespace orvane::admin
