// What goes wrong with the wiki's files and their history. People act on these texts, and the
// layers above choose a status by the kind, so both are fixed here. Errors of the store and of the
// page model pass through the wiki as they are.
#pragma once

#include <string_view>

#include "base/fixed_error.h"

namespace orvane {

enum class WikiErrorKind {
  io,
  confinement,
  persist,
  destination_exists,
  newer_wiki_format,
  destination_page_exists,
  git_owner,
};
std::string_view text_of(WikiErrorKind kind);

class WikiError : public FixedError<WikiErrorKind> {
  using FixedError::FixedError;
};

}  // namespace orvane
