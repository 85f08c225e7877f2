// What led to a page version, or confirmed it.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"
#include "store/people/ownership.h"

namespace orvane {

enum class PageEvidenceKind { session, observation, feedback, reconsolidation };
const record::Names& names_of(PageEvidenceKind);

struct PageEvidence {
  PageEvidenceKind kind;
  std::string source_id;
  // Of a session: what the page was made from.
  std::vector<Uuid> observations{};
  bool all_observations = false;
};

namespace page_evidence {

// What the version already has stays as it is.
void add(db::Connection& db, const Scope& scope, const Uuid& page,
         const std::vector<PageEvidence>& evidence, Micros now);

// What the version has, for another one that keeps its text.
std::vector<PageEvidence> of_version(db::Connection& db, const Uuid& page);

struct Origin {
  PageEvidenceKind kind;
  Micros created_at;
  std::optional<Uuid> session;
  std::optional<Uuid> observation;
};
// Where the latest version comes from, the newest first: only sessions that are still there and
// that the visibility admits.
std::vector<Origin> of_page(db::Connection& db, const Scope& scope, std::string_view path,
                            const OwnerVisibility& visibility);

// How well a version is founded.
struct Support {
  std::uint32_t evidence = 0;
  std::uint32_t sessions = 0;            // that led to it, or to its revision
  std::optional<Micros> newest{};        // evidence
  std::uint32_t contradicted_pages = 0;  // that it says are wrong
};
Support support(db::Connection& db, const Uuid& page, Micros now);

// A page whose sources have all been deleted since.
struct Unfounded {
  std::string path;
  std::string title;
  std::int64_t sources;  // that it had
};
// By path. Those that sum up sessions are left out: they are kept in place of what they tell.
std::vector<Unfounded> unfounded(db::Connection& db, const Scope& scope);

}  // namespace page_evidence
}  // namespace orvane
