/*
 * Judges one member of a page's frontmatter at a time. fault picks the rule by the member's name,
 * and the rule returns a message about the first thing wrong, or nothing. A Place goes down with
 * the value through lists and mappings, so that the message names the exact spot. Rules for
 * references rely on file_of_reference, which works on the text alone and does not look whether
 * the file exists.
 */
#include "core/okf_rules.h"

#include <algorithm>
#include <fmt/format.h>
#include <vector>

#include "base/text.h"
#include "base/time.h"
#include "base/url.h"
#include "core/page_metadata.h"

namespace orvane::okf {
namespace {

using Fault = std::optional<std::string>;

bool is_letter(char c) {
  return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z');
}
bool is_digit(char c) {
  return c >= '0' && c <= '9';
}
bool is_control(char c) {
  // Without the cast, bytes of UTF-8 letters would be negative where char is signed, and count as
  // control characters.
  return static_cast<unsigned char>(c) < 0x20 || c == 0x7F;
}

bool has_drive(std::string_view text) {
  // Leading slashes are skipped so that "/c:/x" is seen as a drive too. The minimum covers texts
  // of nothing but slashes, where the search returns npos.
  text.remove_prefix(std::min(text.find_first_not_of('/'), text.size()));
  return text.size() > 1 && is_letter(text[0]) && text[1] == ':';
}

// "https:...", with a scheme of two letters or more.
bool is_uri(std::string_view text) {
  const std::size_t colon = text.find(':');
  // Two letters or more keep "c:" from being a scheme, and ensure that text[0] exists.
  return colon != text.npos && colon >= 2 && is_letter(text[0]) &&
         std::ranges::all_of(text.substr(0, colon), [](char c) {
           return is_letter(c) || is_digit(c) || c == '+' || c == '-' || c == '.';
         });
}

bool is_unsafe(std::string_view text) {
  // Blanks at either end count as unsafe; those inside do not.
  return text::trim(text) != text || text.find('\\') != text.npos || has_drive(text) ||
         std::ranges::any_of(text, is_control);
}

bool leads_up(std::string_view text) {
  // Compares whole parts, so "a..b" passes. "see ../x now/../y" has the parts "see ..", "x now",
  // ".." and "y", and fails for the third.
  const auto parts = text::split(text, '/');
  return std::ranges::find(parts, "..") != parts.end();
}

bool is_date(std::string_view text) {
  if (text::trim(text) != text) return false;
  // Ten bytes can only be a bare date. In longer texts a blank may stand for the "T", as in
  // "2026-02-28 10:00:00Z".
  if (text.size() == 10) return parse_expiry(text).has_value();
  std::string instant(text);
  if (instant.size() > 10 && instant[10] == ' ') instant[10] = 'T';
  return parse_rfc3339(instant).has_value();
}

// "human:ana" or "orvane/3.1".
bool is_actor(std::string_view text) {
  if (std::ranges::any_of(text, [](char c) { return c == ' ' || is_control(c); })) return false;
  // Whichever of the two signs comes first decides the form: "process:orvane/3.7.3" has a scheme,
  // "orvane/3.7.3" a producer. Both sides must have a character, so name[0] and rest[0] below
  // exist.
  const std::size_t end = text.find_first_of(":/");
  if (end == text.npos || end == 0 || end + 1 == text.size()) return false;
  const std::string_view name = text.substr(0, end), rest = text.substr(end + 1);
  const auto is_plain = [](char c) {
    return is_letter(c) || is_digit(c) || c == '.' || c == '_' || c == '-';
  };
  if (text[end] == '/')
    return (is_letter(name[0]) || is_digit(name[0])) && std::ranges::all_of(name, is_plain) &&
           rest[0] != '/';
  // Schemes are in lower case. The "//" test refuses web addresses, which would otherwise pass as
  // the scheme "https" with an id.
  return name[0] >= 'a' && name[0] <= 'z' && !rest.starts_with("//") &&
         std::ranges::all_of(
             name, [&](char c) { return c == '+' || (is_plain(c) && !(c >= 'A' && c <= 'Z')); });
}

// --- Rules for single values. An absent or empty one passes each ---------------------------------

struct Place {
  // A view: the caller's path has to outlive the Place and those made from it.
  std::string_view path;
  std::string label;  // "sources[0].author"

  Place in(std::string_view member) const { return {path, fmt::format("{}.{}", label, member)}; }
  Fault say(std::string_view what) const { return fmt::format("`{}` on {} {}", label, path, what); }
  Fault say(std::string_view what, std::string_view value) const {
    return fmt::format("`{}` on {} {}: {}", label, path, what, text::quoted(value));
  }
};

// Takes a pointer so that the result of json::find can be passed as it is. A text of blanks is not
// absent.
bool is_absent(const json::Value* value) {
  return !value || value->is_null() || (value->is_string() && value->get_string().empty());
}

Fault date_fault(const json::Value* value, const Place& place) {
  if (is_absent(value)) return std::nullopt;
  // A bare year in the frontmatter is a number, so 2026 ends here and not at the date check.
  if (!value->is_string()) return place.say("must be an RFC 3339 timestamp string");
  const std::string_view text = value->get_string();
  if (is_date(text)) return std::nullopt;
  return place.say("is not a valid OKF RFC 3339 date-time or YYYY-MM-DD date", text);
}

Fault actor_fault(const json::Value* value, const Place& place) {
  if (is_absent(value)) return std::nullopt;
  if (!value->is_string()) return place.say("must be an actor string");
  const std::string_view text = value->get_string();
  if (is_actor(text)) return std::nullopt;
  return place.say("is not a valid OKF actor (`<scheme>:<id>` or `<producer>/<version>`)", text);
}

// People describe their sources in words, too.
enum class Words { refused, allowed };
Fault resource_fault(const json::Value* value, const Place& place, Words words = Words::refused) {
  if (is_absent(value)) return std::nullopt;
  if (!value->is_string()) return place.say("must be a string");
  const std::string_view text = value->get_string();
  // Comes before the URI check, so a backslash or control character is refused in URIs as well.
  if (is_unsafe(text)) return place.say("contains an invalid or unsafe path", text);
  if (is_uri(text) && text.find(' ') == text.npos) return std::nullopt;
  // With a blank in it the text is taken as a description, like "what Ana said", and need not
  // resolve to a file. It still may not have ".." as a part.
  if (words == Words::allowed && text.find(' ') != text.npos)
    return leads_up(text) ? place.say("cannot traverse `..`", text) : std::nullopt;
  if (file_of_reference(place.path, text)) return std::nullopt;
  return place.say("is not a valid URI or in-bundle OKF path", text);
}

Fault window_fault(const json::Value* value, const Place& place) {
  if (is_absent(value)) return std::nullopt;
  if (!value->is_object()) return place.say("must be a `{ from, to }` mapping");
  // Either end may be missing, as date_fault passes null.
  if (auto fault = date_fault(json::find(*value, "from"), place.in("from"))) return fault;
  return date_fault(json::find(*value, "to"), place.in("to"));
}

// One mapping stands for a list of one.
template <class Rule>
Fault list_fault(const json::Value& value, const Place& place, std::string_view item_form,
                 const Rule& rule) {
  if (is_absent(&value)) return std::nullopt;
  if (!value.is_object() && !value.is_array())
    return place.say("must be a mapping or list of mappings");
  // Wrapping a single mapping gives it the index 0, so its faults read "sources[0]" as in a real
  // list.
  const json::Array items = value.is_array() ? value.get_array() : json::Array{value};
  for (std::size_t i = 0; i < items.size(); ++i) {
    const Place item{place.path, fmt::format("{}[{}]", place.label, i)};
    if (!items[i].is_object()) return item.say(item_form);
    if (auto fault = rule(items[i], item)) return fault;
  }
  return std::nullopt;
}

// Also used for `generated`, which has the same two members.
Fault verified_fault(const json::Value& item, const Place& place) {
  if (auto fault = actor_fault(json::find(item, "by"), place.in("by"))) return fault;
  return date_fault(json::find(item, "at"), place.in("at"));
}

Fault source_fault(const json::Value& item, const Place& place) {
  // Only here may a resource be described in words.
  if (auto fault =
          resource_fault(json::find(item, "resource"), place.in("resource"), Words::allowed))
    return fault;
  if (auto fault = actor_fault(json::find(item, "author"), place.in("author"))) return fault;
  if (auto fault = date_fault(json::find(item, "last_modified"), place.in("last_modified")))
    return fault;
  return window_fault(json::find(item, "usage_window"), place.in("usage_window"));
}

Fault superseded_fault(const json::Value& value, const Place& place) {
  // Only null passes as absent. An empty text names no file and is a fault, unlike in the rules
  // above.
  if (value.is_null()) return std::nullopt;
  if (!value.is_string()) return place.say("must be a relative path string");
  const std::string_view text = value.get_string();
  if (file_of_reference(place.path, text)) return std::nullopt;
  return fmt::format("`superseded_by` value {} on {} is not a valid in-bundle OKF path",
                     text::quoted(text), place.path);
}

}  // namespace

std::optional<std::string> file_of_reference(std::string_view path, std::string_view reference) {
  // The fragment is cut before decoding, so "%23" stays a part of the file name.
  reference = reference.substr(0, reference.find('#'));
  const std::string target = percent_decode(reference);
  // These checks see the decoded text, as does the loop below, so "%2e%2e" is treated like "..". A
  // slash at the end would name a folder, and "//" a host.
  if (target.empty() || is_unsafe(target) || is_uri(target) || target.starts_with("//") ||
      target.ends_with('/') || !text::is_valid_utf8(target))
    return std::nullopt;
  // Starts with the page's folder unless the reference begins with "/". From notes/deep/a.md,
  // "../b.md" drops "deep" and gives "notes/b.md"; with three ".." the last finds no part left to
  // drop. The views lead into `path` and `target`, which live until the join.
  std::vector<std::string_view> parts;
  if (!target.starts_with('/') && path.find('/') != path.npos)
    parts = text::split(path.substr(0, path.rfind('/')), '/');
  for (const std::string_view part : text::split(target, '/')) {
    if (part.empty() || part == ".") continue;
    if (part == ".." && parts.empty()) return std::nullopt;
    if (part == "..")
      parts.pop_back();
    else
      parts.push_back(part);
  }
  // "notes/.." from a page at the top ends where it began, with no file named.
  if (parts.empty()) return std::nullopt;
  return fmt::to_string(fmt::join(parts, "/"));
}

std::optional<std::string> fault(std::string_view member, const json::Value& value,
                                 std::string_view path) {
  const Place place{path, std::string(member)};
  if (member == "superseded_by") return superseded_fault(value, place);
  if (member == "stale_after") return date_fault(&value, place);
  if (member == "resource" || member == "computation") return resource_fault(&value, place);
  // Of these two only the member `resource` is checked.
  if (member == "executor" || member == "attester")
    return resource_fault(json::find(value, "resource"), place.in("resource"));
  if (member == "generated") {
    if (is_absent(&value)) return std::nullopt;
    // One mapping only; a list, which `verified` accepts, is a fault here.
    return value.is_object() ? verified_fault(value, place) : place.say("must be a mapping");
  }
  if (member == "verified")
    return list_fault(value, place, "must be a `{ by, at }` mapping", verified_fault);
  if (member == "sources") return list_fault(value, place, "must be a mapping", source_fault);
  if (member == "usage_window") return window_fault(&value, place);
  return std::nullopt;
}

}  // namespace orvane::okf
