/*
 * Works out where a tool's file lies within the checkout and returns that path, or the reason for
 * leaving it out.
 */
#include "core/capture/file_record.h"

#include <filesystem>

#include "core/clean_text.h"

namespace orvane::capture {

json::Object file_record(std::string_view file, std::string_view directory,
                         std::string_view checkout) {
  using std::filesystem::path;
  const auto skipped = [](std::string_view why) {
    return json::Object{{"version", 1}, {"skipped", why}};
  };
  if (checkout.empty()) return skipped("no_checkout");
  // An absolute `file` replaces `directory` here. "sub/../x.txt" in "/r/src" becomes
  // "/r/src/x.txt", and seen from "/r" that is "src/x.txt".
  const path below = (path(directory) / file)
                         .lexically_normal()
                         .lexically_relative(path(checkout).lexically_normal());
  // Empty when one path is absolute and the other is not.
  if (below.empty() || *below.begin() == "..") return skipped("outside_checkout");
  const std::string text = below.generic_string();
  if (text == "." || !is_path_in_checkout(text)) return skipped("refused");
  return {{"version", 1}, {"path", text}};
}

}  // namespace orvane::capture
