#include "admin/operation.h"

#include "core/page_path.h"

namespace orvane::admin {

void check_manages_people(const Context& context) {
  switch (context.caller.level) {
    case AuthLevel::root: return;
    case AuthLevel::anonymous: throw Refusal(401, "user management requires authentication");
    case AuthLevel::user: throw Refusal(403, "user management is root-only");
  }
}

const std::string& token_pepper(const Context& context) {
  if (const auto& pepper = context.config.auth.token_pepper) return *pepper;
  throw Refusal(503, "multi-user not enabled (set [auth].token_pepper in config or run `orvane init`)");
}

ResolvedScope find_project(const Context& context, std::string_view workspace,
                           std::string_view project) {
  return context.store.read([&](db::Connection& db) {
    return scope::by_names(db, workspace, project, {.is_unrestricted = true}, Access::write);
  });
}

void check_path(std::string_view path) {
  if (const auto fault = page_path::form_fault(path)) throw Refusal(422, "invalid path: " + *fault);
}

WikiFile find_page(const Context& context, const Scope& project, std::string_view path) {
  return {project, context.store.read([&](db::Connection& db) {
            return pages::known_path(db, project, path);
          })};
}

}  // namespace orvane::admin
