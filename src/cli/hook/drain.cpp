#include "cli/hook/drain.h"

#include <system_error>

#include "base/child_process.h"
#include "base/files.h"

namespace orvane::cli {

namespace fs = std::filesystem;

void start_drain(const fs::path& data_dir, const std::string& token) {
  constexpr std::uintmax_t longest_log = 1'048'576;
  const fs::path log = data_dir / "logs" / "hook-drain.log";
  files::create_private_directories(log.parent_path());
  std::error_code ignored;
  if (const auto size = fs::file_size(log, ignored); !ignored && size > longest_log)
    fs::rename(log, log.string() + ".old", ignored);
  start_detached({program_path(), "--data-dir", data_dir, "hook-drain"}, log,
                 token.empty() ? std::vector<std::string>() : std::vector{"ORVANE_AUTH_TOKEN=" + token});
}

}  // namespace orvane::cli
