// A map that keeps the latest so many keys, by when each was added: what callers choose must not
// fill the memory.
#pragma once

#include <cstddef>
#include <list>
#include <map>
#include <utility>

namespace orvane {

template <class Key, class Value>
class BoundedMap {
 public:
  explicit BoundedMap(std::size_t most) : most_(most) {}

  Value* find(const Key& key) {
    const auto found = places_.find(key);
    return found == places_.end() ? nullptr : &found->second->second;
  }
  // `value` is for a key that is not there yet.
  Value& get_or_add(const Key& key, const Value& value) {
    if (Value* known = find(key)) return *known;
    if (entries_.size() == most_) {
      places_.erase(entries_.front().first);
      entries_.pop_front();
    }
    entries_.emplace_back(key, value);
    places_[key] = std::prev(entries_.end());
    return entries_.back().second;
  }
  void erase(const Key& key) {
    const auto found = places_.find(key);
    if (found == places_.end()) return;
    entries_.erase(found->second);
    places_.erase(found);
  }

 private:
  using Entries = std::list<std::pair<Key, Value>>;

  const std::size_t most_;
  Entries entries_;
  std::map<Key, typename Entries::iterator> places_;
};

}  // namespace orvane
