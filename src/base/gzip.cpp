/*
 * Packs a text held in memory into one gzip stream with a single zlib call.
 */
#include "base/gzip.h"

#include <zlib.h>

#include <stdexcept>

namespace orvane {

std::string gzip(std::string_view text) {
  // The 16 added to the window bits asks zlib for a gzip wrapper.
  constexpr int window = 15, as_gzip = 16, memory = 8, level = 4;
  z_stream stream{};
  if (deflateInit2(&stream, level, Z_DEFLATED, window + as_gzip, memory, Z_DEFAULT_STRATEGY) != Z_OK)
    throw std::runtime_error("no memory to compress with");
  // Room for the worst case lets one Z_FINISH call end the stream; total_out then cuts the rest.
  std::string packed(deflateBound(&stream, text.size()), '\0');
  stream.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(text.data()));
  stream.avail_in = static_cast<uInt>(text.size());
  stream.next_out = reinterpret_cast<Bytef*>(packed.data());
  stream.avail_out = static_cast<uInt>(packed.size());
  deflate(&stream, Z_FINISH);
  packed.resize(stream.total_out);
  deflateEnd(&stream);
  return packed;
}

}  // namespace orvane
