/*
 * Works out who looks at a page and in which language, and builds the page. Visit::of() starts
 * from of_anybody(), which knows only site, request and language, and adds what the caller may
 * see. show() fills the page's template and puts the result into the frame; the pages for errors
 * go through notice() to the same place.
 */
#include "web/frame/visit.h"

#include "auth/browser_sessions.h"
#include "base/html_template.h"
#include "base/text.h"
#include "web/frame/links.h"

namespace orvane::web {
namespace {

struct Entry {
  std::string_view target, key, icon;
  std::string_view group{};  // the message above it
};
// A group's message stands at its first entry alone. The key also makes the id of the label,
// "web-frame-inbox" for "inbox", so a new entry needs such a message.
constexpr Entry navigation[] = {
    {".", "projects", "folder"},
    {"inbox", "inbox", "envelope"},
    {"workstreams", "workstreams", "branch"},
    {"search", "search", "search"},
    {"graph", "graph", "graph"},
    {"pending", "pending", "shield", "web-frame-group-observe"},
    {"health", "health", "server"},
    {"docs", "docs", "file", "web-frame-group-resources"},
};

json::Array entries(const Visit& visit, std::string_view current) {
  json::Array entries;
  for (const Entry& entry : navigation)
    entries.push_back({{"target", entry.target},
                       {"key", entry.key},
                       {"icon", entry.icon},
                       {"group", entry.group.empty() ? "" : visit.text(entry.group)},
                       {"label", visit.text(fmt::format("web-frame-{}", entry.key))},
                       {"is_current", entry.key == current}});
  return entries;
}

http::Response notice(const Visit& visit, int status, std::string_view title, std::string_view why,
                      bool is_public = false) {
  return visit.show({.title = visit.text(title), .is_public = is_public, .status = status}, "web/templates/notice.html",
                    json::Object{{"status", status}, {"title", visit.text(title)}, {"why", visit.text(why)}, {"is_public", is_public}});
}

}  // namespace

// Blank strings become an empty value; everything else is passed on unchanged.
json::Value absent_if_blank(const json::Value& value, record::Source) {
  return value.is_string() && text::is_blank(value.get_string()) ? json::Value() : value;
}

Language language_of(const http::Headers& headers) {
  const std::string_view cookies = headers.find_text("cookie").value_or("");
  for (const std::string_view piece : text::split(cookies, ';')) {
    constexpr std::string_view name = "orvane_language=";
    const std::string_view pair = text::trim(piece);
    if (!pair.starts_with(name)) continue;
    // A cookie with an unknown language is passed over, and the browser's own wishes decide in the
    // end.
    if (const auto chosen = parse_language(pair.substr(name.size()))) return *chosen;
  }
  return negotiate_language(headers.find_text("accept-language").value_or("en"));
}

Visit Visit::of(const Site& site, const http::Request& request) {
  const Caller& caller = caller_of(request);
  Visit visit = of_anybody(site, request);
  visit.viewer = site.auth.viewer_of(caller);
  // Needs the viewer, which therefore has to be set before.
  visit.reader = Reader::of(caller, visit.viewer, site.config.slots);
  visit.is_operator = !site.auth.refuses_as_operator(caller);
  // Has to follow Reader::of(), whose result would overwrite it.
  if (visit.is_operator) visit.reader.sessions.sees_all = true;
  return visit;
}

Visit Visit::of_anybody(const Site& site, const http::Request& request) {
  return {.site = site,
          .request = request,
          .localizer = Localizer(language_of(request.headers)),
          .viewer = {},
          .reader = {}};
}

json::Object Visit::time(Micros at) const {
  const std::string stored = rfc3339(at);
  return {{"at", stored}, {"ago", localizer.relative_time(stored)}};
}

ResolvedScope Visit::project(db::Connection& db) const {
  return project(db, request.parameter("workspace"), request.parameter("project"));
}

ResolvedScope Visit::project(db::Connection& db, std::string_view workspace, std::string_view name) const {
  try {
    return scope::by_names(db, workspace, name, viewer, Access::read);
  } catch (const ScopeError& error) {
    // A refusal is told apart from a name that leads to nothing; other kinds of error count as not
    // found.
    if (error.kind() == ScopeError::Kind::forbidden) throw Forbidden();
    throw NotFound();
  }
}

json::Object Visit::named_project(db::Connection& db, std::string_view id, std::string_view label) const {
  const auto project = Uuid::parse(id);
  // An id that cannot be read and a project that is refused give the same text, without the label,
  // so the answer does not show which it was.
  if (!project || access::denial(db, viewer, *project, Access::read)) return {{"label", text("web-frame-unreadable")}};
  // Split at the first slash: "home/notes" gives "home" and "notes".
  const std::size_t slash = label.find('/');
  return {{"label", label}, {"link", project_link(label.substr(0, slash), label.substr(slash + 1))}};
}

bool Visit::may_only_read() const {
  // True for a request without a bearer token, where one is required and people do not sign in.
  return site.auth.is_required() && !site.auth.people_sign_in() && !bearer_token(request.headers);
}

std::string Visit::command(std::string_view words) const {
  // A proxy that ends the encryption tells the outer scheme in this header; without it "http" is
  // taken.
  const bool is_encrypted = request.headers.find("x-forwarded-proto") == "https";
  const std::string address = fmt::format("{}://{}{}", is_encrypted ? "https" : "http",
                                          request.headers.find_text("host").value_or("localhost"), site.paths.base);
  // The host comes from the request, so the address is quoted for the shell.
  return fmt::format("ORVANE_SERVER_URL={} orvane {}", text::shell_quoted(address), words);
}

void Visit::has_read(const Uuid& page) const {
  site.recall.shown({page}, {.actor = caller_of(request).actor.identity_key().value_or("")});
}

http::Response Visit::show(const Frame& frame, std::string_view path, json::Object values) const {
  const html::Messages messages = [&](std::string_view id, const html::Arguments& given) {
    fluent::Arguments arguments;
    for (const auto& [name, value] : given) {
      // Whole numbers stay numbers, so that a message can choose between singular and plural.
      // Values that are neither whole numbers nor strings become empty text.
      if (const auto* number = value.if_int64())
        arguments.emplace_back(name, *number);
      else if (const auto* count = value.if_uint64())
        arguments.emplace_back(name, *count);
      else
        arguments.emplace_back(name, value.is_string() ? std::string_view(value.get_string()) : "");
    }
    return localizer.text(id, arguments);
  };
  // Links to a place within the page begin with its own address: pages have a base element.
  const std::string here = site.paths.base + request.path + (request.query.empty() ? "" : "?" + request.query);
  // Replaces a value of that name given by the caller.
  values["here"] = here;
  // The inner template is filled first, with the same messages, and its HTML becomes the frame's
  // content.
  const json::Object around = {
      {"content", html::Template::at(path).fill(values, messages)},
      {"title", frame.title},
      {"language", record::name(localizer.language())},
      {"base_href", site.paths.href()},
      {"base_path", site.paths.base},
      {"login_path", site.paths.login()},
      {"here", here},
      {"navigation", entries(*this, frame.entry)},
      {"workspace", frame.workspace},
      {"project", frame.project},
      {"is_public", frame.is_public},
      {"version", ORVANE_VERSION},
  };
  http::Response response{.status = frame.status,
                          .body = html::Template::at("web/templates/frame.html").fill(around, messages)};
  response.headers.add("content-type", "text/html; charset=utf-8");
  response.headers.add("content-language", record::name(localizer.language()));
  // language_of() reads both headers, so the same address can give different pages.
  response.headers.add("vary", "Accept-Language, Cookie");
  response.headers.add("cache-control", "private, no-store");
  return response;
}

http::Response not_found_page(const Visit& visit) {
  return notice(visit, 404, "web-frame-not-found", "web-frame-not-found-why");
}
http::Response forbidden_page(const Visit& visit) {
  return notice(visit, 403, "web-frame-forbidden", "web-frame-forbidden-why");
}
// The one notice that is public; sign_in_redirect() sends it along with the browser's prompt for a
// password.
http::Response token_page(const Visit& visit) {
  return notice(visit, 401, "web-frame-needs-token", "web-frame-needs-token-why", true);
}
http::Response failed_page(const Visit& visit) {
  return notice(visit, 500, "web-frame-failed", "web-frame-failed-why");
}

}  // namespace orvane::web
