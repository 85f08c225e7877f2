// A tool is declared once, in its own file below mcp/tools/:
//
//   struct StatusArgs {
//     std::optional<std::string> project;
//     static const record::Table& table();
//   };
//   json::Value status(const StatusArgs& args, ToolContext& context);
//
//   Tool memory_status() {
//     return Tool::of<StatusArgs>("memory_status", "Memory status", reads, status);
//   }
//
// Its description, which tells agents when and how to call it, stands beside it in memory_status.md: the first
// paragraph is what every model pays for, the second what is told on demand. What the function returns is
// the answer; failures are thrown (mcp/error.h).
#pragma once

#include <functional>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/exact_source.h"
#include "base/given.h"
#include "base/json.h"
#include "mcp/tool_context.h"

namespace orvane::mcp {

// What a call may do. Clients decide by it whether to ask their user first. Whatever does more than reading runs only
// if each of its arguments is known: agents write `id` for `message_id`, and a call without that one means all messages.
struct Effects {
  bool reads_only = false;
  bool destroys = false;
  bool repeats_harmlessly = false;  // a second call with the same arguments changes nothing more
  bool reaches_out = false;         // to language models or webhooks
};
constexpr Effects reads{.reads_only = true, .repeats_harmlessly = true};

// The arguments do not fit their record. Agents are told in the tool's answer, which they read and
// mend.
class BadArguments : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

class Tool {
 public:
  // Where clients are not to see all arguments that are read, `Args::shown()` has the others.
  template <record::Record Args>
  static Tool of(std::string_view name, std::string_view title, Effects effects,
                 json::Value (*run)(const Args&, ToolContext&)) {
    const record::Table* shown = &Args::table();
    if constexpr (requires { Args::shown(); }) shown = &Args::shown();
    return Tool(name, title, effects, *shown,
                [run, source = effects.reads_only ? record::Source::json : record::exact](
                    const json::Value& given, ToolContext& context) {
                  Args args;
                  read_arguments(given, Args::table(), &args, source);
                  return run(args, context);
                });
  }

  std::string_view name() const { return name_; }
  // As clients see it: name, description, schema of the arguments, hints. The brief one has few words.
  const json::Object& definition() const { return definition_; }
  const json::Object& brief_definition() const { return brief_definition_; }
  bool reads_only() const { return effects_.reads_only; }
  bool destroys() const { return effects_.destroys; }

  json::Value run(const json::Value& arguments, ToolContext& context) const {
    return run_(arguments, context);
  }

 private:
  using Run = std::function<json::Value(const json::Value&, ToolContext&)>;

  Tool(std::string_view name, std::string_view title, Effects effects,
       const record::Table& arguments, Run run);
  static void read_arguments(const json::Value& given, const record::Table& table, void* record,
                             record::Source source);

  std::string_view name_;
  json::Object definition_, brief_definition_;
  Effects effects_;
  Run run_;
};

// Takes out of a call's arguments what belongs to no tool. Returns whether the tool shall only explain itself.
bool asks_for_help(json::Value& arguments);

// Whether calls of the tool with this definition can name the project that they are about or come from.
bool takes_scope(const json::Object& definition);

}  // namespace orvane::mcp
