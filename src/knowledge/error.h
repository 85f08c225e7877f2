// Why a session could not be turned into pages.
#pragma once

#include <exception>
#include <stdexcept>
#include <string>
#include <string_view>

#include "base/record.h"
#include "llm/error.h"

namespace orvane::knowledge {

class ConsolidateError : public std::runtime_error {
 public:
  enum class Kind {
    serde,
    session_not_found,
    empty_session,
    ungrounded_extractions,
    session_page_contended,
    session_page_pinned,
  };

  // `detail` is the session, or what was wrong.
  ConsolidateError(Kind kind, const std::string& detail);
  Kind kind() const { return kind_; }

 private:
  Kind kind_;
};
const record::Names& names_of(ConsolidateError::Kind);

// A session that can't be reviewed there.
class ReviewError : public std::runtime_error {
 public:
  enum class Kind { session_not_found, session_out_of_scope };
  ReviewError(Kind kind, const Uuid& session);
  Kind kind() const { return kind_; }

 private:
  Kind kind_;
};
const record::Names& names_of(ReviewError::Kind);

// Whether the provider refused a question because the model can't take so much.
bool is_too_long(const LlmError& error);

// "consolidation failed: class=provider status=503", for any exception. Part of stored jobs, which
// are looked up by it, so it never changes.
std::string failure_summary(const std::exception& error);
// The same of another pass: "auto-improve failed: class=provider status=503".
std::string failure_summary(std::string_view pass, const std::exception& error);

}  // namespace orvane::knowledge
