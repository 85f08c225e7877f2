/*
 * Checks how checksum files and version tags are read, and that a fetch from a local HTTP server
 * leaves a program behind only if the release is complete and fits its checksum. FetchTest keeps
 * the archive and its checksum line as strings that the routes read at each request, so a test can
 * change what is published while the server runs. publish() sets both strings, and fault() fetches
 * and returns what went wrong.
 */
#include "cli/server/release.h"

#include <gtest/gtest.h>

#include "base/archive.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/http_server.h"
#include "base/test_directory.h"

namespace orvane::cli::release {
namespace {

namespace fs = std::filesystem;

TEST(Release, AChecksumBelongsToItsFile) {
  const std::string hash(64, 'a');
  // A bare hash will do. Comments, blank lines, CRLF, capitals and the asterisk before a name are
  // put up with, and what follows the first hash line is ignored.
  for (const std::string& text : {hash, "# sums\r\n\r\n" + std::string(64, 'A') + "  *x.tar.gz\r\n",
                                  hash + " x.tar.gz\nother"})
    EXPECT_EQ(read_checksum(text, "x.tar.gz"), hash) << text;
  // In turn: no hash line, the name of another file, 65 digits, and a letter that is no
  // hexadecimal digit.
  for (const std::string& text :
       {std::string(), hash + "  y.tar.gz", hash + "a", std::string(64, 'g')})
    EXPECT_THROW(read_checksum(text, "x.tar.gz"), std::runtime_error) << text;
}

TEST(Release, VersionsAndAddresses) {
  EXPECT_EQ(tag_of(" 2.4.0 "), "v2.4.0");
  EXPECT_EQ(tag_of("v2.4.0"), "v2.4.0");
  EXPECT_THROW(tag_of(" "), std::runtime_error);
  EXPECT_FALSE(is_running_version("v0.0.1"));
  EXPECT_TRUE(is_earlier_version("v3.9.2", "3.10.0"));
  EXPECT_FALSE(is_earlier_version("v3.10.0-rc1", "3.10.0"));
  EXPECT_FALSE(is_earlier_version("nightly", "3.10.0"));
  // Anybody on the way could hand us another program.
  EXPECT_THROW(Releases("http://example.org/releases"), std::runtime_error);
}

struct FetchTest : testing::Test {
  TestDirectory directory;
  std::string packed, sums;
  http::Router router() {
    http::Router router;
    router.get("/latest/tag",
               [](const http::Request&) { return http::Response::text("v9.0.0\n"); });
    const std::string file = "/download/v9.0.0/" + std::string(asset());
    // The routes hold a pointer to the fixture, so the server has to end before it does; as a
    // local of the test body, it does.
    router.get(file, [this](const http::Request&) { return http::Response{.body = packed}; });
    router.get(file + ".sha256",
               [this](const http::Request&) { return http::Response::text(sums); });
    return router;
  }
  void publish(const std::vector<std::string>& names) {
    const fs::path archive = directory.path() / "release.tar.gz";
    fs::remove(archive);
    archive::Writer writer(archive);
    for (const std::string& name : names) writer.add(name, "content of " + name);
    writer.finish();
    packed = files::read(archive);
    sums = digest::sha256_hex(packed) + "  " + std::string(asset());
  }
  // What is wrong with it; nothing when the program was fetched.
  std::string fault(Releases& releases) {
    const fs::path program = directory.path() / "orvane";
    // Without this, the program of an earlier fetch could pass for the result of this one, or make
    // a failed one look as if it had left something.
    fs::remove(program);
    try {
      releases.fetch("v9.0.0", program, [](std::uint64_t) {});
      EXPECT_EQ(files::read(program), "content of orvane");
      return "";
    } catch (const std::exception& error) {
      EXPECT_FALSE(fs::exists(program));
      return describe(error);
    }
  }
};

TEST_F(FetchTest, OnlyAWholeReleaseOfThisProgramIsTaken) {
  http::Server server({.bind = "127.0.0.1:0"});
  server.start(router());
  Releases releases("http://" + server.address());
  EXPECT_EQ(releases.latest(), "v9.0.0");
  publish({"README.md", "orvane", "docs/install.md"});
  EXPECT_EQ(fault(releases), "");
  // The changed digit is still hexadecimal, so that the comparison fails and not the parsing.
  sums.front() = sums.front() == '0' ? '1' : '0';
  EXPECT_NE(fault(releases).find("checksum mismatch"), std::string::npos);
  publish({"README.md"});
  EXPECT_NE(fault(releases).find("missing the orvane binary"), std::string::npos);
  // The stray path comes after the program, which has been unpacked by then but must not appear at
  // its place.
  publish({"orvane", "etc/profile"});
  EXPECT_NE(fault(releases).find("unexpected path: etc/profile"), std::string::npos);
}

}  // namespace
}  // namespace orvane::cli::release
