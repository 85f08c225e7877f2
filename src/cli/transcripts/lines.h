// A file with one JSON value on each line, read from its beginning in pieces: sessions grow to gigabytes.
#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

#include "base/files.h"

namespace orvane::cli::transcripts {

class Lines {
 public:
  // Nothing when there is no such file. Reads no more than its first `bytes` bytes.
  static std::optional<Lines> open(const std::filesystem::path& path, std::uint64_t bytes = UINT64_MAX);

  // Nothing after the last complete line: its agent is still writing the next one. The text lasts until the next
  // call.
  std::optional<std::string_view> next();
  // Behind that line.
  std::uint64_t offset() const { return offset_ - (text_.size() - done_); }
  // How many lines were too long to be read.
  std::size_t skipped() const { return skipped_; }

 private:
  Lines(files::SharedFile file, std::uint64_t end) : file_(std::move(file)), end_(end) {}
  bool read_more();

  files::SharedFile file_;
  std::uint64_t end_;
  std::string text_;
  std::size_t done_ = 0;
  std::uint64_t offset_ = 0;  // behind `text_`
  std::size_t skipped_ = 0;
  std::uint64_t skipped_bytes_ = 0;
  bool is_in_long_line_ = false;
};

}  // namespace orvane::cli::transcripts
