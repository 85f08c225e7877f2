/*
 * Checks that an edit of commented JSON gives the right value and leaves the rest of the text
 * alone. Two tables compare whole texts, so a lost blank or comment fails a case as surely as a
 * wrong value. Random texts then have to keep general rules: setting a value twice equals setting
 * it once, and removing it brings the old value back.
 */
#include "base/jsonc.h"

#include <gtest/gtest.h>

#include "base/test_document.h"

namespace orvane::jsonc {
namespace {

TEST(JsoncTest, ReadsWhatPeopleWrite) {
  EXPECT_EQ(parse("\xEF\xBB\xBF{ // one, two\n \"a//\": [1, 2,], /* {\n */ \"b\": \"\\\"/*\", }\n"),
            json::parse(R"({"a//": [1, 2], "b": "\"/*"})"));
  for (const char* text : {"{ /* }", "[,]", "{\"a\": 1,,}", "{\"a\":,}", "{a: 1}", "{} {}"})
    EXPECT_THROW(Document{text}, json::ParseError) << text;
  try {
    parse("{\n  // é\n  \"a\": x\n}");
    FAIL();
  } catch (const json::ParseError& error) {
    EXPECT_TRUE(std::string_view(error.what()).ends_with("at line 3 column 8")) << error.what();
  }
}

TEST(JsoncTest, ChangesOnlyWhatItIsTold) {
  const std::string text = R"(// My settings
{
    "theme": "dark", // at night
    /* servers */
    "mcpServers": {
        "other": { "command": "x", "args": [1.0, 2] } // keep
    },
    "hooks": {
        "Stop": [
            // mine
            { "command": "beep" },
            { "command": "orvane old" }
        ]
    },
    "empty": {},
    "last": 1 // the end
    // "later": 2
}
)";
  // `from` has to occur in the text, since `replace` throws after a failed `find`, and its first
  // occurrence is the one replaced.
  const struct {
    const char* name;
    Path path;
    json::Value value;  // null removes
    std::string from, to;
  } cases[] = {
      {"a value, its comment stays", {"theme"}, "light", "\"dark\"", "\"light\""},
      {"a new member comes behind the last one's comment",
       {"new"},
       true,
       "1 // the end\n",
       "1, // the end\n    \"new\": true\n"},
      {"an object in a table",
       {"mcpServers", "orvane"},
       {{"url", "u"}, {"on", json::Array{}}},
       "// keep\n",
       "// keep\n        \"orvane\": {\n            \"url\": \"u\",\n            \"on\": []\n      "
       "  }\n"},
      {"in an empty one",
       {"empty", "a", "b"},
       1,
       "\"empty\": {}",
       "\"empty\": {\n        \"a\": {\n            \"b\": 1\n        }\n    }"},
      {"within a line",
       {"mcpServers", "other", "env"},
       {{"A", "b"}},
       "2] }",
       "2], \"env\": {\"A\":\"b\"} }"},
      {"one item of a list",
       {"hooks", "Stop"},
       json::Array{{{"command", "beep"}}, {{"command", "orvane new"}}},
       "orvane old",
       "orvane new"},
      {"an item less",
       {"hooks", "Stop"},
       json::Array{{{"command", "beep"}}},
       "\"beep\" },\n            { \"command\": \"orvane old\" }\n",
       "\"beep\" }\n"},
      {"a member goes with its line",
       {"theme"},
       nullptr,
       "    \"theme\": \"dark\", // at night\n",
       ""},
      {"the last member", {"last"}, nullptr, "{},\n    \"last\": 1 // the end\n", "{}\n"},
      {"one of a line",
       {"mcpServers", "other", "args"},
       nullptr,
       "\"x\", \"args\": [1.0, 2]",
       "\"x\""},
  };
  for (const auto& each : cases) {
    SCOPED_TRACE(each.name);
    Document document(text);
    expect_edit(document, each);
    std::string expected = text;
    expected.replace(expected.find(each.from), each.from.size(), each.to);
    // A second change in this case: the comma goes directly behind the old last member, before the
    // blank and the comment.
    if (each.name == std::string_view("an object in a table"))
      expected.replace(expected.find(" // keep"), 0, ",");
    EXPECT_EQ(document.text(), expected) << each.name;
  }
}

TEST(JsoncTest, KeepsToTheStyleOfTheText) {
  // A new last member ends in a comma if the old one did. Of two members with one name `set`
  // changes the later, so 1 and 2 become 1 and 3, while `remove` takes both.
  const struct {
    std::string before;
    Path path;
    json::Value value;
    std::string after;
  } cases[] = {
      {"", {"a"}, 1, "{\n  \"a\": 1\n}\n"},
      {"// none yet", {"a"}, 1, "// none yet\n{\n  \"a\": 1\n}\n"},
      {"{}", {"a", "b"}, 1, "{\n  \"a\": {\n    \"b\": 1\n  }\n}"},
      {"{ // none yet\n}", {"a"}, 1, "{ // none yet\n  \"a\": 1\n}"},
      {"{\"a\":{}}", {"a", "b"}, 1, "{\"a\":{\"b\":1}}"},
      {"{\"a\": 1, \"b\": 2}", {"a"}, nullptr, "{\"b\": 2}"},
      {"{\"a\": 1}", {"a"}, nullptr, "{}"},
      {"{\r\n\t\"a\": 1,\r\n}\r\n",
       {"b", "c"},
       2,
       "{\r\n\t\"a\": 1,\r\n\t\"b\": {\r\n\t\t\"c\": 2\r\n\t},\r\n}\r\n"},
      {"{\r\n\t\"a\": 1,\r\n\t\"b\": 2,\r\n}\r\n", {"b"}, nullptr, "{\r\n\t\"a\": 1,\r\n}\r\n"},
      {"{\r\n\t\"a\": 1 // one\r\n}\r\n",
       {"b"},
       2,
       "{\r\n\t\"a\": 1, // one\r\n\t\"b\": 2\r\n}\r\n"},
      {"{\n  \"a\": 1, \"a\": 2\n}", {"a"}, nullptr, "{}"},
      {"{\"a\": 1, \"a\": 2}", {"a"}, 3, "{\"a\": 1, \"a\": 3}"},
      {"[\n  1, // one\n  3\n]", {}, json::Array{0, 1, 2, 3}, "[\n  0,\n  1, // one\n  2,\n  3\n]"},
      {"{\"a\": [1, 2, 3]}", {"a"}, json::Array{2, 3, 1}, "{\"a\": [2, 3, 1]}"},
  };
  for (const auto& [before, path, value, after] : cases) {
    Document document(before);
    if (value.is_null())
      document.remove(path);
    else
      document.set(path, value);
    EXPECT_EQ(document.text(), after);
  }
  // The 1 on the way is no object and must not be overwritten.
  EXPECT_THROW(Document("{\"a\": 1}").set({"a", "b"}, 1), std::runtime_error);
}

// Names are the numbers from 0 on, so none repeats and none equals the `new` that the test adds.
// `level` falls with each nested object and so ends the recursion.
std::string object(Chance& chance, int level) {
  // The line comment ends in a line feed, or it would swallow what is added next.
  const char* const gaps[] = {"", " ", "\n", "\n  ", "\r\n\t", " // it's {\n", " /* , } */ ", "\n\n"};
  const char* const values[] = {"1.0", "true", "null", R"("a")", R"("//\"")", R"("\u00e9 }")", "[]", "{}", "[1, 2,]", "[{}]"};
  std::string text = "{" + chance.one_of(gaps);
  const std::size_t members = chance.below(4);
  for (std::size_t i = 0; i < members; ++i) {
    text += "\"" + std::to_string(i) + "\"" + chance.one_of(gaps) + ":" + chance.one_of(gaps);
    text += level > 0 && chance.below(3) == 0 ? object(chance, level - 1) : chance.one_of(values);
    text += chance.one_of(gaps);
    if (i + 1 < members || chance.below(3) == 0) text += "," + chance.one_of(gaps);
  }
  return text + "}";
}

TEST(JsoncTest, WhateverPeopleWroteStays) {
  Chance chance;
  for (int i = 0; i < 2000; ++i) {
    const std::string text = object(chance, 2) + (chance.below(2) ? "\n" : "");
    SCOPED_TRACE(text);
    Document document(text);
    const json::Value before = document.value();
    const Path path = chance.below(2) ? Path{"new"} : Path{"new", "orvane"};
    const json::Value value = {{"url", "u"}, {"list", {1, 2}}};
    document.set(path, value);
    EXPECT_TRUE(holds_all_of(document.text(), text)) << document.text();
    const std::string once = document.text();
    // Setting what is already there finds no difference, so not even a blank may change.
    document.set(path, value);
    EXPECT_EQ(document.text(), once);
    // This removes the whole addition for either path. The document keeps text and value side by
    // side, so both are compared with the old value.
    document.remove({"new"});
    EXPECT_EQ(document.value(), before) << document.text();
    EXPECT_EQ(parse(document.text()), before);
  }
}

}  // namespace
}  // namespace orvane::jsonc
