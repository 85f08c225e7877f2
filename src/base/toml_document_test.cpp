/*
 * Checks edits in three ways: single changes to one long text, small texts compared whole before
 * and after, and random texts put through a chain of edits. The first two pin down the exact
 * layout, empty lines included. The last looks for what must hold for any text: the lines that
 * were there survive, repeating an edit changes nothing, and removing what was added brings back
 * the old values.
 */
#include "base/toml_document.h"

#include <gtest/gtest.h>

#include "base/test_document.h"
#include "base/text.h"

namespace orvane::toml {
namespace {

TEST(TomlDocumentTest, ChangesOnlyWhatItIsTold) {
  // Full of places that mislead a scanner: a header and a key inside a long string that ends in an
  // escaped quote, a key in a comment, a comment inside a list, and a name with a dot in it.
  const std::string text = R"(# Servers of the team
language = "en"   # or pt-BR

# Sign-in
[auth]
secure_cookie = false # for now
pepper = """a
[not a header]
b = "1" \""""   # quotes
# token = "later"

[servers."a.b"] # dotted
url = 'x'
roots = [ # several
  "~/src", # mine
]

[servers.work]
url = "w"
[servers.work.more]
x = 1

[last]
)";
  const struct {
    const char* name;
    Path path;
    json::Value value;  // null removes
    // The expected text is the one above with the first occurrence of from replaced by to, so from
    // must be long enough to hit the right place.
    std::string from, to;
  } cases[] = {
      {"a value, its comment stays", {"language"}, "pt-BR", "\"en\"  ", "\"pt-BR\"  "},
      {"a list over lines", {"servers", "a.b", "roots"}, json::Array{"~"},
       "[ # several\n  \"~/src\", # mine\n]", "[\"~\"]"},
      {"a new key comes last", {"auth", "file"}, "a\"b\x7f", "# quotes\n",
       "# quotes\nfile = \"a\\\"b\\u007F\"\n"},
      {"a new root key", {"bind"}, 1, "# or pt-BR\n", "# or pt-BR\nbind = 1\n"},
      {"a new table comes behind its neighbours", {"servers", "new"},
       {{"url", "n"}, {"roots", json::Array{"a", "b"}}}, "x = 1\n",
       "x = 1\n\n[servers.new]\nurl = \"n\"\nroots = [\"a\", \"b\"]\n"},
      {"a table in place of the old one", {"servers", "a.b"}, {{"url", true}},
       "[servers.\"a.b\"] # dotted\nurl = 'x'\nroots = [ # several\n  \"~/src\", # mine\n]\n",
       "[servers.\"a.b\"]\nurl = true\n"},
      {"a key of a table that is not there", {"x", "y"}, 1, "[last]\n", "[last]\n\n[x]\ny = 1\n"},
      {"a key goes, the comment above stays", {"auth", "secure_cookie"}, nullptr,
       "secure_cookie = false # for now\n", ""},
      {"a table goes with those within", {"servers", "work"}, nullptr,
       "[servers.work]\nurl = \"w\"\n[servers.work.more]\nx = 1\n\n", ""},
  };
  for (const auto& each : cases) {
    Document document(text);
    expect_edit(document, each);
    std::string expected = text;
    // Should from not occur in the text, replace() throws std::out_of_range and the test fails.
    expected.replace(expected.find(each.from), each.from.size(), each.to);
    EXPECT_EQ(document.text(), expected) << each.name;
  }
}

TEST(TomlDocumentTest, KnowsOtherWaysToWriteTables) {
  // Inline tables stay inline, dotted keys get dotted neighbours, and a list keeps those of its
  // tables that are still wanted, comments included.
  const struct { std::string before; Path path; json::Value value; std::string after; } cases[] = {
      {"", {"servers"}, json::Object(), "[servers]\n"},
      {"[servers]", {"servers", "a"}, {{"url", "x"}}, "[servers]\n\n[servers.a]\nurl = \"x\"\n"},
      {"servers = {}", {"servers", "a"}, {{"url", "x"}}, "servers = { a = { url = \"x\" } }"},
      {"s = { a = 1, b = 2 } # c\n", {"s", "a"}, nullptr, "s = { b = 2 } # c\n"},
      {"auth.cookie = true\nbind = 1\n", {"auth", "file"}, "f",
       "auth.cookie = true\nauth.file = \"f\"\nbind = 1\n"},
      {"auth.cookie = true\nbind = 1\n", {"auth"}, nullptr, "bind = 1\n"},
      {"# about a\n[a]\n", {"bind"}, 1, "bind = 1\n\n# about a\n[a]\n"},
      {"[a.b]\nx = 1\n", {"a", "y"}, 1, "[a.b]\nx = 1\n\n[a]\ny = 1\n"},
      {"", {"a"}, {{"x", 1}, {"b", {{"c", {{"y", 2}}}}}}, "[a]\nx = 1\n\n[a.b.c]\ny = 2\n"},
      {"a = 1\n", {"h"}, json::Array{{{"x", 1}}, {{"x", 2}}}, "a = 1\n\n[[h]]\nx = 1\n\n[[h]]\nx = 2\n"},
      {"[[h]]\nx = 1 # c\n\n[[h]]\nx = 2\n\n[b]\n", {"h"}, json::Array{{{"x", 1}}, {{"x", 3}}},
       "[[h]]\nx = 1 # c\n\n[[h]]\nx = 3\n\n[b]\n"},
      {"[[h]]\nx = 1\n\n[[h]]\nx = 2 # c\n", {"h"}, json::Array{{{"x", 2}}}, "[[h]]\nx = 2 # c\n"},
      {"h = [] # c\n", {"h"}, json::Array{{{"x", 1}}}, "h = [{ x = 1 }] # c\n"},
  };
  for (const auto& [before, path, value, after] : cases) {
    Document document(before);
    // As in the first test, null stands for a removal.
    if (value.is_null()) document.remove(path);
    else document.set(path, value);
    EXPECT_EQ(document.text(), after);
  }
}

TEST(TomlDocumentTest, WhateverPeopleWroteStays) {
  Chance chance;
  // The sign is replaced by a name that differs from line to line, since defining a key twice is
  // an error. [[list]] has none, so it may repeat and form a list of several tables. One string
  // holds a line [new], like the header that the edits below may write.
  const char* const lines[] = {"", "# [a]", "§ = 1 # one", "§ = \"a # b\"", "§ = [\n  1, # one\n  2,\n]", "§ = '''\n[new]\n'''",
                               "§.x = 1.0", "§ = { a = 1, b = [{}] }", "\"§ a\" = 2027-01-01", "[§]", "[ § . x ] # table",
                               "[[§]]", "[[list]]", "§ = \"\"\"\n\\\"\"\"\"\"\"", "  § = true"};
  for (int i = 0; i < 2000; ++i) {
    std::string text;
    const std::string line_break = chance.below(4) == 0 ? "\r\n" : "\n";
    for (std::size_t number = chance.below(9); number > 0; --number)
      text += text::replace_all(chance.one_of(lines), "§", "k" + std::to_string(number)) + line_break;
    // Cuts off the last line break at times, so that edits also meet a text that ends within a
    // line. The smaller size keeps an empty text from going below zero.
    if (chance.below(4) == 0) text.resize(text.size() - std::min(text.size(), line_break.size()));
    SCOPED_TRACE(text);
    Document document(text);
    // A copy, because the edits below replace what values() refers to.
    const json::Object before = document.values();
    const Path path = chance.below(2) ? Path{"new"} : Path{"new", "orvane"};
    const json::Value value = chance.below(2) ? json::Value("text") : json::Value{{"url", "u"}, {"list", {1, 2}}};
    document.set(path, value);
    EXPECT_TRUE(holds_all_of(document.text(), text)) << document.text();
    const std::string once = document.text();
    // The value is there already, so set() should return before it touches the text.
    document.set(path, value);
    EXPECT_EQ(document.text(), once);
    // Replaces either kind of value by a table with one key, so "list" has to go when it was
    // there.
    document.set(path, {{"url", "v"}});
    EXPECT_TRUE(holds_all_of(document.text(), text)) << document.text();
    document.remove({"new"});
    // Compares values rather than text: a line break added to an unfinished last line stays after
    // the removal.
    EXPECT_EQ(document.values(), before) << document.text();
  }
}

}  // namespace
}  // namespace orvane::toml
