#include "core/i18n.h"

#include <gtest/gtest.h>

#include <set>

#include "base/embedded.h"
#include "base/json.h"
#include "base/time.h"

namespace orvane {
namespace {

const Localizer english(Language::english);
const Localizer portuguese(Language::portuguese);

TEST(LanguageTest, EverydayNamesOfLanguagesAreUnderstood) {
  for (const std::string_view text : {"en", "EN-us", "en_GB@euro", " C ", "POSIX", "en.UTF-8"})
    EXPECT_EQ(parse_language(text), Language::english) << text;
  for (const std::string_view text : {"pt", "PT-br", "  pt_BR.UTF-8 "})
    EXPECT_EQ(parse_language(text), Language::portuguese) << text;
  for (const std::string_view text : {"", ".UTF-8", "pt-PT", "en-AU", "fr"})
    EXPECT_EQ(parse_language(text), std::nullopt) << text;
}

TEST(LanguageTest, TheBrowsersBestLanguageWins) {
  const struct {
    std::string_view accept_language;
    Language expected;
  } cases[] = {
      {"pt-BR;q=0.8, en;q=0.9", Language::english}, {"fr, pt;q=0.5", Language::portuguese},
      {"en;q=0, pt-BR;q=0", Language::english},     {"pt-BR;level=1", Language::english},
      {"pt-BR;q=1.5", Language::english},           {"pt-BR;q=", Language::english},
      {"*;q=0.9, pt-BR;q=0.9", Language::english},  {"pt-BR", Language::portuguese},
  };
  for (const auto& [accept_language, expected] : cases)
    EXPECT_EQ(negotiate_language(accept_language), expected) << accept_language;
  const auto after = [](std::size_t size, char c) { return std::string(size, c).append("pt-BR"); };
  EXPECT_EQ(negotiate_language(after(63, ',')), Language::portuguese);
  EXPECT_EQ(negotiate_language(after(64, ',')), Language::english) << "too many items";
  EXPECT_EQ(negotiate_language(after(4091, ' ')), Language::portuguese);
  EXPECT_EQ(negotiate_language(after(4092, ' ')), Language::english) << "too long";
}

std::vector<fluent::Message> messages(Language language, std::string_view file) {
  const auto path = fmt::format("core/locales/{}/{}.ftl", record::name(language), file);
  return fluent::messages(embedded::text(path));
}

void collect_arguments(const fluent::Pattern& pattern, std::set<std::string_view>& names) {
  for (const fluent::Element& element : pattern) {
    if (!element.argument.empty()) names.insert(element.argument);
    for (const fluent::Variant& variant : element.variants)
      collect_arguments(variant.pattern, names);
  }
}

// Every argument that the message uses, with its name for a value.
fluent::Arguments arguments_of(const fluent::Message& message) {
  std::set<std::string_view> names;
  collect_arguments(fluent::parse(message.value), names);
  fluent::Arguments arguments;
  for (const std::string_view name : names) arguments.emplace_back(name, name);
  return arguments;
}

TEST(CatalogTest, BothLanguagesHaveTheSameMessagesWithTheSameArguments) {
  const auto signatures = [](Language language, std::string_view file) {
    std::vector<std::string> result;
    for (const fluent::Message& message : messages(language, file)) {
      result.emplace_back(message.id);
      for (const fluent::Argument& argument : arguments_of(message))
        result.back() += " " + argument.text;
    }
    return result;
  };
  std::set<std::string_view> ids;
  std::vector<std::string> files = {"common", "web", "cli", "cli-help", "diagnostics"};
  constexpr std::string_view folder = "core/locales/en/";
  for (std::string_view path : embedded::paths("core/locales/en/web/")) {
    path.remove_prefix(folder.size());
    files.emplace_back(path.substr(0, path.rfind('.')));
  }
  for (const std::string& file : files) {
    EXPECT_EQ(signatures(Language::portuguese, file), signatures(Language::english, file)) << file;
    for (const fluent::Message& message : messages(Language::english, file)) {
      EXPECT_TRUE(ids.insert(message.id).second) << message.id << " is there twice";
      EXPECT_TRUE(english.find(message.id, arguments_of(message)))
          << message.id << " is not looked for in " << file;
    }
  }
}

TEST(CatalogTest, EveryDiagnosticIsRecognised) {
  for (const fluent::Message& message : messages(Language::english, "diagnostics")) {
    const fluent::Arguments arguments = arguments_of(message);
    EXPECT_EQ(portuguese.diagnostic(english.text(message.id, arguments)),
              portuguese.text(message.id, arguments));
  }
}

TEST(LocalizerTest, ATextIsNeverShownHalfFilled) {
  EXPECT_EQ(english.text("cli-http-request-failed", {{"value0", "http://a/"}}),
            "HTTP request to http://a/ failed");
  EXPECT_EQ(portuguese.text("cli-http-request-failed"), "cli-http-request-failed");
  EXPECT_EQ(portuguese.text("no-such-message"), "no-such-message");
}

TEST(LocalizerTest, AgesAndCountsFollowTheLanguagesPlural) {
  const struct {
    std::int64_t seconds;
    std::string_view expected;
  } cases[] = {
      {-5, "just now"},         {59, "just now"},         {60, "1 minute ago"},
      {3599, "59 minutes ago"}, {3600, "1 hour ago"},     {86400, "1 day ago"},
      {2591999, "29 days ago"}, {2592000, "1 month ago"}, {364 * 86400, "12 months ago"},
      {31536000, "1 year ago"},
  };
  for (const auto& [seconds, expected] : cases) EXPECT_EQ(english.elapsed(seconds), expected);
  EXPECT_EQ(portuguese.elapsed(60), "há 1 minuto");
  EXPECT_EQ(english.text("web-count-page", {{"count", 0}}), "pages");
  EXPECT_EQ(portuguese.text("web-count-page", {{"count", 0}}), "página");

  EXPECT_EQ(english.relative_time(rfc3339(now_micros() - 7250 * micros_per_second)), "2 hours ago");
  EXPECT_EQ(english.relative_time("yesterday"), "yesterday");
}

TEST(LocalizerTest, OnlyKnownStatusWordsAreTranslated) {
  EXPECT_EQ(english.status("claimed"), "collected");
  EXPECT_EQ(portuguese.status("ended"), "encerrada");
  EXPECT_EQ(portuguese.status("Active"), "Active");
  EXPECT_EQ(portuguese.status(""), "");
}

TEST(LocalizerTest, FinishedEnglishTextsAreTranslatedByTheirShape) {
  const struct {
    std::string_view text;
    std::string_view expected;
  } cases[] = {
      {"healthcheck timed out", "a verificação de integridade excedeu o tempo limite"},
      {"healthcheck timed out!", "healthcheck timed out!"},
      {"CORS origin `x/` has a trailing slash. Browser origins never carry a trailing slash — use "
       "`x` instead",
       "A origem CORS `x/` termina com uma barra. As origens enviadas por navegadores nunca "
       "terminam com barra — use `x`"},
      // A chain, link by link.
      {"lost: building HTTP client: no memory", "lost: ao criar o cliente HTTP: no memory"},
      {"a: b: c: d: e: building HTTP client", "a: b: c: d: e: building HTTP client"},
  };
  for (const auto& [text, expected] : cases) {
    EXPECT_EQ(portuguese.diagnostic(text), expected);
    EXPECT_EQ(english.diagnostic(text), text);
  }
}

TEST(LocalizerTest, TextsInPagesCannotBreakOutOfTheirPlace) {
  EXPECT_EQ(inline_code_html("a < 'b' `c<` & `d`", "font-mono"),
            "a &#60; &#39;b&#39; <code class=\"font-mono\">c&#60;</code> &#38; "
            "<code class=\"font-mono\">d</code>");
  EXPECT_EQ(inline_code_html("open `end"), "open <code>end</code>");
  EXPECT_EQ(inline_code_html("end`"), "end<code></code>");
  EXPECT_EQ(english.js_string("cli-http-request-failed", {{"value0", "</script>\u2028&"}}),
            R"("HTTP request to \u003c/script\u003e\u2028\u0026 failed")");
}

TEST(LocalizerTest, ScriptsGetEveryProtocolErrorByItsEnglishText) {
  const json::Value errors = json::parse(portuguese.protocol_errors_js());
  EXPECT_EQ(errors.as_object().size(), 16U);
  EXPECT_EQ(errors.as_object().begin()->key(), "Admin access required");
  EXPECT_EQ(json::text_of(errors, "auth required"), "autenticação obrigatória");
}

}  // namespace
}  // namespace orvane
