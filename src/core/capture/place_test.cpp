/*
 * Tables of cases pin down how written paths become places, which patterns meet which places, how
 * braces expand and where a search begins. Several rows keep one rule: a text that cannot be
 * settled widens to a wildcard, to unknown_text or to a yes, so that nothing it might mean is
 * missed. The tests share no state, and each table is run by a loop in its own test.
 */
#include "core/capture/place.h"

#include <gmock/gmock.h>

#include "core/capture/braces.h"
#include "core/capture/place_pattern.h"

namespace orvane::capture {
namespace {

using testing::ElementsAre;

TEST(PlaceTest, OnePlaceHasOneText) {
  struct Case {
    const char* directory;
    std::string path;
    std::vector<std::string> places;
  };
  // An empty list means that no place comes out, as for a blank path or one of 4097 characters. A
  // directory with a drive letter brings Windows rules: places are in lower case, and "/c/x"
  // yields both "c:/x" and "d:/c/x". Their order counts, because whole vectors are compared.
  const Case cases[] = {
      {"/r/src", "a.h", {"/r/src/a.h"}},
      {"/r/src", "./x//../../b/", {"/r/b"}},
      {"/r", "/a/../../b", {"/b"}},
      {"/r", "//etc/passwd", {"/etc/passwd"}},
      {"/", "..", {"/"}},
      {"/r", " \t", {}},
      {"/r", std::string(4097, 'a'), {}},

      {"/r", "*/../a", {"/r/a"}},
      {"/r", "a/**/../b", {"/r/**/b"}},
      {"/r", "a/\x01/b", {"/**/b"}},
      {"/r", "a/x\x01.pem", {"/**.pem"}},
      {"/r", "/proc/self/cwd/a", {"/**/a"}},

      {"d:/repo", "src\\A.txt", {"d:/repo/src/a.txt"}},
      {"d:/repo", "/c/x", {"c:/x", "d:/c/x"}},
      {"d:/repo", "/cygdrive/e/y", {"e:/y", "d:/cygdrive/e/y"}},
      {"d:/repo", "/mnt/e/y", {"e:/y", "d:/mnt/e/y"}},
      {"d:/repo", "\\c\\x", {"d:/c/x"}},
      {"//srv/share/repo", "/docs", {"//srv/share/docs"}},
      {"d:/repo", "\\\\?\\C:\\x", {"c:/x"}},
      {"d:/repo", "\\\\?\\UNC\\srv\\share\\y", {"//srv/share/y"}},
      {"d:/repo", "//127.0.0.1/C$/Temp", {"c:/temp"}},
      {"d:/repo", "FileSystem::C:\\x", {"c:/x"}},
      {"d:/repo", "notes.txt:hidden:$DATA", {"d:/repo/notes.txt"}},
      {"d:/repo", "name. . ", {"d:/repo/name"}},
      {"d:/repo", "C:notes.txt", {}},
      {"d:/repo", "\\\\.\\pipe\\x", {}},
      {"d:/repo", "\\\\srv", {}},
  };
  for (const Case& c : cases) EXPECT_EQ(places_from(c.directory, c.path), c.places) << c.path;
  EXPECT_EQ(place_of("C:\\Users\\Ann\\..\\Bob"), "c:/users/bob");
  EXPECT_EQ(place_of("src"), std::nullopt);
}

TEST(PlaceTest, APatternMeetsEveryPlaceThatMayBeMeant) {
  struct Case {
    const char* pattern;
    const char* place;
    bool meets;
  };
  const Case cases[] = {
      {"/r/secret", "/r/secret", true},
      {"/r/secret", "/r/secret/a/b", true},
      {"/r/secret", "/r/secretary", false},
      {"/r/secret", "/r", false},
      {"/r/secret/**", "/r/secret", true},
      {"/", "/a", true},
      {"/r/*.log", "/r/a.log", true},
      {"/r/*.log", "/r/x/a.log", false},
      {"/r/**/*.log", "/r/a.log", true},
      {"/r/**/*.log", "/r/x/y/a.log", true},
      {"/r/**/*.log", "/r/a.log.txt", false},
      {"/r/a?c", "/r/aéc", true},
      {"/r/a?c", "/r/a/c", false},

      {"/r/secret", "/r/s*/key", true},
      {"/r/secret", "/r/src/*", false},
      {"/r/secret", "/r/**", true},
      {"/r/secret", "/**/key", true},
      {"/r/secret/key", "/r/secret/*.txt", false},
      {"/r/**/*.pem", "/r/src/*", true},
      {"/r/**/*.pem", "/r/src/*.cpp", false},
      {"/r/**/*.pem", "/r/src/*/main.cpp", false},
      {"/r/**/*.pem", "/r/*.pem/main.cpp", true},
      {"/r/private-*", "/r/*/main.cpp", true},
  };
  for (const Case& c : cases) {
    // Renewed for each case, because meets() takes its steps off this variable. A shared budget
    // could run out and turn later rows that expect false into true.
    std::size_t steps = 10'000;
    EXPECT_EQ(PlacePattern(c.pattern).meets(c.place, steps), c.meets)
        << c.pattern << ' ' << c.place;
  }
  // The same pair is false in the table above, so this yes comes from the budget alone.
  std::size_t few_steps = 10;
  EXPECT_TRUE(PlacePattern("/r/**/*.pem").meets("/r/src/*.cpp", few_steps)) << "in doubt, yes";
}

TEST(PlaceTest, BracesAreExpandedAsFarAsThatEnds) {
  EXPECT_THAT(expand_braces("a{b,{c,d}}e"), ElementsAre("abe", "ace", "ade"));
  EXPECT_THAT(expand_braces("{a}{,x}"), ElementsAre("{a}", "{a}x"));
  EXPECT_THAT(expand_braces("f{9..11}.c"), ElementsAre("f9.c", "f10.c", "f11.c"));
  for (const char* vague : {"f{a..c}.c", "f{01..10}.c", "f{3..1}.c", "f{1..100}.c"})
    EXPECT_THAT(expand_braces(vague), ElementsAre("f*.c")) << vague;
  const auto unknown = ElementsAre(std::string(1, unknown_text));
  // The literal is in two parts because "\x01b" would be read as the single character 0x1b.
  EXPECT_THAT(expand_braces("a{.../}b"), ElementsAre("a\x01"
                                                     "b"));
  // Seven pairs would make 2^7 = 128 texts; one unknown text stands for them, where a shortened
  // list would leave some out.
  EXPECT_THAT(expand_braces("{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}{a,b}"), unknown);
  EXPECT_THAT(expand_braces(std::string(5000, '{')), unknown);
}

TEST(PlaceTest, ASearchBeginsAtTheLastSureFolder) {
  const PlaceSearch search = search_for("/r/a*/b/c?");
  EXPECT_EQ(search.folder, "/r");
  EXPECT_THAT(search.names, ElementsAre("a*", "b", "c?"));
  EXPECT_TRUE(name_matches("abc", search.names[0]));
  EXPECT_FALSE(name_matches("bc", search.names[0]));
  // A root keeps its slash.
  EXPECT_EQ(search_for("/*").folder, "/");
  EXPECT_EQ(search_for("c:/*").folder, "c:/");
  EXPECT_EQ(search_for("/r/a").folder, "/r/a");
}

}  // namespace
}  // namespace orvane::capture
