// What people read, in their language:
//
//   localizer.text("cli-parse-missing-command")
//   localizer.text("cli-http-request-failed", {{"value0", url}})
//   localizer.text("web-count-page", {{"count", pages.size()}})
//
// The texts are catalogs in locales/, one set of files for each language with the same messages. A
// text is never shown half filled: with an argument missing, the message's id stands in its place.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

#include "base/record.h"
#include "core/fluent.h"

namespace orvane {

enum class Language { english, portuguese };

// The tags "en" and "pt-BR", with the few other names that the configuration takes.
const record::Names& names_of(Language);

// Takes what environments and browsers call a language: "pt_BR.UTF-8", "PT-br", "C".
std::optional<Language> parse_language(std::string_view text);
// What people are told when `parse_language` finds nothing.
constexpr std::string_view supported_languages = "supported languages: en, pt-BR";

// The best language for the value of an Accept-Language header; English when it names none of ours.
Language negotiate_language(std::string_view accept_language);

// Costs nothing to make or copy: a text is looked up when it is asked for.
class Localizer {
 public:
  explicit Localizer(Language language) : language_(language) {}

  Language language() const { return language_; }

  // A missing text is logged, and shows as its id.
  std::string text(std::string_view id, const fluent::Arguments& arguments = {}) const;
  // Nothing when there is no such message.
  std::optional<std::string> find(std::string_view id,
                                  const fluent::Arguments& arguments = {}) const;

  // The translation of a finished English text, for code that has no localizer: errors, notices. It
  // is found by matching the text against the English catalog of diagnostics, whose messages must
  // be written there to the letter. A text that matches none comes back as it is.
  std::string diagnostic(std::string_view english) const;

  // "3 hours ago", for an age in seconds or a stored time. What is no time comes back as it is.
  std::string elapsed(std::int64_t seconds) const;
  std::string relative_time(std::string_view rfc3339) const;
  // The label of a stored status word; other words come back as they are.
  std::string status(std::string_view word) const;

  // The text as HTML, see `inline_code_html`.
  std::string html(std::string_view id, std::string_view code_class = {}) const;
  // The text as a literal for a script inside a page.
  std::string js_string(std::string_view id, const fluent::Arguments& arguments = {}) const;
  // For such a script, an object from the errors that the server sends in English to their texts.
  std::string protocol_errors_js() const;

 private:
  Language language_;
};

// Escapes the text and puts what stands between backticks into code elements of the class.
std::string inline_code_html(std::string_view text, std::string_view code_class = {});

}  // namespace orvane
