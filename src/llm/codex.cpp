#include "llm/codex.h"

#include <algorithm>
#include <fmt/format.h>
#include <system_error>

#include "base/child_process.h"
#include "base/files.h"
#include "base/text.h"
#include "core/agents/agent.h"
#include "llm/error.h"
#include "llm/token_request.h"

namespace orvane::llm {
namespace {

namespace fs = std::filesystem;

// No message quotes what the file or the program says: both hold tokens.
template <class... Values>
[[noreturn]] void refuse(fmt::format_string<Values...> text, Values&&... values) {
  throw LlmError(LlmError::Kind::auth,
                 fmt::format(text, std::forward<Values>(values)...) +
                     "; run `codex login status` and authenticate Codex again if needed");
}

struct CodexTokens {
  std::string access_token;
  std::string account_id;

  static const record::Table& table() {
    static const auto table = record::Table::of<CodexTokens>(
        "CodexTokens",
        {
            record::required<&CodexTokens::access_token>("access_token").holds_secrets(),
            record::required<&CodexTokens::account_id>("account_id"),
        });
    return table;
  }
};

struct CodexLogin {
  CodexTokens tokens;

  static const record::Table& table() {
    static const auto table = record::Table::of<CodexLogin>(
        "CodexLogin", {
                          record::required<&CodexLogin::tokens>("tokens"),
                      });
    return table;
  }
};

CodexEndpoint::Account read_account(const fs::path& file) {
  std::optional<std::string> text;
  try {
    text = files::read(file);
  } catch (const std::system_error&) {
    refuse(
        "Codex auth file is unavailable at {} (file storage is required; keyring-only and "
        "ephemeral storage are unsupported)",
        file.string());
  }
  CodexLogin login;
  try {
    login = record::from_json<CodexLogin>(json::parse(*text));
  } catch (const std::exception&) {
    refuse("Codex auth file is invalid at {}", file.string());
  }
  const std::string_view token = text::trim(login.tokens.access_token);
  const std::string_view id = text::trim(login.tokens.account_id);
  if (token.empty() || id.empty())
    refuse("Codex auth file requires non-empty tokens.access_token and tokens.account_id");
  return {std::string(token), std::string(id)};
}

fs::path login_file(const ProcessEnv& env) {
  return codex_home.path(env) / "auth.json";
}

// --- The talk ------------------------------------------------------------------------------------

constexpr std::size_t longest_line = 256 * 1024;

void send(Dialogue& codex, json::Object message) {
  json::Object whole{{"jsonrpc", "2.0"}};
  for (const auto& member : message) whole.emplace(member.key(), member.value());
  codex.write(json::write(whole) + "\n");
}

void await_reply(Dialogue& codex, std::int64_t id) {
  for (;;) {
    const auto line = codex.read_line();
    if (!line) refuse("Codex recovery process ended before replying");
    if (line->size() > longest_line) refuse("Codex recovery output exceeded its limit");
    json::Value reply;
    try {
      reply = json::parse(*line);
    } catch (const json::ParseError&) {
      refuse("Codex recovery returned invalid JSON");
    }
    const json::Value* reply_id = json::find(reply, "id");
    if (!reply_id) continue;  // it tells us of something
    if (*reply_id != json::Value(id))
      refuse("Codex recovery returned an unexpected JSON-RPC response id");
    if (json::find(reply, "error")) refuse("Codex recovery returned a JSON-RPC error");
    if (!json::find(reply, "result")) refuse("Codex recovery response did not contain a result");
    return;
  }
}

}  // namespace

Codex::Codex(ProviderConfig config)
    : config_(std::move(config)),
      file_(login_file(config_.env)),
      program_(config_.env.text("ORVANE_CODEX_EXECUTABLE").value_or("codex")),
      endpoint_(config_) {}

void Codex::ask_codex_to_renew(const std::stop_token& stop) const {
  constexpr std::chrono::milliseconds longest = std::chrono::seconds(30);
  try {
    Dialogue codex({program_, "app-server", "--stdio"},
                   {.changes = {"CODEX_HOME=" + file_.parent_path().string()},
                    .time = std::min<std::chrono::milliseconds>(config_.timeout, longest),
                    .most_output = 1024 * 1024,
                    .most_errors = 64 * 1024,
                    .stop = stop});
    send(codex, {{"id", 1},
                 {"method", "initialize"},
                 {"params",
                  {{"clientInfo", {{"name", "orvane"}, {"version", ORVANE_VERSION}}},
                   {"capabilities", json::Object()}}}});
    await_reply(codex, 1);
    send(codex, {{"method", "initialized"}, {"params", json::Object()}});
    send(codex, {{"id", 2}, {"method", "account/read"}, {"params", {{"refreshToken", true}}}});
    await_reply(codex, 2);
  } catch (const ProgramEnded& ended) {
    if (ended.reason() == ProgramEnded::Reason::stopped) throw Stopped();
    if (ended.reason() == ProgramEnded::Reason::out_of_time)
      refuse("Codex authentication recovery timed out");
    refuse("Codex recovery output exceeded its limit");
  } catch (const std::system_error& error) {
    refuse("Could not start `{} app-server --stdio` for recovery ({})", program_,
           error.code().message());
  }
}

CodexEndpoint::Account Codex::renewed(const CodexEndpoint::Account& refused,
                                      const std::stop_token& stop) {
  // Codex renews it by itself whenever it runs.
  const auto latest = [&] { return read_account(file_); };
  if (auto account = latest(); account.token != refused.token) return account;
  const auto guard = lock_unless_stopped(lock_, stop);
  if (auto account = latest(); account.token != refused.token) return account;
  try {
    ask_codex_to_renew(stop);
  } catch (const LlmError&) {
    // It may fail at something else behind that: what it has written counts.
    if (auto account = latest(); account.token != refused.token) return account;
    throw;
  }
  if (auto account = latest(); account.token != refused.token) return account;
  refuse("Codex completed recovery without replacing the access token");
}

responses::Answer Codex::ask(const Request& request, const json::Value& schema, const Call& call) {
  const CodexEndpoint::Account account = read_account(file_);
  try {
    return endpoint_.ask(request, schema, account, call);
  } catch (const LlmError& error) {
    if (error.status() != 401) throw;
  }
  const CodexEndpoint::Account next = renewed(account, call.stop);
  try {
    return endpoint_.ask(request, schema, next, call);
  } catch (const LlmError& error) {
    if (error.status() != 401) throw;
  }
  refuse("Codex authentication was rejected after one recovery attempt");
}

Completion Codex::complete(const Request& request, const Call& call) {
  return ask(request, {}, call).as_text();
}

JsonCompletion Codex::complete_json(const Request& request, const json::Value& schema,
                                    const Call& call) {
  return ask(request, schema, call).as_json();
}

}  // namespace orvane::llm
