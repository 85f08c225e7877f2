/*
 * Checks which places a policy covers and which message each bad list produces. The faults are
 * read through a helper that builds a policy only to see whether it throws, and gives the text of
 * the exception, or an empty string if the list was accepted.
 */
#include "core/capture/ignore_policy.h"

#include <gtest/gtest.h>

namespace orvane::capture {
namespace {

std::string fault(const std::vector<std::string>& entries,
                  std::string_view directory = "/home/u/repo", std::string_view home = "/home/u") {
  try {
    IgnorePolicy(entries, directory, home);
    return {};
  } catch (const IgnorePathError& error) {
    return error.what();
  }
}

TEST(IgnorePolicyTest, EntriesCoverWhatTheyNameAndAllBelow) {
  // "/keys" stands for two places, the blanks of " odd " belong to its name, and the other
  // relative entries hold only from the checkout's root.
  const IgnorePolicy policy({"secret/", "**/*.pem", "~/.aws", "/etc/ssl/**", "/keys", " odd "},
                            "/home/u/repo", "/home/u");
  EXPECT_EQ(policy.state(), PolicyState::active);
  // Shared by all calls below, each of which may lower it. If it ran out, covers() would say true
  // and the negative cases would fail.
  std::size_t steps = 1'000'000;
  for (const char* place : {"/home/u/repo/secret/a/b", "/home/u/repo/tls.pem",
                            "/home/u/repo/x/tls.pem", "/home/u/.aws/credentials", "/etc/ssl/key",
                            "/keys", "/home/u/repo/keys/a", "/home/u/repo/ odd "})
    EXPECT_TRUE(policy.covers(place, steps)) << place;
  // Near misses: a folder of the same name further down, a longer name with the same beginning,
  // and a matching file outside the checkout.
  for (const char* place : {"/home/u/repo", "/home/u/repo/src/secret", "/etc/sslx", "/tmp/tls.pem"})
    EXPECT_FALSE(policy.covers(place, steps)) << place;
  EXPECT_EQ(IgnorePolicy({}, "/r", "").state(), PolicyState::inactive);
}

TEST(IgnorePolicyTest, ABadEntryIsNamedWithItsFault) {
  const std::string quoted = "ignore_paths entry ";
  const std::pair<std::string, std::string> cases[] = {
      {"   ", "is empty"},
      {std::string(1025, 'a'), "is longer than 1024 characters"},
      {"${HOME}/x", "contains a shell-style variable expansion (${...})"},
      {"$HOME/x", "contains an unsupported glob character (one of ! { } [ ] ( ) | ^ $ %)"},
      {"a/***", "contains three or more consecutive '*'"},
      {"a\\..\\b", "contains a '..' path segment"},
      {"~x", "starts with '~' but not '~/' (only home-relative '~/...' is supported)"},
      {"C:foo", "is drive-relative (e.g. 'C:foo' without a path separator)"},
  };
  // "fine" goes first to show that the faulty entry is found behind a good one. The quote before
  // the reason closes the quoted entry.
  for (const auto& [entry, why] : cases)
    EXPECT_TRUE(fault({"fine", entry}).ends_with("\" " + why)) << fault({entry});
  // The message doubles each backslash of the entry.
  EXPECT_EQ(fault({"a\\..\\b"}), quoted + R"("a\\..\\b" contains a '..' path segment)");
  EXPECT_EQ(
      fault({"/etc/x"}, "C:/repo"),
      quoted +
          "\"/etc/x\" is a POSIX absolute path in a Windows repository; spell it relative to the "
          "marker or with a drive (C:/...)");

  // 128 is the last size accepted. At 129 the count is reported although every "***" is a fault
  // too, since the size is checked first.
  EXPECT_EQ(fault(std::vector<std::string>(128, "a")), "");
  EXPECT_EQ(fault(std::vector<std::string>(129, "***")),
            "`ignore_paths` has more than 128 entries");
  EXPECT_EQ(fault({"a"}, "repo"), "the repository path could not be normalized");
  EXPECT_EQ(fault({"~/a"}, "/r", ""),
            "a pattern starts with '~/' but no home directory is available to expand it");
}

}  // namespace
}  // namespace orvane::capture
