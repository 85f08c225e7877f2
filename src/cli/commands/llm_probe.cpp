/*
 * Tests a language model with one request and prints what comes back. With `--server` it calls the
 * server's test route; otherwise it builds a provider on this machine from the settings, the
 * environment and the options, and sends the prompt itself. Text from the outside is made fit for
 * a terminal before it is shown as plain text.
 */
#include "cli/commands/llm_probe.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/log.h"
#include "base/terminal.h"
#include "base/text.h"
#include "cli/agents/own_command.h"
#include "cli/doctor/memory.h"
#include "cli/doctor/servers.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "llm/providers.h"

namespace orvane::cli {
namespace {

constexpr log::Target log_llm_test{"orvane_cli::commands::llm_test"};

struct LlmTestArgs {
  bool server = false;
  std::optional<llm::ProviderKind> provider;
  std::optional<std::string> model;
  std::optional<std::string> prompt;
  bool structured = false;
  std::optional<std::string> base_url;
  std::optional<std::string> api_key;
};

// An absent or empty field is shown as "(unknown)", so the summary line never has a gap.
std::string text_or_unknown(const json::Value& answer, std::string_view name) {
  const std::string_view text = json::text_of(answer, name);
  return text.empty() ? "(unknown)" : terminal_safe_line(text);
}

// The server can't know why it was told of no model, or finds no key: this machine often can.
void say_what_helps(const Invocation& invocation) {
  Findings findings(invocation.localizer, own_command(invocation.globals, invocation.env));
  check_settings(findings, invocation);
  // This runs only after the server has sent an error response, so it did answer, and the check is
  // told so.
  check_memory({.server_answers = true}, findings, invocation);
  for (const Finding& finding : findings.all)
    if (finding.name == "settings-misplaced" || finding.name == "model-without-key")
      finding.print(stderr);
}

int test_server(const Invocation& invocation) {
  ServerClient server = client_for_installation(invocation);
  const json::Value answer = [&] {
    try {
      return server.post_json<json::Value>("/admin/llm-test", json::Value());
    } catch (const std::exception& error) {
      // The hints are for errors that the server itself reported. Without a ServerResponseError in
      // the chain they are left out. Either way the same exception goes on to the caller.
      if (find_in_chain<ServerResponseError>(error)) say_what_helps(invocation);
      throw;
    }
  }();
  const json::Value* latency = json::find(answer, "latency_ms");
  // A latency that is missing, not an integer or negative is shown as 0. For -5 the summary says
  // 0, while the JSON printed after it still has -5.
  const bool is_count = latency && latency->is_int64() && latency->get_int64() >= 0;
  invocation.say("cli-llm-test-server-provider",
                 {{"provider", text_or_unknown(answer, "provider")},
                  {"model", text_or_unknown(answer, "model")},
                  {"latency", fmt::to_string(is_count ? latency->get_int64() : 0)}});
  invocation.print_json(answer);
  return 0;
}

std::shared_ptr<llm::Model> build(const LlmTestArgs& args, const Invocation& invocation) {
  // A copy, because the base address may be dropped below and `invocation.config` has to stay as
  // it is.
  Config config = invocation.config;
  // The address of the configured provider is not where another one's key goes.
  const auto configured =
      record::find<llm::ProviderKind>(text::trim(config.llm_provider.value_or("")));
  // If the settings name one provider with its address and `--provider` names another, the address
  // is dropped here, before global_base_url() looks for one. Where the settings name no known
  // provider, the address is kept.
  if (configured && configured != args.provider) config.llm_base_url.reset();
  // `--base-url` comes first; the settings and the environment are asked only without it.
  const auto base_url =
      args.base_url ? args.base_url : llm::global_base_url(config, invocation.env, *args.provider);
  llm::ProviderConfig provider =
      llm::provider_config(config, invocation.env, *args.provider, args.model, base_url);
  // An empty `--api-key` counts as none. A given one replaces the key and clears the key file, so
  // the two can't compete.
  if (!args.api_key.value_or("").empty()) {
    provider.key = args.api_key;
    provider.key_file.reset();
  }
  return llm::build_model(std::move(provider));
}

// What a service answers is outside text, and may be made for terminals.
[[noreturn]] void report(const LlmError& error, llm::ProviderKind provider) {
  const std::string text = terminal_safe_text(error.what());
  if (provider != llm::ProviderKind::anthropic_oauth || error.status() != 429)
    throw std::runtime_error(text);
  in_context(
      "Anthropic often answers `claude setup-token` tokens with this 429 for any client that is "
      "not Claude Code; it is not a real rate limit. Use `--provider anthropic` with an API key or "
      "an OpenAI-compatible gateway (see docs/language-models.md).",
      [&] { throw std::runtime_error(text); });
  // The lambda above always throws, so this line is there to keep the `[[noreturn]]` promise
  // should control ever get here.
  std::abort();
}

int run(const LlmTestArgs& args, Invocation& invocation) {
  if (args.server) return test_server(invocation);
  // Building has its own error context, which tells a wrong setup from a call that failed.
  const auto model = in_context("building LLM provider", [&] { return build(args, invocation); });
  log_llm_test.info("sending prompt", {{"provider", model->name()}, {"model", model->model()}});
  const llm::Request request{.messages = {{llm::Role::user, *args.prompt}}, .temperature = 0.2f};
  return in_context(
      args.structured ? "calling provider for structured output" : "calling provider", [&] {
        // The catch is inside in_context(), so an error that report() rewrites still gets the
        // context of the call. Only LlmError is rewritten; other exceptions pass unchanged.
        try {
          if (args.structured) {
            // The smallest useful schema: an object with one required string, which {"answer":
            // "hello"} fulfils.
            const json::Value schema = {{"type", "object"},
                                        {"properties", {{"answer", {{"type", "string"}}}}},
                                        {"required", json::Array{"answer"}}};
            const llm::JsonCompletion answer = model->complete_json(request, schema, {});
            invocation.say("cli-llm-test-model", {{"model", model->model()}});
            invocation.print_json(answer.value);
            return 0;
          }
          const llm::Completion answer = model->complete(request, {});
          // Here the model's name comes from the answer, not from the settings as in the
          // structured case, so the two may differ.
          invocation.say("cli-llm-test-model", {{"model", answer.model}});
          if (answer.usage)
            invocation.say("cli-llm-test-usage",
                           {{"input", fmt::to_string(answer.usage->input)},
                            {"output", fmt::to_string(answer.usage->output)}});
          write_stdout(terminal_safe_text(answer.text) + "\n");
          return 0;
        } catch (const LlmError& error) {
          report(error, *args.provider);
        }
      });
}

}  // namespace

Command llm_test_command() {
  // These rules let run() dereference `provider` and `prompt` without a test: both are required
  // unless `--server` is given, and that case returns before they are used.
  return Command::of<LlmTestArgs>(
      "llm-test", run,
      {
          flag<&LlmTestArgs::server>("server").excludes(
              {"provider", "model", "prompt", "structured", "base_url", "api_key"}),
          option<&LlmTestArgs::provider>("provider").required_unless("server"),
          option<&LlmTestArgs::model>("model").required_unless("server"),
          option<&LlmTestArgs::prompt>("prompt").required_unless("server"),
          flag<&LlmTestArgs::structured>("structured"),
          option<&LlmTestArgs::base_url>("base_url"),
          option<&LlmTestArgs::api_key>("api_key").secret(),
      });
}

}  // namespace orvane::cli
