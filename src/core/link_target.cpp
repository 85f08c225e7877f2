#include "core/link_target.h"

#include <algorithm>

#include "base/text.h"

namespace orvane {
namespace {

// "web/api": letters and digits of any script, and "-", ".", "/", "_".
bool has_only_names(std::string_view scope) {
  while (!scope.empty()) {
    const char32_t c = text::next_code_point(scope);
    if (!text::is_letter_or_digit(c) && c != '-' && c != '.' && c != '/' && c != '_') return false;
  }
  return true;
}

}  // namespace

LinkTarget LinkTarget::parse(std::string_view text) {
  const LinkTarget all_page{.page = std::string(text)};
  const std::size_t colon = text.find(':');
  if (colon == text.npos || is_web_address(text)) return all_page;
  const std::string scope(text::trim(text.substr(0, colon)));
  if (scope.empty() || !has_only_names(scope)) return all_page;

  const std::string page(text::trim(text.substr(colon + 1)));
  if (scope == "_global") return {"default", scope, page};
  const std::size_t slash = scope.find('/');
  if (slash == scope.npos) return {{}, scope, page};
  if (slash + 1 == scope.size()) return all_page;
  return {scope.substr(0, slash), scope.substr(slash + 1), page};
}

bool is_web_address(std::string_view text) {
  constexpr std::string_view schemes[] = {
      "mailto:", "tel:", "data:", "javascript:", "vbscript:", "file:"};
  const std::string lower = text::ascii_lower(text);
  return text.find("://") != text.npos ||
         std::ranges::any_of(schemes,
                             [&](std::string_view scheme) { return lower.starts_with(scheme); });
}

bool is_link_scope(std::string_view text) {
  const auto names = text::split(text, '/');
  return names.size() <= 2 && has_only_names(text) &&
         std::ranges::none_of(names, [](std::string_view name) {
           return name.empty() || name == "." || name == "..";
         });
}

}  // namespace orvane
