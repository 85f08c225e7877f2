// Releases of the program, as a project or a mirror publishes them:
//
//   <base>/latest/tag                                     "v3.8.0"
//   <base>/download/v3.8.0/orvane-linux-x86_64.tar.gz     the program, with texts around it
//   <base>/download/v3.8.0/orvane-linux-x86_64.tar.gz.sha256
#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <string>
#include <string_view>

#include "base/http_client.h"

namespace orvane::cli::release {

// The packed program for this system. Empty where none is published.
std::string_view asset();

// "v3.8.0", for "3.8.0" too. Throws for a blank one.
std::string tag_of(std::string_view version);
bool is_running_version(std::string_view tag);
// "v3.1.0" for this program 3.7.3. A tag that isn't three numbers is none.
bool is_earlier_version(std::string_view tag, std::string_view running);

class Releases {
 public:
  // Throws for an address over which anybody on the way could hand us another program.
  explicit Releases(std::string base);

  std::string latest();

  // Unpacks the program of that release to `program`, a new file, once its checksum is right.
  // `look` is told how many bytes there are so far. Nothing of it is run.
  void fetch(const std::string& tag, const std::filesystem::path& program,
             const std::function<void(std::uint64_t bytes)>& look);

 private:
  std::string get(const std::string& url);

  const std::string base_;
  http::Client http_;
};

// The checksum in a file such as `sha256sum` writes. Throws where it is that of another file.
std::string read_checksum(std::string_view text, std::string_view file);

}  // namespace orvane::cli::release
