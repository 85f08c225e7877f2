/*
 * Tests what parse_arguments stores and what it refuses, using a made-up command, and what
 * misspelt proposes. read puts the required words in front of those under test and returns the
 * filled record. refusal passes its words on unchanged and returns the untranslated text of the
 * error, so its cases also show which required arguments are missing.
 */
#include "cli/line/command_line.h"

#include <gmock/gmock.h>

#include "cli/line/invocation.h"
#include "cli/line/misspelt.h"

namespace orvane::cli {
namespace {

// The defaults tell whether an argument was written: small is still 7 when nothing has set it.
struct Args {
  std::string place;
  std::vector<std::string> rest;
  std::uint16_t small = 7;
  std::int64_t any = 0;
  double share = 0;
  std::optional<Uuid> id;
  std::vector<std::string> names;
  std::optional<std::string> jail;
  std::string key;
  std::string from, page;
  std::string url, model;
  bool local = false;
};
int run(const Args&, Invocation&) {
  return 0;
}

const Command& command() {
  // Static, because the paths in the tests hold pointers to it. Its relations are what the
  // refusals rest on: from or page, url unless local, model only with url, and jail never beside
  // small.
  static const Command command =
      Command::of<Args>("try", run,
                        {
                            positional<&Args::place>("place"),
                            positional<&Args::rest>("rest").rest(),
                            option<&Args::small>("small").between(1, 500).from("SMALL"),
                            option<&Args::any>("any").at_least(1),
                            option<&Args::share>("share"),
                            option<&Args::id>("id"),
                            option<&Args::names>("names").shown_alias("--who").split_at_commas(),
                            option<&Args::jail>("jail").optional_value().excludes({"small"}),
                            option<&Args::key>("key").secret(),
                            option<&Args::from>("from").or_else("page"),
                            option<&Args::page>("page"),
                            option<&Args::url>("url").required_unless("local"),
                            option<&Args::model>("model").only_with("url"),
                            flag<&Args::local>("local"),
                        });
  return command;
}

// The least that passes the final check: `--from` satisfies the choice between from and page, and
// `--local` makes `--url` unnecessary.
const std::vector<std::string> needed = {"--from", "x", "--local"};

Args read(std::vector<std::string> words, const ProcessEnv& env = {}) {
  // They go in front because behind a positional they would be swallowed by the rest.
  words.insert(words.begin(), needed.begin(), needed.end());
  const Parsed parsed = parse_arguments({&command()}, words, env);
  // Copies the record before `parsed` goes and releases it. The cast must name the type given to
  // Command::of.
  return *static_cast<const Args*>(std::get<CommandLine>(parsed).arguments.get());
}

std::string refusal(const std::vector<std::string>& words) {
  try {
    parse_arguments({&command()}, words, {});
    // Equals none of the expected messages, so words that are wrongly accepted fail the test.
    return "taken";
  } catch (const UsageError& error) {
    return error.what();
  }
}

TEST(CommandLineTest, Values) {
  // An optional value counts only behind '=', so `here` becomes the place and jail is present but
  // empty.
  EXPECT_EQ(read({"--jail", "here"}).jail, "");
  EXPECT_EQ(read({"--jail", "here"}).place, "here");
  EXPECT_EQ(read({"--jail=ssh,gpu"}).jail, "ssh,gpu");
  // Both spellings add to the same list: two items from `a,b`, then one empty item.
  EXPECT_THAT(read({"--names", "a,b", "--who", ""}).names, testing::ElementsAre("a", "b", ""));
  // Braces, capitals and missing hyphens are accepted, and text() gives the usual form.
  EXPECT_EQ(read({"--id", "{0192F3C4000070008000000000000001}"}).id->text(),
            "0192f3c4-0000-7000-8000-000000000001");
  // No letter follows the dashes in these, so they are values and not options.
  for (const char* text : {"- item", "-5", "---", "-"}) EXPECT_EQ(read({"--key", text}).key, text);
  EXPECT_EQ(read({"--key=--local"}).key, "--local");
  // Behind the agent's name all is the agent's, the program's own options too.
  EXPECT_THAT(read({"--small", "3", "agent", "--small", "4", "--config", "x", "--help", "--"}).rest,
              testing::ElementsAre("--small", "4", "--config", "x", "--help", "--"));
  // A variable gives way to what was typed.
  EXPECT_EQ(read({}, {{"SMALL", "3"}}).small, 3);
  // 0 lies outside 1..500 and would be refused if it were read. Since `--jail` excludes small, the
  // variable is skipped and the default stays.
  EXPECT_EQ(read({"--jail"}, {{"SMALL", "0"}}).small, 7);
}

TEST(CommandLineTest, Refusals) {
  const std::string invalid = "cli-parse-invalid-value: ",
                    missing = "cli-parse-required-argument: ";
  const std::string conflict = "cli-parse-conflicting-arguments: ";
  // The first fault ends the reading, so a bad value is reported without the missing `--from` and
  // `--url`. Only words that can all be read get as far as clashes, and then gaps.
  const struct {
    std::vector<std::string> words;
    std::string message;
  } cases[] = {
      {{"--small", "501"}, invalid + "--small <SMALL>; 501; 501 is not in 1..=500"},
      {{"--small", "70000"}, invalid + "--small <SMALL>; 70000; 70000 is not in 1..=500"},
      {{"--small", ""}, invalid + "--small <SMALL>; cannot parse integer from empty string"},
      {{"--any", "0"}, invalid + "--any <ANY>; 0; 0 is not in 1..9223372036854775807"},
      {{"--any", "99999999999999999999"},
       invalid + "--any <ANY>; 99999999999999999999; number too large to fit in target type"},
      {{"--share", "nan"}, invalid + "--share <SHARE>; nan; invalid float literal"},
      {{"--id", "123"},
       invalid +
           "--id <ID>; 123; invalid uuid: expected 32 hexadecimal digits, with or without hyphens"},
      {{"--key", "--locale"}, "cli-parse-value-count: --key <KEY>"},
      {{"--names", "a", "-x"}, "cli-parse-unknown-argument: -x"},
      {{}, missing + "--from <FROM> | --page <PAGE>; --url <URL>"},
      {{"--page", "p", "--model", "m", "--local"}, missing + "--url <URL>"},
      {{"--page", "p", "--from", "f"}, conflict + "--page <PAGE>; --from <FROM>"},
      {{"--jail", "--small", "3"}, conflict + "--jail[=<JAIL>]; --small <SMALL>"},
  };
  for (const auto& [words, message] : cases) EXPECT_EQ(refusal(words), message);
}

// `orvane show -c`: without a name, the first word that is none of ours begins the rest.
TEST(CommandLineTest, RestWithoutAPlaceBeforeIt) {
  // The first `--local` is a known option and is read as the flag. `-c` is unknown and begins the
  // rest, which then takes the second `--local` too.
  const Command show = Command::of<Args>("try", run, {positional<&Args::rest>("rest").rest(), flag<&Args::local>("local")});
  const Parsed parsed = parse_arguments({&show}, {"--local", "-c", "--local"}, {});
  const Args& args = *static_cast<const Args*>(std::get<CommandLine>(parsed).arguments.get());
  EXPECT_TRUE(args.local);
  EXPECT_THAT(args.rest, testing::ElementsAre("-c", "--local"));
}

TEST(CommandLineTest, ProposesWhatWasMeant) {
  // An empty answer means that nothing is close enough, as for `frobnicate` and the single letter
  // `x`.
  const std::vector<std::string> names = {"status", "setup", "search", "server", "--limit", "add"};
  const std::pair<const char*, const char*> cases[] = {{"stat", "status"}, {"serach", "search"}, {"--limt", "--limit"},
                                                       {"ad", "add"},      {"frobnicate", ""},   {"x", ""}};
  for (const auto& [word, meant] : cases) EXPECT_EQ(misspelt(word, names), meant) << word;
}

}  // namespace
}  // namespace orvane::cli
