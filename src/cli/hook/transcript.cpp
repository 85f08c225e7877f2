#include "cli/hook/transcript.h"

#include <algorithm>

#include "base/digest.h"

namespace orvane::cli {
namespace {

constexpr std::size_t most_at_once = 4 * 1024 * 1024;
constexpr std::size_t compared = 64;

std::string digest_before(const files::SharedFile& file, std::uint64_t offset) {
  const std::uint64_t length = std::min<std::uint64_t>(offset, compared);
  return digest::sha256_hex(file.read(offset - length, length));
}

}  // namespace

const record::Table& TranscriptPlace::table() {
  using P = TranscriptPlace;
  static const auto table = record::Table::of<P>("TranscriptPlace", {
      record::required<&P::offset>("offset"),
      record::required<&P::prefix>("prefix"),
      record::required<&P::anchor>("anchor"),
      record::defaulted<&P::is_in_long_line>("is_in_long_line"),
  });
  return table;
}

std::optional<Transcript> Transcript::open(const std::filesystem::path& path,
                                           const TranscriptPlace& place) {
  auto file = files::SharedFile::open(path);
  if (!file) return std::nullopt;
  Transcript transcript(std::move(*file));
  const files::SharedFile& open_file = transcript.file_;
  const bool is_same =
      place.offset <= open_file.size() && place.anchor == digest_before(open_file, place.offset) &&
      place.prefix == digest_before(open_file, std::min<std::uint64_t>(place.offset, compared));
  if (is_same) transcript.start_ = place;
  transcript.has_begun_anew_ = !is_same;
  transcript.is_in_long_line_ = transcript.start_.is_in_long_line;
  transcript.text_ = open_file.read(transcript.start_.offset, most_at_once);
  return transcript;
}

std::optional<std::string_view> Transcript::next_line() {
  const std::size_t end = text_.find('\n', done_);
  if (end == text_.npos) {
    const bool is_long = done_ == 0 && text_.size() == most_at_once;
    if (!is_long) return std::nullopt;
    done_ = text_.size();
    is_in_long_line_ = true;
    return "";
  }
  const std::string_view line = std::string_view(text_).substr(done_, end - done_);
  done_ = end + 1;
  return std::exchange(is_in_long_line_, false) ? "" : line;
}

TranscriptPlace Transcript::place() const {
  return {offset(), digest_before(file_, std::min<std::uint64_t>(offset(), compared)),
          digest_before(file_, offset()), is_in_long_line_};
}

std::string end_of_transcript(const std::filesystem::path& path) {
  const auto file = files::SharedFile::open(path);
  if (!file) return {};
  const std::uint64_t size = file->size();
  return file->read(size - std::min<std::uint64_t>(size, most_at_once), most_at_once);
}

}  // namespace orvane::cli
