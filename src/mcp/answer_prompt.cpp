/*
 * Builds the request that has a model answer a question from page snippets, and checks what the
 * answer cites. answer_prompt makes a Builder, which either shows every snippet or, for a known
 * window, sorts them with Order, admits whole texts while they fit and then at most one clipped
 * text. Sizes are bytes and are set against a window in tokens, one byte for one token. A Builder
 * makes one prompt only, because its text and result are moved out at the end. Each snippet added
 * is noted in can_cite, on which AnswerPrompt::checked relies.
 */
#include "mcp/answer_prompt.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/embedded.h"
#include "base/text.h"
#include "core/clip.h"

namespace orvane::mcp {
namespace {

constexpr std::string_view trailer =
    "\n[Answer context: {} admitted, {} omitted, {} clipped. Retrieval hits are unchanged.]\n";
// The system text and what providers wrap around a question.
constexpr std::uint64_t fixed_bytes = 1698;

// Used twice: as the limit of the request and as the part of the window held back for the answer.
// Both have to agree, or the answer could run out of the window.
std::uint32_t output_tokens(ReasoningTier tier) {
  switch (tier) {
    case ReasoningTier::minimal:
      return 2000;
    case ReasoningTier::low:
      return 3000;
    case ReasoningTier::medium:
      return 4000;
    case ReasoningTier::high:
      return 6000;
    case ReasoningTier::max:
      break;
  }
  return 8000;
}

// One letter or digit is enough; "…" or "---" says nothing.
bool says_something(std::string_view text) {
  while (!text.empty())
    if (text::is_letter_or_digit(text::next_code_point(text))) return true;
  return false;
}

llm::Request request_of(std::string prompt, ReasoningTier tier) {
  return {.system = std::string(embedded::text("mcp/prompts/answer.txt")),
          .messages = {{llm::Role::user, std::move(prompt)}},
          .max_tokens = output_tokens(tier),
          .temperature = 0.1f};
}

// --- Which of two snippets tells the later state -------------------------------------------------

class Order {
 public:
  explicit Order(const std::vector<Snippet>& snippets) {
    for (const Snippet& snippet : snippets)
      by_id_.emplace(
          snippet.id,
          Known{&snippet,
                snippet.evidence ? text::lower(text::trim(snippet.evidence->title)) : ""});
  }

  // Snippets without evidence or from different scopes have no order. A version that names the
  // other as its former one decides before titles and times do. Both ids must be among the
  // snippets given to the constructor, or at() throws.
  bool precedes(const Snippet& a, const Snippet& b) const {
    if (!a.evidence || !b.evidence || a.evidence->scope != b.evidence->scope) return false;
    if (supersedes(a, b)) return true;
    if (supersedes(b, a)) return false;
    // Titles are compared trimmed and in lower case, so " Port" equals "port". Empty titles match
    // nothing.
    const std::string& title = by_id_.at(a.id).title;
    if (title.empty() || title != by_id_.at(b.id).title) return false;
    // With equal times neither comes first. A later snippet that is superseded doesn't precede an
    // earlier one that isn't: the mark outweighs the time.
    return a.evidence->time > b.evidence->time && (b.is_superseded || !a.is_superseded);
  }

  // What is known to be later comes first. Everything else stays where it is.
  std::vector<Snippet> sorted(std::vector<Snippet> snippets) const {
    std::vector<Snippet> sorted;
    // Each round takes the first snippet that none of the remaining ones precedes. From [old, now,
    // other], where now precedes old, it takes now, then old, then other.
    while (!snippets.empty()) {
      auto next = std::ranges::find_if(snippets, [&](const Snippet& snippet) {
        return std::ranges::none_of(snippets,
                                    [&](const Snippet& other) { return precedes(other, snippet); });
      });
      // Contradicting evidence can form a circle in which each snippet has another before it.
      // Taking the first one then lets the loop go on to its end.
      if (next == snippets.end()) next = snippets.begin();
      sorted.push_back(std::move(*next));
      snippets.erase(next);
    }
    return sorted;
  }

 private:
  // Also over several versions in between.
  bool supersedes(const Snippet& later, const Snippet& earlier) const {
    const Snippet* version = &later;
    for (std::size_t steps = 0; steps < by_id_.size(); ++steps) {
      const auto& former = version->evidence ? version->evidence->supersedes : std::nullopt;
      if (!former) return false;
      if (*former == earlier.id) return true;
      const auto found = by_id_.find(*former);
      if (found == by_id_.end()) return false;
      version = found->second.snippet;
    }
    return false;
  }

  struct Known {
    const Snippet* snippet;
    std::string title;  // to be compared
  };
  std::map<Uuid, Known> by_id_;
};

// --- Where sentences end -------------------------------------------------------------------------

bool is_abbreviation(std::string_view before) {
  const std::size_t blank = before.find_last_of(" \t\r\n");
  std::string word = text::ascii_lower(blank == before.npos ? before : before.substr(blank + 1));
  // Drops opening marks, so that "(Mr" is compared as "mr".
  while (!word.empty() && !text::is_letter_or_digit(static_cast<unsigned char>(word.front())))
    word.erase(0, 1);
  static const std::set<std::string, std::less<>> known = {"mr",  "ms", "dr",  "sr",  "jr",
                                                           "mrs", "vs", "etc", "prof"};
  // The text ends just before the full stop in question. For "e.g." the word is thus "e.g", and
  // its inner dot is enough; "Dr" is found in the list.
  return word.find('.') != word.npos || known.contains(word);
}

// The places right after each of them.
std::vector<std::size_t> sentence_ends(std::string_view body) {
  // Only a text that begins in one of these ways counts as code, where ";" and "}" before white
  // space end a sentence too.
  const std::string_view code = text::trim(body);
  const bool is_code = code.starts_with("//") || code.starts_with("fn ") ||
                       code.starts_with("const ") || code.starts_with("```");
  std::vector<std::size_t> ends;
  char32_t before = 0;
  char32_t quote = 0;
  for (std::string_view rest = body; !rest.empty();) {
    const std::size_t at = body.size() - rest.size();
    const char32_t next = text::next_code_point(rest);
    std::string_view ahead = rest;
    // The end of the text counts as a blank, so that a mark in the last place can end a sentence.
    const char32_t after = ahead.empty() ? U' ' : text::next_code_point(ahead);
    // The mark in "don't" stands between two letters and must not open a quote, which would hide
    // the sentence ends after it.
    const bool is_apostrophe = next == '\'' && text::is_letter_or_digit(before) && !rest.empty() &&
                               text::is_letter_or_digit(after);
    before = next;
    // The character after a backslash is skipped, so an escaped quote neither opens nor closes
    // anything.
    if (next == '\\' && !rest.empty()) {
      text::next_code_point(rest);
      continue;
    }
    // Only the mark that opened a quote closes it; the other kind is plain text inside.
    if ((next == '"' || next == '\'') && !is_apostrophe && (quote == 0 || quote == next))
      quote = quote ? 0 : next;
    // Nothing ends inside quotes, and a quote that stays open hides every end up to the last byte.
    if (quote) continue;
    const bool is_at_blank = text::is_white_space(after);
    const std::string_view following = text::trim(rest);
    // The full-width marks need no blank after them. The others do, so "3.5" runs on. A full stop
    // also ends nothing after an abbreviation or before a small letter from a to z, as in "approx.
    // five".
    const bool ends_here =
        next == U'。' || next == U'！' || next == U'？' ||
        (is_at_blank &&
         (next == '!' || next == '?' || (is_code && (next == ';' || next == '}')))) ||
        (is_at_blank && next == '.' && !is_abbreviation(body.substr(0, at)) &&
         !(!following.empty() && following.front() >= 'a' && following.front() <= 'z'));
    // The rest already begins behind the mark, so this is the offset just past it: "Go. Run."
    // gives 3 and 8.
    if (ends_here) ends.push_back(body.size() - rest.size());
  }
  return ends;
}

// The last whole sentences that fit. Half of one can say the opposite of the whole.
std::optional<std::string> clipped(std::string_view body, std::uint64_t room) {
  const std::vector<std::size_t> ends = sentence_ends(body);
  // The text itself has to end with a whole sentence, blanks aside. Otherwise nothing of it is
  // used, not even the whole sentences before.
  if (ends.empty() || !text::is_blank(body.substr(ends.back()))) return std::nullopt;
  std::size_t start = 0;
  // Tries the longest part first and drops one sentence from the front each time. "One. Two.
  // Three." has 16 bytes; with room for 15 it becomes "… Two. Three.", which has exactly 15.
  for (const std::size_t end : ends) {
    std::string candidate(text::trim(body.substr(start, ends.back() - start)));
    // Put in before the size is compared, since the mark and its blank take 4 bytes themselves.
    if (start > 0) candidate.insert(0, "… ");
    if (candidate.size() <= room && says_something(candidate)) return candidate;
    start = end;
  }
  return std::nullopt;
}

// -------------------------------------------------------------------------------------------------

class Builder {
 public:
  Builder(std::string_view query, const std::vector<Snippet>& snippets, ReasoningTier tier)
      : text_(fmt::format("## Question\n\n{}\n\n## Memory page snippets\n\n", query)),
        tier_(tier),
        total_(snippets.size()) {
    std::map<std::string_view, Uuid> ids;
    for (const Snippet& snippet : snippets) {
      // The first id of a path is remembered, and another id under the same path makes it
      // ambiguous for good. The same page twice can still be cited.
      const auto [known, is_new] = ids.emplace(snippet.path, snippet.id);
      const auto [unique, is_first] = is_unique_.emplace(snippet.path, true);
      if (!is_new && known->second != snippet.id) unique->second = false;
    }
  }

  // Sets no context and always a request, even without snippets.
  AnswerPrompt with_all(const std::vector<Snippet>& snippets) {
    for (const Snippet& snippet : snippets) add(header(snippet, false), snippet, snippet.text);
    if (snippets.empty()) text_ += "(no snippets matched the query)\n\n";
    prompt_.request = request_of(std::move(text_), tier_);
    return std::move(prompt_);
  }

  AnswerPrompt within(std::uint64_t window, std::vector<Snippet> snippets) {
    // What goes in besides text_: the schema of the answer and the fixed part.
    const std::uint64_t fixed =
        json::write(record::schema_of<AnswerSynthesis>()).size() + fixed_bytes;
    // Measured before the counts are known. None of them can exceed the total, so with the total
    // in all three places the line is at least as long as the final one.
    const std::uint64_t end = fmt::format(fmt::runtime(trailer), total_, total_, total_).size();
    budget_ = left_of(left_of(window, output_tokens(tier_)), fixed + text_.size() + end);
    AnswerContext context{.reserved_output_tokens = output_tokens(tier_),
                          .max_context_tokens = window};

    const Order order(snippets);
    snippets = order.sorted(std::move(snippets));
    std::vector<const Snippet*> withheld, too_long;
    for (const Snippet& snippet : snippets) {
      // An earlier state alone would pass for the present one.
      const bool is_outdated = std::ranges::any_of(
          withheld, [&](const Snippet* later) { return order.precedes(*later, snippet); });
      const bool says_nothing = !says_something(snippet.text);
      if (!is_outdated && !says_nothing && add_if_it_fits(snippet, snippet.text)) continue;
      // Outdated and wordless snippets are withheld too and in turn hold back the states before
      // them. Only those that were merely too large get a second chance below.
      withheld.push_back(&snippet);
      if (!is_outdated && !says_nothing) too_long.push_back(&snippet);
    }
    // At most one text is clipped, the first in order of which a part fits. The earlier states
    // that it held back stay out even then.
    for (const Snippet* snippet : too_long) {
      // The 2 is for the blank line that add puts after each text. The header must be the one
      // add_if_it_fits will build, or the part might not fit after all.
      const auto part = clipped(snippet->text, left_of(budget_, header(*snippet, true).size() + 2));
      if (!part || !add_if_it_fits(*snippet, *part)) continue;
      context.clipped = 1;
      break;
    }

    context.admitted = admitted_;
    // Counts all that isn't shown, for whatever reason; the clipped snippet counts as admitted.
    context.omitted = total_ - admitted_;
    text_ += fmt::format(fmt::runtime(trailer), context.admitted, context.omitted, context.clipped);
    // Read after the trailer is added and before text_ is moved away. The tokens reserved for the
    // answer are not in it.
    context.estimated_input_tokens = text_.size() + fixed;
    prompt_.context = context;
    if (admitted_ > 0) prompt_.request = request_of(std::move(text_), tier_);
    return std::move(prompt_);
  }

 private:
  // The number comes from admitted_, so withheld snippets leave no gaps.
  std::string header(const Snippet& snippet, bool tells_age) const {
    return fmt::format("{}. path: `{}`\n   title: {}\n{}   snippet: ", admitted_ + 1, snippet.path,
                       snippet.title,
                       tells_age ? fmt::format("   superseded: {}\n", snippet.is_superseded) : "");
  }

  // Leaves the budget alone, because with_all has none; add_if_it_fits keeps it.
  void add(const std::string& header, const Snippet& snippet, std::string_view body) {
    text_ += header;
    text_ += body;
    text_ += "\n\n";
    prompt_.can_cite[snippet.path] = is_unique_.at(snippet.path);
    ++admitted_;
  }

  // Changes nothing when it returns false, so the caller can go on with the next snippet.
  bool add_if_it_fits(const Snippet& snippet, std::string_view body) {
    const std::string header = this->header(snippet, true);
    const std::uint64_t size = header.size() + body.size() + 2;
    if (size > budget_) return false;
    add(header, snippet, body);
    budget_ -= size;
    return true;
  }

  std::string text_;
  const ReasoningTier tier_;
  const std::uint64_t total_;
  std::map<std::string, bool, std::less<>> is_unique_;
  // Bytes still free for snippets with their headers; only within sets it.
  std::uint64_t budget_ = 0;
  std::uint64_t admitted_ = 0;
  AnswerPrompt prompt_;
};

}  // namespace

const record::Table& AnswerContext::table() {
  using C = AnswerContext;
  static const auto table = record::Table::of<C>(
      "AnswerContext", {
                           record::required<&C::admitted>("admitted"),
                           record::required<&C::omitted>("omitted"),
                           record::required<&C::clipped>("clipped"),
                           record::required<&C::estimated_input_tokens>("estimated_input_tokens"),
                           record::required<&C::reserved_output_tokens>("reserved_output_tokens"),
                           record::required<&C::max_context_tokens>("max_context_tokens"),
                       });
  return table;
}

const record::Table& AnswerSynthesis::table() {
  static const auto table = record::Table::of<AnswerSynthesis>(
      "AnswerSynthesis",
      {
          record::required<&AnswerSynthesis::answer>("answer").says(
              "A concise natural-language answer to the user's query, drawn strictly\n"
              "from the provided page snippets. If the snippets do not contain the\n"
              "answer, say so plainly instead of guessing."),
          record::required<&AnswerSynthesis::citations>("citations")
              .says("The page paths (exactly as given in the context) that the answer drew\n"
                    "from. Empty when the context did not contain the answer."),
      });
  return table;
}

// One path that was not shown, or that stands for two pages, rejects the whole answer. Paths must
// match byte for byte. An answer without citations passes, as one that found nothing has none.
std::optional<AnswerSynthesis> AnswerPrompt::checked(AnswerSynthesis answer) const {
  std::vector<std::string> citations;
  for (std::string& path : answer.citations) {
    const auto shown = can_cite.find(path);
    if (shown == can_cite.end() || !shown->second) return std::nullopt;
    if (std::ranges::count(citations, path) == 0) citations.push_back(std::move(path));
  }
  answer.citations = std::move(citations);
  return answer;
}

AnswerPrompt answer_prompt(std::string_view query, std::vector<Snippet> snippets,
                           ReasoningTier tier, std::optional<std::uint64_t> window) {
  // The constructor has copied the paths and the count it needs, so the snippets can be moved
  // afterwards.
  Builder builder(query, snippets, tier);
  return window ? builder.within(*window, std::move(snippets)) : builder.with_all(snippets);
}

}  // namespace orvane::mcp
