/*
 * Turns a profile entry into a page and reads the ruling back out of such a page. The body is
 * written in a fixed order, title, statement, reasoning, then quotes under a heading, and the
 * reader relies on that order to find the reasoning. The frontmatter holds the same facts as data,
 * with a digest of the body, so that later calls can tell whether a page already has this evidence
 * and whether its body is still as it was written.
 */
#include "knowledge/profile/entry.h"

#include <fmt/format.h>

#include "base/digest.h"
#include "base/text.h"

namespace orvane::knowledge {
namespace {

json::Value words_of(const std::vector<ProfileWords>& words) {
  return record::to_json(words);
}

std::string body_of(std::string_view title, const NewProfileEntry& entry) {
  std::string body = fmt::format("# {}\n\n{}\n", title, entry.ruling.statement);
  if (!text::is_blank(entry.ruling.reasoning))
    body += fmt::format("\n{}\n", text::trim(entry.ruling.reasoning));
  // Without quotes there is no heading either; the reasoning then runs to the end of the body.
  if (entry.words.empty()) return body;
  body += fmt::format("\n{}\n\n", profile_words_heading);
  for (const ProfileWords& each : entry.words)
    body += fmt::format("- \"{}\" ({}, {})\n", each.quote, each.project, each.date);
  return body;
}

}  // namespace

const record::Table& ProfileWords::table() {
  using W = ProfileWords;
  static const auto table =
      record::Table::of<W>("EvidenceItem", {
                                               record::required<&W::project>("project"),
                                               record::required<&W::source>("source"),
                                               record::required<&W::date>("date"),
                                               record::required<&W::quote>("quote"),
                                           });
  return table;
}

std::optional<ProfileRuling> ProfileRuling::of(const ProfilePage& page) {
  const auto entry =
      ProfileEntry::of(page.path, page.page.title, page.page.body, page.page.frontmatter);
  if (!entry) return std::nullopt;
  ProfileRuling ruling{.statement = entry->summary,
                       .applies_to = {entry->applies_to.begin(), entry->applies_to.end()}};
  const std::string_view body = page.page.body;
  // The line break in front keeps a short statement from matching the title: "# Use tabs" has "# "
  // before the same words.
  const std::string line = fmt::format("\n{}\n", entry->summary);
  if (const std::size_t at = body.find(line); at != body.npos) {
    // Keeps the line break that ends the statement, so that a heading right below it is still
    // found and the reasoning comes out empty. Without a heading, `find` gives `npos` and all of
    // the rest is taken.
    const std::string_view rest = body.substr(at + line.size() - 1);
    ruling.reasoning =
        text::trim(rest.substr(0, rest.find(fmt::format("\n{}", profile_words_heading))));
  }
  return ruling;
}

PageWrite NewProfileEntry::page(const Scope& profile, const Sanitizer& sanitizer) const {
  constexpr std::size_t longest_title = 80;  // bytes
  // Only the title is cut: of a statement of 100 bytes it has at most 80, while body and summary
  // get it whole.
  const std::string title(text::trim(text::first_bytes(ruling.statement, longest_title)));
  // Has to be cleaned before the digest is taken, since `is_untouched` hashes the body as the page
  // has it.
  std::string body = sanitizer.clean(body_of(title, *this));
  json::Object frontmatter = {
      {"title", title},
      {"kind", "preference"},
      {"summary", ruling.statement},
      {"category", category},
      {"topic", topic},
      {"applies_to", record::to_json(ruling.applies_to)},
      {"projects", projects},
      {"first_seen", first_seen},
      {"last_seen", last_seen},
      {"confidence", confidence},
      {"generality", is_general ? "general" : "project"},
      {"evidence", words_of(words)},
      {profile_writer_key, profile_writer},
      {profile_digest_key, digest::sha256_hex(body)},
  };
  return {.scope = profile,
          .path = path,
          .body = std::move(body),
          .title = title,
          .frontmatter = std::move(frontmatter),
          .keeps_properties = true,
          .trust = TrustClass::model_generated};
}

// Compares evidence, projects and the last date, not the statement: other wording alone doesn't
// make a page differ. A property that is absent counts as different.
bool NewProfileEntry::is_told_by(const ProfilePage& page) const {
  const json::Value& told = page.page.frontmatter;
  const auto is = [&](std::string_view name, const json::Value& value) {
    const json::Value* said = json::find(told, name);
    return said && *said == value;
  };
  return !page.page.body.empty() && is("evidence", words_of(words)) && is("projects", projects) &&
         is("last_seen", json::Value(last_seen));
}

bool is_untouched(const ProfilePage& page) {
  // A person's change of the frontmatter alone shows in whose word the page is.
  const json::Value& frontmatter = page.page.frontmatter;
  return json::text_of(frontmatter, profile_writer_key) == profile_writer &&
         json::text_of(frontmatter, profile_digest_key) == digest::sha256_hex(page.page.body) &&
         page.page.trust != TrustClass::operator_authored;
}

}  // namespace orvane::knowledge
