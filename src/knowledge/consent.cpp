/*
 * Decides whether a page learned from sessions may be written by itself or has to wait for a
 * person. reason_to_wait asks refusal first, then looks at the page as it stands, and for rules
 * goes on to whose words they are, what they would remove and which other rule they contradict.
 * The first reason found is the answer.
 */
#include "knowledge/consent.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/text.h"
#include "core/statement.h"
#include "knowledge/whose_page.h"
#include "store/learning/proposals.h"
#include "store/learning/rejections.h"
#include "store/pages/listing.h"

namespace orvane::knowledge {
namespace {

// Who wants agents to forget a rule has no need of words from anywhere.
bool takes_away(std::string_view present, std::string_view planned) {
  // Lines are compared trimmed and without regard to order: moving or indenting one takes nothing
  // away, while rewording one does, since its old form is missing.
  std::set<std::string_view> kept;
  for (const std::string_view line : text::split(planned, '\n')) kept.insert(text::trim(line));
  return std::ranges::any_of(text::split(present, '\n'), [&](std::string_view line) {
    return !text::is_blank(line) && !kept.contains(text::trim(line));
  });
}

// The path of another rule that nobody can follow beside this one.
std::optional<std::string> rival_of(db::Connection& db, const Scope& scope,
                                    const LearnedPage& page) {
  // The other rule is known by its title alone; it is held against the new title and against each
  // quote.
  const auto is_against = [&](const std::string& rule) {
    const Statement present = Statement::of(rule);
    const auto excludes = [&](std::string_view words) {
      return may_exclude(present, Statement::of(words));
    };
    return excludes(page.title) || std::ranges::any_of(page.words.quotes, excludes);
  };
  // The page's own path is passed over, or a rule could not be rewritten without clashing with its
  // present form.
  for (const pages::Heading& rule : pages::headings(db, scope, Reader::everything(), "_rules/"))
    if (rule.path != page.path && is_against(rule.title)) return rule.path;
  return std::nullopt;
}

}  // namespace

std::optional<std::string_view> refusal(db::Connection& db, const Scope& scope,
                                        const std::vector<sessions::Session>& told,
                                        std::string_view path, std::string_view title) {
  if (proposals::was_refused(db, scope, path, title)) return "somebody has turned it down before";
  Micros said_at = 0;
  // The start of the latest session stands for the time it was last said. With no sessions it
  // stays 0.
  for (const sessions::Session& session : told) said_at = std::max(said_at, session.started_at);
  if (rejections::was_deleted(db, scope, path, title, said_at))
    return "somebody has deleted it, and has not said it again";
  return std::nullopt;
}

std::optional<std::string> reason_to_wait(db::Connection& db, const Scope& scope,
                                          const std::vector<sessions::Session>& told,
                                          const LearnedPage& page) {
  if (const auto why = refusal(db, scope, told, page.path, page.title)) return std::string(*why);
  const auto present = pages::latest(db, scope, page.path);
  // An exception at its end turns a page round, and no line is missing.
  if (present && !is_by_model_alone(db, *present))
    return "it changes what somebody wrote or approved";
  // Pages that agents don't have to obey need no more than the checks so far.
  if (!page.is_rule) return std::nullopt;
  // A copy, because `page` is const and the present body has to be filled in as what is already
  // known.
  ClaimedWords words = page.words;
  if (present) words.known = present->body;
  if (!is_from_people(db, told, words)) return "the rule is not in a person's own words";
  if (present && takes_away(present->body, page.body))
    return "it takes away what the rule says now";
  if (const auto rule = rival_of(db, scope, page))
    return fmt::format("{} says otherwise: delete it if this holds now", *rule);
  return std::nullopt;
}

}  // namespace orvane::knowledge
