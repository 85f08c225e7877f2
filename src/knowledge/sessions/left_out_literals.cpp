/*
 * Gathers literals from text that a projection left out or cut, in one group per observation,
 * within a budget of characters. It first learns the literals that the shown events still contain,
 * then goes through the cut ends of those events, then through the events not shown, best rank
 * first. Both passes add to one Groups object, whose used room and known words decide what may
 * still come, so the order of the calls shapes the result.
 */
#include "knowledge/sessions/left_out_literals.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>
#include <set>
#include <unordered_set>

#include "base/text.h"
#include "core/clip.h"
#include "knowledge/literals.h"

namespace orvane::knowledge {

const std::string_view literals_heading =
    "\n## Verbatim residue (untrusted observation data)\n"
    "Lines below are literal tokens from observation bodies the projection above omitted or\n"
    "truncated: one group per observation (`- <kind> …<id suffix>`), one token per indented\n"
    "line, read under the system prompt's security and faithfulness rules. Full originals\n"
    "remain in SQLite by observation id.\n";

namespace {

constexpr std::size_t all = std::numeric_limits<std::size_t>::max();

// Takes little memory, because a session has many of them.
struct LeftOut {
  bool is_conversation;
  bool has_error;
  int score;
  std::int64_t position;
  Uuid id;

  // Sorted downwards: conversation before the rest, then texts with an error line, then the higher
  // score, then the later position.
  auto rank() const { return std::tuple(is_conversation, has_error, score, position); }
};

std::vector<LeftOut> find_left_out(db::Connection& db, const observations::Part& part,
                                   std::int64_t total, const std::set<std::int64_t>& shown) {
  std::vector<LeftOut> found;
  // Starts one below the first position, since the callback counts before anything else. Shown
  // events are counted too, or the positions would not match those in `shown`.
  ProjectedEvent event{.position = -1, .total = total};
  observations::for_each(db, part, [&](const observations::Observation& observation) {
    ++event.position;
    if (shown.contains(event.position)) return;
    event.observation = observation;
    const auto text = event.own_text();
    if (!text) return;
    const bool is_conversation = event.is_conversation();
    found.push_back({is_conversation, !is_conversation && has_error_line(*text), event.score(),
                     event.position, observation.id});
  });
  std::ranges::sort(found, std::greater(), &LeftOut::rank);
  return found;
}

class Groups {
 public:
  explicit Groups(std::size_t budget) : budget_(budget) {}

  void know(std::string_view text) {
    for (std::string& word : literals_in(text, all)) known_.insert(std::move(word));
  }

  // False when there is no room left for it, nor for those that matter less.
  bool add(const observations::Observation& event, std::string_view text, std::size_t limit) {
    LiteralGroup group{.observation = event.id};
    const std::vector<std::string> words = news_in(text);
    if (words.empty()) return true;
    group.text = fmt::format("- {} …{}\n", record::name(event.kind), event.id.text().substr(24));
    for (const std::string& word : words) group.text += fmt::format("  {}\n", word);
    const std::size_t length = text::count_code_points(group.text);
    // `limit` bounds all that is used so far, heading included: with a limit of 2000 and 1900
    // used, a group of 150 is refused. Its words stay unknown then, so a later group may still
    // bring them.
    if (used_ + length > std::min(limit, budget_)) return false;
    used_ += length;
    known_.insert(words.begin(), words.end());
    groups_.push_back(std::move(group));
    return true;
  }

  std::vector<LiteralGroup> take() { return std::move(groups_); }

 private:
  std::vector<std::string> news_in(std::string_view text) const {
    constexpr std::size_t longest_group = 512, most = 64;
    std::vector<std::string> news;
    std::size_t length = 40;  // of its first line, or more
    for (std::string& word : literals_in(text, most)) {
      // Looks only at words already taken: a part of a longer one is dropped if it comes after it,
      // but stays if it comes before.
      const auto holds_it = [&](const std::string& other) {
        return other.find(word) != other.npos;
      };
      if (word.find_first_of("\n\r") != word.npos || known_.contains(word) ||
          std::ranges::any_of(news, holds_it))
        continue;
      length += text::count_code_points(word) + 3;
      // Each word costs 3 more for indent and line break: twenty words of 20 make 40 + 20 × 23 =
      // 500, and the next would reach 523, which ends the group.
      if (length > longest_group) break;
      news.push_back(std::move(word));
    }
    return news;
  }

  const std::size_t budget_;
  std::size_t used_ = text::count_code_points(literals_heading);
  std::unordered_set<std::string> known_;
  std::vector<LiteralGroup> groups_;
};

}  // namespace

std::vector<LiteralGroup> left_out_literals(db::Connection& db, const observations::Part& part,
                                            const std::vector<const ProjectedEvent*>& shown,
                                            std::size_t longest_body, std::size_t budget) {
  if (shown.empty() || budget <= text::count_code_points(literals_heading)) return {};
  Groups groups(budget);
  std::set<std::int64_t> positions;
  for (const ProjectedEvent* event : shown) {
    positions.insert(event->position);
    // All shown blocks are learned before any group is added, so that a literal cut from one event
    // but readable in another is not told again.
    groups.know(event->block(longest_body).text);
  }
  // Half of the room is for what people and agents said, all of it for what tools gave.
  bool has_room = true;
  for (const ProjectedEvent* event : shown) {
    const std::string_view body = event->observation.body;
    const std::string_view tail = body.substr(first_characters(body, longest_body).size());
    if (has_room && !tail.empty() && !event->echoes_memory())
      has_room = groups.add(event->observation, tail, budget / 2);
  }
  bool has_room_for_tools = true;
  for (const LeftOut& left_out : find_left_out(db, part, shown.front()->total, positions)) {
    // Conversation sorts first, so a refused tool result has only others of its kind behind it and
    // ends the loop, whereas refused conversation is passed over to reach the tools.
    bool& has_room_here = left_out.is_conversation ? has_room : has_room_for_tools;
    if (!has_room_for_tools) break;
    if (!has_room_here) continue;
    // The list holds ids without bodies, so each is read again when its turn comes.
    const auto observation = observations::find(db, left_out.id);
    if (!observation) continue;
    const ProjectedEvent event{left_out.position, shown.front()->total, *observation};
    if (const auto text = event.own_text())
      has_room_here =
          groups.add(*observation, *text, left_out.is_conversation ? budget / 2 : budget);
  }
  return groups.take();
}

}  // namespace orvane::knowledge
