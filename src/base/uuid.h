// Identifiers of stored rows: 16 bytes, ordered by the time of their making.
#pragma once

#include <array>
#include <compare>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace orvane {

struct Uuid {
  std::array<std::uint8_t, 16> bytes{};

  // Version 7: later ones sort after earlier ones.
  static Uuid generate();
  // Version 5: the same text in the same namespace always gives the same id.
  static Uuid from_name(std::string_view name, const Uuid& space = object_identifiers);
  static const Uuid object_identifiers;
  static const Uuid urls;
  // 32 hexadecimal digits, or the form with hyphens; either may stand in braces or behind "urn:uuid:".
  static std::optional<Uuid> parse(std::string_view text);

  // 0192f3c4-....
  std::string text() const;
  bool is_zero() const { return *this == Uuid{}; }

  auto operator<=>(const Uuid&) const = default;
};

}  // namespace orvane

template <>
struct std::hash<orvane::Uuid> {
  std::size_t operator()(const orvane::Uuid& id) const noexcept {
    return std::hash<std::string_view>{}(
        {reinterpret_cast<const char*>(id.bytes.data()), id.bytes.size()});
  }
};
