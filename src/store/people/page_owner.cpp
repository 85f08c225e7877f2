#include "store/people/page_owner.h"

#include <fmt/format.h>

#include "core/okf.h"
#include "core/page_path.h"
#include "store/access.h"
#include "store/people/users.h"
#include "store/people/visitors.h"

namespace orvane {
namespace {

constexpr std::string_view nobody_knows = "";

// A session that only its page knows, as after the loss of the database, belongs to whom the page names.
std::string last_writer(const json::Value& frontmatter) {
  const json::Value* person = json::find(frontmatter, "last_modified_by");
  const ActorContext writer{.user = std::string(person ? json::text_of(*person, "username") : "")};
  return writer.identity_key().value_or(std::string(nobody_knows));
}

// Whoever has an account here, or has come by a proxy. People of other servers are none of ours.
std::optional<std::string> key_of(db::Connection& db, const Uuid& person) {
  if (const auto user = users::get(db, person)) return ActorContext{.user = user->username}.identity_key();
  return visitors::identity_of(db, person);
}

// By its row; else by what its page says of itself.
std::string owner_of_session(db::Connection& db, const Uuid& session, const json::Value& frontmatter) {
  db::Rows known = db.query("SELECT actor_user FROM sessions WHERE id = ?1", session);
  if (!known.next()) return last_writer(frontmatter);
  return known.row().get<std::optional<std::string>>(0).value_or(std::string(nobody_knows));
}

}  // namespace

std::optional<Uuid> owner_in(const json::Value& frontmatter) {
  return Uuid::parse(json::text_of(frontmatter, owner_property));
}

std::optional<Uuid> id_of_owner(db::Connection& db, const std::optional<std::string>& owner) {
  if (!owner || owner == nobody_knows || owner->starts_with(page_path::slots)) return std::nullopt;
  const auto name = ActorContext::of_identity(*owner).user;
  const auto account = name ? users::find(db, *name) : std::nullopt;
  return account ? account : visitor_id(*owner);
}

std::string name_of_owner(db::Connection& db, std::string_view owner) {
  auto name = ActorContext::of_identity(owner).user;
  return name && users::find(db, *name) ? *std::move(name) : std::string(owner);
}

std::optional<std::string> page_owner(db::Connection& db, std::string_view path, const json::Value& frontmatter,
                                      const std::optional<std::string>& before) {
  if (auto slot = page_path::private_slot(path)) return slot;
  const auto person = owner_in(frontmatter);
  if (auto known = person ? key_of(db, *person) : std::nullopt) return known;
  if (before) return before;
  std::optional<Uuid> session;
  if (page_path::is_among_sessions(path) || json::text_of(frontmatter, "type") == okf::session_summary) {
    session = page_path::session_named_in(path);
    if (!session) session = Uuid::parse(json::text_of(frontmatter, "session_id"));
  }
  std::string owner = session ? owner_of_session(db, *session, frontmatter) : std::string(nobody_knows);
  if (!person) return session ? std::optional(std::move(owner)) : std::nullopt;  // "sessions/how-we-meet.md"
  // Root, and people who have not come again yet, are known by what their id is made from.
  for (std::string key : {std::move(owner), db.one<std::string>("SELECT owner FROM root_owner").value_or("")})
    if (visitor_id(key) == *person) return key;
  return std::string(nobody_knows);
}

std::string visible_page(std::string_view page, int first_parameter) {
  return fmt::format(
      "({0}.owner IS NULL OR CASE WHEN {0}.owner GLOB '_slots/*' THEN substr({0}.owner, 1, length(?{1})) = ?{1}"
      " ELSE {2} END)",
      page, first_parameter, visible_to_owner(fmt::format("{}.owner", page), first_parameter + 1));
}

bool sees_pages_of(db::Connection& db, const std::optional<std::string>& owner, const Reader& reader) {
  static const std::string statement = fmt::format("SELECT ({}) IS TRUE FROM (SELECT ?1 AS owner) pg", visible_page("pg", 2));
  return db.value<bool>(statement, owner, reader.own_slots, reader.sessions.sees_all, reader.sessions.owner);
}

}  // namespace orvane
