// What somebody asks for in a sentence, as far as its words tell: enough to see whether a later one takes it back.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "core/word_set.h"

namespace orvane {

// "Use pnpm instead of npm" makes two: pnpm, and not npm.
struct Claim {
  WordSet about;  // stems, only good to be compared
  bool is_negated = false;
  bool is_order = false;  // and not what is only told: "npm is slow"
  bool is_aside = false;  // behind "instead of"
  // Equal for two things of which nobody needs both.
  std::optional<std::string> choice{};
  std::string purpose{};  // "use React for the frontend"
};

struct Statement {
  // How far it holds: just now, in one project, where nothing is said of it, in all projects.
  enum class Reach { once, here, usual, everywhere } reach = Reach::usual;
  bool is_anew = false;  // somebody has changed their mind
  std::vector<Claim> claims;

  static Statement of(std::string_view sentence);
};

enum class Agreement {
  none,  // or nobody can tell
  same,
  opposite,     // whoever says the later one has taken back all of the first
  alternative,  // wants something else in its place
};
Agreement relate(const Statement& first, const Statement& later);
inline Agreement relate(std::string_view first, std::string_view later) {
  return relate(Statement::of(first), Statement::of(later));
}

// Whether nobody could follow both, or only with an exception in mind: "use pnpm for installs" and "no longer use pnpm".
bool may_exclude(const Statement& a, const Statement& b);

}  // namespace orvane
