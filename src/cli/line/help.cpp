/*
 * Lays out the text of `--help` from the declared commands and arguments, with wording that the
 * localizer finds under ids built from the command path. help_text collects rows of label and text
 * into sections, which in_short or in_full then turns into lines, wrapped to the terminal but at
 * most to widest_line. A group of commands lists its members, another command its arguments with
 * the defaults and values that their declarations tell. The more special texts, long or brief, may
 * be missing; about then supplies the wording.
 */
#include "cli/line/help.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>

#include "base/text.h"
#include "cli/line/commands.h"

namespace orvane::cli {
namespace {

// The id has to be that of an argument of this very command, as the result of the search is used
// without a look at whether there is one.
std::string usage_of(const Command& command, std::string_view id) {
  return std::ranges::find(command.arguments, id, &Argument::id)->usage();
}

// Where the texts of options begin in the short form; a longer option stands on a line of its own.
constexpr std::size_t widest_label = 34;
constexpr std::size_t widest_line = 100;
constexpr std::size_t narrowest_text = 32;

struct Row {
  std::string label;
  std::string text;
};

// "cli-help-root-server-add" for {server, add}.
std::string text_id(const CommandPath& path) {
  std::string id = "cli-help-root";
  // A command with an `original` shares the texts of that one, wherever in the tree it stands
  // itself.
  if (!path.empty() && !path.back()->original.empty()) return fmt::format("{}-{}", id, path.back()->original);
  for (const Command* command : path) id += "-" + std::string(command->name);
  return id;
}
std::string text_id(const CommandPath& path, const Argument& argument) {
  // Ids of texts are written with dashes throughout: an argument `data_dir` of the program has
  // "cli-help-root-data-dir".
  return text_id(path) + "-" + text::replace_all(std::string(argument.id), "_", "-");
}

struct Section {
  std::string heading;
  std::vector<Row> rows{};
};

std::string in_full(const Section& section, std::size_t width) {
  if (section.rows.empty()) return {};
  std::string result = fmt::format("\n{}:\n", section.heading);
  for (const Row& row : section.rows)
    result += fmt::format("  {}\n          {}\n\n", row.label, text::wrapped(row.text, width, 10));
  // Each row leaves a blank line behind it. The last one goes, because the next section begins
  // with a line break of its own.
  result.pop_back();
  return result;
}

// The texts of all sections stand below each other, beside the labels if they have room there.
std::string in_short(const std::vector<Section>& sections, std::size_t width) {
  // Two blanks stand before the longest label that fits and two behind it: one of 20 letters puts
  // the texts at column 24. Longer labels than widest_label have no say, or a single one would
  // push all texts to the right.
  std::size_t column = 0;
  for (const Section& section : sections)
    for (const Row& row : section.rows)
      if (row.label.size() <= widest_label) column = std::max(column, row.label.size() + 4);
  // With the texts at column 24 this takes a width of 56 or more. On a narrower terminal each text
  // goes below its label, 6 blanks in.
  const bool beside = column + narrowest_text <= width;
  if (!beside) column = 6;

  std::string result;
  for (const Section& section : sections) {
    if (!section.rows.empty()) result += fmt::format("\n{}:\n", section.heading);
    for (const Row& row : section.rows) {
      const std::string label = "  " + row.label;
      const bool breaks = !beside || row.label.size() > widest_label;
      // A label that breaks the line brings the blanks up to the column with it, so it is padded
      // to 0; another is padded to the column itself. Either way the text starts at the same
      // place, and its further lines are indented to match.
      result += fmt::format("{:{}}{}\n", breaks ? label + fmt::format("\n{:{}}", "", column) : label,
                            breaks ? 0 : column, text::wrapped(row.text, width, column));
    }
  }
  return result;
}

std::string label_of(const Argument& argument) {
  if (argument.kind == Argument::Kind::positional) return argument.usage();
  std::string usage = argument.usage();
  // The other flag goes right behind the first, before the value, which then stands for both. This
  // counts on the usage of an option beginning with its flag.
  if (argument.shows_other_flag)
    usage.insert(argument.flag().size(), fmt::format(", {}", argument.other_flag));
  // Four blanks take the place of "-x, ", so that the long names stand below each other.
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
  // One line for each value is worth its room only in the full form and if at least one value has
  // a help. Otherwise the names follow the text in brackets, as in " [a, b]".
  return in_full && is_described ? "\n" + lines : fmt::format(" [{}]", fmt::join(values, ", "));
}

// The help of one argument, with what the declaration itself tells.
std::string describe(const Argument& argument, const CommandPath& path, const void* defaults,
                     bool in_full, const Localizer& localizer) {
  std::optional<std::string> text;
  if (in_full) text = localizer.find(text_id(path, argument) + "-long-help");
  std::string result = text ? *text : about(path, argument, localizer);

  const record::Type& type = argument.type();
  // A default is told only of an option that may be left out and has no `add`. The global
  // arguments come without `defaults`, and so show none.
  if (defaults && !argument.needed && argument.kind == Argument::Kind::option && !argument.add) {
    // The cast is there because `at` wants a pointer that is not const; the member is only read.
    const void* member = argument.at(const_cast<void*>(defaults));
    const json::Value value = type.write(member);
    // A string is shown bare, without the quotes JSON would give it. Null and the empty string are
    // left out below, as "[default: ]" would tell nobody anything.
    const std::string shown = value.is_string() ? std::string(value.get_string()) : json::write(value);
    if (!value.is_null() && !shown.empty())
      result += fmt::format(" [{}]", localizer.text("cli-help-default", {{"value", shown}}));
  }
  if (!argument.environment.empty()) result += fmt::format(" [{}]", argument.environment);
  if (const record::Names* names = type.names())
    result += describe_values(*names, in_full, localizer);
  return result;
}

// The rows are made once, for all commands that do not hide, and then dealt out. For the program
// itself the topics take theirs first, and what no topic names remains under the general heading
// at the end.
std::vector<Section> command_sections(const CommandPath& path, const Localizer& localizer) {
  Section others{localizer.text("cli-help-commands"), {}};
  for (const CommandPath& command : commands_below(path))
    if (!command.back()->hides)
      others.rows.push_back({std::string(command.back()->name), brief(command, localizer)});

  std::vector<Section> sections;
  if (path.empty()) {
    for (const Topic& topic : help_topics()) {
      Section& section = sections.emplace_back(localizer.text(fmt::format("cli-help-topic-{}", topic.name)));
      for (const std::string_view name : text::split(topic.commands, ' ')) {
        const auto row = std::ranges::find(others.rows, name, &Row::label);
        // A topic may name a command that has no row, such as a hidden one; it is passed over.
        // Rows come in the order of the topic, not in that of the declarations.
        if (row == others.rows.end()) continue;
        section.rows.push_back(std::move(*row));
        // Taking the row out keeps the command from being listed a second time below. The row was
        // moved from, so it has to go before the next search.
        others.rows.erase(row);
      }
    }
  }
  sections.push_back(std::move(others));
  return sections;
}

}  // namespace

std::string about(const CommandPath& path, const Localizer& localizer) {
  return localizer.text(text_id(path) + "-about");
}
std::string about(const CommandPath& path, const Argument& argument, const Localizer& localizer) {
  return localizer.text(text_id(path, argument) + "-help");
}

// A text of its own wins; without one the list gets the beginning of the longer text.
std::string brief(const CommandPath& path, const Localizer& localizer) {
  const auto text = localizer.find(text_id(path) + "-brief");
  return text ? *text : first_clause(about(path, localizer));
}

// Cuts the text before the first mark outside parentheses: "Lists runs (all; newest first). Shows
// more" becomes "Lists runs (all; newest first)". The marks include the blank or line break behind
// them, so the dot in "3.5" ends nothing. A dot at the very end is dropped too, and a text without
// a mark comes back whole.
std::string first_clause(std::string text) {
  int depth = 0;  // of parentheses: what they hold explains no more than they do
  for (std::size_t i = 0; i < text.size(); ++i) {
    const std::string_view rest = std::string_view(text).substr(i);
    depth += (text[i] == '(') - (text[i] == ')');
    const auto begins = [&](std::string_view mark) { return rest.starts_with(mark); };
    constexpr std::string_view marks[] = {". ", ".\n", ": ", "; ", " — "};
    if (depth > 0 || (rest != "." && std::ranges::none_of(marks, begins))) continue;
    text.resize(i);
    break;
  }
  return text;
}

std::string help_text(const HelpRequest& request, const Localizer& localizer, std::size_t width) {
  // Very long lines are hard to read, so a terminal of 180 columns is treated as one of 100.
  width = std::min(width, widest_line);
  const CommandPath& path = request.path;
  const bool is_group = path.empty() || !path.back()->members.empty();

  Section places{localizer.text("cli-help-arguments"), {}}, options{localizer.text("cli-help-options"), {}};
  std::string usage = command_name(path) + " [OPTIONS]";
  if (is_group) {
    usage += " <COMMAND>";
  } else {
    // A fresh set of arguments, as the command has it before parsing, supplies the defaults. It
    // has to live as long as the loop, which reads its members.
    const auto defaults = path.back()->new_arguments();
    for (const Argument& argument : path.back()->arguments) {
      if (argument.hides) continue;
      const bool is_place = argument.kind == Argument::Kind::positional;
      (is_place ? places : options)
          .rows.push_back({label_of(argument),
                           describe(argument, path, defaults.get(), request.in_full, localizer)});
      // The usage line spells out what has to be given, a pair of alternatives as "<A|B>", and
      // places that may stay empty in brackets. Other options are covered by "[OPTIONS]".
      if (argument.needed) usage += " " + argument.usage();
      else if (!argument.alternative.empty())
        usage += fmt::format(" <{}|{}>", argument.usage(), usage_of(*path.back(), argument.alternative));
      else if (is_place) usage += " [" + argument.value_text() + "]" + (argument.takes_rest ? "..." : "");
    }
  }
  // The empty path makes their texts come from the ids of the program, whichever command was asked
  // about.
  for (const Argument& argument : global_arguments())
    options.rows.push_back({label_of(argument), describe(argument, {}, nullptr, request.in_full, localizer)});
  options.rows.push_back({"-h, --help", localizer.text("cli-help-option-help")});
  if (path.empty()) options.rows.push_back({"-V, --version", localizer.text("cli-help-option-version")});

  std::optional<std::string> long_about;
  if (request.in_full) long_about = localizer.find(text_id(path) + "-long-about");
  std::string text = text::wrapped(long_about ? *long_about : about(path, localizer), width) + "\n\n" +
                     text::wrapped(fmt::format("{}: {}", localizer.text("cli-help-usage"), usage), width, 4) + "\n";
  if (is_group) text += in_short(command_sections(path, localizer), width);
  // In the short form both sections go through one call, so that their texts share a column.
  text += request.in_full ? in_full(places, width) + in_full(options, width) : in_short({places, options}, width);
  if (is_group) text += "\n" + text::wrapped(localizer.text("cli-help-more", {{"command", command_name(path)}}), width) + "\n";
  return text;
}

}  // namespace orvane::cli
