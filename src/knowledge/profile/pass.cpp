/*
 * Brings the pages of profiles into line with the evidence gathered from projects. `run` withdraws
 * words that shared profiles may not show, harvests the projects, sorts the evidence into profiles
 * and hands each to `write`, then withdraws entries whose words were taken back. `write` plans
 * from the stored state, asks the model for wordings outside the store, and plans again before it
 * changes pages. Removals and writes carry the page version that was read, and the ledger notes
 * what was written. Failures of single projects, profiles or entries end up in the report while
 * the others continue.
 */
#include "knowledge/profile/pass.h"

#include <algorithm>
#include <fmt/format.h>
#include <map>

#include "base/embedded.h"
#include "base/error.h"
#include "base/log.h"
#include "base/text.h"
#include "core/page_path.h"
#include "core/project_names.h"
#include "core/statement.h"
#include "knowledge/profile/harvest.h"
#include "llm/structured.h"
#include "store/people/operators.h"
#include "store/people/users.h"
#include "wiki/page_files.h"

namespace orvane::knowledge {
namespace {

using profile_evidence::Known;

constexpr log::Target log_profile{"orvane_consolidate::profile"};

// --- Whose profiles there are --------------------------------------------------------------------

std::vector<Profile> private_profiles(db::Connection& db, const std::vector<Known>& evidence) {
  // Every user gets a profile here, even without evidence; `profiles_of` later drops those that
  // have neither evidence nor a place.
  std::vector<Profile> profiles;
  for (const users::User& user : users::all(db)) {
    const Viewer owner{.user = user.id};
    Profile profile{"private profile of " + user.username, scope::own_profile(owner), owner};
    // Remembers the answer for each project, so access is checked once and not for every piece of
    // evidence.
    std::map<Uuid, bool> readable;
    for (const Known& said : evidence) {
      if (said.contributor != "user:" + user.username) continue;
      const auto [project, is_new] = readable.try_emplace(said.project);
      // The user must still be able to read the project: their own words from a project that is
      // closed to them now do not count.
      if (is_new) project->second = !access::denial(db, owner, said.project, Access::read);
      if (project->second) profile.evidence.push_back(&said);
    }
    profiles.push_back(std::move(profile));
  }
  return profiles;
}

// Makes one profile under the empty key for a global share, or else one for each workspace.
std::vector<Profile> shared_profiles(db::Connection& db, const std::vector<Known>& evidence, ProfileShare share,
                                     bool has_operators) {
  const bool is_global = share == ProfileShare::global;
  std::map<std::string, Profile> profiles;  // by workspace
  if (is_global)
    profiles[""] = {"global profile", scope::global(), {.is_unrestricted = true}};
  else
    for (const std::string& workspace : db.all<std::string>("SELECT name FROM workspaces"))
      profiles[workspace] = {
          "workspace profile " + workspace, scope::profile_of_workspace(workspace), {.is_unrestricted = true}};
  // Once there are operators, restricted evidence stays out of profiles that others read. Without
  // them it counts like the rest.
  for (const Known& said : evidence)
    if (!has_operators || !said.is_restricted) profiles[is_global ? "" : said.workspace].evidence.push_back(&said);
  std::vector<Profile> result;
  for (auto& [workspace, profile] : profiles) result.push_back(std::move(profile));
  return result;
}

// They point into the evidence.
std::vector<Profile> profiles_of(db::Connection& db, const std::vector<Known>& evidence,
                                 ProfileShare share, bool has_operators) {
  // `evidence` has to outlive the result and must not be resized meanwhile, as the profiles hold
  // pointers to its elements.
  std::vector<Profile> profiles = share == ProfileShare::user ? private_profiles(db, evidence)
                                                              : shared_profiles(db, evidence, share, has_operators);
  // Where nothing speaks for any entry now, something may have done so before.
  std::erase_if(profiles, [&](const Profile& profile) {
    // An empty profile that exists is kept, so that `write` can still withdraw its outdated
    // entries. One that was never made is dropped.
    return profile.evidence.empty() && !scope::find(db, profile.name, profile.owner, Access::write);
  });
  return profiles;
}

// --- What a model makes of an entry --------------------------------------------------------------

struct Restated {
  // When this is false, `restated` ignores the other fields.
  bool changed = false;
  std::string statement;
  std::string reasoning;
  std::vector<std::string> applies_to;

  static const record::Table& table() {
    using R = Restated;
    // The texts in this table are the description of the answer, so changing them may change what
    // comes back. Unknown fields are refused.
    static const auto table =
        record::Table::of<R>(
            "MergeResponse",
            {
                record::required<&R::changed>("changed").says(
                    "Whether the evidence changes the entry's ruling or scope. When false,\nthe "
                    "current entry stands and the restatement is ignored."),
                record::required<&R::statement>("statement")
                    .says("The entry as one imperative line (≤ 200 characters)."),
                record::required<&R::reasoning>("reasoning")
                    .says("The user's reasoning, in their words where possible; empty for none."),
                record::required<&R::applies_to>("applies_to")
                    .says("Language tags it applies to; empty for none."),
            })
            .refuses_unknown()
            .says("The merge response: the restated entry.");
    return table;
  }
};

std::string question(const NewProfileEntry& entry, const std::optional<ProfileRuling>& present,
                     const Sanitizer& sanitizer) {
  // The person's quotes, like both statements, pass the sanitizer before they leave for the model.
  json::Array evidence;
  for (const ProfileWords& words : entry.words)
    evidence.push_back(json::Object{
        {"project", words.project}, {"date", words.date}, {"quote", sanitizer.clean(words.quote)}});
  // Becomes JSON null when there is no page yet or the page has no statement.
  const json::Value current =
      present ? json::Value(sanitizer.clean(present->statement)) : json::Value();
  return "Restate this profile entry. Everything below is data, JSON-encoded:\n" +
         json::write(json::Object{{"current_entry", current},
                                  {"latest_statement", sanitizer.clean(entry.ruling.statement)},
                                  {"evidence", std::move(evidence)}});
}

// With what a model finds in the person's words beside it.
ProfileRuling restated(const NewProfileEntry& entry, const std::optional<ProfileRuling>& present,
                       ProfileModel& model) {
  constexpr std::size_t longest_reasoning = 400;  // bytes
  // Counted down before the call, so a failed question uses up the budget too.
  --model.entries;
  try {
    const auto answer = llm::complete_structured<Restated>(
        *model.model,
        {.system = std::string(embedded::text("knowledge/prompts/profile_entry.txt")),
         .messages = {{llm::Role::user, question(entry, present, model.sanitizer)}},
         .max_tokens = model.max_tokens,
         .temperature = 0.0F},
        {.workload = llm::Workload::profile, .stop = model.stop, .is_awaited = model.is_awaited});
    // Reached only when an answer came back. A failed call counts in `fallbacks` instead, so the
    // two numbers do not overlap.
    ++model.calls;
    // "Unchanged" keeps the present ruling, except where its statement is the opposite of the
    // newest one: then the newest wins whatever the model says. Without a present ruling the
    // newest is used as well.
    if (!answer.changed) {
      const bool stands = present && relate(present->statement, entry.ruling.statement) != Agreement::opposite;
      return stands ? *present : entry.ruling;
    }
    // The statement and its reason are what somebody has said, letter by letter.
    ProfileRuling ruling = entry.ruling;
    // The reason is taken over only if it stands word for word within a single quote. From "test
    // first, because bugs hide", the answer "because bugs hide" is kept and "since bugs hide" is
    // not. An empty answer is found in any quote, so it leaves the ruling without a reason.
    const std::string reasoning = cut_to_line(answer.reasoning, longest_reasoning);
    if (std::ranges::any_of(entry.words, [&](const ProfileWords& words) { return words.quote.find(reasoning) != words.quote.npos; }))
      ruling.reasoning = reasoning;
    // Tags that are not known languages fall away. If none is left, the languages of the planned
    // ruling stay.
    if (auto languages = known_languages(answer.applies_to); !languages.empty())
      ruling.applies_to = std::move(languages);
    // The statement is still that of the planned entry; the model has influenced only the reason
    // and the languages.
    return ruling;
  } catch (const LlmError& error) {
    log_profile.warn("profile merge failed; keeping the newest statement",
                     {{"error", describe(error)}, {"path", entry.path}});
    // The pass goes on with the newest statement, so a model that can't be reached costs wording
    // and not the entry.
    ++model.fallbacks;
    return entry.ruling;
  }
}

// What was asked about an entry, and the answer.
struct Wording {
  // The statement that was asked about, not the answer. `write` compares it with the later plan to
  // see whether the answer still fits.
  std::string statement;
  ProfileRuling ruling;
};
using Wordings = std::map<std::string, Wording>;  // by path

Wordings wordings_of(const ProfilePlan& plan, const ProfileState& state, ProfileModel& model) {
  Wordings wordings;
  // An empty map also tells `write` that no time was spent on a model and no second look is
  // needed.
  if (!model.model) return wordings;
  for (const NewProfileEntry& entry : plan.entries) {
    const ProfilePage* const page = state.find(entry.path);
    const auto present = page ? ProfileRuling::of(*page) : std::nullopt;
    // Entries whose page already has this statement are not asked about. Once the budget is used
    // up the remaining ones get no wording either, and are written with their planned ruling.
    if (model.entries > 0 && !(present && present->statement == entry.ruling.statement))
      wordings[entry.path] = {entry.ruling.statement, restated(entry, present, model)};
  }
  return wordings;
}

}  // namespace

const record::Table& ProfileReport::table() {
  using R = ProfileReport;
  static const auto table = record::Table::of<R>(
      "RebuildReport", {
                           record::optional<&R::share>("share"),
                           record::required<&R::projects_harvested>("projects_harvested"),
                           record::required<&R::candidates_added>("candidates_added"),
                           record::defaulted<&R::scopes>("scopes"),
                           record::required<&R::entries_written>("entries_written"),
                           record::required<&R::entries_unchanged>("entries_unchanged"),
                           record::required<&R::skipped_manual>("skipped_manual"),
                           record::required<&R::llm_calls>("llm_calls"),
                           record::required<&R::llm_fallbacks>("llm_fallbacks"),
                           record::required<&R::errors>("errors"),
                       });
  return table;
}

// The order of steps counts: evidence is read after the harvest so that new findings take part in
// this pass, and what was taken back goes last so that entries written just now are checked too.
ProfileReport ProfilePass::run(Way way, const std::stop_token& stop) {
  const std::lock_guard guard(running_);
  // Comes before the share is looked at, so such words are withdrawn even while profiles are off.
  withdraw_words();
  ProfileReport report;
  const ProfileSettings& settings = config_.profile;
  const ProfileShare share =
      store_.read([&](db::Connection& db) { return share_of_profile(db, config_); });
  if (share == ProfileShare::off) return report;
  report.share = share;
  // One object for the whole pass: the budget of entries and both counters are shared by all
  // projects and profiles. The model is null when the setting is off or no chains were given, and
  // then the rules work alone.
  ProfileModel model{
      .model = settings.llm && models_ ? models_->find(llm::Workload::profile) : nullptr,
      .max_tokens = settings.max_output_tokens,
      .sanitizer = sanitizer_,
      .stop = stop,
      .is_awaited = way.is_awaited};
  // Keeps a failure within one project or profile and puts it into the report under its label.
  // After a stop request the remaining work is skipped without an error.
  const auto attempt = [&](const std::string& what, const auto& work) {
    try {
      if (!stop.stop_requested()) work();
    } catch (const llm::Stopped&) {
      // Passed on, so that a stop ends the whole pass and does not look like the failure of one
      // project.
      throw;
    } catch (const std::exception& error) {
      report.errors.push_back(fmt::format("{}: {}", what, describe(error)));
    }
  };

  // Without their marks the projects are read from the beginning again.
  if (way.from_start) store_.write("clear_profile_harvest_marks", profile_evidence::forget_marks);
  for (const auto& project : store_.read(profile_evidence::contributing_projects)) {
    attempt(project.label(), [&] {
      report.candidates_added +=
          static_cast<std::uint64_t>(harvest(store_, project, settings, model));
      // Counted after the harvest, so a project that threw is not among them, though batches it
      // had stored before remain.
      ++report.projects_harvested;
    });
  }
  // Must stay alive and unchanged until the loop over the profiles is done, since they point into
  // it.
  const auto evidence = store_.read(profile_evidence::all);
  const auto profiles = store_.read([&](db::Connection& db) {
    return profiles_of(db, evidence, share, has_operators(db, config_.auth));
  });
  for (const Profile& profile : profiles) {
    ++report.scopes;
    attempt(profile.label, [&] { write(profile, share, model, report); });
  }
  attempt("what was taken back", [&] { withdraw_taken_back(); });
  report.llm_calls = model.calls;
  report.llm_fallbacks = model.fallbacks;
  // Covers the pages written in this pass together. Withdrawals make their own checkpoint in
  // `withdraw`.
  if (report.entries_written > 0)
    wiki_.history().checkpoint(fmt::format("profile: {} page(s)", report.entries_written));
  return report;
}

void ProfilePass::withdraw_words() {
  const auto tells_of_session = [](const json::Value& words) {
    return json::text_of(words, "source").starts_with("session:");
  };
  std::vector<Entry> entries;
  store_.read([&](db::Connection& db) {
    // Without operators there is nobody else to read the words, so nothing is withdrawn.
    if (!has_operators(db, config_.auth)) return;
    for (const projects::Project& project : projects::all(db)) {
      const bool is_shared =
          project.name == project_names::workspace_profile || project.name == project_names::global;
      if (!is_shared) continue;
      for (const ProfilePage& page : profile_pages(db, project.scope)) {
        const json::Value* words = json::find(page.page.frontmatter, "evidence");
        // One source that is a session is enough, even beside others that are pages. Entries that
        // people have edited stay.
        if (words && words->is_array() && is_untouched(page) &&
            std::ranges::any_of(words->get_array(), tells_of_session))
          entries.push_back({{project.scope, page.path}, page.page.id});
      }
    }
  });
  // The read only collects; pages are removed after it has ended, with the versions noted there.
  withdraw(entries, "the words of one person");
}

void ProfilePass::withdraw_taken_back() {
  std::vector<Entry> entries;
  store_.read([&](db::Connection& db) {
    const bool has_others = has_operators(db, config_.auth);
    for (const projects::Project& project : projects::all(db)) {
      if (!project_names::is_reserved(project.name)) continue;
      const auto pages = profile_pages(db, project.scope);
      // Built for each profile from its own pages and the settings, so what is forbidden in one
      // profile need not be in another.
      const ProfileExclusions exclusions = exclusions_of(pages, config_.profile);
      const bool is_of_several = has_others && !project_names::is_private_profile(project.name);
      for (const ProfilePage& page : pages) {
        const json::Value* words = json::find(page.page.frontmatter, "evidence");
        const auto ruling = ProfileRuling::of(page);
        // Passes over pages without a statement or a list of evidence, and those that people have
        // changed.
        if (!ruling || !words || !words->is_array() || !is_untouched(page)) continue;
        // The page's statement and topic are checked along with each text, so a forbidden topic
        // makes this true whatever the quote is.
        const auto is_forbidden = [&](std::string_view said) {
          return exclusions.cover(ruling->statement, said,
                                  json::text_of(page.page.frontmatter, "topic"));
        };
        const auto is_gone = [&](const json::Value& each) {
          return is_forbidden(json::text_of(each, "quote")) ||
                 profile_evidence::is_taken_back(db, json::text_of(each, "project"),
                                                 json::text_of(each, "source"), is_of_several);
        };
        // A single quote that is gone takes the whole page: with three quotes of which one was
        // purged, the entry goes and the other two do not hold it.
        if (is_forbidden(ruling->reasoning) || std::ranges::any_of(words->get_array(), is_gone))
          entries.push_back({{project.scope, page.path}, page.page.id});
      }
    }
  });
  withdraw(entries, "what was taken back");
}

void ProfilePass::withdraw(const std::vector<Entry>& entries, std::string_view reason) {
  for (const auto& [entry, version] : entries) {
    // The version that was read goes along. Where the removal does not happen, the ledger keeps
    // its note of the entry.
    if (!wiki_.remove(entry, {.actor = {.agent = std::string(profile_writer)}}, version)) continue;
    // Nobody has forgotten it.
    store_.write("withdraw_profile_entry", [&](db::Connection& db) {
      profile_ledger::forget_written(db, entry.scope, entry.path);
    });
  }
  if (!entries.empty()) wiki_.history().checkpoint(fmt::format("profile: withdraw {}", reason));
}

// Compares the stored pages of a profile with the files on disk, and retires entries whose file is
// gone. It runs before planning, so that the plan already sees the deletion.
void ProfilePass::forget_deleted(const Profile& profile) {
  std::vector<std::pair<WikiFile, Uuid>> entries;
  store_.read([&](db::Connection& db) {
    const auto place = scope::find(db, profile.name, profile.owner, Access::write);
    if (!place) return;
    // Pages that people have edited are not collected, so a missing file of theirs is left alone
    // here.
    for (const ProfilePage& page : profile_pages(db, place->ids))
      if (is_untouched(page)) entries.push_back({{place->ids, page.path}, page.page.id});
  });
  const auto is_there = [&](const WikiFile& file) {
    return wiki_.files().kind(wiki::file_of(file)) != files::Kind::missing;
  };
  // Without its manifest the whole project is missing: nobody has decided that.
  if (entries.empty() || !is_there({entries[0].first.scope, std::string(page_path::manifest)}))
    return;
  // Each retirement names the version read above, not whatever may stand there by now.
  for (const auto& [entry, version] : entries)
    if (!is_there(entry)) wiki_.retire_missing(entry, version);
}

void ProfilePass::write(const Profile& profile, ProfileShare share, ProfileModel& model,
                        ProfileReport& report) {
  struct Look {
    Scope place{};  // where there is one
    ProfileState state{};
    ProfilePlan plan{};
  };
  // Runs once before the model is asked and again after it, including the search for deleted
  // files, so that a deletion during the wait counts as well.
  const auto look = [&] {
    forget_deleted(profile);
    return store_.read([&](db::Connection& db) {
      const auto place = scope::find(db, profile.name, profile.owner, Access::write);
      Look now;
      // Without a place the state stays empty, and the plan is made as for a new profile.
      if (place) now = {place->ids, ProfileState::read(db, place->ids)};
      now.plan = plan_profile(profile.evidence, now.state, config_.profile,
                              share != ProfileShare::user && has_operators(db, config_.auth));
      return now;
    });
  };
  Look now = look();
  const Wordings wordings = wordings_of(now.plan, now.state, model);
  // The second look replaces place, state and plan together; mixing an old state with a new plan
  // would give wrong versions below. The wordings still come from the first plan.
  if (!wordings.empty()) now = look();

  // Reported from the final plan only, so a second look does not count anything twice.
  report.entries_unchanged += now.plan.unchanged;
  std::ranges::copy(now.plan.hand_edited, std::back_inserter(report.skipped_manual));
  std::vector<Entry> outdated;
  for (const std::string& path : now.plan.outdated)
    if (const ProfilePage* const page = now.state.find(path))
      outdated.push_back({{now.place, path}, page->page.id});
  // Has to come before the return below: a plan without entries to write may still have outdated
  // ones.
  withdraw(outdated, "what somebody wants no longer");
  if (now.plan.entries.empty()) return;
  // The profile is made only now that there is something to write, so looking at a person or
  // workspace without entries creates nothing.
  const Scope place = store_.write("make_profile", [&](db::Connection& db) {
    return scope::get_or_create(db, profile.name, profile.owner).ids;
  });
  for (NewProfileEntry& entry : now.plan.entries) {
    const auto wording = wordings.find(entry.path);
    // An answer counts only for the statement it was asked about. If that was "use tabs" and the
    // second plan says "use spaces" on the same path, the answer is dropped and the planned ruling
    // is written.
    if (wording != wordings.end() && wording->second.statement == entry.ruling.statement)
      entry.ruling = wording->second.ruling;
    try {
      const ProfilePage* const page = now.state.find(entry.path);
      // Holds the version that was read, or nothing where no page was found; the write is checked
      // against it.
      const pages::Seen seen{page ? std::optional(page->page.id) : std::nullopt};
      const auto outcome = wiki_.write_all({{entry.page(place, sanitizer_), seen}},
                                           {.actor = {.agent = std::string(profile_writer)}});
      // Somebody has just changed it: the next pass sees what came of that.
      if (std::holds_alternative<pages::Conflict>(outcome)) continue;
      // Noted after the wiki has taken the page, so a conflict or an error leaves no note of a
      // page that was not written.
      store_.write("record_profile_entry", [&](db::Connection& db) {
        profile_ledger::note_written(db, place, {entry.path, entry.topic, now_micros()});
      });
      ++report.entries_written;
    } catch (const std::exception& error) {
      // Costs this entry alone; the loop goes on with the next.
      report.errors.push_back(fmt::format("{}: {}", entry.path, describe(error)));
    }
  }
}

// Uses the same grouping and planning as `run`, but neither harvests nor asks a model, so it shows
// planned rulings without restated wording.
ProfilePlan ProfilePass::preview(db::Connection& db, const scope::FullName& name,
                                 const ProfileState& state) const {
  const ProfileShare share = share_of_profile(db, config_);
  const bool has_others = has_operators(db, config_.auth);
  const auto evidence = profile_evidence::all(db);
  for (const Profile& profile : profiles_of(db, evidence, share, has_others))
    if (profile.name.workspace == name.workspace && profile.name.project == name.project)
      return plan_profile(profile.evidence, state, config_.profile,
                          share != ProfileShare::user && has_others);
  // No profile of this name has evidence or a place, so the plan is made from the given state
  // alone.
  return plan_profile({}, state, config_.profile, false);
}

}  // namespace orvane::knowledge
