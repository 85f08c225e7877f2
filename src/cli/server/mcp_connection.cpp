/*
 * Opens the bridge's MCP session with a server, and tells the server who asks and for which
 * project. mcp_endpoint makes the address, and connect introduces the client, waiting a little for
 * a server that is still starting. say_who_asks and renewal_of return callbacks that set the
 * Authorization header, before a request and after a refusal. launch_project finds the project of
 * the working directory, which say_launch_project puts into headers and DefaultProject into the
 * tool calls that take one.
 */
#include "cli/server/mcp_connection.h"

#include <chrono>
#include <fmt/format.h>
#include <thread>

#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/settings/server_profiles.h"
#include "core/project_names.h"
#include "mcp/fallback_scope.h"
#include "mcp/tool.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_bridge{"orvane_cli::commands::mcp_bridge"};

constexpr auto patience = 3s;
// With `patience` this makes about fifteen attempts where each fails at once.
constexpr auto between_attempts = 200ms;

json::Value introduction() {
  return {{"protocolVersion", "2025-11-25"},
          {"capabilities", json::Object()},
          {"clientInfo", {{"name", "orvane"}, {"version", ORVANE_VERSION}}}};
}

}  // namespace

Url mcp_endpoint(std::string_view server_url) {
  server_url = text::trim(server_url);
  // Without a "?" this is the full length, so the query part below is empty.
  const std::size_t query = std::min(server_url.find('?'), server_url.size());
  std::string_view base = server_url.substr(0, query);
  while (base.ends_with('/')) base.remove_suffix(1);
  const std::optional<Url> url = Url::parse(
      fmt::format("{}{}{}", base, base.ends_with("/mcp") ? "" : "/mcp", server_url.substr(query)));
  // Not quoted: it may hold a password.
  if (!url) throw std::runtime_error("the server URL must look like http://127.0.0.1:49374");
  return *url;
}

mcp::Client::Update say_who_asks(const Credential& credential) {
  // The callback holds its own copy of the credential, but asks for the token anew at each call,
  // as a sign-in's may have changed since.
  return [=](http::Headers& headers) {
    if (credential) headers.set("Authorization", "Bearer " + current_token(credential));
  };
}

mcp::Client::Renewal renewal_of(const Credential& credential) {
  return [=](http::Headers& headers) {
    Credential refused = credential;
    // The copy may be older than what was sent. Compared with that old token, the refused one
    // would look new to renew_refused, and would be sent again as if renewed. No patience: this is
    // only to learn which one it was.
    refused.token = current_token(credential, 0ms);
    if (!renew_refused(refused)) return false;
    headers.set("Authorization", "Bearer " + refused.token);
    return true;
  };
}

json::Object connect(mcp::Client& server, const Url& endpoint, std::string_view doing,
                     const Credential& credential, const Localizer& localizer) {
  const std::string shown_url = redact_url(endpoint.text());
  const auto end = std::chrono::steady_clock::now() + patience;
  for (;; std::this_thread::sleep_for(between_attempts)) {
    try {
      return server.initialize(introduction());
    } catch (const std::exception& error) {
      const auto* failure = dynamic_cast<const http::ClientError*>(&error);
      // Only a failed connection is worth waiting for. Anything else is thrown at once, with the
      // original error nested, and a 401 also says what to do.
      if (!failure || failure->kind() != http::ClientError::Kind::could_not_connect) {
        const auto* answer = dynamic_cast<const mcp::UnexpectedAnswer*>(&error);
        const bool is_refusal = answer && answer->status == 401;
        std::throw_with_nested(
            Context(fmt::format("{} {}{}", doing, shown_url,
                                is_refusal ? ": the server answered 401 Unauthorized: " +
                                                 localizer.text(advice_on_refused(credential))
                                           : "")));
      }
      // Gives up when the next attempt would start too late: from 2.8 seconds on there is no more
      // sleep.
      if (std::chrono::steady_clock::now() + between_attempts >= end) {
        throw std::runtime_error(fmt::format(
            "could not reach the orvane server at {}: {} (gave up after waiting {}s). Check the "
            "server is running (`orvane status`; on a service install, `systemctl --user status "
            "orvane` or the launchd agent) and that this entry points at it: the bridge connects "
            "to `--server-url`, else the configured server (ORVANE_SERVER_URL).",
            shown_url, error.what(), patience.count()));
      }
    }
  }
}

std::optional<ProjectNames> launch_project(const Invocation& invocation, bool is_at_work) {
  const ProcessEnv& env = invocation.env;
  const auto directory = working_directory(env);
  // Where the directory selects a server of its own, no project is told to this one.
  if (!directory || server_for_directory(invocation.config.data_dir, *directory, env))
    return std::nullopt;
  // A project that the checkout itself tells counts whether or not `is_at_work` is set; the
  // directory's name below is only a guess.
  if (auto project = project_of_checkout(*directory, env)) return project;
  // The home and what lies above it are no projects.
  const auto home = env.home();
  // With the home "/home/ana", neither "/home/ana" nor "/home" is a project, while "/home/ana/api"
  // becomes "api". The root has no file name to use.
  if (!is_at_work || !directory->has_filename() || !home || files::is_within(*home, *directory))
    return std::nullopt;
  return ProjectNames{std::string(project_names::default_workspace), directory->filename().string()};
}

void say_launch_project(http::Headers& headers, const ProjectNames& project, const ProcessEnv& env) {
  const std::filesystem::path directory = working_directory(env).value_or("");
  mcp::say_fallback_scope(headers, project.workspace, project.project,
                          project_query(directory, find_event_project(directory, {}, env)) + run_query(env));
}

// `call` holds a tool call's parameters, "name" and "arguments". It stays as it is where no
// project is known or the tool takes none.
void DefaultProject::add_to(json::Value& call) {
  json::Object* params = call.if_object();
  if (!names_ || !params || !is_taken_by(json::text_of(call, "name"))) return;
  json::Value& arguments = (*params)["arguments"];
  // A call without arguments still needs an object to put the project in.
  if (arguments.is_null()) arguments.emplace_object();
  mcp::add_missing_scope(arguments, names_->workspace, names_->project);
}

bool DefaultProject::is_taken_by(std::string_view tool) {
  // Held while the tools are listed, so that calls at the same time cause one listing and share
  // its result.
  const std::lock_guard guard(lock_);
  if (!tools_) {
    try {
      // Filled apart from `tools_`, so a listing that fails midway leaves no partial set behind.
      std::set<std::string, std::less<>> found;
      for (const json::Value& each : server_.list_tools())
        if (each.is_object() && mcp::takes_scope(each.get_object()))
          found.emplace(json::text_of(each, "name"));
      tools_ = std::move(found);
    } catch (const std::exception& error) {
      log_bridge.warn("listing upstream tools for the launch scope failed",
                      {{"error", describe(error)}});
      // The failure is not remembered: this call goes without the project, and the next one lists
      // again.
      return false;
    }
  }
  return tools_->contains(tool);
}

}  // namespace orvane::cli
