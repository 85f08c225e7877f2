/*
 * Turns what a writer says of a page into frontmatter members, and frontmatter back into the
 * values kept beside the page. On the way in, frontmatter_of measures the raw input, refuses the
 * whole request at the first fault, and only then trims, lowers and deduplicates. On the way out,
 * PageMetadata::read throws or, given a place for the fault, reports it and goes on with a
 * default. Both directions share normalize_entity and normal_source, so a name or source file has
 * the same form whether it came by request or by hand.
 */
#include "core/page_metadata.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <set>

#include "base/text.h"
#include "core/link_target.h"
#include "core/page_path.h"
#include "core/sanitize.h"
#include "core/stack_tags.h"

namespace orvane {
namespace {

constexpr std::size_t longest_entity = 64;  // in characters
// Must keep step with the limit of `entities` in the table: frontmatter_of refuses by the table,
// while normalize_entities stops at this number. Were the table's limit higher, accepted names
// beyond the tenth would vanish without a word.
constexpr std::size_t most_entities = 10;
constexpr std::size_t longest_tag = 32;
constexpr std::size_t longest_path = 1024;
// Counted over all relations of a page together, not for each one.
constexpr std::size_t most_relations = 32;

// Never returns, so callers may use a value right after the check that leads here.
[[noreturn]] void refuse(std::string_view field) {
  throw PageMetadataError(fmt::format("invalid or oversized page metadata: {}", field));
}

// The limit that the schema tells.
std::size_t limit_of(std::string_view field) {
  // The name must be that of a row in the table, since what is found is used without a check.
  const auto& fields = PageWriteMetadata::table().fields();
  return std::ranges::find(fields, field, &record::Field::name)->limit;
}

// The text as it was received has at most `limit` characters, and no control character but blanks.
bool is_within(std::string_view text, std::size_t limit) {
  // next_code_point takes a character off the front of the text, which is what ends the loop. Tabs
  // and line breaks pass here; callers that want none of them ask has_control as well.
  std::size_t count = 0;
  for (; !text.empty(); ++count)
    if (const char32_t c = text::next_code_point(text);
        text::is_control(c) && !text::is_white_space(c))
      return false;
  return count <= limit;
}

// Takes `path`, `project:path` and `workspace/project:path`. The target is only checked here, and
// is stored as it was given.
bool is_relation_target(std::string_view target) {
  if (!is_within(target, longest_path) || text::has_control(target)) return false;
  // The first colon ends the scope: "ws/proj:notes/x" gives "ws/proj" and "notes/x". The scope is
  // not trimmed, so " proj:x" is refused, while blanks around the path are allowed.
  if (const std::size_t colon = target.find(':'); colon != target.npos) {
    if (!is_link_scope(target.substr(0, colon))) return false;
    target.remove_prefix(colon + 1);
  }
  const auto path = page_path::from_name(text::trim(target));
  return path && !page_path::form_fault(*path) && !page_path::name_fault(*path);
}

json::Object relations_of(const PageWriteMetadata& metadata) {
  std::size_t count = 0;
  json::Object relations;
  for (const auto& [relation, targets] : metadata.relations) {
    // Added up across the lists before the check: 20 causes and 13 fixes make 33 and are refused,
    // though neither list alone is too long.
    count += targets.size();
    if (count > most_relations || !std::ranges::all_of(targets, is_relation_target))
      refuse("relations");
    // A relation with an empty list keeps its member. The map goes by the order of the enum,
    // whatever the order in the request.
    relations.emplace(record::name(relation), record::to_json(targets));
  }
  return relations;
}

json::Array stack_tags_of(const PageWriteMetadata& metadata) {
  // Judges the tags as received, so blank and repeated ones count towards the limit too.
  if (metadata.applies_to.size() > limit_of("applies_to") ||
      !std::ranges::all_of(metadata.applies_to,
                           [](const auto& tag) { return is_within(tag, longest_tag); }))
    refuse("applies_to");
  // The set sorts and removes repeats: "TypeScript", " rust", "rust" and "" become "rust" and
  // "typescript".
  std::set<std::string> tags;
  for (const std::string& given : metadata.applies_to) {
    const std::string tag = text::ascii_lower(text::trim(given));
    if (tag.empty()) continue;
    if (std::ranges::count(stack_tags, tag) == 0)
      throw PageMetadataError(fmt::format("unknown applies_to tag '{}'; known stack tags: {}", tag,
                                          fmt::join(stack_tags, ", ")));
    tags.insert(tag);
  }
  return json::Array(tags.begin(), tags.end());
}

// In its one form; nothing where it makes no sense.
std::optional<PageSource> normal_source(const PageSource& source) {
  // Trimmed before the checks, unlike the other fields, so blanks at the ends do not count towards
  // the length.
  const std::string_view path = text::trim(source.path);
  std::string commit = text::ascii_lower(text::trim(source.commit));
  // "ABCDEF0" has become "abcdef0" by now and passes with its 7 digits; "abcdef" is one short.
  if (!is_within(path, longest_path) || text::has_control(path) || page_path::form_fault(path) ||
      commit.size() < 7 || commit.size() > 64 ||
      commit.find_first_not_of("0123456789abcdef") != commit.npos)
    return std::nullopt;
  return PageSource{std::string(path), std::move(commit)};
}

// The strict one of two functions of this name: one bad entry refuses the request. The other,
// which reads stored frontmatter, skips such entries.
json::Array source_files_of(const PageWriteMetadata& metadata) {
  json::Array files;
  for (const PageSource& given : metadata.source_files) {
    const auto source = normal_source(given);
    if (!source) refuse("source_files");
    files.push_back(record::to_json(*source));
  }
  if (files.size() > limit_of("source_files")) refuse("source_files");
  return files;
}

// Skips a missing list, a value that is no list, and items that are no text, so that a bad item
// does not cost the good ones.
void add_texts(std::vector<std::string>& texts, const json::Value* list) {
  if (!list || !list->is_array()) return;
  for (const json::Value& item : list->get_array())
    if (item.is_string()) texts.emplace_back(item.get_string());
}

}  // namespace

// The members are written in the order of the steps below. A blank text or a list that ends up
// empty gets no member at all.
json::Object frontmatter_of(const PageWriteMetadata& metadata) {
  json::Object frontmatter;
  const auto add_text = [&](std::string_view name, const std::optional<std::string>& text) {
    if (!text) return;
    // Measured before trimming: "note " with 60 more blanks has 65 characters and is refused for
    // `kind`, though 4 would remain.
    if (!is_within(*text, limit_of(name))) refuse(name);
    if (!text::is_blank(*text)) frontmatter.emplace(name, text::trim(*text));
  };
  add_text("kind", metadata.kind);
  add_text("abstract", metadata.abstract);
  add_text("enforced_by", metadata.enforced_by);

  // Here a name that normalize_entity would drop, such as a blank one, refuses the request.
  // Without this check normalize_entities would leave it out silently.
  if (metadata.entities.size() > limit_of("entities") ||
      !std::ranges::all_of(metadata.entities, [](const std::string& name) {
        return is_within(name, longest_entity) && normalize_entity(name);
      }))
    refuse("entities");
  // In small letters nobody would know a secret again.
  std::vector<std::string> entities = metadata.entities;
  // Has to come before the names are lowered. A name that the sanitizer would change is left out
  // whole, and the request still succeeds.
  std::erase_if(entities, [](const std::string& name) { return Sanitizer().clean(name) != name; });
  if (!entities.empty()) frontmatter.emplace("entities", record::to_json(normalize_entities(entities)));
  if (json::Object relations = relations_of(metadata); !relations.empty())
    frontmatter.emplace("relations", std::move(relations));
  if (json::Array tags = stack_tags_of(metadata); !tags.empty())
    frontmatter.emplace("applies_to", std::move(tags));
  if (json::Array files = source_files_of(metadata); !files.empty())
    frontmatter.emplace("source_files", std::move(files));
  return frontmatter;
}

bool is_known_property(std::string_view name) {
  constexpr std::string_view known[] = {
      "title",         "description",  "summary",      "abstract",     "type",
      "kind",          "tier",         "tags",         "pinned",       "entities",
      "relations",     "applies_to",   "enforced_by",  "source_files", "sources",
      "expires_at",    "stale_after",  "generated",    "generated_by_model",
      "session_id",    "agent",        "cwd",          "consolidated", "consolidated_by",
      "compacted",     "last_modified_by", "auto_improve_proposal_id"};
  return std::ranges::count(known, name) > 0;
}

// The presence of a field is enough to throw, whatever its value. Both the flag and the `profile/`
// path are needed to pass.
void check_profile_only_fields(const json::Object& frontmatter, std::string_view path,
                               bool is_profile) {
  if (is_profile && path.starts_with("profile/")) return;
  for (const std::string_view field : {"applies_to", "enforced_by"})
    if (frontmatter.contains(field))
      throw PageMetadataError(fmt::format(
          "{} applies only to profile entries: write with scope \"profile\", or under a "
          "`profile/` path in `_global` or a profile project",
          field));
}

PageMetadata PageMetadata::read(std::string_view path, const json::Value& frontmatter,
                                std::string* fault) {
  // With `fault` it returns, so each caller must leave a usable value behind. A later fault
  // replaces an earlier one: the last is what the caller sees.
  const auto refuse_value = [&](std::string_view what, std::string_view more = {}) {
    const std::string text = fmt::format("invalid {} in frontmatter for {}{}", what, path, more);
    if (!fault) throw PageMetadataError(text);
    *fault = text;
  };
  PageMetadata metadata;
  if (const json::Value* tier = json::find(frontmatter, "tier")) {
    const std::string name = tier->is_string() ? std::string(tier->get_string()) : "";
    if (const auto known = record::find<Tier>(name))
      metadata.tier = *known;
    else if (!tier->is_string())
      refuse_value("non-string tier");
    else
      refuse_value("tier", fmt::format(": malformed record in store: unknown tier: {}", name));
  }
  bool is_clear = true;
  // is_pinned stands first so that it runs for slots too; the other way round, an unclear value in
  // a slot would go untold.
  metadata.pinned = is_pinned(frontmatter, &is_clear) || path.starts_with(page_path::slots);
  if (!is_clear) refuse_value("pinned", " (want true or false); the page stays");

  // Null and blank text both mean that the page does not expire, without a fault.
  if (const json::Value* expiry = json::find(frontmatter, "expires_at");
      expiry && !expiry->is_null()) {
    const std::string text(expiry->is_string() ? text::trim(expiry->get_string()) : "");
    metadata.expires_at = parse_expiry(text);
    if (!expiry->is_string())
      refuse_value("non-string expires_at");
    else if (!metadata.expires_at && !text.empty())
      refuse_value("expires_at", fmt::format(" (want RFC3339 or YYYY-MM-DD): {}", text));
  }
  if (const json::Value* entities = json::find(frontmatter, "entities");
      entities && !entities->is_null() && !entities->is_array())
    refuse_value("non-array entities");
  metadata.entities = page_entity_names(frontmatter);
  return metadata;
}

// Looks through all members, since `pinned` and `Pinned` may stand side by side: a no, a blank or
// a null moves on to the next, and the first other value pins. Numbers and booleans are read by
// their JSON text, so 1 is like "1". `is_clear` is only ever set to false; the caller starts it as
// true.
bool is_pinned(const json::Value& frontmatter, bool* is_clear) {
  if (!frontmatter.is_object()) return false;
  for (const auto& [name, value] : frontmatter.get_object()) {
    if (text::ascii_lower(name) != "pinned" || value.is_null()) continue;
    const std::string said = value.is_string() ? std::string(value.get_string()) : json::write(value);
    const std::optional<bool> answer = text::read_switch(text::trim(said));
    // An empty answer is not equal to false, so "perhaps" gets past this line and pins.
    if (answer == false || text::is_blank(said)) continue;
    if (is_clear && !answer) *is_clear = false;
    return true;
  }
  return false;
}

std::vector<PageSource> source_files_of(const json::Value& frontmatter) {
  std::vector<PageSource> files;
  const json::Value* const listed = json::find(frontmatter, "source_files");
  if (!listed || !listed->is_array()) return files;
  for (const json::Value& entry : listed->get_array()) {
    if (!entry.is_object()) continue;
    const PageSource given{std::string(json::text_of(entry, "path")),
                           std::string(json::text_of(entry, "commit"))};
    if (auto source = normal_source(given)) files.push_back(*std::move(source));
  }
  return files;
}

// "2025-03-01" is no full instant, so it is tried again as "2025-03-01T23:59:59.999999Z".
// "tomorrow" fails both ways and gives nothing.
std::optional<Micros> parse_expiry(std::string_view text) {
  text = text::trim(text);
  if (const auto instant = parse_rfc3339(text)) return instant;
  return parse_rfc3339(std::string(text) + "T23:59:59.999999Z");
}

std::optional<std::string> normalize_entity(std::string_view name) {
  // Collapsed before the check for control characters, so a tab between words is only a blank,
  // while other control characters refuse the name.
  const std::string words = text::collapse_white_space(name);
  if (text::count_code_points(words) > longest_entity || text::has_control(words))
    return std::nullopt;
  std::string entity = text::lower(words);
  // A small letter may take more characters than its capital.
  if (entity.empty() || text::count_code_points(entity) > longest_entity) return std::nullopt;
  return entity;
}

std::vector<std::string> normalize_entities(const std::vector<std::string>& names) {
  std::vector<std::string> entities;
  for (const std::string& name : names) {
    // Only names that were kept count, so blanks and repeats do not use up the ten places.
    if (entities.size() == most_entities) break;
    const auto entity = normalize_entity(name);
    if (entity && std::ranges::count(entities, *entity) == 0) entities.push_back(*entity);
  }
  return entities;
}

std::vector<std::string> page_entity_names(const json::Value& frontmatter) {
  std::vector<std::string> names;
  // `entities` go first and so have the first claim on the ten places; tags fill what is left.
  add_texts(names, json::find(frontmatter, "entities"));
  add_texts(names, json::find(frontmatter, "tags"));
  return normalize_entities(names);
}

}  // namespace orvane
