/*
 * Keeps in a page's `generated` member how far its text may be trusted, with a digest of the page
 * as it was then. `mark` writes both, and `trust` computes the digest anew and gives no answer
 * once the page has changed. The digest leaves `generated` out, so writing the mark does not spoil
 * it.
 */
#include "core/page_origin.h"

#include <map>
#include <string>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::page_origin {
namespace {

constexpr std::string_view trust_key = "trust", text_key = "text", accepted_key = "accepted";

// In place of the digest, where git has merged two states: see wiki/merge_page.sh.
constexpr std::string_view merged = "merged";

// The same for all orders of members, which people's programs change.
std::string plain_text(const json::Value& value) {
  // Members are sorted by name: {"b":1,"a":2} gives "{a:2,b:1,}", just as with the two swapped.
  const json::Object* const object = value.if_object();
  if (!object) return json::write(value);
  std::map<std::string_view, std::string> members;
  for (const auto& [name, member] : *object) members[name] = plain_text(member);
  std::string text = "{";
  for (const auto& [name, member] : members)
    text.append(name).append(":").append(member).append(",");
  return text + "}";
}

// On disk: must not change.
std::string digest_of(const json::Value& frontmatter, std::string_view body) {
  constexpr std::size_t length = 12;
  json::Object properties = frontmatter.is_object() ? frontmatter.get_object() : json::Object();
  // Taken from a copy; otherwise the digest would cover the member it is stored in and never match
  // again.
  properties.erase("generated");
  // An editor may end lines in another way.
  return digest::sha256_hex(plain_text(properties) + text::collapse_white_space(body))
      .substr(0, length);
}

std::string_view said(const json::Value& frontmatter, std::string_view key) {
  const json::Value* const generated = json::find(frontmatter, "generated");
  return generated ? json::text_of(*generated, key) : std::string_view();
}

}  // namespace

void remove(json::Object& generated) {
  for (const std::string_view key : {trust_key, text_key, accepted_key}) generated.erase(key);
}

void mark(json::Value& frontmatter, std::string_view body, TrustClass trust, bool is_accepted) {
  json::Object* const page = frontmatter.if_object();
  json::Value* const generated = page ? page->if_contains("generated") : nullptr;
  if (!generated || !generated->is_object()) return;
  // The old mark goes first, so a page that is now operator_authored is left with none. A page
  // without a `generated` object is not marked at all.
  remove(generated->get_object());
  if (trust == TrustClass::operator_authored) return;
  const std::string text = digest_of(frontmatter, body);
  json::Object& members = generated->get_object();
  members[trust_key] = record::name(trust);
  members[text_key] = text;
  if (is_accepted) members[accepted_key] = true;
}

bool is_marked(const json::Value& frontmatter) {
  return !said(frontmatter, text_key).empty();
}

std::optional<TrustClass> trust(const json::Value& frontmatter, std::string_view body) {
  const std::string_view text = said(frontmatter, text_key);
  // No digest could match after a merge, so the word `merged` is taken in its place.
  if (text.empty() || (text != merged && text != digest_of(frontmatter, body))) return std::nullopt;
  return record::find<TrustClass>(said(frontmatter, trust_key));
}

// Stricter than `trust`: a merged page does not count, nor one with an `accepted` member, whatever
// its value.
bool is_by_server_alone(const json::Value& frontmatter, std::string_view body) {
  const json::Value* const generated = json::find(frontmatter, "generated");
  return generated && !json::find(*generated, accepted_key) &&
         said(frontmatter, text_key) != merged && trust(frontmatter, body);
}

}  // namespace orvane::page_origin
