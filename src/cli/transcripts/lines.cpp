#include "cli/transcripts/lines.h"

namespace orvane::cli::transcripts {
namespace {

constexpr std::size_t piece = 1024 * 1024;
// Pictures stand in the same line as the prompt that they belong to.
constexpr std::size_t longest_line = 32 * 1024 * 1024;
// An agent in a sandbox can make a file of terabytes that takes no room on the disk.
constexpr std::uint64_t most_skipped = std::uint64_t{2} << 30;

}  // namespace

std::optional<Lines> Lines::open(const std::filesystem::path& path, std::uint64_t bytes) {
  auto file = files::SharedFile::open(path);
  return file ? std::optional(Lines(std::move(*file), bytes)) : std::nullopt;
}

bool Lines::read_more() {
  const std::string more = file_.read(offset_, static_cast<std::size_t>(std::min<std::uint64_t>(piece, end_ - offset_)));
  offset_ += more.size();
  text_.erase(0, done_);
  done_ = 0;
  text_ += more;
  return !more.empty();
}

std::optional<std::string_view> Lines::next() {
  for (std::size_t searched = done_;;) {
    const std::size_t end = text_.find('\n', searched);
    if (end != text_.npos) {
      const std::string_view line = std::string_view(text_).substr(done_, end - done_);
      done_ = end + 1;
      if (!std::exchange(is_in_long_line_, false)) return line;
      ++skipped_;
      searched = done_;
      continue;
    }
    if (is_in_long_line_ || text_.size() - done_ > longest_line) {
      is_in_long_line_ = true;
      skipped_bytes_ += text_.size() - done_;
      done_ = text_.size();
      if (skipped_bytes_ > most_skipped) end_ = offset_;
    }
    searched = text_.size() - done_;  // where it will stand
    if (!read_more()) return std::nullopt;
  }
}

}  // namespace orvane::cli::transcripts
