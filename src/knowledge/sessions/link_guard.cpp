/*
 * Takes out of a page the links whose target cannot be found, before it is written. Links in the
 * body are looked up only if they name a project, relations in the frontmatter even if they name
 * none. Both rely on exists(), which settles the scope first and then asks for the page there.
 * Dead links are logged; the body is then rewritten in one go, and the relations are built anew
 * from those that stay.
 */
#include "knowledge/sessions/link_guard.h"

#include <algorithm>
#include <set>

#include "base/log.h"
#include "store/pages/pages.h"
#include "store/projects/lookup.h"
#include "store/projects/workspaces.h"
#include "wiki/links.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_links{"orvane_consolidate::link_guard"};

// Links may be what somebody has told the model to write. Whether those into closed projects, into slots of one person
// and to sessions lead anywhere is not theirs to learn, so these stay.
bool exists(db::Connection& db, const Scope& from, const PageLink& link) {
  Scope scope = from;
  if (link.project) {
    if (link.workspace) {
      const auto workspace = workspaces::find(db, *link.workspace);
      if (!workspace) return false;
      scope.workspace = *workspace;
    }
    try {
      const auto project = projects::find(db, scope.workspace, *link.project);
      if (!project) return false;
      scope = project->scope;
      // Says yes before the page is looked for, so a link into another restricted project stays
      // even where no page has that path. In the page's own project the lookup goes on.
      if (scope != from && project->access_mode == AccessMode::restricted) return true;
    } catch (const projects::AmbiguousName&) {
      // A name that fits several projects does not settle on one, so the link counts as dead.
      return false;
    }
  }
  // Whether somebody has a page of their own there is nobody else's business.
  return pages::owner_to_be(db, {.scope = scope, .path = link.path}) ||
         pages::is_visible(db, scope, link.path, {.is_unrestricted = true});
}

void report(const PageLink& link) {
  log_links.warn("removing a link to a page that does not exist",
                 {{"project", link.project.value_or("")}, {"path", link.path}});
}

void remove_dead_relations(db::Connection& db, const Scope& scope, std::string_view path,
                           json::Value& frontmatter, const std::set<std::string>& arriving) {
  const auto leads_somewhere = [&](std::string_view kind, const json::Value& target) {
    // By itself, as it would stand in a page.
    const json::Value alone = {{"relations", json::Object{{kind, json::Array{target}}}}};
    // Targets are read one at a time, so that the verdict belongs to that very value and it can be
    // kept as it was written. One that yields no link is dropped without a log line.
    const std::vector<PageLink> links = page_relations(alone, path);
    if (links.empty()) return false;
    const PageLink& link = links.front();
    // `arriving` has paths without a project, so it answers only for links that name none.
    if ((!link.project && arriving.contains(link.path)) || exists(db, scope, link)) return true;
    report(link);
    return false;
  };
  json::Value* relations =
      frontmatter.is_object() ? frontmatter.get_object().if_contains("relations") : nullptr;
  if (!relations || !relations->is_object()) return;
  json::Object kept;
  for (const auto& [kind, targets] : relations->get_object()) {
    // Kinds that hold no array are not copied, and so disappear.
    if (!targets.is_array()) continue;
    json::Array live;
    for (const json::Value& target : targets.get_array())
      if (leads_somewhere(kind, target)) live.push_back(target);
    if (!live.empty()) kept[kind] = std::move(live);
  }
  if (kept.empty())
    frontmatter.get_object().erase("relations");
  else
    *relations = std::move(kept);
}

}  // namespace

void remove_dead_links(db::Connection& db, const Scope& scope, std::string_view path,
                       std::string& body, json::Value& frontmatter,
                       const std::set<std::string>& arriving) {
  std::set<PageLink> dead;
  for (PageLink& link : page_links({}, body, path)) {
    if (!link.project || exists(db, scope, link)) continue;
    report(link);
    dead.insert(std::move(link));
  }
  if (!dead.empty()) body = unlink_wiki_links(body, dead);
  remove_dead_relations(db, scope, path, frontmatter, arriving);
}

}  // namespace orvane::knowledge
