/*
 * Checks how tables of fields drive the reading, writing, layering and describing of records as
 * JSON. The small types here hand out static tables, names or variants, and the tests send texts
 * through from_json, from_query, lay_over, to_json and the schema calls. Results are mostly
 * compared as whole texts, so the order of fields in a table, the defaults in the structs and the
 * wording of errors are all held fixed.
 */
#include "base/record.h"

#include <gtest/gtest.h>

#include "base/exact_source.h"

namespace orvane::record {
namespace {

enum class Signal { helpful, stale };
// "old" is a second name for stale: it is read and listed in errors, but writing and the schema
// use "stale".
const Names& names_of(Signal) {
  static const Names names("Signal", {{Signal::helpful, "helpful"}, {Signal::stale, "stale", {"old"}}});
  return names;
}

struct Source_ {
  std::string path;
  static const Table& table() {
    static const auto table = Table::of<Source_>("Source", {required<&Source_::path>("path")});
    return table;
  }
};

struct Query {
  std::string query;
  std::optional<std::string> project;
  // The initializers are the defaults: an absent limit reads as 20, and the schema shows the same
  // 20.
  std::uint64_t limit = 20;
  // Written as 0.1, not with the digits that a float gains when widened to double.
  float weight = 0.1f;
  std::vector<Source_> sources;
  std::optional<Signal> signal;
  static const Table& table() {
    // The order here is the order of writing. A field marked left_out is skipped when it is empty,
    // while project, without the mark, is written as null.
    static const auto table = Table::of<Query>("Query", {
        required<&Query::query>("query").alias("q").says("What to look for."),
        optional<&Query::project>("project"),
        defaulted<&Query::limit>("limit").count(),
        defaulted<&Query::weight>("weight"),
        defaulted<&Query::sources>("sources").left_out(),
        optional<&Query::signal>("signal").left_out(),
    });
    return table;
  }
};

TEST(RecordTest, ReadsWhatItWrites) {
  // Members stand in the order of the table and none is empty and left out, so the text must come
  // back byte for byte.
  const std::string text =
      R"({"query":"a","project":null,"limit":5,"weight":0.1,"sources":[{"path":"x.md"}],"signal":"stale"})";
  EXPECT_EQ(json::write(to_json(from_json<Query>(json::parse(text)))), text);
  // Reads query by its alias, passes over the unknown member and takes "old" as stale.
  const Query query = from_json<Query>(json::parse(R"({"q":"a","unknown":1,"signal":"old"})"));
  EXPECT_EQ(query.limit, 20u);
  // The empty sources are gone from the text, while limit and weight appear with their defaults.
  EXPECT_EQ(json::write(to_json(query)),
            R"({"query":"a","project":null,"limit":20,"weight":0.1,"signal":"stale"})");
}

TEST(RecordTest, SaysExactlyWhatDoesNotFit) {
  // The third column is the path to the value at fault, empty for the record itself. A wrong limit
  // is reported although query is missing too, so values are checked before absence is. A default
  // stands in for an absent limit but not for null, and 20.0 is no integer. A duplicate is named
  // by the field's main name, also when one of the two came as `q`.
  const struct { const char *text, *message, *where; } cases[] = {
      {"{}", "missing field `query`", ""},
      {"[]", "invalid type: sequence, expected struct Query", ""},
      {R"({"query":null})", "invalid type: null, expected a string", "query"},
      {R"({"query":"a","q":"b"})", "duplicate field `query`", ""},
      {R"({"limit":-1})", "invalid value: integer `-1`, expected usize", "limit"},
      {R"({"limit":20.0})", "invalid type: floating point `20.0`, expected usize", "limit"},
      {R"({"limit":null})", "invalid type: null, expected usize", "limit"},
      {R"({"signal":"Stale"})", "unknown variant `Stale`, expected one of `helpful`, `old`, `stale`",
       "signal"},
      {R"({"signal":{"stale":1}})", "invalid type: integer `1`, expected unit", "signal"},
      {R"({"sources":[{"path":"a"},{}]})", "missing field `path`", "sources[1]"},
      {R"({"sources":"a"})", "invalid type: string \"a\", expected a sequence", "sources"},
  };
  for (const auto& [text, message, where] : cases) {
    try {
      from_json<Query>(json::parse(text));
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_STREQ(error.what(), message) << text;
      EXPECT_EQ(error.where(), where) << text;
    }
  }
}

TEST(RecordTest, NamesNoMoreOfALongValueThanTellsWhichItWas) {
  // Doubled braces are fmt's escape for single ones; the inner {} takes the 100,000 letters. The
  // first text fails as a string in place of a sequence, the second as an unknown variant.
  for (const char* text : {R"({{"sources":"{}"}})", R"({{"signal":"{}"}})"}) {
    try {
      from_json<Query>(json::parse(fmt::format(fmt::runtime(text), std::string(100'000, 'a'))));
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_LT(std::strlen(error.what()), 150u);
    }
  }
}

TEST(RecordTest, TextsOfAQueryStringBecomeValues) {
  // With Source::texts the type of the field decides: "5" stays a text for query and becomes the
  // number 5 for limit, while "5x" is refused.
  const json::Value values = {{"query", "5"}, {"limit", "5"}};
  EXPECT_EQ(from_json<Query>(values, Source::texts).limit, 5u);
  EXPECT_THROW(from_json<Query>({{"query", "5"}, {"limit", "5x"}}, Source::texts), Error);

  // A member that the table doesn't know may come twice, but a known one may not. The plus sign
  // becomes a space and %21 an exclamation mark.
  EXPECT_EQ(from_query<Query>("odd=1&query=a+b%21&odd=2").query, "a b!");
  EXPECT_THROW(from_query<Query>("query=a&query=a"), Error);
}

struct Settings {
  std::vector<std::string> hosts = {"localhost"};
  std::map<std::string, Source_> profiles;
  std::optional<std::uint64_t> limit;
  std::string token;
  static const Table& table() {
    // hosts also takes one text with commas. The marks for secrets change what errors say, not
    // what is written: the token still appears in to_json.
    static const auto table = Table::of<Settings>("Settings", {
        defaulted<&Settings::hosts>("hosts").also_as(comma_text),
        defaulted<&Settings::profiles>("profiles").holds_secrets(),
        optional<&Settings::limit>("limit"),
        defaulted<&Settings::token>("token").holds_secrets(),
    });
    return table;
  }
};

TEST(RecordTest, LayersLieOverEachOther) {
  Settings settings;
  // The list replaces the default "localhost" instead of growing it, and "a, b,," gives just a and
  // b: blanks are trimmed and empty parts dropped.
  lay_over(settings, json::parse(R"({"hosts":"a, b,,","profiles":{"x":{"path":"1"},"y":{"path":"1"}},"limit":5})"),
           Source::json);
  EXPECT_EQ(settings.hosts, (std::vector<std::string>{"a", "b"}));
  // Texts from the environment may hold lists and tables: "[c]" becomes a list of one and "{path =
  // 2}" a record whose path is the text "2". For the string token "[3]" stays as it is, and a
  // blank limit clears the 5. Maps merge by key, so x survives while y is replaced.
  lay_over(settings, {{"hosts", "[c]"}, {"profiles", {{"y", "{path = 2}"}}}, {"limit", " "}, {"token", "[3]"}},
           Source::environment);
  EXPECT_EQ(json::write(to_json(settings)),
            R"({"hosts":["c"],"profiles":{"x":{"path":"1"},"y":{"path":"2"}},"limit":null,"token":"[3]"})");
}

TEST(RecordTest, KeepsSecretsToItself) {
  // What was found is left out of the message; what was expected and the path remain. The first
  // value contains ", expected " itself, so a message merely cut at those words could still show a
  // part of it. The mark on profiles reaches down to the path inside each entry.
  const struct { const char *text, *message, *where; } cases[] = {
      {R"({"token":["a, expected b"]})", "invalid value, expected a string", "token"},
      {R"({"profiles":{"x":{"path":12}}})", "invalid value, expected a string", "profiles.x.path"},
      {R"({"profiles":"secret"})", "invalid value, expected a map", "profiles"},
  };
  for (const auto& [text, message, where] : cases) {
    try {
      from_json<Settings>(json::parse(text));
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_STREQ(error.what(), message) << text;
      EXPECT_EQ(error.where(), where) << text;
    }
  }
}

struct Stop {
  static const Table& table() {
    // The table's name, "stop", is also the value of `op` that selects this record.
    static const auto table = Table::of<Stop>("stop", {});
    return table;
  }
};
struct Go {
  std::string to;
  std::optional<Signal> signal;
  static const Table& table() {
    static const auto table =
        Table::of<Go>("go", {required<&Go::to>("to"), optional<&Go::signal>("signal")});
    return table;
  }
};
using Order = std::variant<Stop, Go>;
const Variants& variants_of(const Order&) {
  static const auto variants = Variants::of<Stop, Go>("Order", "op");
  return variants;
}

TEST(RecordTest, AMemberTellsRecordsApart) {
  // The member `op` needn't come first to be found, but it is written first.
  const Order order = from_json<Order>(json::parse(R"({"to":"x","op":"go","other":1})"));
  EXPECT_EQ(json::write(to_json(order)), R"({"op":"go","to":"x","signal":null})");

  const struct { const char *text, *message; } cases[] = {
      {"{}", "missing field `op`"},
      {"[]", "invalid type: sequence, expected internally tagged enum Order"},
      {R"({"op":1})", "invalid type: integer `1`, expected variant identifier"},
      {R"({"op":"Go"})", "unknown variant `Go`, expected `stop` or `go`"},
      {R"({"op":"go"})", "missing field `to`"},
  };
  for (const auto& [text, message] : cases) {
    try {
      from_json<Order>(json::parse(text));
      ADD_FAILURE() << text;
    } catch (const Error& error) {
      EXPECT_STREQ(error.what(), message);
    }
  }

  // Whatever changes something takes no member that it doesn't know. The one that tells records apart is known.
  const auto give = [](const char* text) { return from_json<std::vector<Order>>(json::parse(text), exact); };
  // With `exact` unknown members are refused, yet `op`, which is in neither table, must still
  // pass.
  EXPECT_EQ(give(R"([{"op":"go","to":"x"},{"op":"stop"}])").size(), 2u);
  try {
    // Names are compared with their case, so `Signal` isn't `signal`. The path gives the place in
    // the list, counted from 0.
    give(R"([{"op":"stop"},{"op":"go","to":"x","Signal":"stale"}])");
    ADD_FAILURE();
  } catch (const Error& error) {
    EXPECT_STREQ(error.what(), "unknown field `Signal`, expected `to` or `signal`");
    EXPECT_EQ(error.where(), "[1]");
  }

  Definitions definitions;
  // Only what the call adds to the definitions is checked: Order and the Signal it refers to,
  // while Stop and Go stand inline under oneOf.
  type_of<Order>().schema(definitions);
  EXPECT_EQ(json::write(definitions),
            R"({"Order":{"oneOf":[)"
            R"({"type":"object","properties":{"op":{"type":"string","const":"stop"}},"required":["op"]},)"
            R"({"type":"object","properties":{"to":{"type":"string"},)"
            R"("signal":{"anyOf":[{"$ref":"#/$defs/Signal"},{"type":"null"}],"default":null},)"
            R"("op":{"type":"string","const":"go"}},"required":["to","op"]}]},)"
            R"("Signal":{"type":"string","enum":["helpful","stale"]}})");
}

TEST(RecordTest, DescribesItself) {
  // Aliases don't show, and only query is required. A plain type takes null into its list of
  // types, but a reference needs anyOf for it. Source and Signal go under $defs, while Query
  // itself is the root.
  EXPECT_EQ(json::write(schema_of<Query>()),
            R"({"type":"object","properties":{)"
            R"("query":{"type":"string","description":"What to look for."},)"
            R"("project":{"type":["string","null"],"default":null},)"
            R"("limit":{"type":"integer","format":"uint","minimum":0,"default":20},)"
            R"("weight":{"type":"number","format":"float","default":0.1},)"
            R"("sources":{"type":"array","items":{"$ref":"#/$defs/Source"},"default":[]},)"
            R"("signal":{"anyOf":[{"$ref":"#/$defs/Signal"},{"type":"null"}],"default":null}},)"
            R"("required":["query"],"title":"Query",)"
            R"("$schema":"https://json-schema.org/draft/2020-12/schema","$defs":{)"
            R"("Source":{"type":"object","properties":{"path":{"type":"string"}},"required":["path"]},)"
            R"("Signal":{"type":"string","enum":["helpful","stale"]}}})");
}

}  // namespace
}  // namespace orvane::record
