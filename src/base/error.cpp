#include "base/error.h"

#include <fmt/ranges.h>

namespace orvane {

bool any_in_chain(const std::exception& error,
                  const std::function<bool(const std::exception&)>& visit) {
  if (visit(error)) return true;
  // The cause lives as long as the error that carries it, so references into the chain stay valid.
  if (const auto* nested = dynamic_cast<const std::nested_exception*>(&error);
      nested && nested->nested_ptr()) {
    try {
      nested->rethrow_nested();
    } catch (const std::exception& cause) {
      return any_in_chain(cause, visit);
    } catch (...) {
      return false;
    }
  }
  return false;
}

std::vector<std::string> error_chain(const std::exception& error) {
  std::vector<std::string> texts;
  any_in_chain(error, [&](const std::exception& link) {
    texts.emplace_back(link.what());
    return false;
  });
  return texts;
}

std::string describe(const std::exception& error) {
  return fmt::format("{}", fmt::join(error_chain(error), ": "));
}

}  // namespace orvane
