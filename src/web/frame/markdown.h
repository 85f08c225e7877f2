// Markdown as HTML that is safe to show: what it holds of HTML is shown as text, and it loads nothing from
// elsewhere.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"

namespace orvane::web {

struct MarkdownHeading {
  std::string text;
  std::string id;
  int level;
};

struct RenderedMarkdown {
  std::string html;
  std::vector<MarkdownHeading> headings;

  // "On this page": [{href, text, is_nested}], of headings of the second and third level; nothing where there is
  // only one. `here` is the page's own address.
  json::Array contents(std::string_view here) const;
};

// Where a link leads, as written, that is no address of another site; nothing to show its text alone.
using LinkAddress = std::function<std::optional<std::string>(std::string_view destination)>;

// `here` is the address of the page that shows it: its headings lie there.
RenderedMarkdown render_markdown(std::string_view text, std::string_view here, const LinkAddress& address_of);

// Without a first heading that only says the title again.
std::string_view without_title(std::string_view body, std::string_view title);

}  // namespace orvane::web
