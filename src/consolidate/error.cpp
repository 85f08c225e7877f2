/*
 * Gives every kind of consolidation failure a sentence for people, a hyphenated name, and a
 * one-line summary that leaves the details out. The constructor builds the sentence from the kind
 * and a detail, and keeps the kind, from which `class_of` later gets the name by way of the table
 * in `names_of`. A new kind needs an entry both in the switch and in that table.
 */
#include "consolidate/error.h"

#include <fmt/format.h>

#include "base/error.h"
#include "llm/error.h"
#include "store/scope.h"
#include "wiki/admission.h"
#include "wiki/errors.h"

namespace orvane::consolidate {
namespace {

using Kind = ConsolidateError::Kind;

std::string message(Kind kind, const std::string& detail) {
  switch (kind) {
    case Kind::serde:
      return "serde: " + detail;
    case Kind::session_not_found:
      return "session not found: " + detail;
    case Kind::empty_session:
      return fmt::format("session {} has no observations", detail);
    case Kind::ungrounded_extractions:
      return "consolidation stage returned ungrounded extractions: " + detail;
    case Kind::session_page_contended:
      return fmt::format("session {} page kept changing during consolidation", detail);
    case Kind::session_page_pinned:
      return fmt::format("the page of session {} is pinned; unpin it to have it written anew",
                         detail);
  }
  // Reached only by a value that is none of the enumerators.
  return detail;
}

// The order decides when the chain holds several errors: a ConsolidateError goes before an
// LlmError. What matches nothing here counts as the store's.
std::string_view class_of(const std::exception& error) {
  if (const auto* own = find_in_chain<ConsolidateError>(error)) return record::name(own->kind());
  if (const auto* llm = find_in_chain<LlmError>(error)) return llm->class_name();
  if (find_in_chain<ScopeError>(error)) return "scope";
  if (find_in_chain<WikiError>(error) || find_in_chain<AdmissionError>(error)) return "wiki";
  return "store";
}

}  // namespace

ConsolidateError::ConsolidateError(Kind kind, const std::string& detail)
    : std::runtime_error(message(kind, detail)), kind_(kind) {}

const record::Names& names_of(Kind) {
  static const record::Names names("ConsolidateErrorKind",
                                   {
                                       {Kind::serde, "serde"},
                                       {Kind::session_not_found, "session-not-found"},
                                       {Kind::empty_session, "empty-session"},
                                       {Kind::ungrounded_extractions, "ungrounded-extractions"},
                                       {Kind::session_page_contended, "session-page-contended"},
                                       {Kind::session_page_pinned, "session-page-pinned"},
                                   });
  return names;
}

// Class and status are looked up separately, so a ConsolidateError chained with an LlmError gives
// its own class and the other's status. An empty session alone gives "class=empty-session
// status=none".
std::string failure_summary(const std::exception& error) {
  const auto* llm = find_in_chain<LlmError>(error);
  const auto status = llm ? llm->status() : std::nullopt;
  return fmt::format("consolidation failed: class={} status={}", class_of(error),
                     status ? std::to_string(*status) : "none");
}

}  // namespace orvane::consolidate
