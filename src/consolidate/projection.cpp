/*
 * Renders the events of a part as one text within a budget of characters. `project` offers every
 * event to a `Selection`, which holds at most `most_events`, then drops low scores until the
 * blocks fit, makes room for literals if the options ask for them, and hands the pieces to `Text`,
 * which cuts what is still too long. Budgets and lengths are in code points, the offsets in `Text`
 * in bytes. The result also tells how many events were left out and which observations the text
 * covers.
 */
#include "consolidate/projection.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>
#include <map>

#include "base/text.h"
#include "consolidate/left_out_literals.h"
#include "consolidate/projected_event.h"
#include "core/clip.h"

namespace orvane::consolidate {
namespace {

constexpr std::string_view cut_note =
    "\n[projection text truncated to budget; full originals remain in SQLite by observation id]";

// The best events so far, by their position. The first and the last always stay.
class Selection {
 public:
  struct Chosen {
    ProjectedEvent event;
    int score;
    std::size_t length;  // of its block
  };

  Selection(const ProjectionOptions& options) : options_(options) {}

  void offer(ProjectedEvent event) {
    const int score = event.score();
    const int rank = event.is_end()        ? std::numeric_limits<int>::max()
                     : event.is_waypoint() ? score + 20
                                           : score;
    // The position breaks ties, so among equal ranks the earliest goes first. A waypoint with
    // score 5 has rank 25 and outdoes an ordinary event with 24.
    const std::pair key(rank, event.position);
    if (ranks_.size() >= options_.most_events) {
      if (key < ranks_.begin()->first) return;
      drop(ranks_.begin()->second);
      ranks_.erase(ranks_.begin());
    }
    ranks_.emplace(key, event.position);
    const std::size_t length = text::count_code_points(event.block(options_.longest_body).text);
    length_ += length;
    // Copied beforehand, because the event is moved within the argument list of the next call.
    const std::int64_t position = event.position;
    chosen_.emplace(position, Chosen{std::move(event), score, length});
  }

  // Drops the least of those that may go. False when there is none.
  bool drop_least() {
    // Goes by the plain score, without the 20 that `offer` adds for waypoints; among equals the
    // earliest goes. `ranks_` keeps its entry, so all events have to be offered before the first
    // call.
    auto least = chosen_.end();
    for (auto candidate = chosen_.begin(); candidate != chosen_.end(); ++candidate)
      if (!candidate->second.event.is_end() &&
          (least == chosen_.end() || candidate->second.score < least->second.score))
        least = candidate;
    if (least == chosen_.end()) return false;
    drop(least->first);
    return true;
  }

  std::size_t length() const { return length_; }
  std::int64_t size() const { return static_cast<std::int64_t>(chosen_.size()); }
  std::vector<const ProjectedEvent*> events() const {
    // They come in order of position, the key of `chosen_`. A pointer holds until its event is
    // dropped.
    std::vector<const ProjectedEvent*> events;
    for (const auto& [position, chosen] : chosen_) events.push_back(&chosen.event);
    return events;
  }

 private:
  void drop(std::int64_t position) {
    const auto found = chosen_.find(position);
    length_ -= found->second.length;
    chosen_.erase(found);
  }

  const ProjectionOptions& options_;
  std::map<std::int64_t, Chosen> chosen_;
  // Its first entry is the one to go when a better event comes and the selection is full.
  std::map<std::pair<int, std::int64_t>, std::int64_t> ranks_;
  std::size_t length_ = 0;
};

std::string omitted_note(const ProjectionOptions& options, std::int64_t selected,
                         std::int64_t total) {
  if (selected == total) return "";
  return fmt::format(
      "\n[{} observations omitted from {} projection due to sample/count/character budget; "
      "selected {} of {};"
      " full originals remain in SQLite by observation id]\n",
      total - selected, options.purpose, selected, total);
}

// Makes room for them where that costs few events.
std::vector<LiteralGroup> fit_literals(db::Connection& db, const observations::Part& part,
                                       const ProjectionOptions& options, std::int64_t total,
                                       Selection& selection) {
  constexpr std::size_t most_room = 8192;
  // An eighth of the budget, but at most 8192: a budget of 40000 gives 5000, and one of 65536 or
  // more gives 8192.
  const std::size_t room = options.budget >= 8 * most_room ? most_room : options.budget / 8;
  auto groups = left_out_literals(db, part, selection.events(), options.longest_body, room);
  std::size_t length = text::count_code_points(literals_heading);
  for (const LiteralGroup& group : groups) length += text::count_code_points(group.text);
  // Computed anew each time, since a dropped event frees its block but may bring in the note or
  // make it longer.
  const auto left = [&] {
    const std::string note = omitted_note(options, selection.size(), total);
    return left_of(options.budget, selection.length() + text::count_code_points(note));
  };
  // At most three events give way. After that the groups go, from the last one, until the others
  // fit; when none is left, `project` leaves out the heading, too.
  for (int dropped = 0; !groups.empty() && length > left() && dropped < 3; ++dropped)
    if (!selection.drop_least()) break;
  while (!groups.empty() && length > left()) {
    length -= text::count_code_points(groups.back().text);
    groups.pop_back();
  }
  return groups;
}

class Text {
 public:
  void add(std::string_view part, const std::optional<Uuid>& observation = {}) {
    if (observation) anchors_.emplace_back(text_.size(), *observation);
    text_.append(part);
  }

  void finish(Projection& projection, std::size_t budget) {
    std::size_t end = text_.size();
    if (text::count_code_points(text_) > budget) {
      // Leaves room for the note. The second cut below is for a budget that is shorter than the
      // note itself.
      end = first_characters(text_, left_of(budget, text::count_code_points(cut_note))).size();
      text_.resize(end);
      text_.append(cut_note);
      text_.resize(first_characters(text_, budget).size());
    }
    // An observation is covered if its part begins before the cut, even when the end is lost. It
    // may have both a block and literals, so it is looked up before it is added.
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
  // Has to come before the selection: with `most_events` at 0, `offer` would read the first entry
  // of an empty map.
  if (options.budget == 0 || options.most_events == 0) {
    projection.omitted = projection.total;
    projection.text = fmt::format(
        "[{} observations omitted: no projection budget; full originals remain in SQLite"
        " by observation id]\n",
        projection.total);
    return projection;
  }

  Selection selection(options);
  std::int64_t position = 0;
  observations::for_each(db, part, [&](const observations::Observation& observation) {
    selection.offer({position++, projection.total, observation});
  });
  // Ends when the blocks fit or when only the first and the last event are left; `finish` then
  // cuts what is too long.
  while (selection.length() > options.budget && selection.drop_least()) {
  }
  const auto literals = options.keeps_literals
                            ? fit_literals(db, part, options, projection.total, selection)
                            : std::vector<LiteralGroup>();

  Text text;
  for (const ProjectedEvent* event : selection.events()) {
    // Takes the same `longest_body` as `offer`, so that the lengths counted there are those of
    // this text.
    const ProjectedEvent::Block block = event->block(options.longest_body);
    projection.cut_bodies += block.is_cut;
    // One selected event that isn't a tool result makes this false; events that were dropped have
    // no say.
    projection.is_by_tools_alone &= event->observation.trust == TrustClass::tool_result;
    text.add(block.text, event->observation.id);
  }
  // Computed after `fit_literals`, which may drop events: 10 in total and 7 still selected give 3.
  projection.omitted = projection.total - selection.size();
  text.add(omitted_note(options, selection.size(), projection.total));
  if (!literals.empty()) text.add(literals_heading);
  for (const LiteralGroup& group : literals) text.add(group.text, group.observation);
  text.finish(projection, options.budget);
  return projection;
}

}  // namespace orvane::consolidate
