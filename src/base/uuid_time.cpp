#include "base/uuid_time.h"

namespace orvane {

// The first 64 bits are 48 of milliseconds, the version, and 12 of their fraction.

Micros made_at(const Uuid& id) {
  Micros milliseconds = 0;
  for (int i = 0; i < 6; ++i) milliseconds = milliseconds << 8 | id.bytes[i];
  const int fraction = (id.bytes[6] & 0x0F) << 8 | id.bytes[7];
  return milliseconds * 1000 + (fraction * 1000 + 4095) / 4096;
}

Uuid first_after(Micros time) {
  const Micros stamp = (time / 1000 << 12) + time % 1000 * 4096 / 1000 + 1;
  Uuid id;
  for (int i = 0; i < 6; ++i) id.bytes[i] = static_cast<std::uint8_t>(stamp >> (52 - 8 * i));
  id.bytes[6] = static_cast<std::uint8_t>(0x70 | (stamp >> 8 & 0x0F));
  id.bytes[7] = static_cast<std::uint8_t>(stamp);
  return id;
}

}  // namespace orvane
