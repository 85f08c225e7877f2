#include "base/url.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

TEST(UrlTest, IsWrittenInItsUsualFormAndWithoutSecrets) {
  const std::pair<const char*, const char*> cases[] = {
      {"http://127.0.0.1:49374", "http://127.0.0.1:49374/"},
      {"HTTPS://Example.ORG:443/A%20b/?q=1&r#top", "https://example.org/A%20b/?q=1&r#top"},
      {"https://ana:s%40cret@example.org:8443/x", "https://example.org:8443/x"},
      {"http://[::1]:80/", "http://[::1]/"},
      {"https://a.org/v1?api-Key=s3cret&v=2&page=1", "https://a.org/v1?api-Key=...&v=2&page=1"},
      {"127.0.0.1:49374", "an unparsable URL"},
      {"http://", "an unparsable URL"},
      {"http://host:99999/", "an unparsable URL"},
      {"http://ho%0Ast/", "an unparsable URL"},
      {"http://host/a b", "an unparsable URL"},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(redact_url(text), expected) << text;
  EXPECT_EQ(Url::parse("http://ana:secret@h/x")->text(), "http://ana:secret@h/x");
}

TEST(UrlTest, QueryPairsSurviveTheirEncoding) {
  const QueryPairs pairs = {{"q", "a b&c=d+é"}, {"empty", ""}, {"q", "100%"}};
  const std::string query = "q=a+b%26c%3Dd%2B%C3%A9&empty=&q=100%25";
  EXPECT_EQ(form_encode(pairs), query);
  EXPECT_EQ(form_decode(query), pairs);
  EXPECT_EQ(form_decode("&flag&x=1=2&bad=%zz%4&bytes=%FF"),
            (QueryPairs{{"flag", ""}, {"x", "1=2"}, {"bad", "%zz%4"}, {"bytes", "\uFFFD"}}));
}

TEST(UrlTest, OnlySafeBasePathsAreTaken) {
  const std::pair<const char*, const char*> cases[] = {
      {"", ""},
      {" / ", ""},
      {" mem/ ", "/mem"},
      {"//a///b//", "/a/b"},
      {"/v1.2/x~y_z-w", "/v1.2/x~y_z-w"},
      {"/...", "/..."},
      {"/a/../b", ""},
      {"/a/./b", ""},
      {"/a b", ""},
      {"/a%2Fb", ""},
      {"/über", ""},
  };
  for (const auto& [text, expected] : cases) EXPECT_EQ(normalise_base_path(text), expected) << text;
}

}  // namespace
}  // namespace orvane
