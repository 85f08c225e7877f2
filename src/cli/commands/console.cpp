#include "cli/commands/console.h"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <fmt/format.h>
#include <iostream>
#include <stdexcept>
#include <system_error>

#include "base/terminal.h"
#include "base/text.h"
#include "core/language.h"

namespace orvane::cli {

bool is_yes(std::string_view answer) {
  return language::words(language::Meaning::agreed).contains(SpokenText(answer).words());
}

void confirm(const std::string& question) {
  std::fputs((terminal_safe_line(question) + " ").c_str(), stderr);
  std::string answer;
  if (!std::getline(std::cin, answer)) throw std::runtime_error("aborted (no input)");
  if (!is_yes(answer)) throw std::runtime_error("aborted");
}

void print_secret(std::string_view text) {
  const std::string lines = terminal_safe_text(text) + "\n";
  if (std::fwrite(lines.data(), 1, lines.size(), stdout) != lines.size() ||
      std::fflush(stdout) != 0)
    throw std::system_error(errno, std::generic_category(), "writing to standard output");
}

std::string in_columns(const Localizer& localizer, std::initializer_list<std::string_view> titles,
                       std::vector<std::vector<std::string>> rows) {
  std::vector<std::string> head;
  for (const std::string_view title : titles)
    head.push_back(localizer.text(fmt::format("cli-column-{}", title)));
  rows.insert(rows.begin(), std::move(head));

  std::vector<std::size_t> widths(titles.size());
  for (auto& row : rows) {
    for (std::size_t i = 0; i < row.size(); ++i) {
      row[i] = terminal_safe_line(row[i]);
      widths[i] = std::max(widths[i], columns_of(row[i]));
    }
  }
  std::string lines;
  for (const auto& row : rows)
    for (std::size_t i = 0; i < row.size(); ++i)
      lines +=
          row[i] + (i + 1 < row.size() ? std::string(widths[i] + 2 - columns_of(row[i]), ' ') : "\n");
  return lines;
}

json::Value with_all_members(json::Value written, const record::Table& table) {
  json::Object all;
  for (const record::Field& field : table.fields()) {
    json::Value* const member = written.as_object().if_contains(field.name);
    all[field.name] = member ? std::move(*member) : json::Value();
  }
  return all;
}

}  // namespace orvane::cli
