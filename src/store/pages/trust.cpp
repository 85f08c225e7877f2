/*
 * Works out the trust class of a page's text from stored rows: observations, versions of the page
 * and audit entries of deleted pages. Where several classes apply equally, the lowest counts, and
 * a lookup without rows gives nothing. Content that may have been stored before is compared
 * through of_versions_like; of_known needs the frontmatter to agree as well, while of_restored
 * takes a match on text alone and otherwise falls back to the lowest class it can find.
 * deletion_detail writes what of_deleted later reads, and both depend on portable_key.
 */
#include "store/pages/trust.h"

#include <algorithm>
#include <set>

#include "base/digest.h"
#include "base/text.h"
#include "core/okf.h"
#include "core/page_origin.h"
#include "core/page_path.h"

namespace orvane::page_trust {
namespace {

// std::min compares the enumerators themselves, so TrustClass has to be declared from least to
// most trusted. An empty list gives nothing.
std::optional<TrustClass> least(const std::vector<std::string>& classes) {
  std::optional<TrustClass> least;
  for (const std::string& name : classes) {
    const auto trust = record::parse<TrustClass>(name);
    least = std::min(trust, least.value_or(trust));
  }
  return least;
}

// Outlasts the page's rows. On disk: must not change.
std::string portable_key(const Scope& scope, std::string_view path) {
  std::string bytes;
  // Both ids have a fixed length, so the path key can follow them without a separator and still be
  // unambiguous.
  for (const Uuid& id : {scope.workspace, scope.project})
    bytes.append(id.bytes.begin(), id.bytes.end());
  return digest::sha256_hex(bytes + page_path::key(path));
}

struct KnownTrust {
  TrustClass trust;
  int closeness;  // 1 is the same text; 2 the same frontmatter too; 3 written at the same time
};

// Among the versions with this text, those that are most like it decide.
std::optional<KnownTrust> of_versions_like(db::Connection& db, const Scope& scope,
                                           std::string_view path, const json::Value& frontmatter,
                                           std::string_view body) {
  // Brings both sides to the same form: missing fields are completed for this path and the
  // generation data is dropped, so versions that differ only in when they were generated compare
  // as equal.
  const auto comparable = [&](json::Value value) {
    okf::complete(value, path);
    return okf::without_generation(std::move(value));
  };
  const json::Value wanted = comparable(frontmatter);
  const std::string_view written_at = okf::generated_at(frontmatter);

  std::optional<KnownTrust> known;
  // Older versions count too, as there is no condition on is_latest. The hash covers the exact
  // bytes, so a text with other line ends is not found here.
  for (const db::Row& row : db.query(
           "SELECT frontmatter_json, trust_class FROM pages"
           " WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3 AND body_sha256 = ?4",
           scope.workspace, scope.project, path, digest::sha256(body))) {
    const json::Value stored = json::parse(row.get<std::string_view>(0));
    const auto trust = record::parse<TrustClass>(row.get<std::string_view>(1));
    int closeness = 1;
    // Without a generation time in the wanted frontmatter the best possible result is 2, because
    // two missing times prove nothing.
    if (comparable(stored) == wanted)
      closeness = !written_at.empty() && okf::generated_at(stored) == written_at ? 3 : 2;
    if (known && closeness < known->closeness) continue;
    const bool is_closer = !known || closeness > known->closeness;
    // A closer version replaces the result and an equally close one can only lower it. With
    // closeness 1, 2, 2 in turn, the first class is dropped and the lower of the other two stays.
    known = {is_closer ? trust : std::min(known->trust, trust), closeness};
  }
  return known;
}

}  // namespace

std::optional<TrustClass> of_sources(db::Connection& db, const Uuid& page) {
  return least(db.all<std::string>(
      "SELECT DISTINCT o.trust_class FROM page_sources s"
      " JOIN observations o ON o.id = s.observation_id WHERE s.page_id = ?1",
      page));
}

std::optional<TrustClass> of_evidence(db::Connection& db, const Scope& scope,
                                      const std::vector<PageEvidence>& evidence) {
  // The unary plus keeps SQLite from using an index on these two columns, which leaves the search
  // to session_id.
  constexpr std::string_view of_session =
      "SELECT DISTINCT trust_class FROM observations"
      " WHERE session_id = ?1 AND +workspace_id = ?2 AND +project_id = ?3";
  std::set<std::string> classes;
  for (const PageEvidence& entry : evidence) {
    const auto session = Uuid::parse(entry.source_id);
    // Evidence that is not a session, or whose id doesn't parse, adds no class.
    if (entry.kind != PageEvidenceKind::session || !session) continue;
    if (entry.all_observations)
      for (std::string& name : db.all<std::string>(of_session, *session, scope.workspace, scope.project))
        classes.insert(std::move(name));
    // An observation counts only if it belongs to the named session and project; otherwise it is
    // passed over without an error.
    for (const Uuid& observation : entry.observations)
      if (auto name = db.one<std::string>(
              "SELECT trust_class FROM observations WHERE id = ?1 AND session_id = ?2"
              " AND workspace_id = ?3 AND project_id = ?4",
              observation, *session, scope.workspace, scope.project))
        classes.insert(*std::move(name));
  }
  return least({classes.begin(), classes.end()});
}

std::optional<TrustClass> of_versions(db::Connection& db, const Scope& scope,
                                      std::string_view path) {
  return least(db.all<std::string>(
      "SELECT DISTINCT trust_class FROM pages"
      " WHERE workspace_id = ?1 AND project_id = ?2 AND path = ?3",
      scope.workspace, scope.project, path));
}

std::optional<TrustClass> of_deleted(db::Connection& db, const Scope& scope,
                                     std::string_view path) {
  // Matches by the hashed key in the audit entry, so it needs no row of the deleted page.
  return least(db.all<std::string>(
      "SELECT DISTINCT json_extract(detail, '$.trust_class') FROM audit_log"
      " WHERE op IN ('delete_page', 'hard_delete_decayed')"
      " AND json_extract(detail, '$.portable_key_sha256') = ?1",
      portable_key(scope, path)));
}

// The two field names are the ones of_deleted extracts, so they must change together, and entries
// already written keep the old ones.
std::string deletion_detail(const Scope& scope, std::string_view path, TrustClass trust) {
  return json::write(
      {{"portable_key_sha256", portable_key(scope, path)}, {"trust_class", record::name(trust)}});
}

TrustClass of_restored(db::Connection& db, const Scope& scope, std::string_view path,
                       const json::Value& frontmatter, std::string_view body) {
  if (const auto known = of_versions_like(db, scope, path, frontmatter, body)) return known->trust;
  // A text that was never stored may come from anywhere.
  const TrustClass most =
      page_origin::trust(frontmatter, body).value_or(TrustClass::model_generated);
  // A missing bound is replaced by most and so has no effect. With no versions and no deletions
  // the result is most itself.
  return std::min({most, of_versions(db, scope, path).value_or(most),
                   of_deleted(db, scope, path).value_or(most)});
}

std::optional<TrustClass> of_known(db::Connection& db, const Scope& scope, std::string_view path,
                                   const json::Value& frontmatter, std::string_view body) {
  // Reduced to plain line feeds first, so the second replacement can't turn an existing \r\n into
  // \r\r\n. For "a\r\nb" the loop tries "a\nb" and then "a\r\nb".
  const std::string plain = text::replace_all(std::string(body), "\r\n", "\n");
  for (const std::string& text : {plain, text::replace_all(plain, "\n", "\r\n")}) {
    const auto known = of_versions_like(db, scope, path, frontmatter, text);
    // Closeness 1 means that only the text agrees. Under different frontmatter that counts as news
    // here, unlike in of_restored.
    if (known && known->closeness > 1) return known->trust;
  }
  return std::nullopt;
}

}  // namespace orvane::page_trust
