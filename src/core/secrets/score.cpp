/*
 * Scores how likely a word in a text is a secret, and cuts texts into the words worth scoring.
 * visit_words finds the words, visit_signs turns one, its line and the lines above into signs, and
 * score_of adds up their weights unless the word is a digest, wrapped base64 or a piece of code.
 * signs_of hands out the same signs as text, so it and weight_of must spell them alike.
 * find_told_words asks for a digit, a telling word nearby and the shape before it scores. Most
 * helpers pass views and offsets into the given text, so it has to outlive them.
 */
#include "core/secrets/score.h"

#include <algorithm>
#include <array>
#include <cstdint>
#include <re2/re2.h>
#include <unordered_map>

#include "base/text.h"
#include "core/sanitize.h"
#include "core/secrets/characters.h"
#include "core/secrets/names.h"
#include "core/secrets/shapes_of_words.h"
#include "core/secrets/values.h"

namespace orvane::secrets {
namespace {

struct Weight {
  std::string_view sign;
  float value;
};
constexpr Weight weights[] = {
#include "core/secrets/weights.inc"
};

// A sign has up to three parts: "tie =q password". Weights are found by its hash, as making the text takes longer.
class Hash {
 public:
  Hash& add(std::string_view part) {
    // FNV-1a over the bytes, with capitals folded by the bit 0x20: 'P' is 0x50 and becomes 0x70,
    // 'p'. The state goes on from call to call, so adding "tie", " " and "=q" gives the same value
    // as adding "tie =q" at once.
    for (const char c : part) value_ = (value_ ^ static_cast<std::uint8_t>(c | (c >= 'A' && c <= 'Z' ? 0x20 : 0))) * 1099511628211u;
    return *this;
  }
  std::uint64_t value() const { return value_; }

 private:
  std::uint64_t value_ = 14695981039346656037u;
};

// A sign without a weight counts 0, so a new kind in visit_signs changes no score until it is
// fitted. The map is built at the first call and kept; if a sign stands in the table twice,
// emplace keeps the first.
float weight_of(std::string_view kind, std::string_view first, std::string_view second) {
  static const auto by_hash = [] {
    std::unordered_map<std::uint64_t, float> all;
    for (const Weight& weight : weights) all.emplace(Hash().add(weight.sign).value(), weight.value);
    return all;
  }();
  Hash hash;
  hash.add(kind).add(" ").add(first);
  if (!second.empty()) hash.add(" ").add(second);
  const auto found = by_hash.find(hash.value());
  return found == by_hash.end() ? 0 : found->second;
}

// --- What stands around a word ---------------------------------------------------------------------

bool is_in_word(char c) { return part_of(c) == of_name; }

// Only so much of a line is read, as lines may be endless.
constexpr std::size_t near_before = 160, near_behind = 80, longest_name = 80, shortest_word = 6;

// Gives what stands on the line in front of end, at most 160 bytes, as a view into text.
// visit_signs subtracts its size and its data pointer to get back to places in the text, so it
// must not become a copy.
std::string_view line_before(std::string_view text, std::size_t end) {
  const std::string_view near = text.substr(end - std::min(end, near_before), std::min(end, near_before));
  return near.substr(near.rfind('\n') + 1);  // npos + 1 is 0
}

// Skips signs at the end, then takes up to 24 characters of a name. Of a longer word this is the
// last piece; cutting the line there and asking again gives the piece before it. Empty if there is
// none.
std::string_view last_word(std::string_view line) {
  constexpr std::size_t longest = 24;
  std::size_t end = line.size();
  while (end > 0 && !is_in_word(line[end - 1])) --end;
  std::size_t begin = end;
  while (begin > 0 && is_in_word(line[begin - 1]) && end - begin < longest) --begin;
  return line.substr(begin, end - begin);
}

struct Name {
  std::string_view word;
  Telling telling = Telling::nothing;

  std::string_view tells() const {
    // Indexed by the number of telling, so the texts must stand in the order of Telling's values,
    // and a new value there needs a text here.
    constexpr std::array<std::string_view, 4> names = {"nothing", "faint", "key", "password"};
    return names[static_cast<std::size_t>(telling)];
  }
};

// The name that tells most, and of several the last one.
Name name_in(std::string_view line) {
  Name best;
  if (!may_tell(line) && line.find("key") == line.npos) return best;
  for (std::size_t end = line.size(); end > 0 && best.telling != Telling::password;) {
    if (!is_in_word(line[end - 1])) {
      --end;
      continue;
    }
    std::size_t begin = end;
    while (begin > 0 && is_in_word(line[begin - 1])) --begin;
    // "private key"
    if (is_one_of(text::ascii_lower(line.substr(begin, std::min<std::size_t>(end - begin, 8))), "key keys phrase code codes") && begin > 1 && line[begin - 1] == ' ') {
      // Steps over the blank and takes in the word before it. If the two together tell nothing,
      // begin stays and the second word is judged alone. Comparing 8 characters above is enough,
      // as the longest word in that list has 6.
      std::size_t first = begin - 1;
      while (first > 0 && is_in_word(line[first - 1])) --first;
      if (told_by(line.substr(first, end - first)) > Telling::nothing) begin = first;
    }
    const std::string_view word = line.substr(begin, end - begin);
    if (word.size() <= longest_name)
      if (const Telling telling = told_by(word); telling > best.telling) best = {word, telling};
    end = begin;
  }
  return best;
}

// What stands between a name and its value: signs as they are, quotes as "q", each word as "w".
std::string tie_of(std::string_view between) {
  // In password = "x" an equals sign and a quote stand between, which gives "=q". Backslashes and
  // asterisks drop out, so escaped quotes and names in bold give the same tie as plain ones. A
  // fourth word adds nothing: " for the new admin " gives "www". The loop stops at seven signs,
  // which become "far".
  constexpr std::size_t longest = 6;
  std::string tie;
  int words = 0;
  for (std::size_t i = 0; i < between.size() && tie.size() <= longest; ++i) {
    const char c = between[i];
    if (is_in_word(c)) {
      while (i + 1 < between.size() && is_in_word(between[i + 1])) ++i;
      if (++words <= 3) tie += 'w';
    } else if (c == '\'' || c == '"' || c == '`') {
      if (!tie.ends_with('q')) tie += 'q';
    } else if (!is_blank(c) && c != '\\' && c != '*') {
      tie += c;
    }
  }
  return tie.size() > longest ? "far" : tie;
}

// What a word says of the next one, in any program.
std::string_view announces(std::string_view word) {
  constexpr std::string_view digests = "h1 zh sha sha1 sha256 sha384 sha512 md5 checksum checksums contenthash integrity etag hash digest fingerprint shasum narhash cargohash hashes sha256sum modulus";
  constexpr std::string_view revisions = "commit rev revision revises head index from merge tag sha version build release image branch ref changeset patch model";
  constexpr std::string_view ids = "id ids uid uuid guid kid jti runid userid sessionid requestid traceid spanid trace span request req job run task order customer ticket issue pod node user users session thread conversation objectid oid arn serial accessor object resource account tenant project";
  if (is_one_of(word, digests)) return "digest";
  if (is_one_of(word, revisions)) return "revision";
  return is_one_of(word, ids) || word.ends_with("_id") || word.ends_with("-id") ? "id" : "";
}

// A sign's name for the first character of a text.
std::string_view sign_of(std::string_view text) { return text.empty() ? "end" : is_in_word(text[0]) ? "w" : text.substr(0, 1); }

// Calls add(kind, first, second) for all that tells of the word.
template <class Add>
void visit_signs(std::string_view text, std::size_t begin, std::size_t end, const Add& add) {
  const std::string_view value = text.substr(begin, end - begin), before = line_before(text, begin);
  const std::string_view near = text.substr(end, near_behind), behind = near.substr(0, near.find('\n'));
  const std::string_view shape = shape_of(value);
  const auto add_beside_shape = [&](std::string_view kind, std::string_view first) {
    add(kind, first, "");
    add(kind, first, shape);
  };

  add("always", "", "");
  add("shape", shape, "");
  // The first bound above the size names the class: 13 characters are not below 12 but below 20,
  // which gives "19". The last bound is npos, so find_if finds one for each word, and 30 or more
  // give "30".
  constexpr std::array<std::pair<std::size_t, std::string_view>, 6> sizes = {{{6, "5"}, {8, "7"}, {12, "11"}, {20, "19"}, {30, "29"}, {std::string_view::npos, "30"}}};
  add("size", std::ranges::find_if(sizes, [&](const auto& size) { return value.size() < size.first; })->second, "");

  const Name name = name_in(before);
  add_beside_shape("told", name.tells());
  if (name.telling != Telling::nothing) {
    const std::string tie = tie_of(before.substr(static_cast<std::size_t>(name.word.data() + name.word.size() - before.data())));
    constexpr std::array<std::string_view, 4> counts = {"0", "1", "2", "3"};
    const std::string_view words = counts[static_cast<std::size_t>(std::min<std::ptrdiff_t>(std::ranges::count(tie, 'w'), 3))];
    add_beside_shape("tie", tie);
    add("tie", tie, name.tells());
    add("words", words, name.tells());
    add("words", words, shape);
    add("name", name.word.substr(0, 30), "");
    const std::string_view written = std::ranges::none_of(name.word, is_lower) ? "capital" : std::ranges::none_of(name.word, is_upper) ? "small" : "mixed";
    add("written", written, shape);
    add("written", written, tie);
  }
  std::string_view rest = before;
  constexpr int most_words = 6;
  for (int i = 0; i < most_words; ++i) {
    const std::string_view word = last_word(rest);
    if (i == 0) add("last", word, "");
    if (word.empty()) break;
    if (i == 1) add("second", word, "");
    add("near", word, "");
    // Right behind "commit" a word gets "last is revision"; with one to three other words between,
    // it gets "near is revision" and its shape. Words further back announce nothing.
    if (const std::string_view kind = announces(text::ascii_lower(word)); !kind.empty() && i < 4) {
      if (i == 0) add_beside_shape("last is", kind);
      else add("near is", kind, shape);
    }
    rest = rest.substr(0, static_cast<std::size_t>(word.data() - rest.data()));
  }
  const std::size_t last = before.find_last_not_of(" \t\\");
  add_beside_shape("sign", last == before.npos ? "^" : sign_of(before.substr(last)));
  add_beside_shape("next", sign_of(behind));
  add_beside_shape("after", sign_of(behind.substr(std::min(behind.find_first_not_of(" \t\\\"'`"), behind.size()))));
  const Name later = name_in(behind);
  add("later", later.tells(), "");
  if (name.telling == Telling::nothing) add("only later", later.tells(), shape);
  if (name.telling == Telling::nothing && later.telling != Telling::nothing) add("later name", later.word.substr(0, 30), "");
  // A key or a password named on the same line is enough, so the signs of the lines above are
  // given just where that line tells nothing or little.
  if (name.telling > Telling::faintly) return;

  // The line above announces it, or is the question.
  std::size_t line = begin - before.size();
  std::string_view above;
  // Climbs over lines that hold nothing but blanks and the signs of lists, quotes and fences,
  // three at most. In "password:\n\nabc" line starts at 11; the first step finds an empty line and
  // goes to 10, the second finds "password:" and ends at 0.
  for (int i = 0; i < 3 && line > 0 && above.find_first_not_of(" \t\r`>|+-") == above.npos; ++i) {
    above = line_before(text, line - 1);
    line -= std::min(line, above.size() + 1);
  }
  // {"Name": "/prod/db/password", "Type": "SecureString", "Value": "..."}
  if (line > 0 && is_one_of(text::ascii_lower(last_word(before)), "value val default text content result data body"))
    above = text.substr(line - std::min(line, near_before), above.size() + std::min(line, near_before) + 1);
  // In the JSON case above has grown to the left by up to 160 bytes and may hold several lines, so
  // a name further up in the object is found as well.
  const Name announced = name_in(above);
  above = text::trim(above);
  const std::string how = std::string(announced.tells()) + (above.ends_with(':') ? ":" : above.ends_with('?') ? "?" : "");
  const std::string_view place = before.find_first_not_of(" \t\"'`") == before.npos && behind.size() < 2 ? "alone" : "among";
  add("above", how, shape);
  add("above", how, place);
  add("above", place, shape);
  if (announced.telling != Telling::nothing) add("above name", announced.word.substr(0, 30), "");
  constexpr int most_above = 8;
  for (int i = 0; i < most_above; ++i) {
    const std::string_view word = last_word(above);
    if (word.empty()) break;
    add("above has", word, place);
    above = above.substr(0, static_cast<std::size_t>(word.data() - above.data()));
  }
}

// --- What is certain ---------------------------------------------------------------------------------

// "h1:...", "MD5 (token.txt) = ...", "contentHash": "..."
bool is_digest(std::string_view text, std::size_t begin, std::size_t end) {
  static const RE2 form("[0-9a-fA-F]{24,}|(?:[0-9]+/|sha[0-9]+[-:])?[A-Za-z0-9+/_-]{27,}={0,2}");
  static const RE2 mark(R"re((?i)(?:\b(?:h1|zh|sha-?[0-9]{1,3}|md5|etag)|checksums?(?:/[a-z0-9-]+)?|shasum|contenthash|integrity|narhash|cargohash|fingerprint|digest|(?:public|site)[ _-]?key))re"
                        R"re(\\*["']?[ \t]*(?:\([^()\r\n]*\))?[ \t]*[-:=#]?[ \t]*(?:W/)?\\*["'#]?$)re");
  constexpr std::size_t longest_mark = 80;
  const std::string_view before = line_before(text, begin);
  // The looks of the word and the mark in front must both agree: 64 hexadecimal digits alone are
  // no digest, behind "sha256:" they are. The mark ends in $, so it has to reach right up to the
  // word. In integrity="sha256-..." the form takes the prefix as part of the word, and the mark
  // ends with the quote.
  return RE2::FullMatch(text.substr(begin, end - begin), form) &&
         RE2::PartialMatch(before.substr(before.size() - std::min(before.size(), longest_mark)), mark);
}

// What expressions cut out of code: the type of a variable, what stands between two strings, a key of several words.
bool is_cut_out(std::string_view text, std::size_t begin, std::size_t end) {
  const std::string_view value = text.substr(begin, end - begin), after = text.substr(end, 3);
  if (value.starts_with(", ") || value.starts_with(") ") || value.starts_with("--")) return true;
  if (value.starts_with('(') && value.find_first_of("()", 1) == value.npos && std::ranges::none_of(value, is_digit)) return true;
  if (value.starts_with("/[") || value.starts_with("/^")) return true;
  if (after == " = " && text.substr(0, begin).ends_with(": ")) return true;
  const std::string_view line = line_before(text, begin);
  // {{ password | b64encode }}
  const bool is_quoted = line.ends_with('"') || line.ends_with('\'');
  if (const std::size_t open = line.rfind("{{"); open != line.npos && !is_quoted && line.find("}}", open) == line.npos) return true;
  // type Store = "file" | "keyring"
  if ((after == "\" |" || after == "' |") && is_identifier(value) && std::ranges::none_of(value, is_digit)) {
    const std::size_t sign = line.find_last_not_of(" \"'");
    if (sign != line.npos && std::string_view("=|:").find(line[sign]) != std::string_view::npos) return true;
  }
  // The public half of a key, as the web writes it: {"kty": "RSA", "n": "..."}
  const std::string_view member = last_word(line);
  // "kty" or "crv" has to stand in front of the member on the same line. The letter d is not among
  // these, as it holds the private half.
  if (member.size() == 1 && std::string_view("nxy").find(member) != std::string_view::npos && (line.find("\"kty\"") != line.npos || line.find("\"crv\"") != line.npos)) return true;
  const std::size_t quote = line.rfind('"');
  return std::ranges::all_of(value, is_letter) && after.starts_with('"') && quote != line.npos && quote + 1 < line.size() &&
         line.ends_with(':') && line.find_first_of(" =", quote) == line.npos;  // "passwd:name"
}

// A picture, a certificate: one of many long lines in base64.
bool is_wrapped(std::string_view text, std::size_t begin, std::size_t end) {
  constexpr std::size_t shortest = 30, shortest_neighbour = 20;
  // Blanks, colons, equals signs and quotes speak for settings or prose. A last line padded with
  // "=" is no neighbour for that reason, but the full line before it can still go by the one
  // above.
  const auto is_long_word = [](std::string_view line) { return line.size() >= shortest_neighbour && line.find_first_of(" \t:=\"'") == line.npos; };
  if (end - begin < shortest) return false;
  const std::string_view before = line_before(text, begin);
  if (!text::is_blank(before)) return false;
  const std::size_t line = begin - before.size();
  const std::string_view next = text.substr(std::min(end + 1, text.size()), near_behind);
  return is_long_word(next.substr(0, next.find('\n'))) || (line > 0 && is_long_word(line_before(text, line - 1)));
}

// Behind "password = " any word may be one.
bool is_assigned(std::string_view text, std::size_t place) {
  constexpr std::size_t most = 8;
  for (std::size_t i = 0; i < most && place > 0; ++i, --place) {
    const char c = text[place - 1];
    // The first "=" or ":" met decides, for yes or for no. "=>" gets here, too, because ">" is let
    // through below.
    if (c == '=' || c == ':') return told_by(word_before(text, place - 1, 0)) >= Telling::a_key;
    if (part_of(c) != behind_name && c != '>') return false;
  }
  return false;
}

constexpr std::array<bool, 256> ends_word = [] {
  std::array<bool, 256> result{};
  for (const char c : std::string_view(" \t\r\n\"'`\\(){}[],;<>|&=")) result[static_cast<std::uint8_t>(c)] = true;
  return result;
}();

bool has_digit(std::string_view text, std::size_t begin, std::size_t end) {
  return std::any_of(text.data() + begin, text.data() + end, is_digit);
}

// Calls take(begin, end) for each word that is long enough. People take plain words for passwords, too; most are none.
enum class Plain { taken, left_out };
// Each round sets next behind what it has read, so it goes forward even when a word is dropped,
// and words come in rising order, as TellingWords needs. take may get a word without a digit even
// with left_out: "user1:plainword" is found by its 1 and handed on as "plainword".
template <class Take>
void visit_words(std::string_view text, Plain plain, const Take& take) {
  constexpr std::size_t longest = 400, longest_quoted = 100, longest_padded = 20;
  for (std::size_t begin = 0, next = 0; begin < text.size(); begin = next) {
    if (plain == Plain::left_out) {
      std::size_t digit = begin;
      while (digit < text.size() && !is_digit(text[digit])) ++digit;
      if (digit == text.size()) return;
      while (digit > begin && !ends_word[static_cast<std::uint8_t>(text[digit - 1])]) --digit;
      begin = digit;
    }
    std::size_t end = begin;
    while (end < text.size() && !ends_word[static_cast<std::uint8_t>(text[end])]) ++end;
    next = end + 1;
    // "=" ends a word, so the loop below has to put the padding of base64 back. It asks for more
    // than 20 characters, so "token=" stays "token".
    if (end - begin < 3 || end - begin > longest) continue;
    while (end < text.size() && text[end] == '=' && end - begin > longest_padded) ++end;
    const char quote = begin > 0 ? text[begin - 1] : ' ';
    if ((quote == '"' || quote == '\'') && end < text.size() && text[end] != quote) {
      // Signs end no word in quotes, if it looks generated.
      const std::string_view quoted = text.substr(begin, longest_quoted);
      // Searches from where the plain cut ended. A blank, a line break, a backslash or the other
      // quote before the closing one leaves the word as it was, as does a closing quote beyond 100
      // characters.
      const std::size_t close = quoted.find_first_of("\"'\r\n \\", end - begin);
      if (close != quoted.npos && quoted[close] == quote && looks_generated(quoted.substr(0, close))) end = begin + close;
    } else if (end < text.size() && text[end] > ' ') {
      end = end_of_password(text, begin, end);
    }
    next = std::max(next, end);
    if (quote == '\\' && std::string_view("unrt").find(text[begin]) != std::string_view::npos) continue;  // "obrigat\u00f3ria"
    // "パスワードはtimber90です" has no blanks.
    for (std::size_t i = begin; i < end; ++i) {
      // From 0xE2 on, a byte begins a character of three or more bytes in UTF-8; letters such as é
      // begin lower and stay. In the example the six characters in front move begin by 3 each, to
      // 18, and the one at 26 sets end, which leaves "timber90".
      if (static_cast<std::uint8_t>(text[i]) < 0xE2) continue;
      if (i - begin >= shortest_word) end = i;
      else begin = i + 3;
    }
    begin = std::min(begin, end);
    const std::string_view whole = text.substr(begin, end - begin);
    if (whole.size() < shortest_word || std::ranges::none_of(whole, is_letter) || whole.find("://") != whole.npos || whole.find("::") != whole.npos || whole.find(":?") != whole.npos ||
        whole.starts_with("arn:") || whole.ends_with('/') || whole.find("REDACTED") != whole.npos)
      continue;
    // "ana:...", "root:...@host"
    if (const std::size_t colon = whole.rfind(':'); colon != whole.npos && colon + 1 < whole.size()) {
      // host is counted from the old begin, so end must be set before begin moves. In
      // "root:pa55word@db" the colon is at 4 and the "@" at 13: end becomes 13 and begin 5. An "@"
      // before the colon is not looked at, so "ana@host:timber90" gives "timber90".
      if (const std::size_t host = whole.find('@', colon); host != whole.npos) end = begin + host;
      begin += colon + 1;
    }
    while (end > begin && std::string_view(".:!?*").find(text[end - 1]) != std::string_view::npos) --end;
    if (end - begin >= shortest_word && std::any_of(text.begin() + begin, text.begin() + end, is_letter)) take(begin, end);
  }
}

// Where a text speaks of secrets. Without that, nearly all that looks like one is a name, and most texts never do.
class TellingWords {
 public:
  explicit TellingWords(std::string_view text) : text_(text) {}

  // Words are asked about in their order, so that each part of the text is read once, and most parts never.
  bool is_near(std::size_t begin, std::size_t end) {
    const std::size_t first = begin - std::min(begin, 2 * near_before), last = std::min(end + near_behind, text_.size());
    // Jumps ahead if the window begins behind what was read, and drops the rest of a word that the
    // jump lands in. What was jumped over is not read later, so begin may not fall from one call
    // to the next.
    if (first > read_) {
      read_ = first;
      while (read_ < last && is_in_word(text_[read_])) ++read_;
    }
    while (read_ < last) {
      const std::size_t from = read_++;
      if (!is_in_word(text_[from])) continue;
      while (read_ < text_.size() && is_in_word(text_[read_])) ++read_;
      const std::string_view word = text_.substr(from, std::min(read_ - from, longest_name));
      constexpr std::size_t shortest = 2;  // "pw"
      // places_ grows from left to right and so stays sorted, as lower_bound needs.
      if (word.size() >= shortest && (told_by(word) != Telling::nothing || word == "key" || word == "Key")) places_.push_back(from);
    }
    const auto next = std::ranges::lower_bound(places_, first);
    return next != places_.end() && *next < last;
  }

 private:
  const std::string_view text_;
  std::size_t read_ = 0;
  std::vector<std::size_t> places_;
};

}  // namespace

float score_of(std::string_view text, std::size_t begin, std::size_t end) {
  // Lies below the bounds of find_told_words and is_doubtful, so a word ruled out here is not
  // reported by the one and is doubtful to the other.
  constexpr float never = -100;
  if (is_wrapped(text, begin, end) || is_digest(text, begin, end) || is_cut_out(text, begin, end)) return never;
  float sum = 0;
  visit_signs(text, begin, end, [&](std::string_view kind, std::string_view first, std::string_view second) { sum += weight_of(kind, first, second); });
  return sum;
}

void find_told_words(std::string_view text, std::vector<Found>& found) {
  // A score of 2 gives "secret", 4 gives "password", and 0.5 itself is not enough.
  constexpr float enough = 0.5, sure = 3;
  TellingWords telling(text);
  visit_words(text, Plain::left_out, [&](std::size_t begin, std::size_t end) {
    if (!has_digit(text, begin, end) || !telling.is_near(begin, end) || is_harmless_shape(shape_of(text.substr(begin, end - begin)))) return;
    // What is less sure is none elsewhere: see KnownSecrets.
    if (const float score = score_of(text, begin, end); score > enough) found.push_back({begin, end, score > sure ? "password" : "secret"});
  });
}

bool is_doubtful(std::string_view text, std::size_t begin, std::size_t end) {
  // A score of -2 makes the value doubtful in "password = sunshine", but not in
  // "DB_PASSWORD=sunshine", where it has to fall below -4.
  constexpr float too_little = -1.5, far_too_little = -4;
  const std::string_view value = text.substr(begin, end - begin);
  if (is_placeholder_secret(value) || is_cut_out(text, begin, end)) return true;
  // Nothing is learned of numbers, nor of what is shorter than most passwords.
  if (std::ranges::none_of(value, is_letter) || (value.size() < shortest_word && has_digit(text, begin, end))) return false;
  // DB_PASSWORD=...: people take plain words, too.
  const Name name = name_in(line_before(text, begin));
  const bool is_variable = name.telling == Telling::password && std::ranges::none_of(name.word, is_lower) && std::ranges::all_of(value, is_letter);
  return score_of(text, begin, end) < (is_variable ? far_too_little : too_little);
}

std::vector<Found> words_to_judge(std::string_view text) {
  std::vector<Found> words;
  visit_words(text, Plain::taken, [&](std::size_t begin, std::size_t end) {
    if (has_digit(text, begin, end) || is_assigned(text, begin)) words.push_back({begin, end});
  });
  return words;
}

// The counterpart of weight_of: small letters, one blank between the parts, a blank even before an
// empty first part ("always "), and nothing for an empty second. A weight fitted under another
// spelling would not be found when scoring.
std::vector<std::string> signs_of(std::string_view text, const Found& word) {
  std::vector<std::string> signs;
  visit_signs(text, word.begin, word.end, [&](std::string_view kind, std::string_view first, std::string_view second) {
    std::string sign = text::ascii_lower(kind);
    sign.append(" ").append(text::ascii_lower(first));
    if (!second.empty()) sign.append(" ").append(text::ascii_lower(second));
    signs.push_back(std::move(sign));
  });
  return signs;
}

}  // namespace orvane::secrets
