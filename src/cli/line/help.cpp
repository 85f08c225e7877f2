#include "cli/line/help.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/text.h"
#include "cli/line/commands.h"

namespace orvane::cli {
namespace {

std::string usage_of(const Command& command, std::string_view id) {
  return std::ranges::find(command.arguments, id, &Argument::id)->usage();
}

// Where the texts of options begin in the short form; a longer option stands on a line of its own.
constexpr std::size_t widest_label = 34;
constexpr std::size_t widest_line = 100;

struct Row {
  std::string label;
  std::string text;
};

// "cli-help-root-server-add" for {server, add}.
std::string text_id(const CommandPath& path) {
  std::string id = "cli-help-root";
  if (!path.empty() && !path.back()->original.empty()) return fmt::format("{}-{}", id, path.back()->original);
  for (const Command* command : path) id += "-" + std::string(command->name);
  return id;
}
std::string text_id(const CommandPath& path, const Argument& argument) {
  return text_id(path) + "-" + text::replace_all(std::string(argument.id), "_", "-");
}

std::string section(std::string_view heading, const std::vector<Row>& rows, bool in_full,
                    std::size_t width) {
  if (rows.empty()) return {};
  std::size_t column = 0;
  for (const Row& row : rows) {
    if (row.label.size() <= widest_label) column = std::max(column, row.label.size() + 2);
  }
  std::string result = fmt::format("\n{}:\n", heading);
  for (const Row& row : rows) {
    if (in_full) {
      result += fmt::format("  {}\n          {}\n\n", row.label, text::wrapped(row.text, width, 10));
    } else if (row.label.size() > widest_label) {
      result += fmt::format("  {}\n{:{}}{}\n", row.label, "", column + 2,
                            text::wrapped(row.text, width, column + 2));
    } else {
      result += fmt::format("  {:{}}{}\n", row.label, column, text::wrapped(row.text, width, column + 2));
    }
  }
  if (in_full) result.pop_back();
  return result;
}

std::string label_of(const Argument& argument) {
  if (argument.kind == Argument::Kind::positional) return argument.usage();
  std::string usage = argument.usage();
  if (argument.shows_other_flag)
    usage.insert(argument.flag().size(), fmt::format(", {}", argument.other_flag));
  return (argument.short_name ? fmt::format("-{}, ", argument.short_name) : "    ") + usage;
}

// The values of a list, each with its help where there is one.
std::string describe_values(const record::Names& names, bool in_full, const Localizer& localizer) {
  std::vector<std::string_view> values;
  std::string lines;
  bool is_described = false;
  for (const record::Name& name : names.all()) {
    values.push_back(name.name);
    is_described |= !name.says.empty();
    lines += fmt::format("\n- {}{}{}", name.name, name.says.empty() ? "" : ": ", localizer.diagnostic(name.says));
  }
  return in_full && is_described ? "\n" + lines : fmt::format(" [{}]", fmt::join(values, ", "));
}

// The help of one argument, with what the declaration itself tells.
std::string describe(const Argument& argument, const CommandPath& path, const void* defaults,
                     bool in_full, const Localizer& localizer) {
  std::optional<std::string> text;
  if (in_full) text = localizer.find(text_id(path, argument) + "-long-help");
  std::string result = text ? *text : about(path, argument, localizer);

  const record::Type& type = argument.type();
  if (defaults && !argument.needed && argument.kind == Argument::Kind::option && !argument.add) {
    const void* member = argument.at(const_cast<void*>(defaults));
    const json::Value value = type.write(member);
    const std::string shown = value.is_string() ? std::string(value.get_string()) : json::write(value);
    if (!value.is_null() && !shown.empty())
      result += fmt::format(" [{}]", localizer.text("cli-help-default", {{"value", shown}}));
  }
  if (!argument.environment.empty()) result += fmt::format(" [{}]", argument.environment);
  if (const record::Names* names = type.names())
    result += describe_values(*names, in_full, localizer);
  return result;
}

std::vector<Row> command_rows(const CommandPath& path, const Localizer& localizer) {
  std::vector<Row> rows;
  for (const CommandPath& command : commands_below(path)) {
    if (!command.back()->hides)
      rows.push_back({std::string(command.back()->name), about(command, localizer)});
  }
  if (!rows.empty()) rows.push_back({"help", localizer.text("cli-help-option-help")});
  return rows;
}

}  // namespace

std::string about(const CommandPath& path, const Localizer& localizer) {
  return localizer.text(text_id(path) + "-about");
}
std::string about(const CommandPath& path, const Argument& argument, const Localizer& localizer) {
  return localizer.text(text_id(path, argument) + "-help");
}

std::string help_text(const HelpRequest& request, const Localizer& localizer, std::size_t width) {
  width = std::min(width, widest_line);
  const CommandPath& path = request.path;
  const std::vector<Row> commands = command_rows(path, localizer);

  std::vector<Row> places, options;
  std::string usage = "orvane";
  for (const Command* command : path) usage += " " + std::string(command->name);
  usage += " [OPTIONS]";
  if (!path.empty() && commands.empty()) {
    const auto defaults = path.back()->new_arguments();
    for (const Argument& argument : path.back()->arguments) {
      if (argument.hides) continue;
      const bool is_place = argument.kind == Argument::Kind::positional;
      (is_place ? places : options)
          .push_back({label_of(argument),
                      describe(argument, path, defaults.get(), request.in_full, localizer)});
      if (argument.needed) usage += " " + argument.usage();
      else if (!argument.alternative.empty())
        usage += fmt::format(" <{}|{}>", argument.usage(), usage_of(*path.back(), argument.alternative));
      else if (is_place) usage += " [" + argument.value_text() + "]";
    }
  } else {
    usage += " <COMMAND>";
  }
  for (const Argument& argument : global_arguments())
    options.push_back({label_of(argument), describe(argument, {}, nullptr, request.in_full, localizer)});
  options.push_back({"-h, --help", localizer.text("cli-help-option-help")});
  if (path.empty()) options.push_back({"-V, --version", localizer.text("cli-help-option-version")});

  std::optional<std::string> long_about;
  if (request.in_full) long_about = localizer.find(text_id(path) + "-long-about");
  return fmt::format("{}\n\n{}: {}\n",
                     text::wrapped(long_about ? *long_about : about(path, localizer), width),
                     localizer.text("cli-help-usage"), usage) +
         section(localizer.text("cli-help-commands"), commands, false, width) +
         section(localizer.text("cli-help-arguments"), places, request.in_full, width) +
         section(localizer.text("cli-help-options"), options, request.in_full, width);
}

}  // namespace orvane::cli
