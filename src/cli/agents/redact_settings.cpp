#include "cli/agents/redact_settings.h"

#include <algorithm>

#include "base/jsonc.h"
#include "base/text.h"
#include "base/toml.h"

namespace orvane::cli::agents {
namespace {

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
    if (c == '[' || c == '{') name_.clear();
    if (is_toml_ && c == '=') {
      const std::string_view before = text::trim(text_.substr(0, at_));
      if (!before.ends_with('"') && !before.ends_with('\''))  // else `string` has seen the name
        name_ = before.substr(before.find_last_of(" \t\r\n.,{") + 1);
    }
    result_ += c;
    ++at_;
  }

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
    name_ = is_name ? value : is_option ? value.substr(2) : "";
  }

  std::string clean(const std::string& value) const {
    // "${GITHUB_TOKEN}" says where the secret is.
    const bool is_reference = value.starts_with('$');
    if (name_.empty() || is_reference) return sanitizer_.clean(value);
    json::Value member = json::Object{{name_, value}};
    sanitizer_.clean_texts(member);
    const std::string cleaned(json::text_of(member, name_));
    if (cleaned != value || text::is_blank(value)) return cleaned;
    const std::string line = name_ + "=" + value;
    return redact_config_echo(line) == line ? value : "[REDACTED:secret]";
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
  std::string name_;  // of the value that comes next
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

std::string redacted_settings(const std::filesystem::path& file, std::string_view settings,
                              const Sanitizer& sanitizer) {
  const std::string extension = text::ascii_lower(file.extension().native());
  const bool is_toml = extension == ".toml";
  const bool is_known = is_toml || extension == ".json" || extension == ".jsonc";
  if (is_known && text::is_valid_utf8(settings) && is_valid(settings, is_toml)) {
    std::string result = Redactor(settings, is_toml, sanitizer).run();
    if (is_valid(result, is_toml)) return result;
  }
  return sanitizer.clean(text::to_valid_utf8(settings));
}

}  // namespace orvane::cli::agents
