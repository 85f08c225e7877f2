/*
 * Compares the exact JSON of file_record for names inside and outside a checkout, with "/r/src" as
 * the agent's directory throughout.
 */
#include "core/capture/file_record.h"

#include <gtest/gtest.h>

namespace orvane::capture {
namespace {

TEST(FileRecordTest, FilesOfTheCheckoutAreNamedFromItsRoot) {
  struct Case {
    const char* file;
    const char* checkout;
    const char* record;
  };
  // "/rx/a" shows that whole names are compared, not letters. ".." leads from "/r/src" to the root
  // itself, which comes out as "." and is refused.
  const Case cases[] = {
      {"sub/../x.txt", "/r", R"({"version":1,"path":"src/x.txt"})"},
      {"/r/a b.txt", "/r/", R"({"version":1,"path":"a b.txt"})"},
      {"../../x.txt", "/r", R"({"version":1,"skipped":"outside_checkout"})"},
      {"/rx/a", "/r", R"({"version":1,"skipped":"outside_checkout"})"},
      {"x.txt", "", R"({"version":1,"skipped":"no_checkout"})"},
      {"..", "/r", R"({"version":1,"skipped":"refused"})"},
  };
  for (const Case& c : cases)
    EXPECT_EQ(json::write(file_record(c.file, "/r/src", c.checkout)), c.record) << c.file;
}

}  // namespace
}  // namespace orvane::capture
