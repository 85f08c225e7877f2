/*
 * Finds a message by its id, formats it in the language of the `Localizer`, and falls back to
 * English and then to the id itself. The id's prefix leads to a catalog file, whose messages are
 * listed once and kept, while the chosen value is parsed anew at each call. `diagnostic` goes the
 * other way: it matches a finished English text against the English catalog, recovers the
 * arguments and formats the same message in the target language. The rest picks a language from a
 * tag or an Accept-Language header and writes texts as HTML or script literals.
 */
#include "core/i18n.h"

#include <algorithm>
#include <charconv>
#include <map>
#include <mutex>
#include <span>

#include "base/embedded.h"
#include "base/json.h"
#include "base/log.h"
#include "base/text.h"
#include "base/time.h"

namespace orvane {
namespace {

constexpr log::Target log_i18n{"orvane_core::i18n"};

// --- Catalogs ------------------------------------------------------------------------------------

// The messages of one file. They are listed when the first is asked for, and read when they are
// shown: a command shows a few of 3000, a page a hundred.
const std::vector<fluent::Message>& messages(Language language, std::string_view file) {
  static std::mutex lock;
  static std::map<std::pair<Language, std::string>, std::vector<fluent::Message>> files;
  // Held while a new file is listed, so a second thread that asks for it waits. The reference
  // stays good after the release, since a map does not move its entries, and `translate` can call
  // in here again while it walks a list.
  const std::lock_guard guard(lock);
  const auto [entry, is_new] = files.try_emplace({language, std::string(file)});
  if (is_new)
    entry->second = fluent::messages(
        embedded::text(fmt::format("core/locales/{}/{}.ftl", record::name(language), file)));
  return entry->second;
}

// Each page of the web interface has a file of its own: "web-home-title" stands in web/home.ftl.
std::optional<std::string> page_of(std::string_view id) {
  // In "web-home-title" the part between the prefix and the next hyphen gives web/home.ftl. The
  // English folder alone is searched, so the other language needs the same files. The binary
  // search needs `paths` to be sorted.
  constexpr std::string_view prefix = "web-", folder = "core/locales/en/";
  static const auto paths = embedded::paths("core/locales/en/web/");
  if (!id.starts_with(prefix)) return std::nullopt;
  id.remove_prefix(prefix.size());
  const std::string file = fmt::format("web/{}", id.substr(0, id.find('-')));
  const std::string path = fmt::format("{}{}.ftl", folder, file);
  return std::ranges::binary_search(paths, std::string_view(path)) ? std::optional(file) : std::nullopt;
}

// Each family of messages has its file; the first family that begins the id counts.
std::string file_of(std::string_view id) {
  if (auto page = page_of(id)) return *std::move(page);
  struct Family {
    std::string_view prefix;
    std::string_view file;
  };
  // A longer prefix stands before the shorter one that it begins with, as "web-count-" before
  // "web-". The empty prefix fits every id, so the search below always finds a family.
  static constexpr Family families[] = {
      {"web-count-", "common"},
      {"web-", "web"},
      {"setup-web-", "web"},
      {"cli-help-root-", "cli-help"},
      {"cli-", "cli"},
      {"diag-", "diagnostics"},
      {"", "common"},
  };
  const auto begins_id = [&](const Family& family) { return id.starts_with(family.prefix); };
  return std::string(std::ranges::find_if(families, begins_id)->file);
}

bool is_singular_in_english(std::int64_t number) { return number == 1; }
bool is_singular_in_portuguese(std::int64_t number) { return number == 0 || number == 1; }

std::optional<std::string> render(Language language, std::string_view id,
                                  const fluent::Arguments& arguments) {
  const auto& candidates = messages(language, file_of(id));
  const auto message = std::ranges::find(candidates, id, &fluent::Message::id);
  if (message == candidates.end()) return std::nullopt;
  const auto is_singular =
      language == Language::english ? is_singular_in_english : is_singular_in_portuguese;
  // A missing argument or a malformed value gives nothing rather than half a text, and `find` can
  // then try English.
  try {
    return fluent::format(fluent::parse(message->value), arguments, is_singular);
  } catch (const fluent::Error&) {
    log_i18n.warn("translation formatting failed", {{"message_id", id}});
    return std::nullopt;
  }
}

// --- Diagnostics ---------------------------------------------------------------------------------

// What stands between the arguments of a message: one piece more than there are names.
struct Shape {
  // Starts with one empty piece, so that `pieces.back()` exists and piece i + 1 follows name i.
  std::vector<std::string> pieces{1};
  std::vector<std::string_view> names;

  explicit Shape(const fluent::Pattern& pattern) { add(pattern); }

  void add(const fluent::Pattern& pattern) {
    for (const fluent::Element& element : pattern) {
      if (!element.variants.empty()) {
        // A choice is matched by the pattern of its default variant, whose presence the parser has
        // checked.
        add(std::ranges::find(element.variants, true, &fluent::Variant::is_default)->pattern);
      } else if (!element.argument.empty()) {
        names.push_back(element.argument);
        pieces.emplace_back();
      } else {
        pieces.back() += element.text;
      }
    }
  }
};

// The arguments with which a message of that shape gives the text.
std::optional<fluent::Arguments> match(const Shape& shape, std::string_view text) {
  // With the pieces "opening store at ", ": " and "", the text "opening store at /data: sqlite:
  // disk I/O error" gives "/data", up to the first ": ", and then all the rest as the last
  // argument. Without arguments the text must equal the single piece.
  if (!text.starts_with(shape.pieces.front())) return std::nullopt;
  text.remove_prefix(shape.pieces.front().size());
  fluent::Arguments arguments;
  for (std::size_t i = 0; i < shape.names.size(); ++i) {
    const std::string& next = shape.pieces[i + 1];
    std::size_t end = text.find(next);
    // The last argument goes as far as it can.
    if (i + 1 == shape.names.size())
      end = text.ends_with(next) ? text.size() - next.size() : std::string_view::npos;
    if (end == std::string_view::npos) return std::nullopt;
    // The text is copied, but the name stays a view into the message's value, so the arguments may
    // outlive the shape.
    arguments.emplace_back(shape.names[i], text.substr(0, end));
    text.remove_prefix(end + next.size());
  }
  return text.empty() ? std::optional(std::move(arguments)) : std::nullopt;
}

// Whether a message with this value may give the text, by the letters before its first argument. A
// thousand values are sifted like that in 2 µs; to read them all takes 300.
bool begins_alike(std::string_view value, std::string_view text) {
  // An opening brace is alike to nothing, so the comparison stops where the first placeable
  // begins.
  const auto alike = [](char a, char b) { return a == b && a != '{'; };
  const auto [in_value, in_text] = std::ranges::mismatch(value, text, alike);
  // A value that is used up must have used up the text as well. One that starts on the next line
  // passes at its line break, which the parser will drop with the indentation.
  return in_value == value.end() ? in_text == text.end() : *in_value == '{' || *in_value == '\n';
}

// A chain of errors ("opening store at /data: sqlite: disk I/O error") is followed this far.
constexpr int most_links = 5;

bool holds_an_error(std::string_view name) {
  static constexpr std::string_view names[] = {"e",      "err",     "error",       "detail",
                                               "reason", "failure", "rollback_err"};
  return std::ranges::count(names, name) > 0;
}

std::optional<std::string> translate(const Localizer& localizer, std::string_view text,
                                     int link = 0) {
  // Bounds the recursion through error arguments and split chains; what lies deeper stays in
  // English.
  if (link == most_links) return std::nullopt;
  // The message with the most text of its own says the most.
  const fluent::Message* best = nullptr;
  std::size_t best_size = 0;
  fluent::Arguments arguments;
  for (const fluent::Message& message : messages(Language::english, "diagnostics")) {
    if (!begins_alike(message.value, text)) continue;
    auto found = match(Shape(fluent::parse(message.value)), text);
    if (!found) continue;
    // What the arguments do not cover is the message's own text: 19 of 46 bytes in the example at
    // `match`. On a tie the later message wins.
    std::size_t size = text.size();
    for (const fluent::Argument& argument : *found) size -= argument.text.size();
    if (size < best_size) continue;
    best = &message;
    best_size = size;
    arguments = std::move(*found);
  }
  if (best) {
    for (fluent::Argument& argument : arguments)
      if (holds_an_error(argument.name))
        argument.text = translate(localizer, argument.text, link + 1).value_or(argument.text);
    return localizer.text(best->id, arguments);
  }

  // No message fits the whole, so the two sides of the first ": " are tried apart. One translated
  // side is enough and the other stays as it is; if both fail, the caller keeps its text.
  const std::size_t colon = text.find(": ");
  if (colon == std::string_view::npos) return std::nullopt;
  const std::string_view outer = text.substr(0, colon);
  const std::string_view inner = text.substr(colon + 2);
  const auto translated_outer = translate(localizer, outer, link + 1);
  const auto translated_inner = translate(localizer, inner, link + 1);
  if (!translated_outer && !translated_inner) return std::nullopt;
  return fmt::format("{}: {}", translated_outer.value_or(std::string(outer)),
                     translated_inner.value_or(std::string(inner)));
}

// --- Accept-Language -----------------------------------------------------------------------------

// The weight that the parameters of an Accept-Language item give; nothing when one is malformed.
std::optional<double> weight_of(std::span<const std::string_view> parameters) {
  double weight = 1;
  for (std::string_view parameter : parameters) {
    parameter = text::trim(parameter);
    if (!parameter.starts_with("q=")) return std::nullopt;
    const char* end = parameter.data() + parameter.size();
    const auto read = std::from_chars(parameter.data() + 2, end, weight);
    // The number must reach to the end, so "q=0.5x" is refused. The negated range test also
    // refuses NaN, which from_chars can read.
    if (read.ec != std::errc() || read.ptr != end || !(weight >= 0 && weight <= 1))
      return std::nullopt;
  }
  return weight;
}

}  // namespace

// --- Languages -----------------------------------------------------------------------------------

const record::Names& names_of(Language) {
  // The first name is also the catalog folder under core/locales, so the two must change together.
  static const record::Names names("Language", {
      {Language::english, "en", {"en-GB", "en-US"}},
      {Language::portuguese, "pt-BR", {"pt", "pt_BR"}},
  });
  return names;
}

std::optional<Language> parse_language(std::string_view text) {
  text = text::trim(text);
  // "pt_BR.UTF-8" is cut at the dot and becomes "pt-br". Tags are then compared whole, so "pt-PT"
  // finds nothing.
  const std::string tag = text::ascii_lower(
      text::replace_all(std::string(text.substr(0, text.find_first_of("@."))), "_", "-"));
  if (tag == "en" || tag == "en-us" || tag == "en-gb" || tag == "c" || tag == "posix")
    return Language::english;
  if (tag == "pt" || tag == "pt-br") return Language::portuguese;
  return std::nullopt;
}

Language negotiate_language(std::string_view accept_language) {
  // Browsers send a few dozen bytes.
  constexpr std::size_t most_bytes = 4096;
  constexpr std::size_t most_items = 64;

  Language best = Language::english;
  double best_weight = 0;
  if (accept_language.size() > most_bytes) return best;
  auto items = text::split(accept_language, ',');
  items.resize(std::min(items.size(), most_items));
  for (const std::string_view item : items) {
    const auto parts = text::split(item, ';');
    const std::string_view tag = text::trim(parts.front());
    const auto language = tag == "*" ? Language::english : parse_language(tag);
    const auto weight = weight_of(std::span(parts).subspan(1));
    // The strict comparison keeps the earlier of two equal weights and lets a weight of 0 never
    // win. "fr, pt;q=0.8, en;q=0.8" gives Portuguese: "fr" is none of ours, and "en" is no better
    // than "pt".
    if (language && weight && *weight > best_weight) {
      best = *language;
      best_weight = *weight;
    }
  }
  return best;
}

// --- Texts ---------------------------------------------------------------------------------------

std::optional<std::string> Localizer::find(std::string_view id,
                                           const fluent::Arguments& arguments) const {
  auto text = render(language_, id, arguments);
  if (!text && language_ != Language::english) text = render(Language::english, id, arguments);
  return text;
}

std::string Localizer::text(std::string_view id, const fluent::Arguments& arguments) const {
  if (auto text = find(id, arguments)) return std::move(*text);
  log_i18n.warn("translation unavailable", {{"message_id", id}});
  return std::string(id);
}

std::string Localizer::diagnostic(std::string_view english) const {
  if (language_ == Language::english) return std::string(english);
  return translate(*this, english).value_or(std::string(english));
}

std::string Localizer::elapsed(std::int64_t seconds) const {
  struct Unit {
    std::int64_t seconds;
    std::string_view id;
  };
  constexpr std::int64_t day = 24 * 60 * 60;
  // These must run from largest to smallest, as the first unit that fits is taken: 90000 seconds
  // give 1 day, and the remainder is dropped. Under 60 seconds, or for a time in the future, none
  // fits.
  static constexpr Unit units[] = {
      {365 * day, "common-time-years"}, {30 * day, "common-time-months"}, {day, "common-time-days"},
      {60 * 60, "common-time-hours"},   {60, "common-time-minutes"},
  };
  for (const Unit& unit : units)
    if (seconds >= unit.seconds) return text(unit.id, {{"count", seconds / unit.seconds}});
  return text("common-time-now");
}

std::string Localizer::relative_time(std::string_view rfc3339) const {
  const auto time = parse_rfc3339(rfc3339);
  return time ? elapsed((now_micros() - *time) / micros_per_second) : std::string(rfc3339);
}

std::string Localizer::status(std::string_view word) const {
  // Uses `find` rather than `text`, so that an unknown word is not logged as a missing
  // translation.
  return find(fmt::format("common-status-{}", word)).value_or(std::string(word));
}

// --- Pages ---------------------------------------------------------------------------------------

std::string Localizer::html(std::string_view id, std::string_view code_class) const {
  return inline_code_html(text(id), code_class);
}

std::string Localizer::js_string(std::string_view id, const fluent::Arguments& arguments) const {
  return json::write_for_script(json::Value(text(id, arguments)));
}

std::string Localizer::protocol_errors_js() const {
  // The English text is the key; where two messages share it, emplace keeps the first.
  std::map<std::string, std::string> translations;
  for (const fluent::Message& message : messages(Language::english, "common"))
    if (message.id.starts_with("common-error-"))
      translations.emplace(Localizer(Language::english).text(message.id), text(message.id));
  return json::write_for_script(record::to_json(translations));
}

std::string inline_code_html(std::string_view text, std::string_view code_class) {
  const std::string open =
      code_class.empty() ? "<code>" : fmt::format("<code class=\"{}\">", code_class);
  std::string html;
  // Backticks open and close an element in turn, and one left open is closed at the end. The bytes
  // of non-ASCII characters in UTF-8 pass through unchanged, as none of them equals a character
  // handled here.
  bool in_code = false;
  for (const char c : text) {
    switch (c) {
      case '&': html += "&#38;"; break;
      case '<': html += "&#60;"; break;
      case '>': html += "&#62;"; break;
      case '"': html += "&#34;"; break;
      case '\'': html += "&#39;"; break;
      case '`':
        in_code = !in_code;
        html += in_code ? open : "</code>";
        break;
      default: html += c;
    }
  }
  return in_code ? html + "</code>" : html;
}

}  // namespace orvane
