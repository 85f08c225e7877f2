#include "llm/cursor.h"

#include <algorithm>
#include <fmt/format.h>
#include <system_error>
#include <thread>

#include "base/child_process.h"
#include "base/files.h"
#include "base/temporary_directory.h"
#include "base/text.h"
#include "llm/answer_text.h"
#include "llm/error.h"
#include "llm/exchange.h"
#include "llm/repeated_text.h"

namespace orvane::llm {
namespace {

namespace fs = std::filesystem;
using Kind = LlmError::Kind;

constexpr std::string_view workspace_name = "orvane-cursor-";

// What the agent needs to run and to find its sign-in. The rest of the server's environment has
// secrets of others.
std::vector<std::string> variables_for_agent(const ProcessEnv& env) {
  constexpr std::string_view names =
      " PATH HOME USER LOGNAME SHELL LANG LANGUAGE TZ TERM TMPDIR TMP TEMP XDG_CONFIG_HOME "
      "XDG_DATA_HOME XDG_CACHE_HOME XDG_STATE_HOME XDG_RUNTIME_DIR DBUS_SESSION_BUS_ADDRESS "
      "HTTP_PROXY HTTPS_PROXY ALL_PROXY NO_PROXY SSL_CERT_FILE SSL_CERT_DIR NODE_EXTRA_CA_CERTS "
      "USERPROFILE APPDATA LOCALAPPDATA PROGRAMDATA SYSTEMROOT WINDIR COMSPEC PATHEXT ";
  std::vector<std::string> result;
  for (const auto& [name, value] : env.variables()) {
    const std::string upper = text::ascii_upper(name);
    const auto begins = [&](std::string_view prefix) {
      return upper.size() > prefix.size() && upper.starts_with(prefix);
    };
    if (names.find(" " + upper + " ") != names.npos || begins("LC_") || begins("CURSOR_"))
      result.push_back(name + "=" + value);
  }
  return result;
}

std::string question_text(const Request& request, const json::Value& schema) {
  std::string text;
  if (request.system) text += "# System\n" + *request.system + "\n\n";
  for (const Message& message : request.messages)
    text += (message.role == Role::user ? "# User\n" : "# Assistant\n") + message.text + "\n\n";
  if (!schema.is_null())
    text += "# Output\nReturn one JSON value matching this schema and nothing else.\n" +
            json::write(schema) + "\n";
  return text;
}

Finished run_agent(const std::vector<std::string>& command, const ProgramOptions& options) {
  for (int attempt = 1;; ++attempt) {
    try {
      return run_program(command, options);
    } catch (const std::system_error& error) {
      // While the agent updates itself its file can't be run for a moment.
      if (error.code() != std::errc::text_file_busy || attempt == 5)
        throw LlmError(Kind::not_configured,
                       fmt::format("cursor agent CLI ({}) failed to start: {}. Install the Cursor "
                                   "agent or set ORVANE_CURSOR_AGENT",
                                   command.front(), error.code().message()));
      std::this_thread::sleep_for(std::chrono::milliseconds(20));
    }
  }
}

}  // namespace

bool is_cursor_question(const fs::path& directory) {
  const std::string name = directory.filename();
  return name.starts_with(workspace_name) && Uuid::parse(name.substr(workspace_name.size()));
}

Cursor::Cursor(ProviderConfig config)
    : config_(std::move(config)),
      program_(config_.env.text("ORVANE_CURSOR_AGENT").value_or("agent")),
      variables_(variables_for_agent(config_.env)) {}

std::string Cursor::run(const Request& request, const json::Value& schema, const Call& call) const {
  constexpr std::size_t most_output = 1024 * 1024, most_errors = 64 * 1024;
  try {
    const TemporaryDirectory workspace(workspace_name);  // prompts hold what sessions said
    const std::string question = question_text(request, schema);
    files::replace(workspace.path() / "request.md", question);
    std::vector<std::string> command = {program_,  "--print",         "--mode",
                                        "ask",     "--output-format", "text",
                                        "--trust", "--workspace",     workspace.path().string()};
    if (config_.model != "default") {
      command.push_back("--model");
      command.push_back(config_.model);
    }
    command.push_back(
        "Read request.md in this workspace and answer it. Reply with only the requested answer. Do "
        "not use tools.");
    const Finished finished = run_agent(command, {.changes = variables_,
                                                  .only_changes = true,
                                                  .directory = workspace.path(),
                                                  .time = config_.timeout,
                                                  .most_output = most_output,
                                                  .most_errors = most_errors,
                                                  .stop = call.stop});
    if (finished.status != 0)
      throw LlmError(
          Kind::provider,
          without_question(excerpt(finished.errors, 500), json::write(json::Value(question))),
          {.failure_class = classify(502, finished.errors),
           .status = static_cast<std::uint16_t>(finished.status)});
    const std::string answer = text::to_valid_utf8(finished.output);
    if (text::is_blank(answer))
      throw LlmError(Kind::unexpected_shape, "cursor agent returned an empty answer");
    return std::string(text::trim(answer));
  } catch (const ProgramEnded& ended) {
    if (ended.reason() == ProgramEnded::Reason::stopped) throw Stopped();
    if (ended.reason() == ProgramEnded::Reason::too_much_output)
      throw LlmError(Kind::unexpected_shape, "cursor agent output exceeded the size cap");
    throw LlmError(Kind::provider, "cursor agent timed out",
                   {.failure_class = FailureClass::transient, .status = 504});
  } catch (const std::system_error& error) {
    throw LlmError(Kind::unexpected_shape, fmt::format("writing cursor prompt: {}", error.what()));
  }
}

Completion Cursor::complete(const Request& request, const Call& call) {
  return {run(request, {}, call), config_.model};
}

JsonCompletion Cursor::complete_json(const Request& request, const json::Value& schema,
                                     const Call& call) {
  return {json_in_answer(run(request, schema, call))};
}

json::Value json_in_answer(std::string_view answer) {
  const std::string text = clean_answer(answer);
  // An answer of null would say nothing, so it may stand for "no JSON" too.
  if (json::Value whole = json::parse_or_null(text); !whole.is_null()) return whole;
  const std::size_t begin = text.find_first_of("[{"), end = text.find_last_of("]}");
  if (begin != text.npos && end != text.npos && begin < end)
    if (json::Value part = json::parse_or_null(text.substr(begin, end + 1 - begin));
        !part.is_null())
      return part;
  if (auto object = find_object(text)) return *std::move(object);
  // Without the answer's own words: they are what somebody's session said.
  throw LlmError(Kind::unexpected_shape, "cursor agent did not return JSON");
}

}  // namespace orvane::llm
