// Pages whose files are gone. Programs move files in ways that no notification tells: their pages
// are known by their texts when those turn up elsewhere.
#pragma once

#include <map>
#include <optional>
#include <string_view>

#include "base/digest.h"
#include "store/fingerprints.h"
#include "store/store.h"

namespace orvane::wiki {

class Departures {
 public:
  explicit Departures(Store& store) : store_(&store) {}

  // The file of this page is missing. Does nothing if there is no such page.
  void add(const WikiFile& page);
  bool is_empty() const { return by_text_.empty(); }
  // The page that had this text, which is taken from here. Blank texts tell nothing.
  std::optional<WikiFile> take(std::string_view body);

 private:
  Store* store_;
  std::multimap<digest::Sha256, WikiFile> by_text_;
};

}  // namespace orvane::wiki
