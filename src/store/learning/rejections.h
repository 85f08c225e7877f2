// Changes of pages that were turned down: by the model that thought of them, by a check, by a
// person. Later reviews are shown them, so that they don't propose the same again.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/json.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane::rejections {

struct NewRejection {
  std::string reason;
  std::string summary;
  std::optional<std::string> target_path{};
  std::optional<std::string> kind{};
  std::optional<std::string> operation{};
  std::optional<std::string> edit_mode{};
  json::Value evidence = json::Object();
  std::optional<Uuid> run{};
  std::optional<Uuid> proposal{};
};

struct Rejection : NewRejection {
  // The same for all that were turned down for the same reason: letter case and white space don't
  // count.
  std::string fingerprint;
  Micros created_at;
};

void add(db::Connection& db, const Scope& scope, const NewRejection& rejection, Micros now);

// Somebody has deleted a page that was learned.
void add_deleted(db::Connection& db, const Scope& scope, std::string_view path,
                 std::string_view title, Micros now);
// Whether that happened, to this page or one of the same title, after `said_at`.
bool was_deleted(db::Connection& db, const Scope& scope, std::string_view path,
                 std::string_view title, Micros said_at);

// What a run says that it did without: objects with a `reason`. Those that tell of the session
// alone (it was short, or long) teach nobody anything, and stay out.
void add_candidates(db::Connection& db, const Scope& scope, const Uuid& run,
                    const json::Value& candidates, Micros now);

// What next reviews should know, the newest first: the decisions on proposals, then what was never
// proposed.
std::vector<Rejection> recent(db::Connection& db, const Scope& scope, Micros since,
                              std::int64_t limit);

}  // namespace orvane::rejections
