/*
 * Decides how much of a tool call may be kept, by the strictest `ignore_paths` among the checkouts
 * that the call reaches. judge() asks the agent's own marker first and goes to the disk for others
 * only when that one doesn't drop the call. look_up() and find_markers_below() call each other, as
 * patterns lead to links and links to further places; look_at() remembers what the disk says of a
 * path. Places behind links join the reach before the final decision, so a rule also meets files
 * that were named by way of a link.
 */
#include "cli/checkout/checkout_rules.h"

#include <algorithm>
#include <chrono>
#include <iterator>
#include <system_error>

#include "base/files.h"
#include "base/toml.h"
#include "cli/checkout/checkout.h"
#include "core/capture/place.h"
#include "core/repository_identity.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;
using capture::CaptureRecord;
using capture::IgnorePolicy;
using capture::PolicyState;

// An agent waits. Most calls take far less than a millisecond.
constexpr auto patience = 50ms;
// A search through a large tree finds the markers near its top.
constexpr std::size_t most_listings = 200;
constexpr std::size_t most_folders = 3'000;

struct CaptureTable {
  std::vector<std::string> ignore_paths;

  // An unknown key is refused so that a slip such as `ignore = []` throws and ends as an invalid
  // policy, rather than as a table with nothing to hide.
  static const record::Table& table() {
    static const auto table = record::Table::of<CaptureTable>("CaptureTable", {
        record::defaulted<&CaptureTable::ignore_paths>("ignore_paths"),
    }).refuses_unknown();
    return table;
  }
};

// Rules that nobody can read still say that there is something to hide.
IgnorePolicy ignore_policy(const marker::File& marker, std::string_view home) {
  try {
    return read_ignore_policy(marker, home);
  } catch (const std::exception&) {
    return IgnorePolicy(PolicyState::invalid);
  }
}

// From a folder with several checkouts in it such a call may well lead into one of them.
bool has_unknown_place(const capture::ToolReach& reach) {
  return std::ranges::any_of(reach.places, capture::is_anywhere);
}

bool is_link(const fs::directory_entry& entry) {
  std::error_code gone;
  return entry.is_symlink(gone);
}

// A hidden entry needs a name that starts with a dot itself: `*` passes over `.cache`, `.c*` can
// match it. Links are taken whatever they lead to, and a folder that can't be opened counts as
// empty.
std::vector<fs::directory_entry> folders_and_links_in(const std::string& folder,
                                                      std::string_view name) {
  std::vector<fs::directory_entry> result;
  std::error_code unreadable;
  for (const fs::directory_entry& entry : fs::directory_iterator(folder, unreadable)) {
    const std::string found = entry.path().filename();
    const bool is_hidden = found.starts_with('.') && !name.starts_with('.');
    std::error_code gone;
    if (!is_hidden && (is_link(entry) || entry.is_directory(gone)) &&
        capture::name_matches(found, name))
      result.push_back(entry);
  }
  return result;
}

}  // namespace

// The tables are gone through before [capture] is asked for: a file with only `[Capture]` would
// otherwise count as one without rules, and be inactive instead of throwing.
IgnorePolicy read_ignore_policy(const marker::File& marker, std::string_view home) {
  if (!marker.text) throw std::runtime_error("the marker file can't be read");
  const json::Object settings = toml::parse(*marker.text);
  // Whoever forgets the line above them has something to hide all the same.
  for (const auto& table : settings)
    if (table.key() == "ignore_paths" || (table.key() != "capture" && json::find(table.value(), "ignore_paths")))
      throw std::runtime_error("`ignore_paths` has to stand below a line [capture]");
  const json::Value* table = settings.if_contains("capture");
  if (!table) return IgnorePolicy(PolicyState::inactive);
  return IgnorePolicy(record::from_json<CaptureTable>(*table).ignore_paths, marker.directory.native(), home);
}

// look_at() already runs among the initializers and needs home_ and places_: both have to stay
// declared before own_marker_.
CheckoutRules::CheckoutRules(const fs::path& directory, const ProcessEnv& env,
                             const std::optional<marker::File>& last_marker)
    : home_(files::normalize(env.home().value_or("/"))),
      start_(files::normalize(mounted_at(directory, env))),
      own_marker_(last_marker ? last_marker->directory.native() : look_at(start_).marker),
      own_(last_marker) {
  if (own_ || own_marker_.empty()) return;
  own_ = marker::read(own_marker_);
  // Puts the marker where the agent sees it. With /work/api/lib told, found here at /mnt/api/lib,
  // and the marker in /mnt/api, the relative path is `..`, which gives /work/api.
  own_->directory = files::normalize(directory / fs::path(own_marker_).lexically_relative(start_));
}

CaptureRecord CheckoutRules::judge(capture::ToolReach reach) {
  const IgnorePolicy own = own_ ? ignore_policy(*own_, home_) : IgnorePolicy(PolicyState::inactive);
  // No other checkout could be stricter, so none is looked for.
  if (const CaptureRecord record = capture::decide(own, reach); record.disposition == capture::Disposition::drop)
    return record;

  listings_left_ = most_listings;
  folders_left_ = most_folders;
  end_ = std::chrono::steady_clock::now() + patience;
  is_complete_ = true;
  std::vector<std::string> behind_links;
  if (const auto main = in_main_tree(start_)) add_marker(look_at(*main).marker);
  if (reach.reads_trees || (has_unknown_place(reach) && !own_ && !find_repository(start_)))
    find_markers_below(start_, {"**"}, behind_links);
  for (const auto* places : {&reach.places, &reach.mentions}) {
    for (const std::string& place : *places) {
      if (has_time() && !capture::is_on_windows(place) && !capture::is_anywhere(place))
        look_up(place, reach.reads_trees, behind_links);
    }
  }
  // Only now, since the loop above walks over reach.places, which must not grow meanwhile.
  std::ranges::move(behind_links, std::back_inserter(reach.places));
  if (!look_at(start_).main_tree.empty())
    for (std::size_t i = 0, end = reach.shown.size(); i < end; ++i)
      if (auto main = in_main_tree(reach.shown[i])) reach.shown.push_back(std::move(*main));

  CaptureRecord strictest = capture::decide(own, reach);
  const auto consider = [&](const IgnorePolicy& policy) {
    const CaptureRecord record = capture::decide(policy, reach);
    // Relies on the values of Disposition standing in order of strictness.
    if (record.disposition > strictest.disposition) strictest = record;
  };
  for (const std::string& marker : markers_) consider(ignore_policy(marker::read(marker), home_));
  // When time ran out, a checkout that was not seen might hide something, so this counts like a
  // marker that can't be read.
  if (!is_complete_) consider(IgnorePolicy(PolicyState::invalid));
  return strictest;
}

bool CheckoutRules::has_time() {
  is_complete_ = is_complete_ && std::chrono::steady_clock::now() < end_;
  return is_complete_;
}

void CheckoutRules::look_up(std::string_view place, bool and_below,
                            std::vector<std::string>& behind_links) {
  const capture::PlaceSearch search = capture::search_for(place);
  // The reference outlives the further calls of look_at() because a std::map leaves its entries in
  // place when others are added.
  const Place& found = look_at(search.folder);
  add_marker(found.marker);
  if (auto main = in_main_tree(place)) {
    add_marker(look_at(capture::search_for(*main).folder).marker);
    behind_links.push_back(std::move(*main));
  }
  // For /w/api/link/key with `link` leading to /w/other/secret, found.path is /w/other/secret/key,
  // while found.marker came down from /w/api. So the real path is added as a place, and the marker
  // above it is asked for separately.
  if (found.path != search.folder) {
    behind_links.push_back(found.path + std::string(place.substr(search.folder.size())));
    add_marker(look_at(found.path).marker);
  }
  if (!search.names.empty())
    find_markers_below(found.path, search.names, behind_links);
  else if (and_below && found.is_directory)
    find_markers_below(found.path, {"**"}, behind_links);
}

// Goes level by level, one name for each. A name with `**` puts the folders it finds back into the
// list being walked, hence the index instead of an iterator; `next` then stays empty, and names
// after it have nothing left to do.
void CheckoutRules::find_markers_below(const std::string& folder,
                                       const std::vector<std::string_view>& names,
                                       std::vector<std::string>& behind_links) {
  // Where all is looked at, once is enough.
  if (names.front() == "**" && !searched_.insert(folder).second) return;
  std::vector<std::string> folders = {folder};
  for (auto name = names.begin(); name != names.end(); ++name) {
    const bool goes_deep = name->find("**") != name->npos;
    std::vector<std::string> next;
    for (std::size_t i = 0; i < folders.size(); ++i) {
      if (listings_left_ == 0 || folders_left_ == 0 || !has_time()) return;
      --listings_left_;
      for (const auto& entry : folders_and_links_in(folders[i], goes_deep ? "*" : *name)) {
        std::string found = entry.path();
        if (!is_link(entry)) {
          if (folders_left_ > 0) --folders_left_;
          if (marker::exists_in(entry.path())) add_marker(found);
          (goes_deep ? folders : next).push_back(std::move(found));
        } else if (!goes_deep && has_time()) {  // searches leave links alone
          for (auto rest = name + 1; rest != names.end(); ++rest) found.append("/").append(*rest);
          look_up(found, false, behind_links);
        }
      }
    }
    folders = std::move(next);
  }
}

// With the tree /w/fix and its main one /w/api, /w/fix/src/a.c gives /w/api/src/a.c and /w/fix
// gives /w/api. The slash added to both sides keeps /w/fix2 out.
std::optional<std::string> CheckoutRules::in_main_tree(std::string_view place) {
  const std::string_view folder = capture::search_for(place).folder;
  // What a result names may lie anywhere, and need not be there: the tree in which the agent works is enough for it.
  const auto known = places_.find(folder);
  const Place& found = known != places_.end() ? known->second : look_at(start_);
  if (found.main_tree.empty() || !(std::string(place) + '/').starts_with(found.tree + '/')) return std::nullopt;
  return found.main_tree + std::string(place.substr(found.tree.size()));
}

void CheckoutRules::add_marker(const std::string& directory) {
  if (!directory.empty() && directory != own_marker_ && !std::ranges::count(markers_, directory))
    markers_.push_back(directory);
}

// Climbs to the parent first, so `path` has to be absolute: the recursion ends at `/`. As links
// above are resolved by then, only the last name can still be one. The result is kept under the
// path as asked, also when nothing is there.
const CheckoutRules::Place& CheckoutRules::look_at(std::string_view path) {
  if (const auto known = places_.find(path); known != places_.end()) return known->second;
  constexpr std::size_t longest = 4096;  // of a path on Linux. What is longer stands nowhere: the folder that it names counts
  if (path.size() > longest) return look_at(path.substr(0, std::max<std::size_t>(path.rfind('/', longest), 1)));
  Place place{.path = std::string(path)};
  std::error_code missing;
  if (const std::size_t slash = path.rfind('/'); path != "/") {
    const Place& parent = look_at(slash == 0 ? "/" : path.substr(0, slash));
    // With the home at /home/ana, a marker in /home isn't handed down to it, nor to what lies
    // below.
    if (path != home_) place.marker = parent.marker;
    place.tree = parent.tree;
    place.main_tree = parent.main_tree;
    place.path = (fs::path(parent.path) / path.substr(slash + 1)).string();
    // Nothing can lie below what is no directory, so the disk isn't asked again.
    if (!parent.is_directory) return places_.emplace(path, std::move(place)).first->second;
  }
  fs::file_status status = fs::symlink_status(place.path, missing);
  if (fs::is_symlink(status)) {
    const fs::path target = fs::canonical(place.path, missing);
    if (!missing) place.path = target;
    status = fs::status(place.path, missing);
  }
  place.is_directory = fs::is_directory(status);
  if (place.is_directory && marker::exists_in(place.path)) place.marker = path;
  // A `.git` starts a new tree, which replaces what came from the parent: a separate repository
  // inside a further working tree must not be mapped to that one's main tree.
  if (place.is_directory && fs::exists(fs::path(place.path) / ".git", missing)) {
    const auto repository = find_repository(place.path);
    const std::string main = repository ? main_tree(*repository).string() : place.path;
    const bool is_further = main != place.path;
    place.tree = is_further ? std::string(path) : "";
    place.main_tree = is_further ? main : "";
  }
  return places_.emplace(path, std::move(place)).first->second;
}

}  // namespace orvane::cli
