// Links that somebody invented lead nowhere.
#pragma once

#include <set>
#include <string>

#include "base/json.h"
#include "base/sqlite.h"
#include "core/scope.h"

namespace orvane::knowledge {

// Of a page that is about to be written: links of its text to other projects, and relations, stay
// only if the page is there. A link within the project may wait for its page.
// `arriving` are written together with it.
void remove_dead_links(db::Connection& db, const Scope& scope, std::string_view path,
                       std::string& body, json::Value& frontmatter,
                       const std::set<std::string>& arriving = {});

}  // namespace orvane::knowledge
