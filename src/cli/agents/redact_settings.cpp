#include "cli/agents/redact_settings.h"

#include <re2/re2.h>

#include <algorithm>
#include <vector>

#include "base/jsonc.h"
#include "base/text.h"
#include "base/toml.h"
#include "core/secrets/values.h"

namespace orvane::cli::agents {
namespace {

constexpr std::string_view redacted = "[REDACTED:secret]";

// --- Where nearly everything is a secret ---------------------------------------------------------

// What a tool's server gets in its environment or its requests is mostly a key, and has any name.
bool holds_secrets(std::string_view table) {
  static const RE2 names("(?i)env|environment|(?:http_?)?headers?");
  return RE2::FullMatch(table, names);
}

// Switches, numbers, paths, addresses, and references to where the secret is ("Bearer ${TOKEN}").
bool is_harmless(std::string_view value) {
  static const RE2 harmless(
      R"((?i)|true|false|yes|no|on|off|null|none|auto|default|production|development|test|staging)"
      R"(|debug|info|warn|warning|error|trace|silent|stdio|http|sse|(?:\w\w_\w\w\.)?utf-?8)"
      R"(|\d{1,5}|\d+(?:[.-]\d+)+|(?:application|text|\*)/[\w.+*-]+|https?://[^?@]*)"
      R"(|(?:\w+ )?(?:\$\w+|\$?\{[^{}]*\}|%\w+%))");
  value = text::trim(value);
  return RE2::FullMatch(value, harmless) || secrets::is_path(value);
}

std::string_view unless_secret(std::string_view value) {
  return is_harmless(value) ? value : redacted;
}

// "NAME=value" or "Name: value".
std::string clean_assignment(std::string_view text) {
  const std::size_t separator = text.find_first_of("=:");
  const std::size_t begin = separator == text.npos ? text.npos : text.find_first_not_of(" \t", separator + 1);
  return begin == text.npos ? std::string(text)
                            : std::string(text.substr(0, begin)).append(unless_secret(text.substr(begin)));
}

// What stands behind the question mark of an address is one, too, unless it is a word or a short number.
std::string clean_query(std::string address) {
  static const RE2 is_address(R"(\w+://[^\s?]*\?.*)"), harmless(R"([a-z,_-]{0,24}|\d{1,5})");
  if (!RE2::FullMatch(address, is_address)) return address;
  const std::size_t query = address.find('?') + 1;
  std::string cleaned = address.substr(0, query);
  for (const std::string_view pair : text::split(std::string_view(address).substr(query), '&')) {
    const std::size_t value = std::min(pair.find('='), pair.size() - 1) + 1;
    const bool is_secret = !RE2::FullMatch(pair.substr(value), harmless);
    if (cleaned.size() > query) cleaned += '&';
    cleaned.append(pair.substr(0, value)).append(is_secret ? redacted : pair.substr(value));
  }
  return cleaned;
}

// Settings in lines: YAML, where they stand below the name of their table, and the variables of an .env file.
std::string clean_lines(std::string_view settings, bool are_variables) {
  static const RE2 table(R"(([\s-]*)["']?(\w+)["']?:\s*)"),
      member(R"(([\s-]*["']?[\w.-]+["']?:\s+)["']?(.*?)["']?\s*)"),
      variable(R"((\s*(?:export\s+)?[\w.-]+\s*=\s*)["']?(.*?)["']?\s*)");
  std::string result;
  std::size_t secrets_below = std::string::npos;  // the indentation of their table
  for (const std::string_view line : text::split(settings, '\n')) {
    const std::size_t indentation = std::min(line.find_first_not_of(" -"), line.size());
    if (!text::is_blank(line) && indentation <= secrets_below) secrets_below = std::string::npos;
    std::string before, value;
    const bool is_secret =
        are_variables ? RE2::FullMatch(line, variable, &before, &value)
                      : secrets_below != std::string::npos && RE2::FullMatch(line, member, &before, &value);
    if (is_secret && !is_harmless(value))
      result.append(before).append(1, '"').append(redacted).append(1, '"');
    else
      result.append(line);
    result += '\n';
    if (!are_variables && secrets_below == std::string::npos && RE2::FullMatch(line, table, &before, &value) &&
        holds_secrets(value))
      secrets_below = indentation;
  }
  result.pop_back();
  return result;
}

// --- JSON and TOML -------------------------------------------------------------------------------

// Goes through a valid text and writes it anew with other values and comments. Where those stand is
// all it has to know: JSON with comments and TOML differ there in a few characters only.
class Redactor {
 public:
  Redactor(std::string_view text, bool is_toml, const Sanitizer& sanitizer)
      : text_(text), is_toml_(is_toml), sanitizer_(sanitizer) {}

  std::string run() {
    while (at_ < text_.size()) {
      const char c = text_[at_];
      if (c == '"' || (is_toml_ && c == '\'')) {
        string();
      } else if (is_toml_ ? c == '#' : text_.substr(at_).starts_with("//")) {
        comment(std::min(text_.find('\n', at_), text_.size()));
      } else if (!is_toml_ && text_.substr(at_).starts_with("/*")) {
        comment(text_.find("*/", at_ + 2) + 2);
      } else {
        plain();
      }
    }
    return std::move(result_);
  }

 private:
  void plain() {
    const char c = text_[at_];
    if (c == '[' || c == '{') {
      tables_.push_back(is_among_secrets() || holds_secrets(name_));
      name_.clear();
    } else if ((c == ']' || c == '}') && !tables_.empty()) {
      tables_.pop_back();
      if (is_toml_ && tables_.empty()) read_header();
    } else if (is_toml_ && c == '=') {
      const std::string_view before = text::trim(text_.substr(0, at_));
      if (!before.ends_with('"') && !before.ends_with('\''))  // else `string` has seen the name
        name_ = before.substr(before.find_last_of(" \t\r\n.,{") + 1);
    }
    result_ += c;
    ++at_;
  }

  // "[mcp_servers.jira.env]" stands before its members, and closes here.
  void read_header() {
    static const RE2 header(R"(\s*\[(?:.*[.\["'\s])?([^.\["'\s]+)["']?\s*)");
    const std::string_view before = text_.substr(0, at_);
    std::string name;
    if (RE2::FullMatch(before.substr(before.rfind('\n') + 1), header, &name)) is_secret_header_ = holds_secrets(name);
  }

  bool is_among_secrets() const { return tables_.empty() ? is_secret_header_ : tables_.back(); }

  void comment(std::size_t end) {
    std::string cleaned = sanitizer_.clean(text_.substr(at_, end - at_));
    const bool is_block = cleaned.starts_with("/*");
    // It ends where it ended.
    if (!is_block) std::ranges::replace(cleaned, '\n', ' ');
    if (is_block && cleaned.find("*/") != cleaned.size() - 2) cleaned = "/* [REDACTED] */";
    result_ += cleaned;
    at_ = end;
  }

  void string() {
    const std::size_t end = end_of_string();
    const std::string_view literal = text_.substr(at_, end - at_);
    const std::string value = value_of(literal);
    at_ = std::min(text_.find_first_not_of(" \t\r\n", end), text_.size());
    const bool is_name = text_.substr(at_).starts_with(is_toml_ ? '=' : ':');
    const std::string cleaned = is_name ? value : clean(value);
    result_ += cleaned == value ? std::string(literal) : json::write(json::Value(cleaned));
    result_ += text_.substr(end, at_ - end);
    // In a list of arguments an option names what follows: "--auth-token", "..."
    const bool is_option = value.starts_with("--");
    name_ = is_name ? value : is_option ? value.substr(2) : value == "-e" ? "env" : value == "-H" ? "header" : "";
  }

  std::string clean(const std::string& value) const {
    // A list may name them in its members: {"name": "API_KEY", "value": "..."}
    if (is_among_secrets() && name_ != "name")
      return name_.empty() ? clean_assignment(value) : std::string(unless_secret(value));
    if (holds_secrets(name_)) return clean_assignment(value);
    return clean_query(clean_named(value));
  }

  std::string clean_named(const std::string& value) const {
    // "${GITHUB_TOKEN}" says where the secret is.
    const bool is_reference = value.starts_with('$');
    if (name_.empty() || is_reference) return sanitizer_.clean(value);
    json::Value member = json::Object{{name_, value}};
    sanitizer_.clean_texts(member);
    const std::string cleaned(json::text_of(member, name_));
    if (cleaned != value || text::is_blank(value)) return cleaned;
    const std::string line = name_ + "=" + value;
    return redact_config_echo(line) == line ? value : std::string(redacted);
  }

  std::string value_of(std::string_view literal) const {
    if (!is_toml_) return std::string(json::parse(literal).get_string());
    return std::string(toml::parse("x = " + std::string(literal)).at("x").get_string());
  }

  std::size_t end_of_string() const {
    const char quote = text_[at_];
    const std::string three(3, quote);
    const bool is_long = is_toml_ && text_.substr(at_).starts_with(three);
    const std::string_view closing = std::string_view(three).substr(0, is_long ? 3 : 1);
    std::size_t end = at_ + closing.size();
    while (!text_.substr(end).starts_with(closing))
      end += quote == '"' && text_[end] == '\\' ? 2 : 1;
    end += closing.size();
    while (is_long && end < text_.size() && text_[end] == quote) ++end;
    return end;
  }

  const std::string_view text_;
  const bool is_toml_;
  const Sanitizer& sanitizer_;
  std::size_t at_ = 0;
  std::string name_;           // of the value that comes next
  std::vector<bool> tables_;   // around it: whether nearly all in them is secret
  bool is_secret_header_ = false;  // the same of TOML's table that began last
  std::string result_;
};

bool is_valid(std::string_view text, bool is_toml) {
  try {
    is_toml ? void(toml::parse(text)) : void(jsonc::parse(text));
    return true;
  } catch (const std::exception&) {
    return false;
  }
}

}  // namespace

bool holds_variables(const std::filesystem::path& file) {
  const std::string name = text::ascii_lower(file.filename().native());
  return name.starts_with(".env") || name.ends_with(".env");
}

std::string redacted_settings(const std::filesystem::path& file, std::string_view settings,
                              const Sanitizer& sanitizer) {
  const std::string extension = text::ascii_lower(file.extension().native());
  const bool is_toml = extension == ".toml";
  const bool is_known = is_toml || extension == ".json" || extension == ".jsonc";
  if (is_known && text::is_valid_utf8(settings) && is_valid(settings, is_toml)) {
    std::string result = Redactor(settings, is_toml, sanitizer).run();
    if (is_valid(result, is_toml)) return result;
  }
  const std::string text = text::to_valid_utf8(settings);
  const bool is_yaml = extension == ".yaml" || extension == ".yml";
  return sanitizer.clean(is_yaml || holds_variables(file) ? clean_lines(text, !is_yaml) : text);
}

}  // namespace orvane::cli::agents
