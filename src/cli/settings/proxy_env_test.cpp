#include "cli/settings/proxy_env.h"

#include <gtest/gtest.h>

namespace orvane::cli {
namespace {

TEST(ProxyEnvTest, ValuesThatTheClientCannotUseAreFound) {
  const std::pair<std::string_view, std::string_view> cases[] = {
      {"", ""},
      {"proxy.example:3128", ""},
      {"http://user:p%2Fw@proxy.example:3128/", ""},
      {"socks5h://[::1]:1080", ""},
      {"http://\xff", "is not valid UTF-8"},
      {"http://user name@proxy", "is not a valid URI"},
      {"http://user:[@proxy", "is not a valid URI"},
      {"ftp://proxy", "uses an unsupported proxy scheme"},
      {"SOCKS5://proxy", "uses an unsupported proxy scheme"},
      {"http://:3128", "names no proxy host"},
      {"http://user:p/w@proxy",
       "has an unencoded `/` before the `@`, which cuts the proxy host short "
       "(percent-encode it as %2F)"},
      {"user:p#w@proxy", "has an unencoded `#` before the `@`"},
  };
  for (const auto& [value, problem] : cases) {
    const auto findings = proxy_env_findings({{"https_proxy", std::string(value)}});
    ASSERT_EQ(findings.size(), problem.empty() ? 0u : 1u) << value;
    if (problem.empty()) continue;
    EXPECT_EQ(findings[0].variable, "HTTPS_PROXY");
    EXPECT_TRUE(findings[0].problem.starts_with(problem)) << findings[0].problem;
  }
}

TEST(ProxyEnvTest, TheSpellingThatTheClientUsesCounts) {
  const auto findings = proxy_env_findings({{"HTTP_PROXY", "ftp://unused"},
                                            {"http_proxy", "http://used"},
                                            {"https_proxy", ""},
                                            {"HTTPS_PROXY", "ftp://used"},
                                            {"ALL_PROXY", "ftp://used"}});
  ASSERT_EQ(findings.size(), 2u);
  EXPECT_EQ(findings[0].variable, "ALL_PROXY");
  EXPECT_EQ(findings[1].variable, "HTTPS_PROXY");
}

}  // namespace
}  // namespace orvane::cli
