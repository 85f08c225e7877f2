/*
 * Remembers where agents work, and answers which project a call means that names none. works_in
 * stores an event as the latest of all, and under the caller's key where there is one. A lookup
 * tries the caller's own place first, and may then go on to the latest place, the seed and the
 * server's default. The methods that change places take lock_ themselves, while forget_surplus and
 * anyone_works_outside expect it to be held. Moving or deleting the default project just marks it
 * as lost, and the next lookup renews it.
 */
#include "core/active_projects.h"

#include <algorithm>
#include <utility>

#include "core/agent_kind.h"

namespace orvane {
namespace {

// In seconds: thirty years, so that no sum with a clock's time overflows.
constexpr std::uint64_t longest_lifetime = 1'000'000'000;

}  // namespace

// Built on the first call and shared from then on. Some texts differ from their enumerators: named
// reads "explicit", and fallback reads "default".
const record::Names& names_of(ScopeSource) {
  using enum ScopeSource;
  static const record::Names names("ScopeSource",
                                   {{named, "explicit"},
                                    {session, "session"},
                                    {shared_slot, "shared_slot"},
                                    {startup_seed, "startup_seed"},
                                    {fallback, "default"},
                                    {fallback_after_mismatch, "default_after_mismatch"}});
  return names;
}

// A lifetime of 0 stands for an hour, and a limit of 0 places is raised to 1.
ActiveProjects::ActiveProjects(const AutoScopeSettings& settings, const Scope& fallback, Renew renew)
    : mode_(settings.mode),
      lifetime_(settings.session_ttl_secs ? std::min(settings.session_ttl_secs, longest_lifetime)
                                          : 3600),
      most_places_(std::max<std::size_t>(settings.max_entries, 1)),
      renew_fallback_(std::move(renew)),
      fallback_(fallback) {}

ActiveProject ActiveProjects::of(const CallerKey& caller, Clock::time_point now, const MayRead& may_read) {
  find_fallback();
  const std::vector<ActiveProject> possible = this->possible(caller, now);
  // These are copies, and lock_ is free again, so a slow may_read holds up no other thread. The
  // caller's own place is returned without asking.
  for (const ActiveProject& project : possible)
    if (!may_read || project.source == ScopeSource::session || may_read(project.scope)) return project;
  // The list is never empty, and its last entry is returned even where may_read refuses it.
  return possible.back();
}

void ActiveProjects::find_fallback() {
  {
    const std::lock_guard lock(lock_);
    if (!has_lost_fallback_ || !renew_fallback_) return;
  }
  // Without a renew function this is not reached, and the old default stays in use.
  const Scope found = renew_fallback_();  // may wait for the store
  const std::lock_guard lock(lock_);
  fallback_ = found;
  has_lost_fallback_ = false;
}

std::vector<ActiveProject> ActiveProjects::possible(const CallerKey& caller, Clock::time_point now) {
  const std::lock_guard lock(lock_);
  const CallerKey key = key_of(caller);
  if (!key.is_empty()) {
    if (const auto own = places_.find(key); own != places_.end()) {
      // Say Ann has sessions in projects A and B, and B had the latest event. A call that tells
      // only Ann finds B, but as a guess while her session in A is within its lifetime.
      const Place& place = own->second;
      // Several agents of one person, and the caller does not say which one it is.
      const bool is_guess =
          key.session.empty() && anyone_works_outside(place.scope.project, key.actor, now);
      return {{place.scope, ScopeSource::session, is_guess, place.searches_everywhere}};
    }
    // Once events say whose they are, an unknown caller is not taken for whoever worked last.
    // Until then the shared places below serve such callers too.
    if (knows_callers_) return {{fallback_, ScopeSource::fallback_after_mismatch, true}};
  }
  std::vector<ActiveProject> possible;
  if (latest_)
    possible.push_back({latest_->scope, ScopeSource::shared_slot,
                        anyone_works_outside(latest_->scope.project, "", now), latest_->searches_everywhere});
  if (seed_) possible.push_back({*seed_, ScopeSource::startup_seed, true});
  possible.push_back({fallback_, ScopeSource::fallback});
  return possible;
}

void ActiveProjects::works_in(const CallerKey& caller, const Scope& scope, bool searches_everywhere,
                              Clock::time_point now) {
  const std::lock_guard lock(lock_);
  const Place place{scope, searches_everywhere, now};
  latest_ = place;
  const CallerKey key = key_of(caller);
  // In single mode the key is empty, so latest_ is all that is kept.
  if (key.is_empty()) return;
  knows_callers_ = true;
  places_[key] = place;
  // For calls that tell the person but not the session.
  if (!key.actor.empty()) places_[{key.actor, ""}] = place;
  // Before the server started nobody may have asked whose it is.
  if (!key.actor.empty() && !key.session.empty()) places_.erase({"", key.session});
  forget_surplus();
}

void ActiveProjects::has_ended(const CallerKey& caller) {
  const std::lock_guard lock(lock_);
  // An end that tells no session is ignored, because its key would be the person's shared entry,
  // which other sessions may still need.
  if (!caller.session.empty()) places_.erase(key_of(caller));
}

void ActiveProjects::seed(const Scope& scope) {
  const std::lock_guard lock(lock_);
  seed_ = scope;
}

void ActiveProjects::had_begun(const Uuid& session, const std::string& actor, const Scope& scope,
                               std::chrono::seconds silence) {
  if (mode_ == ActiveProjectMode::single) return;
  const std::lock_guard lock(lock_);
  const bool has_actor = mode_ == ActiveProjectMode::per_actor;
  // try_emplace keeps an entry that an event has made already, as that one is newer. Setting the
  // time back lets a session that was silent for 20 minutes age, and be dropped, as if it had been
  // known all along.
  places_.try_emplace({has_actor ? actor : "", session.text()}, Place{scope, false, Clock::now() - silence});
  forget_surplus();
}

bool ActiveProjects::is_active(const Uuid& project, Clock::time_point now) {
  const std::lock_guard lock(lock_);
  return (latest_ && latest_->scope.project == project) || (seed_ && seed_->project == project) ||
         std::ranges::any_of(places_, [&](const auto& entry) {
           const Place& place = entry.second;
           // With a lifetime of 3600 seconds, a place last used 3599 seconds ago still counts, and
           // one of 3600 does not.
           return place.scope.project == project && now - place.since < lifetime_;
         });
}

void ActiveProjects::forget_project(const Uuid& project) {
  forget_if([&](const Scope& scope) { return scope.project == project; });
}

void ActiveProjects::forget_workspace(const Uuid& workspace) {
  forget_if([&](const Scope& scope) { return scope.workspace == workspace; });
}

void ActiveProjects::move_project(const Uuid& project, const Uuid& to_workspace) {
  const std::lock_guard lock(lock_);
  const auto move = [&](Scope& scope) {
    if (scope.project == project) scope.workspace = to_workspace;
  };
  // The default is not moved along but renewed by the next lookup. The |= keeps a loss that was
  // noted before.
  has_lost_fallback_ |= fallback_.project == project;
  if (latest_) move(latest_->scope);
  if (seed_) move(*seed_);
  for (auto& [caller, place] : places_) move(place.scope);
}

// What tells callers apart.
CallerKey ActiveProjects::key_of(const CallerKey& caller) const {
  if (mode_ == ActiveProjectMode::single) return {};
  // Events bring the agent's own session name and had_begun an id, so names are turned into ids to
  // make the two meet. An empty name stays empty, or is_empty would not recognize it.
  return {mode_ == ActiveProjectMode::per_actor ? caller.actor : "",
          caller.session.empty() ? "" : session_uuid_from_native(caller.session).text()};
}

void ActiveProjects::forget_surplus() {
  while (places_.size() > most_places_) {
    places_.erase(std::ranges::min_element(places_, {},
                                           [](const auto& entry) { return entry.second.since; }));
    // This is never set back: the dropped session may still be at work elsewhere, so from now on
    // anyone_works_outside has to say yes.
    has_forgotten_ = true;
  }
}

// Whether a session works in another project: of this person, or of anybody.
bool ActiveProjects::anyone_works_outside(const Uuid& project, const std::string& actor,
                                          Clock::time_point now) const {
  return has_forgotten_ || std::ranges::any_of(places_, [&](const auto& entry) {
    const auto& [caller, place] = entry;
    // Entries under a person alone are passed over: they serve lookups, and stay when the session
    // that made them ends.
    return !caller.session.empty() && (actor.empty() || caller.actor == actor) &&
           place.scope.project != project && now - place.since < lifetime_;
  });
}

template <class Condition>
void ActiveProjects::forget_if(Condition condition) {
  const std::lock_guard lock(lock_);
  // fallback_ keeps its old value until it is renewed, so there is a default at all times.
  has_lost_fallback_ |= condition(fallback_);
  if (latest_ && condition(latest_->scope)) latest_.reset();
  if (seed_ && condition(*seed_)) seed_.reset();
  std::erase_if(places_, [&](const auto& entry) { return condition(entry.second.scope); });
}

}  // namespace orvane
