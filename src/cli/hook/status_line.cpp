#include "cli/hook/status_line.h"

#include <cstdio>
#include <system_error>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/json.h"
#include "base/text.h"
#include "cli/hook/token_totals.h"

namespace orvane::cli {

int draw_status_line(std::string_view input, const std::string& users_command,
                     const std::filesystem::path& data_dir) {
  constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
  const bool has_mark = input.starts_with(byte_order_mark);
  keep_antigravity_total(data_dir, json::parse_or_null(input.substr(has_mark ? byte_order_mark.size() : 0)));

  const auto command = digest::from_base64(text::trim(users_command));
  if (!command || text::is_blank(*command)) return 0;
  try {
    const Finished finished = run_program({"sh", "-c", std::string(text::trim(*command))},
                                          {.input = std::string(input)});
    std::fwrite(finished.output.data(), 1, finished.output.size(), stdout);
    std::fwrite(finished.errors.data(), 1, finished.errors.size(), stderr);
    return finished.status;
  } catch (const std::system_error&) {
    return 127;  // as shells say it
  }
}

}  // namespace orvane::cli
