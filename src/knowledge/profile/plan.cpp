/*
 * Works out what should change in a profile, from the evidence gathered and the pages that exist,
 * without writing anything itself. The planner first sorts the pages into exclusion lists, present
 * entries and entries that people removed. It then drops evidence that today's rules or the lists
 * refuse, plans the stacks, groups the other statements into clusters and decides for each whether
 * it becomes an entry, waits, stays forgotten or gives way. The steps share sets of paths and
 * quotes that are already used, so their order matters: what later prompts say and which choices
 * will be told must be known before the first cluster is planned.
 */
#include "knowledge/profile/plan.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <fmt/format.h>
#include <map>
#include <set>
#include <unordered_map>

#include "base/text.h"
#include "core/clip.h"
#include "core/excerpt.h"
#include "core/profile_exclusions.h"
#include "core/statement.h"
#include "core/topic_words.h"
#include "knowledge/profile/preference_clusters.h"
#include "knowledge/profile/preferences.h"
#include "knowledge/sessions/page_slug.h"

namespace orvane::knowledge {
namespace {

using profile_evidence::Known;
using profile_evidence::Source;
using Paths = std::set<std::string, std::less<>>;

// A page of the profile, and what it is about.
struct Existing {
  // Points into the pages of the ProfileState, which must not change while the planner works.
  const ProfilePage* page;
  WordSet topic;
  // Stays empty for a page the server has never written. Kept beside the present topic so that a
  // page whose topic was edited is still found by the old one.
  WordSet written_topic{};  // when the server wrote it last
};

// Something said together with its meaning. Both pointers are borrowed: one from the evidence, the
// other from the planner's cache of meanings.
struct Meant {
  const Known* said;
  const Statement* statement;

  // What was said later, and not of less.
  bool reaches(const Known& first) const {
    // Strictly later, so nothing can reach itself. What was general gives way only to something
    // general: a later remark without that claim leaves "in all my projects" standing.
    return said->observed_at > first.observed_at && statement->reach >= Statement::Reach::usual &&
           (said->is_general || !first.is_general);
  }
};

// Never tells more than 0.95: seven projects would give 1.1 and come out as 0.95. Two decimals
// keep the noise of floating point out of the entry.
double rounded(double confidence) {
  return std::round(std::min(confidence, 0.95) * 100) / 100;
}
// One project gives 0.5, three give 0.7. The cast comes before the subtraction, so a count of zero
// gives 0.4 and does not wrap around.
double confidence_by(std::uint64_t projects) {
  return 0.5 + 0.1 * (static_cast<double>(projects) - 1);
}

// Good for one plan only: plan() fills the members as it goes and moves the result out at the end.
// The state is held by reference and has to outlive the planner.
class Planner {
 public:
  // A minimum of zero in the settings is taken as one. The lists of what not to record come from
  // two places, the settings and pages of the profile, and are joined here before any evidence is
  // looked at.
  Planner(const ProfileState& state, const ProfileSettings& settings, bool is_of_several)
      : state_(state),
        exclusions_(settings.do_not_record),
        min_projects_(std::max(settings.min_projects, 1U)),
        min_sessions_(std::max(settings.min_sessions, 1U)),
        is_of_several_(is_of_several) {
    std::map<std::string_view, WordSet> written;
    for (const auto& entry : state.written) written[entry.path] = words_of_key(entry.topic);
    for (const ProfilePage& page : state.pages) {
      // A list is no entry: it gets no topic, so no cluster can take its page.
      if (ProfileExclusions::is_list(page.path)) {
        exclusions_.add_list(page.page.body);
        continue;
      }
      // For a page that is not in the ledger the lookup adds an empty topic, which is what is
      // wanted.
      existing_.push_back({&page, topic_of(page), written[page.path]});
      taken_.insert(page.path);
    }
    // Needs the loop above to be finished. An entry counts as removed when the ledger has its
    // path, no page stands there, and no other page carries its topic.
    for (const auto& entry : state.written)
      if (!ProfileExclusions::is_list(entry.path) && !taken_.contains(entry.path) &&
          !was_moved(entry))
        removed_.push_back(entry);
  }

  // Takes the evidence in the order given and keeps pointers into it, so it has to live until the
  // plan is returned.
  ProfilePlan plan(const std::vector<const Known*>& evidence) {
    std::map<std::string, std::vector<const Known*>> stacks;
    std::vector<const Known*> statements;
    std::vector<const Known*> doubts;
    for (const Known* said : evidence) {
      // Also notes blocked lines in the plan, so each piece of evidence goes through it once.
      if (!counts(*said)) continue;
      if (!said->doubt.empty()) {
        doubts.push_back(said);
        continue;
      }
      if (said->source == Source::stack)
        stacks[said->statement].push_back(said);
      else
        statements.push_back(said);
    }
    for (const auto& [language, said] : stacks) plan_stack(language, said);
    for (const Known* said : statements)
      if (said->source == Source::prompt) {
        // Only prompts can take something back; a rule on a page is never entered here. All of
        // them are entered before the first cluster is judged, since any later prompt may overrule
        // any line.
        const Meant meant{said, &meaning_of(*said)};
        for (const Claim& claim : meant.statement->claims) said_about_[claim.about].push_back(meant);
      }
    const auto clusters = clusters_of(std::move(statements));
    // A loop of its own, because a cluster may have to give way to one that comes after it in the
    // list.
    for (const Cluster& cluster : clusters) note_choice(cluster);
    for (const Cluster& cluster : clusters) plan_cluster(cluster);
    // Comes after the clusters, as it leaves out what they have already told or listed as waiting.
    // A shared profile shows no doubts, since these repeat what one person typed.
    if (!is_of_several_) tell_doubts(doubts);
    // What the server wrote and nothing speaks for any more.
    for (const auto& entry : state_.written)
      if (const ProfilePage* page = state_.find(entry.path); page && is_untouched(*page) && !is_of_stack(entry.path))
        plan_.outdated.push_back(entry.path);
    // Nearly every page the server wrote is listed at first, and those that an entry has claimed
    // are taken out here. An entry whose evidence has shrunk until it only waits is therefore
    // outdated too. Pages that people edited never get on the list.
    std::erase_if(plan_.outdated, [&](const std::string& path) { return claimed_.contains(path); });
    return std::move(plan_);
  }

 private:
  static WordSet topic_of(const ProfilePage& page) {
    // The topic stored with the page wins over its text, so an entry somebody has reworded keeps
    // its place. Without one, the statement is used; a page with neither has an empty topic.
    WordSet topic = words_of_key(json::text_of(page.page.frontmatter, "topic"));
    if (!topic.empty()) return topic;
    const auto ruling = ProfileRuling::of(page);
    return ruling ? topic_words(ruling->statement) : WordSet();
  }

  // Somebody has given the page another path.
  bool was_moved(const profile_ledger::Written& entry) const {
    const WordSet topic = words_of_key(entry.topic);
    // Wants the very same topic, not a similar one: a page about something close by must not hide
    // that this entry was removed.
    return std::ranges::any_of(existing_,
                               [&](const Existing& page) { return page.topic == topic; });
  }

  // By today's rules, whatever was thought of it when it was found.
  bool counts(const Known& said) {
    if (said.source == Source::prompt && !may_be_preference(said.quote))
      return false;
    if (said.source == Source::page) {
      const auto labelled = split_label(said.statement);
      // The path is what follows the first colon of the reference. Without a colon find() gives
      // npos, adding one wraps to zero, and the whole reference is taken.
      const std::string_view path =
          std::string_view(said.reference).substr(said.reference.find(':') + 1);
      if ((labelled && labelled->is_metadata()) || !is_rule_of_page(path, said.statement))
        return false;
    }
    // Asked last, so only what would have counted otherwise is reported as blocked. Each statement
    // is listed once.
    if (!exclusions_.cover(said.statement, said.quote, said.topic)) return true;
    if (!said.statement.empty() &&
        std::ranges::find(plan_.blocked, said.statement) == plan_.blocked.end())
      plan_.blocked.push_back(said.statement);
    return false;
  }

  const Statement& meaning_of(const Known& said) const {
    // Worked out once for each piece of evidence. The reference stays good while more are added,
    // since an unordered_map does not move its elements; Meant relies on that.
    const auto [known, is_new] = meanings_.try_emplace(&said);
    // A prompt is read by the words that were typed, since its statement may be phrased
    // differently. Other sources have only the statement to go by.
    if (is_new) known->second = Statement::of(said.source == Source::prompt ? said.quote : said.statement);
    return known->second;
  }

  // The latest of those that nobody has typed since.
  void tell_doubts(const std::vector<const Known*>& doubts) {
    constexpr std::size_t most = 10;
    // Starts from the quotes behind entries and the words of waiting lines, so a doubt is not
    // shown beside a line that says the same.
    std::set<std::string> told = quotes_;
    for (const WaitingPreference& waiting : plan_.waiting) told.insert(std::string(SpokenText(waiting.statement).words()));
    std::size_t count = 0;
    for (const Known* said : doubts)
      if (count < most && told.insert(quote_of(*said)).second) {
        plan_.waiting.push_back({.statement = said->statement, .projects = 1, .doubt = said->doubt});
        ++count;
      }
  }

  // Whether somebody has taken back all that the line is about, as far as it reaches. In a profile of several people nobody
  // takes away what others have said.
  bool is_overruled(const Known& said) const {
    // The claims serve to find later prompts about the same thing; whether one of them contradicts
    // is then decided on the two whole statements.
    const Statement& first = meaning_of(said);
    return !is_of_several_ && std::ranges::any_of(first.claims, [&](const Claim& claim) {
      const auto about_it = said_about_.find(claim.about);
      return about_it != said_about_.end() && std::ranges::any_of(about_it->second, [&](const Meant& later) {
               return later.reaches(said) && relate(first, *later.statement) == Agreement::opposite;
             });
    });
  }

  // Takes its own copy of the list, as it removes and sorts. In a shared profile only pages are
  // quoted, so the result may be empty although the entry has evidence.
  std::vector<ProfileWords> words_of(std::vector<const Known*> said) const {
    constexpr std::size_t most = 5;
    // What somebody says in a session is theirs. Pages are there for all who see the project.
    if (is_of_several_)
      std::erase_if(said, [](const Known* each) { return each->source == Source::prompt; });
    // Negated time puts the latest first. Project and reference settle ties, so the same evidence
    // gives the same quotes whatever its order.
    std::ranges::stable_sort(said, {}, [](const Known* each) {
      return std::tuple(-each->observed_at, std::string_view(each->project_label),
                        std::string_view(each->reference));
    });
    std::vector<ProfileWords> words;
    for (const Known* each : said) {
      const auto is_same = [&](const ProfileWords& other) {
        return other.project == each->project_label && other.quote == each->quote;
      };
      if (words.size() < most && std::ranges::none_of(words, is_same))
        words.push_back(
            {each->project_label, each->reference, utc_date(each->observed_at), each->quote});
    }
    return words;
  }

  // A stack is counted by projects alone. The list is never empty, since a language only gets a
  // key when evidence is added to it.
  void plan_stack(const std::string& language, const std::vector<const Known*>& said) {
    const std::uint64_t projects =
        count_distinct(said, [](const Known* each) { return std::optional(each->project_label); });
    if (projects < min_projects_) {
      plan_.waiting.push_back({.statement = "Usual stack: " + language,
                               .projects = projects,
                               .needs = left_of(min_projects_, projects)});
      return;
    }
    // Unlike a statement, a removed stack does not come back through later evidence, however many
    // projects are added.
    std::string path = stack_path(language);
    // Nobody says anything by opening another project.
    if (std::ranges::find(removed_, path, &profile_ledger::Written::path) != removed_.end()) {
      plan_.forgotten.push_back(std::move(path));
      return;
    }
    const auto [oldest, newest] = std::ranges::minmax(said, {}, &Known::observed_at);
    // The path is copied and not moved, because the lookup of the page below still needs it.
    place({.path = path,
           .category = "stack",
           .topic = language,
           .ruling = {.statement = stack_name(language) +
                                   " is one of the stacks this user usually works in.",
                      .applies_to = {language}},
           .words = words_of(said),
           .projects = projects,
           .first_seen = utc_date(oldest->observed_at),
           .last_seen = utc_date(newest->observed_at),
           .confidence = rounded(confidence_by(projects))},
          state_.find(path));
  }

  static std::string stack_path(std::string_view language) {
    return fmt::format("profile/stack/{}.md", page_slug(language, "entry"));
  }
  // Names that need more than a capital first letter are listed; "rust" becomes "Rust" by the last
  // line. The language must not be empty.
  static std::string stack_name(std::string_view language) {
    if (language == "php") return "PHP";
    if (language == "csharp") return "C#";
    if (language == "javascript") return "JavaScript";
    if (language == "typescript") return "TypeScript";
    return text::ascii_upper(language.substr(0, 1)) + std::string(language.substr(1));
  }

  // Whether somebody else has said so too, with all its words: the topic leaves out the reasons, which are nobody's
  // business. Whoever comes by a proxy may be spelled in two ways.
  static bool is_shared(const Member& member, const Cluster& cluster) {
    return member.is_by_page() || std::ranges::any_of(cluster.members, [&](const Member& other) {
             return other.said->contributor && member.said->contributor &&
                    text::lower(*other.said->contributor) != text::lower(*member.said->contributor) &&
                    std::ranges::includes(topic_words(other.said->statement), topic_words(member.said->statement)) &&
                    is_negative(other.said->statement) == is_negative(member.said->statement);
           });
  }

  // The latest word counts. But what was said of one project alone changes nothing elsewhere.
  const Member* ruling_of(const Cluster& cluster) const {
    const Member* latest = nullptr;
    const auto rank = [](const Member& member) {
      return std::tuple(!is_about_one_project(member.said->quote), member.said->observed_at,
                        std::string_view(member.said->reference));
    };
    for (const Member& member : cluster.members)
      if ((!is_of_several_ || is_shared(member, cluster)) &&
          (!latest || rank(member) >= rank(*latest)))
        latest = &member;
    // Null only in a shared profile where no wording is backed by a second person or a page.
    return latest;
  }

  // The path of an entry that people removed, if nobody has said it again since.
  const std::string* forgotten(const Cluster& cluster, bool is_only_general) const {
    // Stays zero when only pages speak for the cluster, so a page never brings back what people
    // removed, however new it is.
    Micros said_at = 0;
    for (const Member& member : cluster.members)
      if (!member.is_by_page() && (member.said->is_general || !is_only_general))
        said_at = std::max(said_at, member.said->observed_at);
    for (const auto& entry : removed_) {
      const WordSet topic = words_of_key(entry.topic);
      // Words of the very moment of the removal do not count as later. Removed on day 10 and last
      // said on day 9 stays forgotten; said again on day 11 it may return.
      if (entry.at >= said_at && cluster.likeness(topic) >= same_topic) return &entry.path;
    }
    return nullptr;
  }

  // A page that is about the same, and that no other entry takes.
  const ProfilePage* page_for(const Cluster& cluster) const {
    const Existing* chosen = nullptr;
    double best = 0;
    for (const Existing& existing : existing_) {
      const std::string& path = existing.page->path;
      // The better of the present topic and the one last written counts, so editing the topic does
      // not cut a page off from its evidence.
      const double likeness =
          std::max(cluster.likeness(existing.topic), cluster.likeness(existing.written_topic));
      // Of two equally similar pages the first is kept. One already claimed is passed over, so two
      // clusters never write to one page.
      if (likeness < same_topic || likeness <= best || claimed_.contains(path) || is_of_stack(path))
        continue;
      best = likeness;
      chosen = &existing;
    }
    return chosen ? chosen->page : nullptr;
  }
  static bool is_of_stack(std::string_view path) {
    constexpr std::string_view folder = "profile/stack/";
    if (!path.starts_with(folder) || !path.ends_with(".md")) return false;
    // For "profile/stack/go.md" this cuts out "go". Other pages in that folder, whose names are no
    // known language, are treated like ordinary entries.
    return is_profile_language(path.substr(folder.size(), path.size() - folder.size() - 3));
  }

  std::string free_path(std::string_view category, std::string_view statement) const {
    const std::string base = fmt::format("profile/{}/{}", category, page_slug(statement, "entry"));
    std::string path = base + ".md";
    // The second entry with the same slug gets "-2", the next "-3". The path is only reserved in
    // place(), so an entry must be placed before the next one asks.
    for (int number = 2; taken_.contains(path); ++number)
      path = fmt::format("{}-{}.md", base, number);
    return path;
  }

  // What is missing until it becomes an entry.
  WaitingPreference needs_of(const Cluster& cluster, const Member* ruling) const {
    const auto& members = cluster.members;
    // Without a ruling the last member lends its words, so that the waiting line can be shown; the
    // cluster must not be empty.
    WaitingPreference waiting{.statement = (ruling ? *ruling : members.back()).said->statement,
                              .projects = cluster.count_projects()};
    // One general statement is enough to skip the minimum of projects and sessions, but not the
    // second person asked for below.
    if (!is_general(cluster)) {
      waiting.needs = left_of(min_projects_, waiting.projects);
      waiting.sessions_needed = left_of(min_sessions_, cluster.count_sessions());
    }
    // Two may agree on a topic, and not on a word of it.
    if (is_of_several_) {
      const std::uint64_t contributors =
          count_distinct(members, [](const Member& member) { return member.said->contributor; });
      // With one contributor one more is missing. With two who share no wording the first part is
      // zero, and the missing ruling raises it to one. So without a ruling this is never met in a
      // shared profile.
      waiting.contributors_needed = std::max<std::uint64_t>(left_of(2, contributors), !ruling);
    }
    return waiting;
  }
  static bool is_general(const Cluster& cluster) {
    return std::ranges::any_of(cluster.members,
                               [](const Member& each) { return each.said->is_general; });
  }

  // Of several entries that name alternatives, the latest is told.
  void note_choice(const Cluster& cluster) {
    const Member* const ruling = ruling_of(cluster);
    // The same conditions that plan_cluster() sets: a line that only waits or is overruled must
    // not push out one that could be told.
    if (!ruling || !needs_of(cluster, ruling).is_met() || is_overruled(*ruling->said)) return;
    const Meant meant{ruling->said, &meaning_of(*ruling->said)};
    // Entered under what it is a choice of and under its purpose, so alternatives are found by
    // either. Empty names are left out, or unrelated lines would meet under them.
    for (const Claim& claim : meant.statement->claims)
      for (const std::string& kind : {claim.choice.value_or(""), claim.purpose})
        if (!kind.empty()) choices_[kind].push_back(meant);
  }
  bool has_given_way(const Known& said) const {
    const Statement& first = meaning_of(said);
    return std::ranges::any_of(first.claims, [&](const Claim& claim) {
      // Empty names find nothing here, since note_choice() never enters them. A shared kind is not
      // enough: the other must be later, reach as far, and be a true alternative.
      return std::ranges::any_of(std::array{claim.choice.value_or(""), claim.purpose}, [&](const std::string& kind) {
        const auto others = choices_.find(kind);
        return others != choices_.end() && std::ranges::any_of(others->second, [&](const Meant& later) {
                 return later.reaches(said) && relate(first, *later.statement) == Agreement::alternative;
               });
      });
    });
  }

  void plan_cluster(const Cluster& cluster) {
    const auto& members = cluster.members;
    const Member* const ruling = ruling_of(cluster);
    // Comes before the question of what is missing, so a line that was taken back or replaced is
    // not shown as waiting.
    if (ruling && (is_overruled(*ruling->said) || has_given_way(*ruling->said))) {
      const ProfilePage* const page = page_for(cluster);
      if (page && is_untouched(*page)) plan_.outdated.push_back(page->path);
      return;
    }
    // Everything after this may use the ruling without asking: it is null only in a shared
    // profile, and there needs_of() is not met without one.
    if (WaitingPreference waiting = needs_of(cluster, ruling); !waiting.is_met()) {
      plan_.waiting.push_back(std::move(waiting));
      return;
    }
    const std::uint64_t projects = cluster.count_projects();

    std::set<std::string> quotes;
    for (const Member& member : members) quotes.insert(quote_of(*member.said));
    // Happens when one sentence ends up in several clusters. It is skipped only if all its quotes
    // are used; a single new one is enough to go on.
    if (std::ranges::includes(quotes_, quotes)) return;  // another entry says it already
    // The second argument is true when projects or sessions fall short, which means that the
    // cluster got this far by general words alone.
    if (const std::string* path = forgotten(
            cluster, projects < min_projects_ || cluster.count_sessions() < min_sessions_)) {
      if (std::ranges::count(plan_.forgotten, *path) == 0) plan_.forgotten.push_back(*path);
      return;
    }
    const ProfilePage* const page = page_for(cluster);
    place(entry_of(cluster, *ruling->said, page, projects, is_general(cluster)), page);
    // Joined even if place() wrote nothing new, for the page speaks for these quotes either way.
    quotes_.merge(quotes);
  }

  NewProfileEntry entry_of(const Cluster& cluster, const Known& latest, const ProfilePage* page,
                           std::uint64_t projects, bool is_general) const {
    // A category that is not in the known list is replaced by one derived from the statement, as
    // it becomes a folder in the path.
    const bool has_category = std::ranges::count(profile_categories, latest.category) > 0;
    const std::string category(has_category ? latest.category : category_of(latest.statement));
    // The set sorts the languages and drops doubles, so that place() can compare them with those
    // on the page.
    const std::set<std::string> languages(latest.applies_to.begin(), latest.applies_to.end());
    std::vector<const Known*> said;
    // The highest of three values wins. A general statement from one project gets 0.8 and not 0.5;
    // one from three projects gets 0.7 unless it is general or a member was more certain.
    double confidence = std::max(confidence_by(projects), is_general ? 0.8 : 0);
    for (const Member& member : cluster.members) {
      said.push_back(member.said);
      confidence = std::max(confidence, member.said->confidence);
    }
    const auto [oldest, newest] = std::ranges::minmax(said, {}, &Known::observed_at);
    // An existing page keeps its path even when the ruling now says something else, so a changed
    // mind updates the entry and does not add a second.
    return {.path = page ? page->path : free_path(category, latest.statement),
            .category = category,
            .topic = latest.topic,
            .ruling = {.statement = latest.statement,
                       .applies_to = {languages.begin(), languages.end()}},
            .words = words_of(said),
            .projects = count_distinct(
                said, [](const Known* each) { return std::optional(each->project_label); }),
            .first_seen = utc_date(oldest->observed_at),
            .last_seen = utc_date(newest->observed_at),
            .confidence = rounded(confidence),
            .is_general = is_general};
  }

  void place(NewProfileEntry entry, const ProfilePage* page) {
    taken_.insert(entry.path);
    if (page) {
      // Claimed before anything is decided, so even a page that stays as it is cannot be taken by
      // another cluster or end up outdated.
      claimed_.insert(page->path);
      if (!is_untouched(*page)) {
        plan_.hand_edited.push_back(page->path);
        return;
      }
      const auto present = ProfileRuling::of(*page);
      // A page that says the opposite is written anew even if it would otherwise pass for telling
      // this entry.
      const bool is_overruled = present && relate(present->statement, entry.ruling.statement) == Agreement::opposite;
      if (entry.is_told_by(*page) && !is_overruled) {
        ++plan_.unchanged;
        return;
      }
      // Another wording of the same is no news.
      if (present && present->applies_to == entry.ruling.applies_to &&
          say_the_same(present->statement, entry.ruling.statement))
        entry.ruling = *present;
    }
    plan_.entries.push_back(std::move(entry));
  }

  const ProfileState& state_;
  ProfileExclusions exclusions_;
  const std::uint64_t min_projects_;
  const std::uint64_t min_sessions_;
  const bool is_of_several_;

  std::map<WordSet, std::vector<Meant>> said_about_;  // what a claim is about, in prompts
  std::map<std::string, std::vector<Meant>> choices_;  // that are told, by what they are a choice of
  mutable std::unordered_map<const Known*, Statement> meanings_;
  std::vector<Existing> existing_;
  // Copies from the ledger; forgotten() hands out pointers into them, so nothing may be added once
  // the constructor is done.
  std::vector<profile_ledger::Written> removed_;
  Paths taken_;
  Paths claimed_;                 // by entries of this plan
  std::set<std::string> quotes_;  // that speak for its entries
  ProfilePlan plan_;
};

}  // namespace

ProfileState ProfileState::read(db::Connection& db, const Scope& profile) {
  // Pages and ledger have to match in time: a path in the ledger without its page is read as a
  // removal by people.
  return {profile_pages(db, profile), profile_ledger::written(db, profile)};
}

// The pointer goes into pages and is good only until they change. Null if no page has the path.
const ProfilePage* ProfileState::find(std::string_view path) const {
  const auto found = std::ranges::find(pages, path, &ProfilePage::path);
  return found == pages.end() ? nullptr : &*found;
}

const record::Table& WaitingPreference::table() {
  using W = WaitingPreference;
  // Built at the first call and shared afterwards; the language makes sure that this happens once,
  // even with several threads.
  static const auto table = record::Table::of<W>(
      "WaitingStatement", {
                              record::required<&W::statement>("statement"),
                              record::required<&W::projects>("projects"),
                              record::required<&W::needs>("needs"),
                              record::defaulted<&W::sessions_needed>("sessions_needed"),
                              record::defaulted<&W::contributors_needed>("contributors_needed"),
                              record::optional<&W::doubt>("doubt").left_out(),
                          });
  return table;
}

ProfilePlan plan_profile(const std::vector<const Known*>& evidence, const ProfileState& state,
                         const ProfileSettings& settings, bool is_of_several) {
  // A new planner for each call, since it cannot be used twice. Evidence and state only need to
  // last until this returns.
  return Planner(state, settings, is_of_several).plan(evidence);
}

}  // namespace orvane::knowledge
