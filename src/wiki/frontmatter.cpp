#include "wiki/frontmatter.h"

#include <optional>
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
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  if (file.starts_with(byte_order_mark)) file.remove_prefix(byte_order_mark.size());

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

// --- Keeping what somebody wrote -----------------------------------------------------------------

std::optional<json::Value> try_read(std::string_view frontmatter) {
  try {
    return yaml::read(frontmatter);
  } catch (const yaml::Error&) {
    return std::nullopt;
  }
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

std::string write_frontmatter(const json::Value& frontmatter, std::string_view present) {
  if (present.empty() || !frontmatter.is_object()) return yaml::write(frontmatter);
  const std::string text = text::replace_all(std::string(present), "\r\n", "\n");
  if (try_read(text) == frontmatter) return text + '\n';

  std::string lines;
  json::Object rest = frontmatter.get_object();
  for (const Member& member : members_of(text)) {
    const auto read = try_read(member.lines);
    if (!read || !read->is_object() || read->get_object().size() != 1) continue;
    const auto& said = *read->get_object().begin();
    const auto wanted = rest.find(said.key());
    if (wanted == rest.end()) continue;
    lines += member.comment;
    lines += wanted->value() == said.value()
                 ? member.lines
                 : yaml::write(json::Object{{said.key(), wanted->value()}});
    rest.stable_erase(wanted);
  }
  if (!rest.empty()) lines += yaml::write(rest);
  // An alias, or a text at the end, may mean something else in its new surroundings.
  return try_read(std::string_view(lines).substr(0, lines.size() - 1)) == frontmatter
             ? lines
             : yaml::write(frontmatter);
}

}  // namespace

ParsedPage parse_page(std::string_view file) {
  if (!text::is_valid_utf8(file)) throw FrontmatterError("the file is not valid UTF-8; save it as UTF-8");
  const Parts parts = split(file);
  try {
    return {yaml::read(parts.frontmatter), std::string(parts.body)};
  } catch (const yaml::Error& error) {
    throw FrontmatterError(std::string("frontmatter yaml: ") + error.what());
  }
}

std::string render_page(const ParsedPage& page, std::string_view present) {
  std::string lines;
  if (!is_empty(page.frontmatter))
    lines = write_frontmatter(page.frontmatter, split(present).frontmatter);
  // A text that begins as if it had frontmatter needs an empty one above it.
  else if (split(page.body).body.size() == page.body.size()) return page.body;
  return "---\n" + lines + "---\n" + page.body;
}

void stamp_generated(ParsedPage& page, std::string_view path, std::string_view present, Micros now,
                     bool keeps_time) {
  const std::string own_time(okf::generated_at(page.frontmatter));
  const json::Value before = okf::without_generated_at(page.frontmatter);
  okf::complete(page.frontmatter, path);
  const json::Value after = okf::without_generated_at(page.frontmatter);

  std::string time = rfc3339(now - now % micros_per_second);
  if (keeps_time && !own_time.empty() && before == after) time = own_time;
  const Parts parts = split(present);
  if (parts.body == page.body) {
    const json::Value stored = try_read(parts.frontmatter).value_or(nullptr);
    const std::string_view stored_time = okf::generated_at(stored);
    if (!stored_time.empty() && okf::without_generated_at(stored) == after) time = stored_time;
  }
  okf::set_generated_at(page.frontmatter, time);
}

}  // namespace orvane
