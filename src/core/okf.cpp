/*
 * Fills in and reads the OKF members of a page's frontmatter. complete derives them from members
 * that the page already has, such as `summary`, `expires_at` and `session_id`, and from its path,
 * and keeps usable values that are there. The other functions work on single members of the
 * result, or build the frontmatter of a bundle's index. Pointers and views into a JSON object last
 * only until members are added to it, which decides where values are copied or looked up again.
 */
#include "core/okf.h"

#include <fmt/format.h>

#include <algorithm>
#include <map>
#include <utility>

#include "base/text.h"
#include "base/time.h"
#include "core/page_metadata.h"
#include "core/page_origin.h"

namespace orvane::okf {
namespace {

using Types = std::pair<std::string_view, std::string_view>;

std::string_view find_type(const auto& types, std::string_view name) {
  const auto found = std::ranges::find(types, name, &Types::first);
  return found == std::end(types) ? std::string_view() : found->second;
}

// An instant as it was written; a date as the instant at which it ends. Empty for other texts.
std::string instant_of(std::string_view expiry) {
  // An instant keeps its own spelling and offset. "2025-03-01" becomes
  // "2025-03-01T23:59:59.999999Z".
  if (parse_rfc3339(text::trim(expiry))) return std::string(expiry);
  const auto end = parse_expiry(expiry);
  return end ? rfc3339(*end) : std::string();
}

// Null if the frontmatter or its `generated` is not an object, so callers need no checks of their
// own.
json::Object* generated_of(json::Value& frontmatter) {
  json::Object* object = frontmatter.if_object();
  json::Value* generated = object ? object->if_contains("generated") : nullptr;
  return generated ? generated->if_object() : nullptr;
}

}  // namespace

// A version that is not in this list, such as "draft", does not count as older.
bool is_older(std::string_view version) {
  return version.empty() || version == "0.0" || version == "0.1" || version == "0.2";
}

std::string_view type_of(std::string_view path, const json::Value& frontmatter) {
  static constexpr Types kinds[] = {
      {"decision", "Decision"}, {"fact", "Fact"}, {"note", "Note"}, {"procedure", "Procedure"}};
  static constexpr Types slot_kinds[] = {{"state", "State"}, {"invariant", "Invariant"}};
  static constexpr Types folders[] = {
      {"notes", "Note"},        {"decisions", "Decision"},  {"procedures", "Procedure"},
      {"concepts", "Concept"},  {"runbooks", "Runbook"},    {"gotchas", "Gotcha"},
      {"_rules", "Rule"},       {"_slots", "State"},        {"_pending", "Pending Note"},
      {"_lint", "Lint Report"}, {"sessions", session_summary}};
  // The first hit wins: a page in "decisions/" with the kind "note" is a "Note". For a path
  // without "/" the file name itself is looked up as a folder, which finds nothing for "a.md".
  for (const std::string_view type :
       {find_type(kinds, json::text_of(frontmatter, "kind")),
        find_type(slot_kinds, json::text_of(frontmatter, "slot_kind")),
        find_type(folders, path.substr(0, path.find('/')))})
    if (!type.empty()) return type;
  return "Note";
}

void complete(json::Value& frontmatter, std::string_view path) {
  if (!frontmatter.is_object()) frontmatter = json::Object();
  json::Object& object = frontmatter.get_object();
  // Copies: members move when others are added.
  const auto said = [&](std::string_view name) {
    return std::string(json::text_of(frontmatter, name));
  };

  if (text::is_blank(said("type"))) object["type"] = type_of(path, frontmatter);
  // emplace adds a member only where none is, here and below, so a description that somebody wrote
  // stays.
  if (const std::string summary = said("summary"); !text::is_blank(summary))
    object.emplace("description", summary);
  if (const std::string end = instant_of(said("expires_at")); !end.empty())
    object.emplace("stale_after", end);
  // emplace has left an existing `stale_after` alone, even if it is the bare date from
  // `expires_at`. That one is replaced here.
  repair_stale_after(frontmatter);

  if (const std::string session = said("session_id"); !session.empty()) {
    json::Object source = {{"resource", fmt::format("orvane://session/{}", session)}};
    if (const std::string agent = said("agent"); !agent.empty())
      source["author"] = fmt::format("process:{}", agent);
    object.emplace("sources", json::Array{std::move(source)});
  }

  // Any value that is not an object is lost here: "generated":"x" ends up as {"by":"m"} for the
  // model "m".
  if (!generated_of(frontmatter)) object["generated"] = json::Object();
  std::string generator = said("generated_by_model");
  if (generator.empty()) generator = "process:orvane/" ORVANE_VERSION;
  // Looked up again, since the object may have just been added. It cannot be null after the check
  // above.
  generated_of(frontmatter)->emplace("by", generator);
}

bool repair_stale_after(json::Value& frontmatter) {
  const std::string_view stale_after = json::text_of(frontmatter, "stale_after");
  // A text that differs from `expires_at` was set on its own and stays. This also ends a second
  // run, because the repaired value no longer equals the date.
  if (stale_after.empty() || stale_after != json::text_of(frontmatter, "expires_at")) return false;
  const std::string end = instant_of(stale_after);
  if (end.empty() || end == stale_after) return false;
  frontmatter.get_object()["stale_after"] = end;
  return true;
}

std::string_view generated_at(const json::Value& frontmatter) {
  const json::Value* generated = json::find(frontmatter, "generated");
  return generated ? json::text_of(*generated, "at") : std::string_view();
}

// Does nothing if `generated` is not an object; complete makes sure that it is one.
void set_generated_at(json::Value& frontmatter, std::string_view time) {
  if (json::Object* generated = generated_of(frontmatter)) (*generated)["at"] = time;
}

// Takes a copy, so the caller's page keeps its members.
json::Value without_generation(json::Value frontmatter) {
  if (json::Object* generated = generated_of(frontmatter)) {
    generated->erase("at");
    page_origin::remove(*generated);
  }
  return frontmatter;
}

json::Object index_frontmatter(const json::Value& present) {
  json::Object frontmatter = {{"okf_version", version}};
  for (const std::string_view name : {"title", "description", "license"})
    if (const std::string_view text = json::text_of(present, name); !text.empty())
      frontmatter[name] = text;
  // Sorted by name, so the order in the old index does not show in the new one. The pointers lead
  // into `present`, which outlives the map. A bare "x-" is no extension, and members that are
  // neither extensions nor among the three texts above are dropped, the old version too.
  std::map<std::string_view, const json::Value*> extensions;
  if (const json::Object* members = present.if_object())
    for (const auto& [name, value] : *members)
      if (name.starts_with("x-") && name.size() > 2 && !value.is_null()) extensions.emplace(name, &value);
  for (const auto& [name, value] : extensions) frontmatter[name] = *value;
  return frontmatter;
}

}  // namespace orvane::okf
