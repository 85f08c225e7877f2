/*
 * Writes files with short, empty, very long and unfinished lines and checks which of them the line
 * reader returns and which it skips. It also checks that a huge file without line breaks comes to
 * an end.
 */
#include "cli/transcripts/lines.h"

#include <gmock/gmock.h>
#include <vector>

#include "base/test_directory.h"

namespace orvane::cli::transcripts {
namespace {

TEST(LinesTest, ComeWholeHoweverLongTheirNeighboursAre) {
  const TestDirectory directory;
  // The first spans several pieces of 1 MiB but is returned; the second is over the limit of 32
  // MiB and is only counted.
  const std::string picture(3'000'000, 'x'), film(33 * 1024 * 1024, 'y');
  files::replace(directory.path() / "a.jsonl", "one\n\n" + picture + "\n" + film + "\nlast\nunfinished");
  auto lines = Lines::open(directory.path() / "a.jsonl");
  std::vector<std::size_t> lengths;
  while (const auto line = lines->next()) lengths.push_back(line->size());
  EXPECT_THAT(lengths, testing::ElementsAre(3, 0, picture.size(), 4));
  EXPECT_EQ(lines->skipped(), 1);
  EXPECT_FALSE(Lines::open(directory.path()));

  const auto hole = directory.path() / "hole.jsonl";
  files::replace(hole, "one\n");
  // One TiB without a line break: the reader gives up once it has skipped more than 2 GiB.
  std::filesystem::resize_file(hole, std::uint64_t{1} << 40);
  auto endless = Lines::open(hole);
  EXPECT_EQ(endless->next(), "one");
  EXPECT_FALSE(endless->next());
}

}  // namespace
}  // namespace orvane::cli::transcripts
