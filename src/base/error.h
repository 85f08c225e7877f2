// Failures travel as exceptions. Each component throws a type of its own; what the program was doing
// is added on the way out, so that a report reads from the outside in:
//
//   Error: opening store at /home/ana/.local/share/orvane
//   Caused by:
//       sqlite: disk I/O error
//
// An outcome that callers expect ("not found", "precondition failed") is no failure: it is returned.
#pragma once

#include <exception>
#include <functional>
#include <stdexcept>
#include <string>
#include <type_traits>
#include <utility>
#include <vector>

namespace orvane {

// What the program was doing when the nested exception was thrown.
class Context : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// Runs `body` and puts `doing` around whatever it throws. `doing` is a text, or a function that makes
// one and is only called on failure.
template <class Doing, class Body>
decltype(auto) in_context(Doing&& doing, Body&& body) {
  try {
    return std::forward<Body>(body)();
  } catch (...) {
    if constexpr (std::is_invocable_v<Doing>) {
      std::throw_with_nested(Context(std::forward<Doing>(doing)()));
    } else {
      std::throw_with_nested(Context(std::forward<Doing>(doing)));
    }
  }
}

// Calls `visit` for the error and each of its causes, outermost first, until it returns true.
// Returns whether it did.
bool any_in_chain(const std::exception& error,
                  const std::function<bool(const std::exception&)>& visit);

// The texts of the error and of its causes, outermost first.
std::vector<std::string> error_chain(const std::exception& error);

// The same on one line, joined by ": ".
std::string describe(const std::exception& error);

// The first error of type `E` in the chain, or null.
template <class E>
const E* find_in_chain(const std::exception& error) {
  const E* found = nullptr;
  any_in_chain(error, [&](const std::exception& link) {
    found = dynamic_cast<const E*>(&link);
    return found != nullptr;
  });
  return found;
}

}  // namespace orvane
