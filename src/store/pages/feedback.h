// What agents and people said of the latest version of a page.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/page.h"
#include "core/scope.h"

namespace orvane::page_feedback {

// How much longer or shorter a page is kept than others: from 0.25 to 2.
struct Effect {
  Uuid page;
  double salience;
};

// `salience` is that of pages of which nothing was said. Returns nothing where there is no page.
std::optional<Effect> record(db::Connection& db, const Scope& scope, std::string_view path,
                             FeedbackKind kind, const std::optional<std::string>& reason,
                             const std::optional<Uuid>& author, double salience);

// The latest version of a page was called outdated or wrong, by so many.
struct Complaint {
  std::string path;
  FeedbackKind kind;
  std::int64_t count;
  Micros latest;
  std::optional<std::string> reason;  // the newest that somebody gave
};
// The newest first.
std::vector<Complaint> complaints(db::Connection& db, const Scope& scope);

// Whether somebody called this version outdated or wrong.
bool is_disputed(db::Connection& db, const Uuid& page);

}  // namespace orvane::page_feedback
