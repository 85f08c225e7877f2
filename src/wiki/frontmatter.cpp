#include "wiki/frontmatter.h"

#include <optional>
#include <unordered_set>
#include <utility>
#include <vector>

#include "base/text.h"
#include "base/yaml.h"
#include "core/okf.h"

namespace orvane {
namespace {

struct Parts {
  std::string_view frontmatter;  // without its last line break
  std::string_view body;
};

Parts split(std::string_view file) {
  const std::string_view closing = file.starts_with("---\r\n") ? "\n---\r\n" : "\n---\n";
  if (!file.starts_with(closing.substr(1))) return {{}, file};
  // From the break behind the opening line on, so that the closing line may follow at once.
  const std::string_view rest = file.substr(closing.size() - 2);
  std::size_t end = rest.find(closing);
  if (end == rest.npos) {
    if (!rest.ends_with("\n---")) return {{}, file};
    end = rest.size() - 4;
  }
  std::string_view frontmatter = rest.substr(0, end);
  if (!frontmatter.empty()) frontmatter.remove_prefix(1);
  while (frontmatter.ends_with('\r')) frontmatter.remove_suffix(1);
  return {frontmatter, rest.substr(std::min(end + closing.size(), rest.size()))};
}

bool is_empty(const json::Value& frontmatter) {
  return frontmatter.is_null() || (frontmatter.is_object() && frontmatter.get_object().empty());
}

// --- Reading what people write -------------------------------------------------------------------

// Old editors save in the code page of Western Windows, of which Latin-1 is a part, and people paste a line of
// such a file into another. So each byte that is no UTF-8 is read as one of these, and all others stay. A longer
// character that was cut off is lost.
std::string from_windows_1252(std::string_view text) {
  constexpr char32_t upper[] = {0x20AC, 0x81,   0x201A, 0x0192, 0x201E, 0x2026, 0x2020, 0x2021,
                                0x02C6, 0x2030, 0x0160, 0x2039, 0x0152, 0x8D,   0x017D, 0x8F,
                                0x90,   0x2018, 0x2019, 0x201C, 0x201D, 0x2022, 0x2013, 0x2014,
                                0x02DC, 0x2122, 0x0161, 0x203A, 0x0153, 0x9D,   0x017E, 0x0178};
  const auto is_continuation = [](char c) { return (static_cast<unsigned char>(c) & 0xC0) == 0x80; };
  std::string result;
  while (!text.empty()) {
    const auto first = static_cast<unsigned char>(text[0]);
    const std::size_t length = first < 0x80 ? 1 : first < 0xE0 ? 2 : first < 0xF0 ? 3 : 4;
    std::size_t there = 1;
    while (there < std::min(length, text.size()) && is_continuation(text[there])) ++there;
    if (there == length && text::is_valid_utf8(text.substr(0, length))) {
      result += text.substr(0, length);
    } else if (first >= 0xE0 && there > 1 && there < length) {
      text::append_code_point(result, 0xFFFD);
    } else {
      text::append_code_point(result, first >= 0x80 && first < 0xA0 ? upper[first - 0x80] : first);
      there = 1;
    }
    text.remove_prefix(there);
  }
  return result;
}

// The lines of one member of a frontmatter.
struct Member {
  std::string comment;  // above it
  std::string lines;
};

std::vector<Member> members_of(std::string_view frontmatter) {
  std::vector<Member> members;
  std::string aside;  // belongs to the next member, unless this one goes on behind it
  for (const std::string_view line : text::split(frontmatter, '\n')) {
    if (line.empty() || line.starts_with('#')) {
      aside.append(line) += '\n';
      continue;
    }
    const bool goes_on =
        line.starts_with(' ') || line.starts_with('\t') || line.starts_with("- ") || line == "-";
    if (!goes_on || members.empty()) members.push_back({std::exchange(aside, {}), {}});
    members.back().lines.append(std::exchange(aside, {})).append(line) += '\n';
  }
  if (!members.empty()) members.back().lines += aside;
  return members;
}

// People write "author: @anna" and "title: Plan: part two". That is no YAML, but plain enough.
std::optional<json::Object> read_member(std::string_view lines) {
  try {
    json::Value read = yaml::read(lines);
    if (read.is_object()) return std::move(read.get_object());
  } catch (const yaml::Error&) {
    const std::string_view line = text::trim(lines);
    const std::size_t colon = line.find(':');
    const std::string_view value = line.substr(std::min(colon, line.size() - 1) + 1);
    if (colon != 0 && colon != line.npos && line.find('\n') == line.npos &&
        (value.empty() || value.starts_with(' ')))
      return json::Object{{line.substr(0, colon), text::trim(value)}};
  }
  return std::nullopt;
}

// Null for an empty one. Nothing when the lines are no mapping: then they are a part of the text,
// which begins with a line across the page.
std::optional<json::Value> read_frontmatter(std::string_view text, std::string* fault = nullptr) {
  if (text::is_blank(text)) return json::Value();
  try {
    json::Value read = yaml::read(text);
    return read.is_object() ? std::optional(std::move(read)) : std::nullopt;
  } catch (const yaml::TooLarge&) {
    throw;  // member by member it would be as large
  } catch (const yaml::Error& error) {
    if (fault) *fault = std::string("frontmatter yaml: ") + error.what();
  }
  json::Object all;
  for (const Member& member : members_of(text::replace_all(std::string(text), "\r\n", "\n"))) {
    const auto read = read_member(member.lines);
    if (!read) return std::nullopt;
    for (const auto& [key, value] : *read) all[key] = value;
  }
  return all;
}

// A file whose parts are known.
struct File {
  explicit File(std::string_view content, std::string* fault = nullptr) {
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    if (content.starts_with(byte_order_mark)) content.remove_prefix(byte_order_mark.size());
    if (!text::is_valid_utf8(content)) {
      converted = from_windows_1252(content);
      content = converted;
      if (fault) *fault = "not all of it is UTF-8, and the rest was read as Windows-1252; save it as UTF-8";
    }
    parts = split(content);
    try {
      if (auto read = read_frontmatter(parts.frontmatter, fault)) {
        frontmatter = *std::move(read);
        return;
      }
    } catch (const yaml::TooLarge& error) {
      refusal = std::string("frontmatter yaml: ") + error.what();
    }
    parts = {{}, content};
  }
  File(const File&) = delete;

  std::string converted;
  Parts parts;
  json::Value frontmatter;
  std::string refusal;  // why nobody may take it for a page
};

// --- Keeping what somebody wrote -----------------------------------------------------------------

bool is_yaml(std::string_view text) {
  try {
    yaml::read(text);
    return true;
  } catch (const yaml::Error&) {
    return false;
  }
}

std::string write_frontmatter(const json::Value& frontmatter, std::string_view present) {
  if (present.empty() || !frontmatter.is_object()) return yaml::write(frontmatter);
  const std::string text = text::replace_all(std::string(present), "\r\n", "\n");
  if (read_frontmatter(text) == frontmatter) return text + '\n';

  std::string lines;
  const json::Object& wanted = frontmatter.get_object();
  std::unordered_set<std::string_view> written;
  for (const Member& member : members_of(text)) {
    const auto read = read_member(member.lines);
    if (!read || read->size() != 1) continue;
    const auto& said = *read->begin();
    const auto found = wanted.find(said.key());
    if (found == wanted.end() || !written.insert(found->key()).second) continue;
    lines += member.comment;
    lines += found->value() == said.value() ? member.lines
                                            : yaml::write(json::Object{{said.key(), found->value()}});
  }
  json::Object rest;
  for (const auto& member : wanted)
    if (!written.contains(member.key())) rest.emplace(member.key(), member.value());
  if (!rest.empty()) lines += yaml::write(rest);
  // An alias, or a text at the end, may mean something else in its new surroundings, and beside members in braces
  // nothing else may stand.
  lines.pop_back();
  const bool is_right = (is_yaml(lines) || !is_yaml(text)) && read_frontmatter(lines) == frontmatter;
  return is_right ? lines + '\n' : yaml::write(frontmatter);
}

}  // namespace

ParsedPage parse_page(std::string_view content, std::string* fault) {
  if (content.find('\0') != content.npos)
    throw FrontmatterError("the file is no text that we can read; save it as UTF-8");
  File file(content, fault);
  if (!file.refusal.empty()) throw FrontmatterError(file.refusal);
  return {std::move(file.frontmatter), std::string(file.parts.body)};
}

std::string render_page(const ParsedPage& page, std::string_view present) {
  std::string lines;
  if (!is_empty(page.frontmatter))
    lines = write_frontmatter(page.frontmatter, File(present).parts.frontmatter);
  // A text that begins as if it had frontmatter needs an empty one above it.
  else if (File(page.body).parts.body.size() == page.body.size())
    return page.body;
  return "---\n" + lines + "---\n" + page.body;
}

void stamp_generated(ParsedPage& page, std::string_view path, std::string_view present, Micros now,
                     bool keeps_time) {
  const std::string own_time(okf::generated_at(page.frontmatter));
  const json::Value before = okf::without_generation(page.frontmatter);
  okf::complete(page.frontmatter, path);
  const json::Value after = okf::without_generation(page.frontmatter);

  std::string time = rfc3339(now - now % micros_per_second);
  if (keeps_time && !own_time.empty() && before == after) time = own_time;
  if (const File stored(present); stored.parts.body == page.body) {
    const std::string_view stored_time = okf::generated_at(stored.frontmatter);
    if (!stored_time.empty() && okf::without_generation(stored.frontmatter) == after)
      time = stored_time;
  }
  okf::set_generated_at(page.frontmatter, time);
}

}  // namespace orvane
