#include "core/prompt_parts.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "core/clean_text.h"
#include "core/code_fence.h"
#include "core/language.h"
#include "core/program_texts.h"

namespace orvane {
namespace {

using language::Meaning;

std::string_view view_of(const re2::StringPiece& piece) { return {piece.data(), piece.size()}; }

// --- What typing looks like ----------------------------------------------------------------------

// Not what pasting looks like: there is no end to that. A line begins with a word, behind a list's mark, and has neither
// columns nor the level of a log.
bool reads_as_typed(std::string_view line) {
  static const re2::RE2 beginning(
      R"re(^ {0,3}(?:(?:[-*•]|\d{1,2}[.)])\s+(?:\[[ xX]\]\s+)?)?)re"            // "- ", "2) "
      R"re((?:\d{1,2} |/[\w:-]+(?:\s|$)|["“„«'‘(¿¡*_]?`?(?:@[\w./-]*[./][\w./-]*(?:\s|$)|[\pL][\pL\pM\pN'’._-]*)(?:[^\pL\pN/:@=\[<({]|[:)]\W*(?:\s|$)|$)))re");
  static const re2::RE2 columns(R"(\t|\S {3,}\S|[^.!?:;,\s]  +[\d\[<(])");
  static const re2::RE2 level(R"(^(?:\S+\s+){0,2}\W*(?:WARN(?:ING)?|ERR!?|ERROR|INFO|DEBUG|TRACE|FATAL|FAIL(?:ED)?|NOTICE)\b)");
  static const re2::RE2 code(R"([{};]\s*$|\(\):?\s*$|^\s*[\w.]+\s*=[^=]*$)");
  return re2::RE2::PartialMatch(line, beginning) && !re2::RE2::PartialMatch(line, columns) &&
         !re2::RE2::PartialMatch(line, level) && !re2::RE2::PartialMatch(line, code);
}

bool is_list_item(std::string_view line) {
  static const re2::RE2 mark(R"(^\s*(?:[-*•]|\d{1,2}[.)])\s)");
  return re2::RE2::PartialMatch(line, mark);
}

// What stands before a colon: "Dan", "Fix issue #12", "The README says", "In all my projects".
struct Head {
  std::string_view words;
  std::string_view rest;  // behind the colon
};
std::optional<Head> head_of(std::string_view line) {
  static const re2::RE2 head(R"(^\s*(?:(?:[-*•]|\d{1,2}[.)])\s+)?(.*?)\s*[:：](?:\s+(.*))?$)");
  re2::StringPiece words, rest;
  if (!re2::RE2::FullMatch(line, head, &words, &rest)) return std::nullopt;
  return Head{view_of(words), view_of(rest)};
}

bool is_by_speaker(std::string_view head) {
  static const re2::RE2 opener(fmt::format(R"((?i)(?:^|[,;.!?]\s*){}$)", language::any_of(Meaning::opener)));
  static const re2::RE2 goes_on(fmt::format(R"((?i)(?:^|[^\pL]){}\s+{}$)", language::any_of(Meaning::i),
                                            language::any_of(Meaning::says)));  // "As I said:"
  return re2::RE2::PartialMatch(head, opener) || re2::RE2::PartialMatch(head, goes_on) ||
         language::says(SpokenText(head), Meaning::everywhere);
}

// "I get this error", "Aqui está o guia de estilo"
bool names_text(std::string_view head) {
  static const re2::RE2 name(fmt::format(R"((?i)(?:^|[^\pL]){}(?: d[aeo]s? [\pL ]+)?$)", language::any_of(Meaning::text)));
  return re2::RE2::PartialMatch(head, name);
}
// "The README says", "Translate this mail"
bool leads_to_text(std::string_view head) {
  static const re2::RE2 leading(fmt::format(R"((?i)(?:^|[^\pL]){}$|^\W*(?:(?:please|bitte|por favor) )?{}(?:$|[^\pL]))",
                                            language::any_of(Meaning::says), language::any_of(Meaning::rewrite)));
  return re2::RE2::PartialMatch(head, leading);
}

// "Merge these notes into one page", without a colon.
bool points_to_text(std::string_view line) {
  static const re2::RE2 pointing(fmt::format(R"((?i)(?:^|[^\pL]){}\s+(?:[\pL-]+\s+)?{}(?:$|[^\pL]))",
                                             language::any_of(Meaning::these), language::any_of(Meaning::text)));
  return re2::RE2::PartialMatch(line, pointing);
}

// "Can you translate that?"
bool offers_text(std::string_view line) {
  static const re2::RE2 question(fmt::format(R"((?i)(?:^|[^\pL]){}(?:[^\pL].*)?[?？]\s*$)", language::any_of(Meaning::rewrite)));
  return re2::RE2::PartialMatch(line, question);
}

bool is_farewell(std::string_view line) {
  static const re2::RE2 farewell(fmt::format(R"((?i)^\W*{}\W*$)", language::any_of(Meaning::farewell)));
  return re2::RE2::PartialMatch(line, farewell);
}

// --- A prompt's lines ----------------------------------------------------------------------------

struct Line {
  std::size_t begin, end;  // with the line feed
  Voice voice = Voice::typed;
  int paragraph = 0;
  bool has_marks = false;  // of a quotation or of code: it ends by itself
};

class Reader {
 public:
  explicit Reader(std::string_view prompt) : prompt_(prompt), voices_(mark_program_texts(prompt)) {}

  std::vector<PromptPart> read() {
    mark_quotations();
    read_lines();
    doubt_what_stands_around_a_paste();
    for (const Line& line : lines_) mark(line.begin, line.end, line.voice);
    std::vector<PromptPart> parts;
    for (std::size_t begin = 0, end = 0; begin < prompt_.size(); begin = end) {
      while (end < prompt_.size() && voices_[end] == voices_[begin]) ++end;
      parts.push_back({voices_[begin], prompt_.substr(begin, end - begin)});
    }
    return parts;
  }

 private:
  // Up to the end of the prompt, or only to the next empty line.
  struct Doubt {
    Voice following = Voice::typed, rest = Voice::typed;
  };

  void mark(std::size_t begin, std::size_t end, Voice voice) {
    for (std::size_t i = begin; i < end; ++i) voices_[i] = std::max(voices_[i], voice);
  }

  // What has several sentences is no name of a thing.
  void mark_quotations() {
    static const re2::RE2 quotation(R"re(\B("\S[^"]*")|(“[^”]*”|„[^“”]*[“”]|«[^»]*»))re"), several(R"([.!?]\s+\S|\n)");
    re2::StringPiece found[3];
    for (std::size_t at = 0; quotation.Match(prompt_, at, prompt_.size(), re2::RE2::UNANCHORED, found, 3);) {
      const std::string_view quoted = view_of(found[1].empty() ? found[2] : found[1]);
      const std::size_t begin = static_cast<std::size_t>(quoted.data() - prompt_.data());
      at = begin + quoted.size();
      if (re2::RE2::PartialMatch(quoted, several)) mark(begin, at, Voice::pasted);
    }
  }

  // What is left of the line without what has been marked in it.
  std::string text_of(const Line& line) const {
    std::string text;
    for (std::size_t i = line.begin; i < line.end; ++i)
      if (voices_[i] == Voice::typed && prompt_[i] != '\n' && prompt_[i] != '\r') text += prompt_[i];
    return text;
  }

  void read_lines() {
    CodeFence fence;
    Doubt doubt;
    bool is_awaited = false;  // "Do this:", and whether a list or a text comes
    int paragraph = 0;
    for (std::size_t begin = 0; begin < prompt_.size();) {
      Line line{.begin = begin, .end = std::min(prompt_.find('\n', begin), prompt_.size() - 1) + 1, .paragraph = paragraph};
      begin = line.end;
      const std::string text = text_of(line);
      const std::string_view words = text::trim(text);
      if (fence.is_code(text)) {
        line.voice = Voice::pasted;
        line.has_marks = true;
        doubt.following = Voice::typed;
      } else if (words.empty()) {
        doubt.following = Voice::typed;
        ++paragraph;
      } else if (words.starts_with('>') || words.starts_with('|')) {
        line.voice = Voice::pasted;
        line.has_marks = true;
      } else {
        if (std::exchange(is_awaited, false) && !is_list_item(text)) doubt.rest = Voice::doubtful;
        line.voice = std::max({doubt.following, doubt.rest, voice_of(line, text, doubt)});
        if (line.voice == Voice::typed) is_awaited = awaits_more(text, doubt);
      }
      lines_.push_back(line);
    }
  }

  // Whether the line ends with a colon that says nothing of what comes.
  bool awaits_more(std::string_view text, Doubt& doubt) {
    if (points_to_text(text)) doubt.following = Voice::doubtful;
    if (offers_text(text)) return true;
    const auto head = head_of(text);
    if (!head || !head->rest.empty() || is_by_speaker(head->words)) return false;
    if (!names_text(head->words) && !leads_to_text(head->words)) return true;
    doubt.rest = Voice::doubtful;
    return false;
  }

  Voice voice_of(const Line& line, std::string_view text, Doubt& doubt) {
    const std::string_view words = text::trim(text);
    if (words.starts_with("# ") || words.starts_with("## ")) {
      // Whoever writes a line of prose, and then the title of a document, has pasted that.
      if (!has_heading_ && has_prose_) return doubt.rest = Voice::doubtful;
      has_heading_ = true;
      return Voice::typed;
    }
    has_letter_ |= is_farewell(words);
    if (is_farewell(words) || text.starts_with("    ")) return Voice::pasted;
    if (!reads_as_typed(text)) return doubt.following = Voice::pasted;
    has_prose_ = true;
    const auto head = head_of(text);
    if (!head || head->rest.empty() || is_by_speaker(head->words)) return Voice::typed;
    if (leads_to_text(head->words)) return doubt.rest = Voice::doubtful;
    constexpr std::ptrdiff_t longest_label = 2;  // words: "Dan:", "Deprecation Warning:"
    if (names_text(head->words) || std::ranges::count(head->words, ' ') < longest_label) {
      // Two of them are the head of a mail, or a chat.
      const bool is_list = labelled_ == line.paragraph;
      labelled_ = line.paragraph;
      return doubt.following = is_list ? Voice::pasted : Voice::doubtful;
    }
    // "Fix issue #12: always build twice. Then push."
    static const re2::RE2 end(R"([.!?](?:\s|$))");
    re2::StringPiece found;
    const std::size_t colon = prompt_.find(": ", line.begin);
    if (colon >= line.end) return Voice::doubtful;
    const bool has_end = end.Match(prompt_, colon, line.end, re2::RE2::UNANCHORED, &found, 1);
    mark(colon + 1, has_end ? static_cast<std::size_t>(found.data() - prompt_.data()) : line.end, Voice::doubtful);
    return Voice::typed;
  }

  // Nothing tells where a paste ends that has no marks. People write above it and below.
  void doubt_what_stands_around_a_paste() {
    const auto first = std::ranges::find_if(lines_, [](const Line& line) { return line.voice == Voice::pasted && !line.has_marks; });
    if (first == lines_.end()) return;
    const int begin = has_letter_ ? 0 : first->paragraph, end = lines_.back().paragraph;
    for (Line& line : lines_)
      if (line.paragraph > begin && line.paragraph < end) line.voice = std::max(line.voice, Voice::doubtful);
  }

  const std::string_view prompt_;
  std::vector<Voice> voices_;  // of each byte
  std::vector<Line> lines_;
  int labelled_ = -1;  // the last paragraph in which a line had one
  bool has_prose_ = false, has_heading_ = false, has_letter_ = false;
};

}  // namespace

std::vector<PromptPart> parts_of(std::string_view prompt) { return Reader(prompt).read(); }

std::string said_in(std::string_view prompt, Voice last) {
  // `opencode run "..."` hands over the marks as well. What stands around a whole prompt quotes nobody.
  if (const std::string_view all = text::trim(prompt); all.size() > 1 && all.find('"', 1) == all.size() - 1 && all[0] == '"')
    prompt = all.substr(1, all.size() - 2);
  std::string said;
  bool has_gap = false;
  for (const PromptPart& part : parts_of(prompt)) {
    if (part.voice > last) {
      // What is left of a sentence may say the opposite.
      has_gap = !said.empty() && !said.ends_with('\n');
      continue;
    }
    if (has_gap && last == Voice::typed) said += left_out;
    has_gap = false;
    said += part.text;
  }
  if (has_gap && last == Voice::typed) said += left_out;
  return said;
}

namespace {

// By which an agent says that what follows was pasted: a word of its own.
bool begins_paste(std::string_view line) {
  line = text::trim(line);
  return line.starts_with("<pasted_content") && line.find('>') == line.size() - 1;
}

}  // namespace

std::string headline_of(std::string_view prompt) {
  const auto parts = parts_of(prompt);
  for (const Voice voice : {Voice::typed, Voice::doubtful, Voice::pasted, Voice::program})
    for (const PromptPart& part : parts)
      for (const std::string_view line : text::split(part.text, '\n')) {
        if (part.voice != voice || text::is_blank(line) || begins_paste(line)) continue;
        // As a whole: its end may be in doubt.
        const std::string_view whole = prompt.substr(static_cast<std::size_t>(line.data() - prompt.data()));
        const std::string_view told = whole.substr(0, whole.find('\n'));
        return std::string(told.substr(0, told.size() - told.ends_with('\r')));
      }
  return "";
}

std::string shortened(std::string_view prompt, std::size_t bytes) {
  if (prompt.size() <= bytes) return std::string(prompt);
  auto parts = parts_of(prompt);
  std::size_t size = prompt.size();
  for (const Voice voice : {Voice::program, Voice::pasted, Voice::doubtful}) {
    std::size_t of_voice = 0;
    for (const PromptPart& part : parts) of_voice += part.voice == voice ? part.text.size() : 0;
    if (of_voice == 0) continue;
    const std::size_t room = bytes - std::min(bytes, size - of_voice);  // for all parts of this voice
    std::string text;
    for (const PromptPart& part : parts)
      text += part.voice == voice ? without_middle(part.text, room * part.text.size() / of_voice) : std::string(part.text);
    if (text.size() <= bytes) return text;
    std::erase_if(parts, [&](const PromptPart& part) { return part.voice == voice; });
    size -= of_voice;
  }
  std::string typed;
  for (const PromptPart& part : parts) typed += part.text;
  return without_middle(typed, bytes);
}

std::string in_short(std::string_view prompt, std::size_t bytes) {
  std::string said = prompt.size() > bytes ? said_in(prompt, Voice::doubtful) : "";
  if (text::is_blank(said)) said = prompt;
  return text::shortened(text::collapse_white_space(shortened(said, bytes)), bytes);
}

}  // namespace orvane
