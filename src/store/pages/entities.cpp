/*
 * Keeps the table of names in a project and the links from page versions to them. A name gets its
 * row when the first link needs it, and remove_unused deletes the row once no link is left. A
 * version that moves to another project goes through take, which lifts its links out by name, and
 * then give_back, which ties them to the entities of the new project.
 */
#include "store/pages/entities.h"

namespace orvane::entities {
namespace {

// The name is compared as it stands, so two spellings give two entities.
Uuid find_or_create(db::Connection& db, const Scope& scope, std::string_view name, Micros now) {
  if (const auto known = db.one<Uuid>(
          "SELECT id FROM entities WHERE workspace_id = ?1 AND project_id = ?2 AND name = ?3",
          scope.workspace, scope.project, name))
    return *known;
  const Uuid id = Uuid::generate();
  db.run(
      "INSERT INTO entities (id, workspace_id, project_id, name, created_at)"
      " VALUES (?1, ?2, ?3, ?4, ?5)",
      id, scope.workspace, scope.project, name, now);
  return id;
}

}  // namespace

void link(db::Connection& db, const Scope& scope, const Uuid& page,
          const std::vector<std::string>& names, Micros now) {
  for (const std::string& name : names) {
    db.run("INSERT INTO entity_page_links (entity_id, page_id, valid_from) VALUES (?1, ?2, ?3)",
           find_or_create(db, scope, name, now), page, now);
  }
}

// Links that were closed before keep their earlier time.
void close(db::Connection& db, const Uuid& page, Micros now) {
  db.run(
      "UPDATE entity_page_links SET superseded_at = ?2"
      " WHERE page_id = ?1 AND superseded_at IS NULL",
      page, now);
}

// Ids belong to one project, so the links leave with names instead, and with both their times.
Taken take(db::Connection& db, const Uuid& page) {
  Taken links;
  std::vector<Uuid> entities;
  for (const db::Row& row :
       db.query("SELECT e.id, e.name, l.valid_from, l.superseded_at FROM entity_page_links l"
                " JOIN entities e ON e.id = l.entity_id WHERE l.page_id = ?1",
                page)) {
    entities.push_back(row.get<Uuid>(0));
    links.push_back({row.get<std::string>(1), row.get<Micros>(2), row.get<std::optional<Micros>>(3)});
  }
  db.run("DELETE FROM entity_page_links WHERE page_id = ?1", page);
  // This has to follow the deletion above: as long as the links exist, none of their entities
  // counts as unused.
  remove_unused(db, entities);
  return links;
}

void give_back(db::Connection& db, const Scope& scope, const Uuid& page, const Taken& links) {
  // An entity that the new project lacks is created with the time of the link, not with the
  // present one.
  for (const Link& link : links)
    db.run("INSERT INTO entity_page_links (entity_id, page_id, valid_from, superseded_at) VALUES (?1, ?2, ?3, ?4)",
           find_or_create(db, scope, link.name, link.valid_from), page, link.valid_from, link.superseded_at);
}

std::vector<Uuid> of_page(db::Connection& db, const Scope& scope, std::string_view path) {
  return db.all<Uuid>(
      "SELECT DISTINCT l.entity_id FROM pages p JOIN entity_page_links l ON l.page_id = p.id"
      " WHERE p.workspace_id = ?1 AND p.project_id = ?2 AND p.path = ?3",
      scope.workspace, scope.project, path);
}

// An entity that other pages still link to stays, and an id that is already gone or comes twice
// does no harm.
void remove_unused(db::Connection& db, const std::vector<Uuid>& entities) {
  for (const Uuid& entity : entities) {
    db.run(
        "DELETE FROM entities WHERE id = ?1"
        " AND NOT EXISTS (SELECT 1 FROM entity_page_links WHERE entity_id = ?1)",
        entity);
  }
}

}  // namespace orvane::entities
