/*
 * Maps each kind of error to its fixed text, where `{}` marks the place of a detail.
 */
#include "wiki/errors.h"

namespace orvane {

std::string_view text_of(WikiErrorKind kind) {
  using Kind = WikiErrorKind;
  switch (kind) {
    // Has no words of its own: the detail is the whole message.
    case Kind::io: return "{}";
    case Kind::confinement: return "wiki path confinement refused {}: {}";
    case Kind::persist: return "failed to persist temporary file: {}";
    case Kind::destination_exists: return "destination dir already exists: {}";
    case Kind::newer_wiki_format:
      return "this wiki was migrated by a newer orvane (unknown wiki migration `{}`). Upgrade the "
             "binary, or restore the pre-migration backup archive to go back.";
    case Kind::destination_page_exists: return "destination page file already exists: {}";
    case Kind::git_owner:
      return "wiki git repository is not owned by the current account (libgit2 owner check, "
             "code=Owner): {}";
  }
  // Reached only by a value that is none of the enumerators, as each of them returns above.
  return {};
}

}  // namespace orvane
