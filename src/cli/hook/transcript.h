// Agents write down their sessions: files with one JSON object on each line, which grow to hundreds
// of megabytes. A hook reads on where the last one stopped.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/files.h"
#include "base/record.h"

namespace orvane::cli {

// Where reading stopped. The digests are of the first bytes of the file and of those before the
// offset: when they differ now, somebody has written another file in its place.
struct TranscriptPlace {
  std::uint64_t offset = 0;
  std::string prefix{};
  std::string anchor{};
  bool is_in_long_line = false;

  bool operator==(const TranscriptPlace&) const = default;
  static const record::Table& table();
};

// The next lines of a transcript: at most 4 MiB, so that an agent doesn't wait for an old session
// that is read for the first time. What is left comes with the next events.
class Transcript {
 public:
  // Nothing when there is no such file.
  static std::optional<Transcript> open(const std::filesystem::path& path,
                                        const TranscriptPlace& place);

  // Whether the place belongs to another file, and reading began anew.
  bool has_begun_anew() const { return has_begun_anew_; }

  // Nothing after the last complete line: the agent is still writing the next one. A line that is
  // longer than all that may be read counts as an empty one.
  std::optional<std::string_view> next_line();

  // Both behind the last line that `next_line` gave.
  std::uint64_t offset() const { return start_.offset + done_; }
  TranscriptPlace place() const;

 private:
  explicit Transcript(files::SharedFile file) : file_(std::move(file)) {}

  files::SharedFile file_;
  TranscriptPlace start_;
  std::string text_;
  std::size_t done_ = 0;
  bool has_begun_anew_ = false;
  bool is_in_long_line_ = false;
};

// The last 4 MiB, for whoever looks for the newest of something. Empty when there is no such file.
std::string end_of_transcript(const std::filesystem::path& path);

}  // namespace orvane::cli
