#include "base/uuid.h"

#include <algorithm>
#include <atomic>

#include "base/digest.h"
#include "base/time.h"

namespace orvane {
namespace {

void stamp(Uuid& id, std::uint8_t version) {
  id.bytes[6] = static_cast<std::uint8_t>((id.bytes[6] & 0x0F) | (version << 4));
  id.bytes[8] = static_cast<std::uint8_t>((id.bytes[8] & 0x3F) | 0x80);
}

}  // namespace

Uuid Uuid::generate() {
  // 48 bits of milliseconds and 12 bits of their fraction, raised by one where the clock did not move
  // on: ids made by one process always sort in the order of their making.
  static std::atomic<std::uint64_t> last{0};
  const auto now = static_cast<std::uint64_t>(now_micros());
  std::uint64_t stamp_bits = ((now / 1000) << 12) | ((now % 1000) * 4096 / 1000);
  std::uint64_t before = last.load();
  do {
    stamp_bits = std::max(stamp_bits, before + 1);
  } while (!last.compare_exchange_weak(before, stamp_bits));

  Uuid id;
  digest::fill_random(std::span(id.bytes).subspan(8));
  const std::uint64_t milliseconds = stamp_bits >> 12;
  for (int i = 0; i < 6; ++i) id.bytes[i] = static_cast<std::uint8_t>(milliseconds >> (40 - 8 * i));
  id.bytes[6] = static_cast<std::uint8_t>((stamp_bits >> 8) & 0x0F);
  id.bytes[7] = static_cast<std::uint8_t>(stamp_bits);
  stamp(id, 7);
  return id;
}

// The namespaces of RFC 4122 differ in one byte.
const Uuid Uuid::object_identifiers{{0x6b, 0xa7, 0xb8, 0x12, 0x9d, 0xad, 0x11, 0xd1, 0x80, 0xb4, 0x00,
                                     0xc0, 0x4f, 0xd4, 0x30, 0xc8}};
const Uuid Uuid::urls{{0x6b, 0xa7, 0xb8, 0x11, 0x9d, 0xad, 0x11, 0xd1, 0x80, 0xb4, 0x00, 0xc0, 0x4f, 0xd4,
                       0x30, 0xc8}};

Uuid Uuid::from_name(std::string_view name, const Uuid& space) {
  std::string bytes(space.bytes.begin(), space.bytes.end());
  bytes += name;
  Uuid id;
  std::copy_n(digest::sha1(bytes).begin(), 16, id.bytes.begin());
  stamp(id, 5);
  return id;
}

std::optional<Uuid> Uuid::parse(std::string_view text) {
  if (text.starts_with("urn:uuid:")) text.remove_prefix(9);
  else if (text.starts_with('{') && text.ends_with('}')) text = text.substr(1, text.size() - 2);

  const bool hyphens = text.size() == 36;
  if (!hyphens && text.size() != 32) return std::nullopt;
  Uuid id;
  std::size_t digits = 0;
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (hyphens && (i == 8 || i == 13 || i == 18 || i == 23)) {
      if (text[i] != '-') return std::nullopt;
      continue;
    }
    const int value = digest::hex_digit(text[i]);
    if (value < 0) return std::nullopt;
    std::uint8_t& byte = id.bytes[digits / 2];
    byte = static_cast<std::uint8_t>(byte << 4 | value);
    ++digits;
  }
  return id;
}

std::string Uuid::text() const {
  std::string text = digest::hex(bytes);
  for (const std::size_t hyphen : {8, 13, 18, 23}) text.insert(hyphen, 1, '-');
  return text;
}

}  // namespace orvane
