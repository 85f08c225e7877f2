// Pages whose files are gone. Programs move files in ways that no notification tells: their pages
// are known by their texts when those turn up elsewhere, or by their names when somebody has
// corrected the texts meanwhile.
#pragma once

#include <map>
#include <optional>
#include <string>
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
  bool is_empty() const { return pages_.empty(); }
  // The page that turns up at the place with this text, which is taken from here. Blank texts tell
  // nothing.
  std::optional<WikiFile> take(const WikiFile& place, std::string_view body);

 private:
  std::optional<WikiFile> find(const WikiFile& place, std::string_view body) const;

  Store* store_;
  std::map<WikiFile, digest::Sha256> pages_;
  // Of these and of others that were taken.
  std::multimap<digest::Sha256, WikiFile> by_text_;
  std::multimap<std::string, WikiFile> by_name_;  // of the file alone
};

}  // namespace orvane::wiki
