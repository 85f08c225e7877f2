/*
 * Fits a session into a text of limited length. select streams the events from the database into a
 * Selection, which keeps the best of them in order of position. project then drops the least until
 * the budget holds, fits in literals from what was left out, and gives the remaining room to
 * bodies that would be cut. Text joins the parts and remembers where each observation begins, so
 * that the result can name those it really shows. Lengths are in code points, except for the
 * offsets within Text.
 */
#include "knowledge/sessions/projection.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <limits>
#include <map>
#include <numeric>
#include <utility>

#include "base/text.h"
#include "core/clip.h"
#include "knowledge/sessions/left_out_literals.h"
#include "knowledge/sessions/projected_event.h"

namespace orvane::knowledge {
namespace {

constexpr std::string_view cut_note =
    "\n[projection text truncated to budget; full originals remain in SQLite by observation id]";

// The events that are chosen from.
struct Supply {
  // Positions and totals count silent events too, so an event keeps its number whether or not they
  // are folded.
  std::int64_t total = 0;                                  // with the silent ones
  std::array<std::int64_t, silent_kinds.size()> silent{};  // that are only counted
  std::int64_t first = 0, last = 0;                        // positions; these always stay

  std::int64_t folded() const {
    return std::accumulate(silent.begin(), silent.end(), std::int64_t{0});
  }
};

// The best events so far, by their position.
class Selection {
 public:
  // The length is that of the block with the usual body limit; a block that gets more room later
  // is not measured here.
  struct Chosen {
    ProjectedEvent event;
    int score;
    std::size_t length;  // of its block
  };

  Selection(const ProjectionOptions& options, const Supply& supply)
      : options_(options), supply_(supply) {}

  // Expects events by ascending position. All offers have to come before the first drop_least,
  // which leaves `ranks_` as it is: a later offer could try to drop an event that is already gone.
  void offer(ProjectedEvent event) {
    const int score = event.score();
    // The first and the last event outrank all others. Waypoints get 20 more here, but the stored
    // score is without it, so the bonus counts for getting in and not when the budget is enforced.
    const int rank = stays(event.position) ? std::numeric_limits<int>::max()
                     : event.is_waypoint() ? score + 20
                                           : score;
    const std::pair key(rank, event.position);
    if (ranks_.size() >= options_.most_events) {
      // At equal rank the greater position wins, so a newcomer replaces the earliest of the
      // lowest. If just one event may be chosen, the last outlasts the first in this way.
      if (key < ranks_.begin()->first) return;
      drop(ranks_.begin()->second);
      ranks_.erase(ranks_.begin());
    }
    ranks_.emplace(key, event.position);
    const ProjectedEvent::Block block = event.block(options_.longest_body);
    const std::size_t length = text::count_code_points(block.text);
    length_ += length;
    // Stays set even if that event is dropped later. shows_all is not misled by it, since it needs
    // every event to be there anyway.
    has_cut_bodies_ |= block.is_cut;
    const std::int64_t position = event.position;
    chosen_.emplace(position, Chosen{std::move(event), score, length});
  }

  // Drops the least of those that may go. False when there is none.
  bool drop_least() {
    // Walks by position and replaces the candidate only for a lower score, so among equals the
    // earliest goes.
    auto least = chosen_.end();
    for (auto candidate = chosen_.begin(); candidate != chosen_.end(); ++candidate)
      if (!stays(candidate->first) &&
          (least == chosen_.end() || candidate->second.score < least->second.score))
        least = candidate;
    if (least == chosen_.end()) return false;
    drop(least->first);
    return true;
  }

  std::size_t length() const { return length_; }
  // Nothing may be missing, too long or cut; otherwise folding the silent events may help.
  bool shows_all() const {
    return size() == supply_.total && length_ <= options_.budget && !has_cut_bodies_;
  }
  std::int64_t size() const { return static_cast<std::int64_t>(chosen_.size()); }
  // The pointers lead into `chosen_`, in order of position. Each is valid only until its event is
  // dropped.
  std::vector<const ProjectedEvent*> events() const {
    std::vector<const ProjectedEvent*> events;
    for (const auto& [position, chosen] : chosen_) events.push_back(&chosen.event);
    return events;
  }

 private:
  bool stays(std::int64_t position) const {
    return position == supply_.first || position == supply_.last;
  }
  // Takes the length along, so the sum always matches what is chosen. The position has to be
  // there.
  void drop(std::int64_t position) {
    const auto found = chosen_.find(position);
    length_ -= found->second.length;
    chosen_.erase(found);
  }

  // Only a reference, so the options have to outlive the selection. The supply is a copy, which
  // later changes to the original do not reach.
  const ProjectionOptions& options_;
  const Supply supply_;
  std::map<std::int64_t, Chosen> chosen_;
  std::map<std::pair<int, std::int64_t>, std::int64_t> ranks_;
  std::size_t length_ = 0;
  bool has_cut_bodies_ = false;
};

// All events, or all but the silent ones where that makes room for others.
std::pair<Supply, Selection> select(db::Connection& db, const observations::Part& part,
                                    const ProjectionOptions& options, std::int64_t total) {
  Supply supply{.total = total, .last = total - 1};
  // Reads the whole session again at each call, and takes `supply` as it is at that moment.
  const auto choose = [&](bool folds) {
    Selection selection(options, supply);
    std::int64_t position = 0;
    observations::for_each(db, part, [&](const observations::Observation& observation) {
      if (!folds || !silent_kind(observation)) selection.offer({position, total, observation});
      // Silent events move the position on as well, even when they are not offered.
      ++position;
    });
    return selection;
  };
  // Without folding the silent counts stay zero, and so the note about omissions takes its plain
  // form.
  if (!options.folds_silent_events) return {supply, choose(false)};
  // More events than may be chosen can't all be shown, so the attempt is made only below that. If
  // everything fits uncut, the silent ones stay too.
  if (total <= static_cast<std::int64_t>(options.most_events))
    if (Selection all = choose(false); all.shows_all()) return {supply, std::move(all)};

  // The ends have to be telling events now, or the two protected places would belong to events
  // that are not offered. In a session with only silent ones both stay -1, and nothing is chosen.
  supply.first = supply.last = -1;
  std::int64_t position = 0;
  observations::for_each(db, part, [&](const observations::Observation& observation) {
    if (const auto kind = silent_kind(observation)) {
      ++supply.silent[*kind];
    } else {
      if (supply.first < 0) supply.first = position;
      supply.last = position;
    }
    ++position;
  });
  return {supply, choose(true)};
}

std::string folded_note(const ProjectionOptions& options, const Supply& supply,
                        std::int64_t selected, std::int64_t cut_bodies) {
  const std::int64_t folded = supply.folded();
  // Of 40 events with 10 silent ones 30 are telling; if 25 are selected, the note tells of 5
  // omitted.
  const std::int64_t telling = supply.total - folded;
  std::vector<std::string> kinds;
  for (std::size_t i = 0; i < silent_kinds.size(); ++i)
    if (supply.silent[i] > 0)
      kinds.push_back(fmt::format("{} {}", supply.silent[i], silent_kinds[i]));
  return fmt::format(
      "\n[Compacted {} empty hook envelopes before {} sampling ({}); selected {} of {} "
      "substantive observations ({} total); {} substantive omitted, {} bodies clipped; full "
      "originals remain in SQLite by observation id]\n",
      folded, options.purpose, fmt::join(kinds, ", "), selected, telling, supply.total,
      telling - selected, cut_bodies);
}

// What the text does not show.
std::string omitted_note(const ProjectionOptions& options, const Supply& supply,
                         std::int64_t selected, std::int64_t cut_bodies) {
  const std::int64_t total = supply.total;
  // Folded events are mentioned even when every telling one is selected.
  if (supply.folded() > 0) return folded_note(options, supply, selected, cut_bodies);
  if (selected == total) return "";
  return fmt::format(
      "\n[{} observations omitted from {} projection due to sample/count/character budget; "
      "selected {} of {};"
      " full originals remain in SQLite by observation id]\n",
      total - selected, options.purpose, selected, total);
}

// Makes room for them where that costs few events.
std::vector<LiteralGroup> fit_literals(db::Connection& db, const observations::Part& part,
                                       const ProjectionOptions& options, const Supply& supply,
                                       Selection& selection) {
  constexpr std::size_t most_room = 8192;
  // An eighth of the budget, up to 8192: a budget of 16000 gives 2000, and from 65536 on it no
  // longer grows.
  const std::size_t room = options.budget >= 8 * most_room ? most_room : options.budget / 8;
  auto groups = left_out_literals(db, part, selection.events(), options.longest_body, room);
  std::size_t length = text::count_code_points(literals_heading);
  for (const LiteralGroup& group : groups) length += text::count_code_points(group.text);
  const auto left = [&] {
    // Takes every selected body for cut, which is the most there can be. So the number in the
    // final note can't have more digits than were reckoned with.
    const std::string note = omitted_note(options, supply, selection.size(), selection.size());
    return left_of(options.budget, selection.length() + text::count_code_points(note));
  };
  // At most three events make way for literals. The room is reckoned anew each time, since the
  // note changes with the number selected.
  for (int dropped = 0; !groups.empty() && length > left() && dropped < 3; ++dropped)
    if (!selection.drop_least()) break;
  // What still does not fit is taken from the end of the groups, and the events stay.
  while (!groups.empty() && length > left()) {
    length -= text::count_code_points(groups.back().text);
    groups.pop_back();
  }
  return groups;
}

// How much is shown of bodies that would be cut otherwise, by their position. The shortest get
// their share of the room first, so that most of them are whole.
std::map<std::int64_t, std::size_t> longer_bodies(const ProjectionOptions& options,
                                                  const Selection& selection, std::size_t room) {
  std::map<std::int64_t, std::size_t> lengths;
  // A limit that is not above the usual one turns the longer bodies off.
  if (options.longest_body_with_room <= options.longest_body) return lengths;
  std::vector<std::pair<std::size_t, std::int64_t>> wishes;
  for (const ProjectedEvent* event : selection.events()) {
    const std::size_t length =
        std::min(text::count_code_points(event->observation.body), options.longest_body_with_room);
    if (length > options.longest_body)
      wishes.emplace_back(length - options.longest_body, event->position);
  }
  std::ranges::sort(wishes);
  std::size_t waiting = wishes.size();
  for (const auto& [wish, position] : wishes) {
    // Each gets an equal part of what is left, but no more than it needs. With room for 900 and
    // wishes of 100, 500 and 700, the shares are 100, 800 / 2 = 400 and 400. Thus what short
    // bodies do not use goes to the longer ones, and the sum stays within the room.
    const std::size_t share = std::min(room / waiting--, wish);
    lengths[position] = options.longest_body + share;
    room -= share;
  }
  return lengths;
}

// By people or by the agent itself.
bool is_said(const observations::Observation& event) {
  // A stop carries the agent's own words, but an empty one says nothing. Text with the trust of a
  // tool result does not count, whatever event brought it.
  const bool may_speak = event.kind == HookEvent::user_prompt || event.kind == HookEvent::stop;
  return may_speak && event.trust != TrustClass::tool_result && !silent_kind(event);
}

class Text {
 public:
  void add(std::string_view part, const std::optional<Uuid>& observation = {}) {
    // Remembers where the part begins, in bytes. Notes and headings come without an observation
    // and leave no mark.
    if (observation) anchors_.emplace_back(text_.size(), *observation);
    text_.append(part);
  }

  void finish(Projection& projection, std::size_t budget) {
    std::size_t end = text_.size();
    if (text::count_code_points(text_) > budget) {
      // `end` is where the events' text stops, before the note about the cut is added. The second
      // cut is for a budget that is too small even for that note.
      end = first_characters(text_, left_of(budget, text::count_code_points(cut_note))).size();
      text_.resize(end);
      text_.append(cut_note);
      text_.resize(first_characters(text_, budget).size());
    }
    // An observation is covered once the beginning of its part is still shown, even if the rest
    // was cut. It is listed once, however many parts name it.
    for (const auto& [begin, observation] : anchors_)
      if (begin < end && !std::ranges::count(projection.covered, observation))
        projection.covered.push_back(observation);
    projection.text = std::move(text_);
  }

 private:
  std::string text_;
  std::vector<std::pair<std::size_t, Uuid>> anchors_;
};

}  // namespace

std::optional<Projection> project(db::Connection& db, const observations::Part& part,
                                  const ProjectionOptions& options) {
  Projection projection{.total = observations::count(db, part)};
  if (projection.total == 0) return std::nullopt;
  // This short text is given although the budget is zero, so the reader still learns that there
  // were events. Nothing is covered then.
  if (options.budget == 0 || options.most_events == 0) {
    projection.omitted = projection.total;
    projection.text = fmt::format(
        "[{} observations omitted: no projection budget; full originals remain in SQLite"
        " by observation id]\n",
        projection.total);
    return projection;
  }

  auto [supply, selection] = select(db, part, options, projection.total);
  // Ends as well when only the first and the last event are left. If these are too long together,
  // Text::finish cuts them.
  while (selection.length() > options.budget && selection.drop_least()) {
  }
  // Has to come before room is given to longer bodies, since it may drop events and so change both
  // the selection and what is left.
  const auto literals = options.keeps_literals ? fit_literals(db, part, options, supply, selection)
                                               : std::vector<LiteralGroup>();
  std::size_t length =
      selection.length() +
      text::count_code_points(omitted_note(options, supply, selection.size(), selection.size()));
  if (!literals.empty()) length += text::count_code_points(literals_heading);
  for (const LiteralGroup& group : literals) length += text::count_code_points(group.text);
  const auto longer = longer_bodies(options, selection, left_of(options.budget, length));

  Text text;
  bool is_by_tools = false, has_words = false;
  for (const ProjectedEvent* event : selection.events()) {
    const auto own = longer.find(event->position);
    // Blocks are made anew, because some have a higher limit now. The cut ones are counted here
    // for the same reason: a body that was cut before may be whole.
    const ProjectedEvent::Block block =
        event->block(own == longer.end() ? options.longest_body : own->second);
    projection.cut_bodies += block.is_cut;
    is_by_tools |= event->observation.trust == TrustClass::tool_result;
    has_words |= is_said(event->observation);
    text.add(block.text, event->observation.id);
  }
  // Looks only at events that were selected. It needs a tool result among them and no words of a
  // person or the agent; where there is neither, it is false.
  projection.is_by_tools_alone = is_by_tools && !has_words;
  // Includes the folded ones: of 40 events with 25 selected, 15 are omitted, whether silent or
  // not.
  projection.omitted = projection.total - selection.size();
  // Can only be written after all blocks, when the number of cut bodies is known.
  text.add(omitted_note(options, supply, selection.size(), projection.cut_bodies));
  if (!literals.empty()) text.add(literals_heading);
  for (const LiteralGroup& group : literals) text.add(group.text, group.observation);
  text.finish(projection, options.budget);
  return projection;
}

}  // namespace orvane::knowledge
