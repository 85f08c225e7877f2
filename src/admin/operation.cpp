/*
 * Turns names in a request into a project, an account or a page for the other operations. A bad
 * path form and an unknown account end in a Refusal with the status for the answer.
 */
#include "admin/operation.h"

#include "core/page_path.h"
#include "store/people/users.h"

namespace orvane::admin {

ResolvedScope find_project(const Context& context, std::string_view workspace,
                           std::string_view project) {
  // Asks for write access even when the caller goes on to read.
  return context.store.read([&](db::Connection& db) {
    return scope::by_names(db, workspace, project, {.is_unrestricted = true}, Access::write);
  });
}

Uuid find_user(db::Connection& db, std::string_view username) {
  if (const auto user = users::find(db, username)) return *user;
  throw Refusal(404, fmt::format("no such user: {}", username));
}

void check_path(std::string_view path) {
  if (const auto fault = page_path::form_fault(path)) throw Refusal(422, "invalid path: " + *fault);
}

WikiFile find_page(const Context& context, const Scope& project, std::string_view path) {
  return {project, context.store.read(
                       [&](db::Connection& db) { return pages::known_path(db, project, path); })};
}

}  // namespace orvane::admin
