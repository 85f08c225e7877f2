// Where pages lead: by [[wiki links]] and [Markdown links](../notes/plan.md) in their text, and by
// the relations in their frontmatter. Code is no text.
//
// A wiki link names a page from the top of its project, or of another: [[api:notes/plan|the plan]].
#pragma once

#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "core/page.h"

namespace orvane {

// Each link of the text once, then the relations. What names no page is left out.
std::vector<PageLink> page_links(const json::Value& frontmatter, std::string_view body,
                                 std::string_view path);

// Those of the frontmatter alone. What they name in vain is logged.
std::vector<PageLink> page_relations(const json::Value& frontmatter, std::string_view path);

// The page of the same project that [[target]] leads to.
std::optional<std::string> wiki_link_path(std::string_view target);

// The page to which a Markdown link in the page `from` leads.
std::optional<std::string> markdown_link_path(std::string_view target, std::string_view from);

// --- Changing the wiki links of a text -----------------------------------------------------------

// Links to these pages become the text that they show.
std::string unlink_wiki_links(std::string_view body, const std::set<PageLink>& pages);

// Links within the project to a page of the map get its new target.
std::string retarget_wiki_links(std::string_view body,
                                const std::map<std::string, std::string>& targets);

// Links become Markdown links to the addresses that their pages get, with what stands behind the page's name
// (an anchor); those that get none stay.
using PageAddress = std::function<std::optional<std::string>(const PageLink& page)>;
std::string address_wiki_links(std::string_view body, const PageAddress& address_of);

// Links within the project become Markdown links, which other programs follow too.
std::string export_wiki_links(std::string_view body, std::string_view path,
                              std::string_view workspace, std::string_view project);

}  // namespace orvane
