#include "cli/commands/call.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/terminal.h"
#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "cli/server/mcp_connection.h"

namespace orvane::cli {
namespace {

struct CallArgs {
  std::optional<std::string> tool;
  json::Value arguments;  // null, or an object
};

void read_object(void* member, std::string_view text) {
  json::Value value;
  try {
    value = json::parse(text);
  } catch (const json::ParseError& error) {
    throw std::runtime_error(fmt::format("invalid JSON: {}", error.what()));
  }
  if (!value.is_object()) throw std::runtime_error("expected a JSON object");
  *static_cast<json::Value*>(member) = std::move(value);
}

std::string text_of(const json::Object& result) {
  std::vector<std::string_view> texts;
  if (const json::Value* content = result.if_contains("content"); content && content->is_array())
    for (const json::Value& item : content->get_array())
      if (json::text_of(item, "type") == "text") texts.push_back(json::text_of(item, "text"));
  const std::string text = fmt::format("{}", fmt::join(texts, "\n"));
  const json::Value* structured = result.if_contains("structuredContent");
  return text.empty() && structured ? json::write(*structured) : text;
}

int run_call(const CallArgs& args, Invocation& invocation) {
  const ServerTarget target = server_for_checkout(invocation);
  refuse_unserved(target, invocation.localizer);
  const Url endpoint = mcp_endpoint(target.url());
  http::Headers headers;
  const std::optional<ProjectNames> project = launch_project(invocation, true);
  if (project) say_launch_project(headers, *project, invocation.env);
  mcp::Client server(endpoint, headers, say_who_asks(target.credential),
                     renewal_of(target.credential));
  connect(server, endpoint, "connecting to the MCP endpoint at", target.credential, invocation.localizer);
  if (!args.tool) {
    invocation.print_json(server.list_tools());
    return 0;
  }

  json::Value call = {{"name", *args.tool}};
  if (!args.arguments.is_null()) call.get_object()["arguments"] = args.arguments;
  DefaultProject(server, project).add_to(call);
  const json::Object result = server.request("tools/call", call);
  const std::string text = terminal_safe_text(text_of(result)) + "\n";
  const json::Value* is_error = result.if_contains("isError");
  if (is_error && *is_error == true) {
    fmt::print(stderr, "{}", text);
    return 1;
  }
  write_stdout(text);
  return 0;
}

}  // namespace

Command call_command() {
  return Command::of<CallArgs>(
      "call", run_call,
      {
          positional<&CallArgs::tool>("tool"),
          positional<&CallArgs::arguments>("arguments").read_by(read_object),
      });
}

}  // namespace orvane::cli
