/*
 * Works out how much weight a page deserves from its kind, tier, path, pin and tags.
 * page_authority adds the adjustments to a base of 1, and PageAuthority::bounded then brings the
 * sum into range and under the cap, if the page has one.
 */
#include "store/pages/authority.h"

#include <algorithm>
#include <set>
#include <string>

#include "base/text.h"

namespace orvane {
namespace {

double for_kind(std::string_view kind) {
  if (kind == "rule" || kind == "decision") return 0.15;
  if (kind == "gotcha" || kind == "procedure" || kind == "preference") return 0.12;
  if (kind == "slot" || kind == "concept") return 0.07;
  if (kind == "session") return -0.15;
  return 0;
}

double for_tier(Tier tier) {
  switch (tier) {
    case Tier::semantic:
    case Tier::procedural:
      return 0.1;
    case Tier::working:
      return -0.03;
    case Tier::episodic:
      return -0.08;
  }
  return 0;
}

double for_path(std::string_view path) {
  if (path.starts_with("_lint/")) return -0.2;
  if (path.starts_with("investigations/")) return -0.05;
  return 0;
}

// People write "Source of truth" tags in many ways.
std::set<std::string> tags_of(const json::Value& frontmatter) {
  std::set<std::string> tags;
  // Missing tags, or tags that aren't a list, count as none, and entries that aren't strings are
  // skipped. \" Source_Of_Truth \" becomes \"source-of-truth\".
  const json::Value* listed = json::find(frontmatter, "tags");
  if (!listed || !listed->is_array()) return tags;
  for (const json::Value& tag : listed->get_array())
    if (tag.is_string())
      tags.insert(text::replace_all(text::ascii_lower(text::trim(tag.get_string())), "_", "-"));
  return tags;
}

// Goes from the strictest cap to the mildest, so a page tagged both historical and superseded gets
// 0.65.
std::optional<double> cap_of(const std::set<std::string>& tags, bool is_replaced) {
  if (tags.contains("test-fixture") || tags.contains("do-not-answer-from")) return 0.55;
  if (is_replaced || tags.contains("superseded")) return 0.65;
  if (tags.contains("historical")) return 0.8;
  return std::nullopt;
}

}  // namespace

// The cap comes after the clamp and so wins over the lower bound too.
double PageAuthority::bounded(double weight) const {
  return std::min(std::clamp(weight, least, most), cap.value_or(most));
}

PageAuthority page_authority(std::string_view path, std::string_view kind, Tier tier,
                             bool is_pinned, bool is_replaced, const json::Value& frontmatter) {
  const std::set<std::string> tags = tags_of(frontmatter);
  const double kind_and_tier = for_kind(kind) + for_tier(tier);
  // A pinned, canonical decision in the semantic tier reaches 1 + 0.15 + 0.1 + 0.08 + 0.2 = 1.53
  // before bounding; if it is replaced, no more than 0.65 remains.
  double weight = 1 + kind_and_tier + for_path(path);
  if (is_pinned) weight += 0.08;
  if (tags.contains("source-of-truth") || tags.contains("canonical")) weight += 0.2;
  if (tags.contains("active")) weight += 0.05;

  // The cap has to be set before bounded is called, which reads it.
  PageAuthority authority{.weight = 0, .cap = cap_of(tags, is_replaced), .session_penalty = 0};
  authority.weight = authority.bounded(weight);
  // Keeps, as a positive number, what being a session cost: 0.15 + 0.08 = 0.23 in the episodic
  // tier. A tier that adds weight is left out, so a semantic session has 0.15.
  if (kind == "session")
    authority.session_penalty = -for_kind(kind) - std::min(for_tier(tier), 0.0);
  return authority;
}

}  // namespace orvane
