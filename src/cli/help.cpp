/*
 * Lays out the help of one command, or of the program where the path is empty. help_text collects
 * rows of label and text for commands, arguments and options, while it builds the usage line from
 * the same declarations; section then sets them in columns, or as paragraphs in the long form. The
 * texts come from the localizer under keys made of the command path, so a new command or argument
 * needs its texts there.
 */
#include "cli/help.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/text.h"
#include "cli/commands.h"

namespace orvane::cli {
namespace {

// Where the texts of options begin in the short form; a longer option stands on a line of its own.
constexpr std::size_t widest_label = 34;
constexpr std::size_t widest_line = 100;

struct Row {
  std::string label;
  std::string text;
};

// "root-server-add" for {server, add}.
std::string text_key(const CommandPath& path) {
  std::string key = "root";
  for (const Command* command : path) key += "-" + std::string(command->name);
  return key;
}

// The long text is optional: where there is none, the long form shows the short one.
std::string about(const std::string& key, bool in_full, const Localizer& localizer) {
  if (in_full) {
    if (const auto text = localizer.find("cli-help-" + key + "-long-about")) return *text;
  }
  return localizer.text("cli-help-" + key + "-about");
}

// The text with its lines broken at blanks.
std::string wrapped(std::string_view text, std::size_t indent, std::size_t width) {
  // At least 20 columns, even where the terminal is narrower; the comparison also keeps the
  // unsigned subtraction from wrapping around. With width 100 and indent 36 there is room for 64,
  // with width 50 for 20.
  const std::size_t room = width > indent + 20 ? width - indent : 20;
  std::string result;
  bool first = true;
  for (std::string_view line : text::split(text, '\n')) {
    do {
      std::size_t end = line.size();
      if (end > room) {
        // Looks back from the position just behind the room, so a line may fill it exactly. A word
        // longer than the room stays whole and sticks out.
        end = line.rfind(' ', room);
        if (end == line.npos) end = std::min(line.find(' '), line.size());
      }
      // The first line gets no break or indent, as the caller has already placed it. Empty lines
      // get no blanks.
      if (!std::exchange(first, false)) result += "\n" + std::string(end ? indent : 0, ' ');
      result += line.substr(0, end);
      line.remove_prefix(std::min(end + 1, line.size()));
    } while (!line.empty());
  }
  return result;
}

std::string section(std::string_view heading, const std::vector<Row>& rows, bool in_full,
                    std::size_t width) {
  if (rows.empty()) return {};
  std::size_t column = 0;
  for (const Row& row : rows) {
    // Only labels that fit set the column. With labels of 10 and 40 characters it is 12, so after
    // the two leading blanks all texts begin at 14, and the long label gets a line of its own.
    if (row.label.size() <= widest_label) column = std::max(column, row.label.size() + 2);
  }
  std::string result = fmt::format("\n{}:\n", heading);
  for (const Row& row : rows) {
    if (in_full) {
      result += fmt::format("  {}\n          {}\n\n", row.label, wrapped(row.text, 10, width));
    } else if (row.label.size() > widest_label) {
      result += fmt::format("  {}\n{:{}}{}\n", row.label, "", column + 2,
                            wrapped(row.text, column + 2, width));
    } else {
      result += fmt::format("  {:{}}{}\n", row.label, column, wrapped(row.text, column + 2, width));
    }
  }
  // Each long entry ends with an empty line, and the next section begins with one of its own.
  // There is a character to remove because empty rows returned early.
  if (in_full) result.pop_back();
  return result;
}

std::string label_of(const Argument& argument) {
  if (argument.kind == Argument::Kind::positional) return argument.usage();
  // Four blanks are as wide as "-x, ", which keeps the long names in line.
  return (argument.short_name ? fmt::format("-{}, ", argument.short_name) : "    ") + argument.usage();
}

// The help of one argument, with what the declaration itself tells.
std::string describe(const Argument& argument, const std::string& key, const void* defaults,
                     bool in_full, const Localizer& localizer) {
  const std::string id = "cli-help-" + key + "-" + text::replace_all(std::string(argument.id), "_", "-");
  std::optional<std::string> text;
  if (in_full) text = localizer.find(id + "-long-help");
  std::string result = text ? *text : localizer.text(id + "-help");

  const record::Type& type = argument.type();
  if (const record::Names* names = type.names()) {
    std::vector<std::string_view> values;
    for (const record::Name& name : names->all()) values.push_back(name.name);
    result += fmt::format(" [{}]", fmt::join(values, ", "));
  }
  // No default is shown for global options, which come without an object to read from, nor for
  // positional arguments or those with `add`.
  if (defaults && argument.kind == Argument::Kind::option && !argument.add) {
    const void* member = argument.at(const_cast<void*>(defaults));
    const json::Value value = type.write(member);
    // Strings appear without the quotes of JSON, other values as JSON. Null and empty ones are
    // left out below.
    const std::string shown = value.is_string() ? std::string(value.get_string()) : json::write(value);
    if (!value.is_null() && !shown.empty())
      result += fmt::format(" [{}]", localizer.text("cli-help-default", {{"value", shown}}));
  }
  if (!argument.environment.empty()) result += fmt::format(" [{}]", argument.environment);
  return result;
}

// An empty result tells help_text that the path ends at a command with arguments instead of
// members. That is why "help" is added only where there are other rows.
std::vector<Row> command_rows(const CommandPath& path, const Localizer& localizer) {
  std::vector<Row> rows;
  const auto add = [&](const Command& command) {
    if (command.hides) return;
    CommandPath deeper = path;
    deeper.push_back(&command);
    rows.push_back({std::string(command.name), about(text_key(deeper), false, localizer)});
  };
  if (path.empty()) {
    for (const CommandEntry& entry : all_commands()) add(*find_command(entry.name));
  } else {
    for (const Command& member : path.back()->members) add(member);
  }
  if (!rows.empty()) rows.push_back({"help", localizer.text("cli-help-option-help")});
  return rows;
}

}  // namespace

std::string help_text(const HelpRequest& request, const Localizer& localizer, std::size_t width) {
  width = std::min(width, widest_line);
  const CommandPath& path = request.path;
  const std::string key = text_key(path);
  const std::vector<Row> commands = command_rows(path, localizer);

  std::vector<Row> places, options;
  std::string usage = "orvane";
  for (const Command* command : path) usage += " " + std::string(command->name);
  usage += " [OPTIONS]";
  if (!path.empty() && commands.empty()) {
    // Fresh arguments that no command line has touched hold the defaults. They have to live
    // through the loop, as describe reads from them.
    const auto defaults = path.back()->new_arguments();
    for (const Argument& argument : path.back()->arguments) {
      if (argument.hides) continue;
      const bool is_place = argument.kind == Argument::Kind::positional;
      (is_place ? places : options)
          .push_back({label_of(argument),
                      describe(argument, key, defaults.get(), request.in_full, localizer)});
      // Positional arguments stand in the usage line in the order of their declaration, in
      // brackets where they may be left out.
      if (is_place) usage += argument.needed ? " " + argument.value_text() : " [" + argument.value_text() + "]";
    }
  } else {
    usage += " <COMMAND>";
  }
  for (const Argument& argument : global_arguments())
    options.push_back({label_of(argument), describe(argument, "root", nullptr, request.in_full, localizer)});
  options.push_back({"-h, --help", localizer.text("cli-help-option-help")});
  if (path.empty()) options.push_back({"-V, --version", localizer.text("cli-help-option-version")});

  // Commands stay in columns with their short texts even in the long form.
  return fmt::format("{}\n\n{}: {}\n", wrapped(about(key, request.in_full, localizer), 0, width),
                     localizer.text("cli-help-usage"), usage) +
         section(localizer.text("cli-help-commands"), commands, false, width) +
         section(localizer.text("cli-help-arguments"), places, request.in_full, width) +
         section(localizer.text("cli-help-options"), options, request.in_full, width);
}

}  // namespace orvane::cli
