// What agents and people said of the latest version of a page.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "base/sqlite.h"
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

// Whether somebody called this version outdated or wrong.
bool is_disputed(db::Connection& db, const Uuid& page);

}  // namespace orvane::page_feedback
