// What goes wrong with the wiki's files and their history. People act on these texts, and the
// layers above choose a status by the kind, so both are fixed here. Errors of the store and of the
// page model pass through the wiki as they are.
#pragma once

#include <fmt/format.h>
#include <stdexcept>
#include <string_view>

namespace orvane {

class WikiError : public std::runtime_error {
 public:
  enum class Kind {
    io,
    confinement,
    persist,
    destination_exists,
    newer_wiki_format,
    destination_page_exists,
    git_owner,
  };

  // The values fill the blanks of the kind's text, in their order.
  template <class... Values>
  explicit WikiError(Kind kind, const Values&... values)
      : std::runtime_error(fmt::vformat(text_of(kind), fmt::make_format_args(values...))),
        kind_(kind) {}

  Kind kind() const { return kind_; }

 private:
  static std::string_view text_of(Kind kind);

  Kind kind_;
};

}  // namespace orvane
