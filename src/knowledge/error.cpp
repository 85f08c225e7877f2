/*
 * Puts failures of turning sessions into pages into words and classes. failure_summary looks
 * through the chain of nested exceptions, takes the class from class_of and, where a model call is
 * involved, adds what advice_on suggests. The exception classes give their text when they are made
 * and their kind through names_of, and that name goes into the summary as the class.
 */
#include "knowledge/error.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/error.h"
#include "base/text.h"
#include "llm/error.h"
#include "store/projects/scope.h"
#include "wiki/admission.h"
#include "wiki/errors.h"

namespace orvane::knowledge {
namespace {

using Kind = ConsolidateError::Kind;

// The pass that failure_summary assumes when none is given, and the one for which advice_on knows
// an output limit to raise.
constexpr std::string_view consolidation = "consolidation";

// The last return is reached just for a value outside the enum.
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
  return detail;
}

// The order decides where several kinds are nested: a ConsolidateError that wraps an LlmError goes
// by its own kind. Whatever is not recognised counts as "store".
std::string_view class_of(const std::exception& error) {
  if (const auto* own = find_in_chain<ConsolidateError>(error)) return record::name(own->kind());
  if (const auto* review = find_in_chain<ReviewError>(error)) return record::name(review->kind());
  if (const auto* llm = find_in_chain<LlmError>(error)) return llm->class_name();
  if (find_in_chain<ScopeError>(error)) return "scope";
  if (find_in_chain<WikiError>(error) || find_in_chain<AdmissionError>(error)) return "wiki";
  return "store";
}

// What to do about it. The provider's own words may repeat the session, and are not kept.
std::string advice_on(std::string_view pass, const LlmError& error) {
  // Goes from the particular to the general, and the first match wins. The answer begins with "; "
  // because it is appended to the label, and is empty where there is nothing to suggest.
  constexpr std::string_view other_model = "take a model with a larger context";
  // Passes are written with hyphens and settings with underscores: "auto-improve" gives "lower
  // auto_improve.max_input_tokens".
  if (is_too_long(error))
    return fmt::format("; the session is too long for the model: lower {}.max_input_tokens, or {}",
                       text::replace_all(std::string(pass), "-", "_"), other_model);
  if (error.kind() == LlmError::Kind::truncated_response)
    return fmt::format("; the model's answer was cut off: {}{}",
                       pass == consolidation ? "raise consolidation.max_output_tokens, or " : "",
                       other_model);
  // Unreachable ones are excepted, as no answer came whose form could be at fault.
  const bool is_of_wrong_form =
      error.kind() == LlmError::Kind::serde || error.kind() == LlmError::Kind::unexpected_shape;
  if (is_of_wrong_form && !error.is_unreachable())
    return "; the answer was not in the form that was asked for: a larger model may keep to it";
  if (error.status() == 403) return "; the provider refuses this text, or the key";
  // Stands before the check for a lost connection, so that a late call of kind http is still told
  // about the timeout.
  if (error.is_late())
    return "; the model took too long: raise llm_timeout_secs, or take a faster one";
  // Whatever was sent is paid for: only what never left counts as unreached, see
  // consolidation_queue.h.
  if (error.kind() == LlmError::Kind::http && !error.is_unreachable())
    return "; the connection was lost before the answer had come";
  return "";
}

}  // namespace

// The text is fixed here, while the kind is kept apart for class_of, so that nobody has to read it
// out of the text.
ConsolidateError::ConsolidateError(Kind kind, const std::string& detail)
    : std::runtime_error(message(kind, detail)), kind_(kind) {}

// Needs both a fitting status and a telling phrase, since these statuses are also given for other
// bad requests. A 400 with "Context Length exceeded" counts; the same words with a 500, or without
// a status, don't.
bool is_too_long(const LlmError& error) {
  const int status = error.status().value_or(0);
  if (status != 400 && status != 413 && status != 422) return false;
  // The marks are in lower case, so the detail has to be brought to it before the search.
  const std::string text = text::ascii_lower(error.detail());
  constexpr std::string_view marks[] = {
      "context size",   "context length", "context window",  "context_length",
      "exceed_context", "too long",       "too many tokens", "maximum number of tokens"};
  return std::ranges::any_of(marks,
                             [&](std::string_view mark) { return text.find(mark) != text.npos; });
}

// These names become the class in stored summaries, which jobs are looked up by: renaming one
// would lose the jobs stored under it.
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

// Any kind but session_not_found gets the second text, so a new kind would need a branch of its
// own.
ReviewError::ReviewError(Kind kind, const Uuid& session)
    : std::runtime_error(
          kind == Kind::session_not_found
              ? "session not found: " + session.text()
              : fmt::format("session {} belongs to a different workspace/project", session.text())),
      kind_(kind) {}

// The parameter has no name because its type alone picks the overload. The alias inside hides the
// one above, which means ConsolidateError::Kind.
const record::Names& names_of(ReviewError::Kind) {
  using Kind = ReviewError::Kind;
  static const record::Names names("ReviewErrorKind",
                                   {
                                       {Kind::session_not_found, "session-not-found"},
                                       {Kind::session_out_of_scope, "session-out-of-scope"},
                                   });
  return names;
}

std::string failure_summary(std::string_view pass, const std::exception& error) {
  // Looked up apart from the class: an LlmError deep in the chain still gives its status and
  // advice when an outer exception gives the class.
  const auto* llm = find_in_chain<LlmError>(error);
  return fmt::format(
      "{} failed: {}{}", pass, failure_label(class_of(error), llm ? llm->status() : std::nullopt),
      llm                                    ? advice_on(pass, *llm)
      : find_in_chain<AdmissionError>(error) ? "; an admission webhook did not let it pass"
                                             : "");
}

// Keeps the pass name the same for callers that name none, as stored summaries begin with it.
std::string failure_summary(const std::exception& error) {
  return failure_summary(consolidation, error);
}

}  // namespace orvane::knowledge
