// A failure whose kind fixes its text. People act on these texts, and the layers above choose a status by
// the kind.
//
//   enum class WikiErrorKind { io, git_owner };
//   std::string_view text_of(WikiErrorKind kind);  // "the wiki belongs to {}"
//   class WikiError : public FixedError<WikiErrorKind> { using FixedError::FixedError; };
#pragma once

#include <fmt/format.h>

#include <stdexcept>
#include <string_view>

namespace orvane {

template <class KindOfError>
class FixedError : public std::runtime_error {
 public:
  using Kind = KindOfError;

  // The values fill the blanks of the kind's text, in their order.
  template <class... Values>
  explicit FixedError(Kind kind, const Values&... values)
      : std::runtime_error(fmt::vformat(text_of(kind), fmt::make_format_args(values...))), kind_(kind) {}

  Kind kind() const { return kind_; }

 private:
  Kind kind_;
};

}  // namespace orvane
