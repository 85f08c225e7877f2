/*
 * Round trips archives through Writer and Reader, and has Python's tarfile make the foreign and
 * the bad ones. The fixture's helpers make archives in the test's directory and turn a failed
 * reading into text that the tests compare. Every call of made_by_python numbers its archives from
 * 0 again, so a second call in the same test writes over the first ones.
 */
#include "base/archive.h"

#include <gmock/gmock.h>

#include "base/child_process.h"
#include "base/error.h"
#include "base/files.h"
#include "base/test_directory.h"

namespace orvane::archive {
namespace {

namespace fs = std::filesystem;
using testing::HasSubstr;

class ArchiveTest : public testing::Test {
 protected:
  fs::path path(const std::string& name) const { return directory_.path() / name; }

  // Others make archives too. Each line of Python makes one, named by its number, by what it does
  // with `t`.
  fs::path made_by_python(const std::vector<std::string>& lines) const {
    std::vector<std::string> command = {
        "python3", "-c",
        "import io, sys, tarfile\n"
        "def add(name, content=b'', **members):\n"
        "  i = tarfile.TarInfo(name); i.size = len(content)\n"
        "  for k, v in members.items(): setattr(i, k, v)\n"
        "  t.addfile(i, io.BytesIO(content))\n"
        "for number, line in enumerate(sys.argv[1:]):\n"
        "  t = tarfile.open(str(number), 'w:gz', format=tarfile.PAX_FORMAT)\n"
        "  exec(line)\n"
        "  t.close()\n"};
    // Each line is an argument of its own, so it needs no quoting.
    command.insert(command.end(), lines.begin(), lines.end());
    // The names 0, 1 and so on are relative, so Python has to run in the test's directory.
    const Finished python = run_program(command, {.directory = path("")});
    EXPECT_EQ(python.status, 0) << python.errors;
    return path("0");
  }

  // Empty when the archive was read to its end, else the text of the exception. The Reader is made
  // inside the `try` as well, so a failure to open counts too.
  std::string refusal(const fs::path& archive, const Limits& limits = {}) const {
    try {
      Reader reader(archive, limits);
      while (reader.next()) {
      }
      return {};
    } catch (const std::exception& error) {
      return describe(error);
    }
  }

 private:
  const TestDirectory directory_;
};

TEST_F(ArchiveTest, WhatIsWrittenComesBack) {
  // 164 bytes, more than the 100 that the name field of a tar header holds, with letters beyond
  // ASCII and a backslash.
  const std::string long_name = "wiki/" + std::string(150, 'n') + "/é\\ü.md";
  const std::string much(200'000, 'x');
  files::replace(path("source"), much);
  for (const char* name : {"a.tgz", "b.tgz"}) {
    Writer writer(path(name));
    writer.add_directory("wiki", fs::perms(0755));
    writer.add(long_name, "page", fs::perms(0640));
    writer.add_file("db/memory", path("source"));
    writer.add("empty", "");
    writer.finish();
  }
  EXPECT_EQ(files::read(path("a.tgz")), files::read(path("b.tgz")));
  EXPECT_EQ(fs::status(path("a.tgz")).permissions(), fs::perms(0600));
  // Without the literal style tar would show the backslash as two.
  EXPECT_EQ(run_program({"tar", "tzf", path("a.tgz"), "--quoting-style=literal"}).output,
            "wiki/\n" + long_name + "\ndb/memory\nempty\n");

  Reader reader(path("a.tgz"));
  EXPECT_TRUE(reader.next()->is_directory);
  const auto page = reader.next();
  EXPECT_EQ(page->name, long_name);
  EXPECT_EQ(page->mode, fs::perms(0640));
  EXPECT_EQ(reader.read(), "page");
  EXPECT_EQ(reader.next()->size, much.size());
  reader.unpack(path("out"));
  EXPECT_EQ(files::read(path("out") / "db" / "memory"), much);
  // Passes over the empty member; the call after it has to find the end.
  reader.next();
  EXPECT_EQ(reader.next(), std::nullopt);
}

TEST_F(ArchiveTest, ArchivesOfOthersAreReadToo) {
  Reader reader(made_by_python(
      {"add('./', type=tarfile.DIRTYPE); add('./é' + 120 * 'x', b'1'); add('b', b'2')"}));
  // In the archive this name has 124 bytes with its "./", which must be gone here. The entry for
  // "./" itself is passed over.
  EXPECT_EQ(reader.next()->name, "é" + std::string(120, 'x'));
  EXPECT_EQ(reader.next()->name, "b");
  EXPECT_EQ(reader.next(), std::nullopt);
}

TEST_F(ArchiveTest, NothingLeadsOutOrGrowsWithoutEnd) {
  // With a limit of 3 for all, two members of 2 bytes fail only together. In the last case the
  // first 1024 of the 1,200,000 zero bytes are the end marker, so at least 1,198,976 follow it.
  const struct {
    std::string lines, refusal;
    Limits limits{};
  } cases[] = {
      {"add('../x')", "backup contains unsafe path: ../x"},
      {"add('/etc/x')", "backup contains unsafe path: /etc/x"},
      {"add('wiki/../../x')", "backup contains unsafe path: wiki/../../x"},
      {"add('.')", "backup contains unsafe path: ."},
      {"add('a', type=tarfile.SYMTYPE, linkname='/etc')",
       "backup contains unsupported link entry: a"},
      {"add('b'); add('a', type=tarfile.LNKTYPE, linkname='b')",
       "backup contains unsupported link entry: a"},
      {"add('a', type=tarfile.FIFOTYPE)", "backup contains unsupported entry type: a"},
      {"add('a'); add('b')", "backup contains more than 1 entries", {.members = 1}},
      {"add('a', b'123')", "backup entry a exceeds the 2 byte limit", {.one_member = 2}},
      {"add('a', b'12'); add('b', b'12')",
       "backup expands beyond the 3 byte limit",
       {.all_members = 3}},
      {"t.fileobj.write(bytes(1200000)); t.offset = 0",
       "backup has more than 1048576 bytes after the tar end marker"},
  };
  std::vector<std::string> lines;
  for (const auto& each : cases) lines.push_back(each.lines);
  made_by_python(lines);
  int number = 0;
  for (const auto& each : cases) {
    Limits limits = each.limits;
    limits.noun = "backup";
    EXPECT_THAT(refusal(path(std::to_string(number++)), limits), HasSubstr(each.refusal));
  }
  // Two members of one name: the first is unpacked, and the second must not replace it.
  Reader reader(made_by_python({"add('a', b'1'); add('a', b'2')"}));
  reader.next();
  reader.unpack(path("out"));
  reader.next();
  EXPECT_THROW(reader.unpack(path("out")), Error);
}

TEST_F(ArchiveTest, DamageIsFound) {
  const std::string whole = files::read(made_by_python({"add('a', bytes(range(256)) * 1000)"}));
  // The undamaged archive passes, so what is refused below is refused for its damage.
  EXPECT_EQ(refusal(path("0")), "");
  std::string changed = whole;
  // A gzip file ends with four bytes of CRC-32 and four of length, so the eighth from the end
  // belongs to the CRC.
  changed[changed.size() - 8] ^= 1;  // in the checksum
  for (const std::string& content :
       {changed, whole.substr(0, whole.size() - 4), whole.substr(0, whole.size() / 2),
        std::string("<html>"), std::string()}) {
    files::replace(path("damaged"), content);
    EXPECT_NE(refusal(path("damaged")), "") << content.size();
  }
}

TEST_F(ArchiveTest, AnUnfinishedOneGoesAndNoneIsReplaced) {
  { Writer(path("a.tgz")).add("a", "1"); }
  EXPECT_FALSE(fs::exists(path("a.tgz")));
  files::replace(path("a.tgz"), "mine");
  EXPECT_THROW(Writer(path("a.tgz")), std::system_error);
  EXPECT_EQ(files::read(path("a.tgz")), "mine");
}

}  // namespace
}  // namespace orvane::archive
