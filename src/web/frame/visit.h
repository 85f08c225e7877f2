// One look at one page. A page is a record for its query, one `store.read` for all that it shows, and one
// template:
//
//   http::Response home_page(const Visit& visit) {
//     const auto query = visit.query<Query>();
//     Home page = visit.site.store.read([&](db::Connection& db) { return look(db, visit.reader, query); });
//     return visit.show({.title = visit.text("web-home-title"), .entry = "projects"}, "web/templates/home.html",
//                       page);
//   }
//
// Whoever adds a page adds a route (interface.cpp), a record and a template; its texts stand in
// core/locales/*/web/<page>.ftl. Texts from elsewhere are escaped by the template.
#pragma once

#include <stdexcept>
#include <string>
#include <string_view>

#include "base/http_router.h"
#include "base/record.h"
#include "base/time.h"
#include "core/i18n.h"
#include "store/people/reader.h"
#include "store/projects/scope.h"
#include "web/frame/site.h"

namespace orvane::web {

// What the frame around a page needs to know of it.
struct Frame {
  std::string title;
  std::string_view entry{};  // of the navigation that it belongs to; browsers find most of them by themselves
  std::string workspace{};   // whose project the search goes through; of all without one
  std::string project{};
  bool is_public = false;    // shown to people who have not signed in
  int status = 200;
};

// There is no such thing, or not for this visitor: they see the page that says so.
class NotFound : public std::runtime_error {
 public:
  NotFound() : std::runtime_error("page not found") {}
};
class Forbidden : public std::runtime_error {
 public:
  Forbidden() : std::runtime_error("not open to this visitor") {}
};

struct Visit {
  const Site& site;
  const http::Request& request;
  Localizer localizer;
  Viewer viewer;
  Reader reader;          // root sees what belongs to everybody
  bool is_operator = false;  // who may see what concerns the whole server

  // Who asks for a guarded route.
  static Visit of(const Site& site, const http::Request& request);
  // For pages that are open to all.
  static Visit of_anybody(const Site& site, const http::Request& request);

  std::string text(std::string_view id, const fluent::Arguments& arguments = {}) const {
    return localizer.text(id, arguments);
  }

  // {"at": "2026-12-31T21:18:04Z", "ago": "12 minutes ago"}, for web/templates/time.html.
  json::Object time(Micros at) const;

  // Answered with 400 where it does not fit.
  template <record::Record Query>
  Query query() const {
    return record::from_query<Query>(request.query);
  }

  // The project that the path names. Throws NotFound or Forbidden.
  ResolvedScope project(db::Connection& db) const;
  ResolvedScope project(db::Connection& db, std::string_view workspace, std::string_view name) const;

  // A project that something names: {"label": "acme/shop", "link": ...}, or only that this visitor can't read it.
  json::Object named_project(db::Connection& db, std::string_view id, std::string_view label) const;

  // The browser gives the server's token by itself to read pages, and to nobody who changes something.
  bool may_only_read() const;
  // For a terminal, about this server and no other: "ORVANE_SERVER_URL=http://... orvane ...". The words come as they are.
  std::string command(std::string_view words) const;

  // They read it: that keeps a page from being forgotten.
  void has_read(const Uuid& page) const;

  // Throws Forbidden where the page concerns the whole server, and the visitor has a part of it only.
  void check_operator() const {
    if (!is_operator) throw Forbidden();
  }

  template <record::Record Page>
  http::Response show(const Frame& frame, std::string_view path, const Page& page) const {
    return show(frame, path, record::to_json(page).as_object());
  }
  http::Response show(const Frame& frame, std::string_view path, json::Object values) const;
};

// For members of a query that forms send blank where nothing was chosen.
json::Value absent_if_blank(const json::Value& value, record::Source source);

// The language that the visitor has chosen, or else their browser.
Language language_of(const http::Headers& headers);

// What a visitor sees in place of a page.
http::Response not_found_page(const Visit& visit);
http::Response forbidden_page(const Visit& visit);
http::Response failed_page(const Visit& visit);
// For whoever has closed the dialog in which their browser asked for the server's token.
http::Response token_page(const Visit& visit);

}  // namespace orvane::web
