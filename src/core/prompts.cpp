/*
 * Tells by fixed beginnings and phrases what kind of text stands in a user's turn, and reads the
 * text out of a message part. The checks for texts of programs skip leading blanks and then
 * compare beginnings exactly, case included; is_noise_prompt joins several of them.
 * refers_to_earlier_prompt instead eats the whole prompt phrase by phrase, with two lists that
 * must be in lower case because the prompt is lowered first. No function keeps state between
 * calls.
 */
#include "core/prompts.h"

#include <algorithm>
#include <fmt/ranges.h>
#include <vector>

#include "base/text.h"
#include "core/directory_path.h"

namespace orvane {
namespace {

std::string_view without_leading_blanks(std::string_view text, bool also_invisible = false) {
  // rest runs one character ahead, and text follows only if that character was a blank, so it
  // stops right before the first other one. A text of nothing but blanks comes back empty.
  for (std::string_view rest = text; !rest.empty(); text = rest) {
    const char32_t c = text::next_code_point(rest);
    const bool is_invisible = c == 0x200B || c == 0x2060 || c == 0xFEFF;
    if (!text::is_white_space(c) && !(also_invisible && is_invisible)) break;
  }
  return text;
}

template <std::size_t n>
bool starts_with_any(std::string_view text, const std::string_view (&beginnings)[n]) {
  return std::ranges::any_of(beginnings,
                             [&](auto beginning) { return text.starts_with(beginning); });
}

// "Delegated task abc123 (running)"
bool is_task_notice(std::string_view text) {
  constexpr std::string_view beginning = "Delegated task ";
  constexpr std::string_view states[] = {" (", " in child thread ", " [",
                                         " reached a terminal state"};
  if (!text.starts_with(beginning)) return false;
  text.remove_prefix(beginning.size());
  // The task's id ends at the first white space. It may not be empty, and one of the states must
  // follow at once: "abc123 is done" is no notice.
  const std::size_t end = text.find_first_of(" \t\r\n");
  return end != 0 && end != text.npos && starts_with_any(text.substr(end), states);
}

bool is_separator(char32_t c) {
  constexpr std::u32string_view marks = U"!,.،؛。！，";
  return text::is_white_space(c) || marks.find(c) != marks.npos;
}

// How much of the text is the phrase, standing by itself. Chinese needs no blank behind it.
std::size_t length_of_phrase(std::string_view text, std::string_view phrase) {
  if (!text.starts_with(phrase)) return 0;
  std::string_view first = phrase;
  std::string_view rest = text.substr(phrase.size());
  // The first character of the phrase decides: 好的谢谢 passes without a blank, while "ok" in "oksure"
  // counts for nothing. Korean lies outside this range, so 계속해줘 needs an entry of its own beside
  // 계속.
  const char32_t c = text::next_code_point(first);
  const bool is_chinese = c >= 0x4E00 && c <= 0x9FFF;
  if (!is_chinese && !rest.empty() && text::is_letter_or_digit(text::next_code_point(rest)))
    return 0;
  return phrase.size();
}

constexpr std::string_view acknowledgements[] = {
    "ok",          "okay",    "okk",        "k",     "kk",   "thanks", "thank you", "thx",
    "ty",          "got it",  "done",       "great", "nice", "cool",   "perfect",   "sure",
    "sounds good", "will do", "understood", "好的",  "好",   "嗯",     "谢谢",      "收到",
    "明白",        "了解",    "可以的",     "تمام",  "شكرا", "شكراً",   "حسنا",      "حسناً",
    "ممتاز",       "واضح",    "مفهوم",      "تم",    "طيب"};

// Pieces stand here beside whole phrases, because a prompt may string them together: "ok, go on
// please!" is "ok", "go on" and "please". A new entry therefore also combines with the others.
constexpr std::string_view going_on[] = {
    "?", "？", "؟",
    // English
    "continue", "go on", "go ahead", "keep going", "carry on", "proceed", "resume", "pick up",
    "next", "yes", "yep", "yeah", "y", "please", "pls", "now", "then", "and", "with it",
    "with that", "with this", "from", "from here", "from there", "where we left off",
    "where you left off", "where i left off", "where we stopped", "where you stopped",
    "where it stopped", "hi", "hello", "hey", "status", "what now", "what's next", "whats next",
    "what is next", "what's left", "what is left", "to do", "where were we",
    "where did we leave off", "where did you leave off", "where did we stop", "what did we do last",
    "what did you do last", "what was done last", "what were we doing", "what were we working on",
    "what was i doing", "what was i working on", "where was i", "what should i do",
    "what should we do", "what do i do", "what do we do", "what is open", "what's open",
    "what is there to do", "what was going on", "here",
    // to the agent's own program
    "/clear", "/compact", "/context", "/cost", "/exit", "/help", "/login", "/logout", "/model",
    "/new", "/quit", "/resume", "/status", "/usage", "bye",
    // Portuguese and Spanish
    "oi", "olá", "hola", "obrigado", "obrigada", "gracias", "tchau", "continua", "continuar",
    "continúa", "continúe", "prossiga", "segue", "sigue", "siga", "sim", "sí", "por favor",
    "de onde paramos", "de onde parou", "onde paramos", "o que falta", "donde lo dejamos",
    "donde lo dejaste",
    // French and German
    "bonjour", "merci", "hallo", "danke", "tschüss", "continuez", "continuer", "oui", "weiter",
    "mach weiter", "weitermachen", "ja", "bitte", "wo waren wir",
    // Chinese, Japanese, Korean
    "继续", "接着", "请", "吧", "是的", "続けて", "続き", "ください", "はい", "계속", "계속해",
    "계속해줘", "네",
    // Russian and Arabic
    "продолжай", "продолжи", "продолжить", "дальше", "да", "أكمل", "استمر", "تابع", "نعم"};

}  // namespace

bool is_injected_prompt(std::string_view text) {
  constexpr std::string_view beginnings[] = {
      "Another Claude session sent a message.",
      "This session is being continued from a previous conversation",
      "[Request interrupted by user",
      "I ran the following shell command:\n```",  // of Gemini, after "!ls"
      "System: Potential loop detected.",
      "[T3 Code: the agent in T3 thread \"",
      "[T3 Code: scheduled task \"",
      "[T3 Code: this message came through T3 Code's tools, not from the user",
  };
  constexpr std::string_view tags[] = {"<teammate-message", "<agent-message",
                                       "<cross-session-message", "<task-notification"};
  text = without_leading_blanks(text);
  return starts_with_any(text, beginnings) || is_task_notice(text) ||
         std::ranges::any_of(tags, [&](std::string_view tag) {
           // A character that ends the name must stand right behind it: <agent-messages> has its >
           // one place too late, and a bare <agent-message has none, which gives npos.
           return text.starts_with(tag) &&
                  text.find_first_of("\t\n\f\r />", tag.size()) == tag.size();
         });
}

bool is_codex_internal_prompt(std::string_view text) {
  constexpr std::string_view overview = "# Overview";
  // Zero-width characters may stand before the heading, but not between it and the sentence that
  // must follow.
  text = without_leading_blanks(text, true);
  if (text.starts_with(
          "The following is the Codex agent history whose request action you are assessing."))
    return true;
  return text.starts_with(overview) &&
         without_leading_blanks(text.substr(overview.size()))
             .starts_with(
                 "Generate 0 to 3 hyperpersonalized suggestions for what this user can do with "
                 "Codex in this local project:");
}

bool is_agents_md_preamble(std::string_view text) {
  constexpr std::string_view heading = "# AGENTS.md instructions";
  text = without_leading_blanks(text);
  if (!text.starts_with(heading)) return false;
  text.remove_prefix(heading.size());
  // Without this, "# AGENTS.md instructionsX" would pass. text[0] is read only once the text is
  // known not to be empty.
  return text.empty() || text.starts_with(" for ") || text[0] == '\r' || text[0] == '\n';
}

bool starts_with_markup_tag(std::string_view text) {
  constexpr std::size_t longest = 64;
  text = without_leading_blanks(text);
  // Room for <, a name of 64 characters and >; a > further on is not found. With end below 2 there
  // is no name, as in <>.
  const std::size_t end = text.substr(0, longest + 2).find('>');
  if (!text.starts_with('<') || end == text.npos || end < 2) return false;
  // A blank is not among these, so tags with attributes fail; the slash admits closing tags.
  return std::ranges::all_of(text.substr(1, end - 1), [](char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || c == '-' ||
           c == '/' || c == '_';
  });
}

bool is_noise_prompt(std::string_view text) {
  constexpr std::string_view drawn_by_terminals[] = {"─", "│", "┌", "├", "└", "╭", "╰", "❯", "➜"};
  text = without_leading_blanks(text);
  return text.empty() || starts_with_markup_tag(text) || is_injected_prompt(text) ||
         starts_with_any(text, drawn_by_terminals);
}

bool refers_to_earlier_prompt(std::string_view prompt) {
  constexpr std::size_t longest = 60;  // characters
  // rest points into this string, which must live until the loop is done.
  const std::string lower = text::lower(prompt);
  std::string_view rest = text::trim(lower);
  if (text::count_code_points(rest) > longest) return false;
  while (!rest.empty()) {
    std::string_view behind = rest;
    if (is_separator(text::next_code_point(behind))) {
      rest = behind;
      continue;
    }
    // The longest phrase wins: if only 好 were taken from 好的, the 的 left over would be unknown and
    // the prompt would count as new work.
    std::size_t length = 0;
    for (const std::string_view phrase : acknowledgements) length = std::max(length, length_of_phrase(rest, phrase));
    for (const std::string_view phrase : going_on) length = std::max(length, length_of_phrase(rest, phrase));
    // One unknown word decides: "ok, fix it" gets past "ok" and the comma and fails at "fix". A
    // blank prompt never comes this far and counts as referring back.
    if (length == 0) return false;
    rest.remove_prefix(length);
  }
  return true;
}

bool is_few_words(std::string_view prompt) {
  // Counted in code points, not bytes, so that Chinese has as much room as English.
  constexpr std::size_t few = 40;  // characters
  return text::count_code_points(text::trim(prompt)) <= few;
}

std::string with_next_request(std::string_view requests, std::string_view next) {
  constexpr std::string_view then = " / then: ";
  constexpr std::size_t most = 3, longest = 300;  // the first one must leave room for the others
  std::vector<std::string> told;
  // Takes apart what an earlier call has joined. In the last round end is npos and the sum wraps
  // around to a small number; min keeps the cut within the text, and the loop ends before requests
  // is read again.
  for (std::size_t end = 0; end != requests.npos; requests.remove_prefix(std::min(end + then.size(), requests.size()))) {
    end = requests.find(then);
    told.push_back(text::shortened(text::collapse_white_space(requests.substr(0, end)), longest));
  }
  // The first request and the latest ones stay, and the second goes: a, b, c, d and then e give a,
  // c, d, e. So a result that is fed back each time never grows beyond four.
  if (told.size() > most) told.erase(told.begin() + 1);
  told.push_back(text::collapse_white_space(next));
  return fmt::format("{}", fmt::join(told, then));
}

bool asks_for_recap(std::string_view prompt) {
  constexpr std::string_view phrase = "reload context";
  prompt = text::trim(prompt);
  // substr stops at the end of a shorter prompt, which is then unequal. The blank within the
  // phrase must be exactly one.
  if (!text::equal_ignoring_ascii_case(prompt.substr(0, phrase.size()), phrase)) return false;
  prompt.remove_prefix(phrase.size());
  if (prompt.empty()) return true;
  // A whole code point is looked at, so that the é of "contexté" is seen as a letter; a comma or
  // line break may follow.
  const char32_t next = text::next_code_point(prompt);
  return next != '_' && !text::is_letter_or_digit(next);
}

bool is_codex_memories_directory(std::string_view path) {
  // With the slash in front a bare .codex/memories matches too, while x.codex/memories does not:
  // the name has to begin right behind a slash.
  const std::string lower = "/" + text::ascii_lower(with_plain_slashes(path));
  return lower.ends_with("/.codex/memories");
}

// The result is a view, not a copy, so the part has to outlive it.
std::optional<std::string_view> message_part_text(const json::Value& part) {
  constexpr std::string_view media[] = {"input_image", "input_audio", "image_url", "image",
                                        "audio"};
  if (part.is_string()) return std::string_view(part.get_string());
  const std::string type = text::ascii_lower(text::trim(json::text_of(part, "type")));
  // Asked before the fields: an image gives nothing even if it has a text as well.
  if (std::ranges::count(media, type) > 0) return std::nullopt;
  // The first of these that holds a string wins; a number under "content" is passed over, and
  // "input_text" gets its turn.
  for (const char* name : {"text", "content", "input_text", "output_text", "summary_text"})
    if (const json::Value* text = json::find(part, name); text && text->is_string())
      return std::string_view(text->get_string());
  return std::nullopt;
}

}  // namespace orvane
