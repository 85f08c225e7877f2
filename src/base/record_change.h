// For requests that change things: absence leaves a value as it is, null clears it.
//
//   record::Change<std::string> email;
//   record::defaulted<&PatchUser::email>("email").left_out()
#pragma once

#include "base/record.h"

namespace orvane::record {

// Three states: not given, given without a value (clear it) and given with one (set it). The value
// counts only where is_given is true.
template <class T>
struct Change {
  bool is_given = false;
  std::optional<T> value{};

  static Change to(std::optional<T> value) { return {true, std::move(value)}; }
};

namespace detail {

template <class T>
struct ChangeType : Type {
  using Item = Change<T>;

  // Being read at all makes the change a given one, also for null, which leaves the value empty.
  // The item is built apart, so that a throw leaves the target as it was.
  void read(const json::Value& value, void* target, Source source) const override {
    Item item{.is_given = true};
    type_of<std::optional<T>>().read(value, &item.value, source);
    *static_cast<Item*>(target) = std::move(item);
  }
  json::Value write(const void* value) const override {
    return type_of<std::optional<T>>().write(&static_cast<const Item*>(value)->value);
  }
  json::Object schema(Definitions& definitions) const override {
    return type_of<std::optional<T>>().schema(definitions);
  }
  // A change not given and one that clears both write as null; this tells them apart.
  bool is_empty(const void* value) const override {
    return !static_cast<const Item*>(value)->is_given;
  }
};

template <class T>
struct Choose<Change<T>> {
  using type = ChangeType<T>;
};

}  // namespace detail
}  // namespace orvane::record
