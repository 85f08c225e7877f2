/*
 * Shows the pages for signing in and for choosing a new password, which share one function and
 * differ in title and template.
 */
#include "web/frame/links.h"
#include "web/frame/sign_in_redirect.h"
#include "web/pages/pages.h"

namespace orvane::web {
namespace {

struct Query {
  std::optional<std::string> next;
  static const record::Table& table() {
    static const auto table = record::Table::of<Query>("Query", {record::optional<&Query::next>("next")});
    return table;
  }
};

http::Response form(const Visit& visit, std::string_view title, std::string_view path) {
  const SitePaths& paths = visit.site.paths;
  // The address supplies this value, so it passes through safe_next before the redirect or the
  // template uses it. A missing parameter goes in as an empty string.
  const std::string next = safe_next(visit.query<Query>().next.value_or(""), paths);
  if (!visit.site.auth.is_required()) return redirect(next);  // nobody has to sign in
  // The link to the other form carries next along, so the destination survives the switch.
  return visit.show({.title = visit.text(title), .is_public = true}, path,
                    json::Object{{"next", next},
                                 {"new_password", with_query(paths.new_password(), {{"next", next}})},
                                 {"protocol_errors", visit.localizer.protocol_errors_js()}});
}

}  // namespace

http::Response sign_in_page(const Visit& visit) {
  return form(visit, "web-sign-in-title", "web/templates/sign_in.html");
}

http::Response new_password_page(const Visit& visit) {
  return form(visit, "web-sign-in-change", "web/templates/new_password.html");
}

}  // namespace orvane::web
