/*
 * Explains which project a name refers to within a workspace, and what makes that unclear.
 * coordinate_of fetches a few candidates, claims_of gives them roles such as having the name or
 * belonging to the repository, judge turns the roles into a status and a collision reason, and
 * choose fills in the project to show. The roles are pointers into the vector of candidates, which
 * must therefore live as long as they do. The name lists and the record table give the answer its
 * outward form.
 */
#include "store/projects/coordinate.h"

#include <algorithm>
#include <vector>

#include "store/projects/projects.h"
#include "store/projects/workspaces.h"

namespace orvane::projects {
namespace {

// Also the ceiling for candidate_count and namesakes: 4 can mean four projects or more.
constexpr int most_candidates = 4;

// Turns the empty string, which stands for "no name" in the two functions below, into an absent
// value.
std::optional<std::string> unless_empty(std::string text) {
  return text.empty() ? std::nullopt : std::optional(std::move(text));
}

std::string canonical_name(const std::optional<RepositoryIdentity>& identity) {
  return identity ? identity->canonical_name() : "";
}
std::string legacy_name(const std::optional<RepositoryIdentity>& identity) {
  return identity ? identity->legacy_name() : "";
}

// Projects that have something to do with the question, that of the repository first.
std::vector<Project> candidates(db::Connection& db, const Uuid& workspace,
                                const CoordinateQuestion& question) {
  // Each alternative stands whole, so that each finds its index.
  static const std::string sql = fmt::format(
      "{} WHERE (p.workspace_id = ?1 AND p.name = ?2)"
      " OR (p.workspace_id = ?1 AND p.canonical_name = ?2 AND p.canonical_name <> '')"
      " OR (p.workspace_id = ?1 AND p.legacy_name = ?2 AND p.legacy_name <> '')"
      " OR (p.workspace_id = ?1 AND p.identity = ?3 AND p.identity <> '')"
      " OR (p.workspace_id = ?1 AND p.name = ?4)"
      " OR (p.workspace_id = ?1 AND p.canonical_name = ?4 AND p.canonical_name <> '')"
      " ORDER BY p.identity = ?3 AND p.identity <> '' DESC, p.name = ?2 DESC,"
      " ?2 IN (p.canonical_name, p.legacy_name) DESC, p.id LIMIT ?5",
      select);
  // The order in the query decides who survives the limit: the repository's project, then the
  // exact name, then looser matches. Without an identity ?3 is empty, and the tests against ''
  // keep projects that have none from matching it.
  std::vector<Project> found;
  for (const db::Row& row :
       db.query(sql, workspace, question.project, question.identity ? question.identity->text : "",
                canonical_name(question.identity), most_candidates))
    found.push_back(from_row(row));
  return found;
}

// Expects a project that answers to the name: what matches neither its own name nor its canonical
// one is taken for a legacy match without a test.
CoordinateStatus status_of(const Project& project, const std::string& name) {
  if (project.name == name) return CoordinateStatus::exact;
  return canonical_name(project.identity) == name ? CoordinateStatus::canonical_compat
                                                  : CoordinateStatus::legacy_compat;
}

// Which of the candidates could be meant. Null where there is none.
struct Claims {
  const Project* own = nullptr;       // of the repository
  const Project* exact = nullptr;     // has the name
  const Project* first = nullptr;     // answers to it
  const Project* occupant = nullptr;  // has the name that the repository's project should get
  std::size_t namesakes = 0;          // that answer to it
};

Claims claims_of(const std::vector<Project>& found, const CoordinateQuestion& question) {
  const auto& identity = question.identity;
  Claims claims;
  for (const Project& each : found) {
    // Compares identities and not names, so the repository's project is found whatever it is
    // called.
    if (identity && each.identity && each.identity->text == identity->text) claims.own = &each;
    if (each.name == question.project) claims.exact = &each;
    if (each.name == question.project || canonical_name(each.identity) == question.project ||
        legacy_name(each.identity) == question.project) {
      // Counts a project once, even if several of its names match. Candidates found only through
      // the repository's identity or canonical name do not count.
      ++claims.namesakes;
      if (!claims.first) claims.first = &each;
    }
  }
  // A second pass, since `own` has to be known before another project can be in its way. The test
  // for an empty `wanted` keeps projects without an identity, whose canonical name is empty too,
  // from passing for occupants.
  const std::string wanted = canonical_name(identity);
  for (const Project& each : found)
    if (claims.own && &each != claims.own && !claims.occupant && !wanted.empty() &&
        (each.name == wanted || canonical_name(each.identity) == wanted))
      claims.occupant = &each;
  return claims;
}

// The first branch outranks the others: a project with the very name but no identity makes the
// answer ambiguous even if the repository has a project already.
void judge(Coordinate& answer, const Claims& claims, const CoordinateQuestion& question) {
  const auto& [own, exact, first, occupant, namesakes] = claims;
  // An occupant identified by a git remote gives cross_forge; one without an identity, or with one
  // from another source, gives canonical_target_occupied.
  const Collision by_occupant =
      occupant && occupant->identity && occupant->identity->source == IdentitySource::git_remote
          ? Collision::cross_forge
          : Collision::canonical_target_occupied;
  // Holds with a null `own` too: had the holder of the name the same identity as the question, it
  // would be `own` itself.
  const bool is_of_another = exact && question.identity && exact->identity && exact != own;
  if (exact && question.identity && !exact->identity) {
    answer.status = CoordinateStatus::ambiguous;
    answer.collision_reason = Collision::unclaimed_identityless;
  } else if (is_of_another || namesakes > 1) {
    answer.status = CoordinateStatus::ambiguous;
    // The first that applies counts. For a question without an identity, `own` and `occupant` are
    // null, so two namesakes end at multiple_projects.
    answer.collision_reason = occupant        ? by_occupant
                              : is_of_another ? Collision::cross_identity_occupied
                              : own           ? Collision::cross_forge
                                              : Collision::multiple_projects;
  } else {
    // Without `first` the status stays as it was: the repository's project can be found by
    // identity although nothing answers to the name.
    if (first) answer.status = status_of(*first, question.project);
    if (occupant) answer.collision_reason = by_occupant;
    // Say the only candidate is named www and has the canonical name web. Asked for web, the
    // status is canonical_compat and it may be renamed; asked for www, it is exact and may not.
    answer.rename_eligible =
        answer.status == CoordinateStatus::canonical_compat && !answer.collision_reason;
  }
}

// Fills only what the question left open, so names and source from the asker's identity take
// precedence. The style comes from the question alone.
void choose(Coordinate& answer, const Project& project) {
  answer.project_id = project.scope.project;
  answer.current_name = project.name;
  if (!answer.canonical_candidate)
    answer.canonical_candidate = unless_empty(canonical_name(project.identity));
  if (!answer.legacy_candidate)
    answer.legacy_candidate = unless_empty(legacy_name(project.identity));
  if (!answer.identity_source && project.identity)
    answer.identity_source = project.identity->source;
}

}  // namespace

// The argument has no name because only its type matters, to choose the overload.
const record::Names& names_of(CoordinateStatus) {
  using enum CoordinateStatus;
  static const record::Names names("CoordinateStatus", {{exact, "exact"},
                                                        {canonical_compat, "canonical_compat"},
                                                        {legacy_compat, "legacy_compat"},
                                                        {missing, "missing"},
                                                        {ambiguous, "ambiguous"}});
  return names;
}

const record::Names& names_of(Collision) {
  using enum Collision;
  // Some strings differ from their enumerators, as cross_forge_collision does, so one cannot be
  // derived from the other.
  static const record::Names names("CollisionReason",
                                   {{cross_forge, "cross_forge_collision"},
                                    {multiple_projects, "multiple_projects"},
                                    {canonical_target_occupied, "canonical_target_occupied"},
                                    {cross_identity_occupied, "cross_identity_occupied"},
                                    {unclaimed_identityless, "unclaimed_identityless_project"}});
  return names;
}

const record::Table& Coordinate::table() {
  using C = Coordinate;
  // Built at the first call and shared from then on.
  static const auto table =
      record::Table::of<C>("ProjectCoordinateDiagnostic",
                           {
                               record::required<&C::workspace>("workspace"),
                               record::required<&C::requested_name>("requested_name"),
                               record::required<&C::status>("status"),
                               record::optional<&C::project_id>("project_id"),
                               record::optional<&C::current_name>("current_name"),
                               record::optional<&C::canonical_candidate>("canonical_candidate"),
                               record::optional<&C::legacy_candidate>("legacy_candidate"),
                               record::optional<&C::identity_source>("identity_source"),
                               record::optional<&C::identity_style>("identity_style"),
                               record::required<&C::rename_eligible>("rename_eligible"),
                               record::optional<&C::collision_reason>("collision_reason"),
                               record::required<&C::candidate_count>("candidate_count"),
                           });
  return table;
}

Coordinate coordinate_of(db::Connection& db, const CoordinateQuestion& question) {
  const auto& [workspace_name, name, identity, style] = question;
  Coordinate answer{.workspace = workspace_name,
                    .requested_name = name,
                    .canonical_candidate = unless_empty(canonical_name(identity)),
                    .legacy_candidate = unless_empty(legacy_name(identity))};
  // The style is passed on only together with an identity.
  if (identity) {
    answer.identity_source = identity->source;
    answer.identity_style = style;
  }
  const auto workspace = workspaces::find(db, workspace_name);
  // In an unknown workspace the answer holds just what follows from the question, and no
  // candidates are looked for.
  if (!workspace) return answer;

  const std::vector<Project> found = candidates(db, *workspace, question);
  answer.candidate_count = found.size();
  const Claims claims = claims_of(found, question);
  judge(answer, claims, question);
  // The repository's project goes before the one that answers to the name, even where the status
  // is ambiguous. If the repository's project is named old and another repository's project holds
  // api, asking for api gives ambiguous with the project_id of old.
  if (const Project* chosen = claims.own ? claims.own : claims.first) choose(answer, *chosen);
  return answer;
}

}  // namespace orvane::projects
