#include "cli/settings/exposure.h"

#include <gmock/gmock.h>

namespace orvane::cli {
namespace {

using testing::HasSubstr;

// The banner and the log line, or the refusal.
std::string outcome(const ExposureFacts& facts) {
  try {
    const ExposureWarning warning = check_exposure(facts);
    return warning.banner + "|" + std::string(warning.log_line);
  } catch (const std::runtime_error& refusal) {
    return refusal.what();
  }
}

TEST(ExposureTest, ThePublicIsLetInOnlyOnPurpose) {
  const std::string address = "192.0.2.1:49374";
  EXPECT_EQ(outcome({.address = "127.0.0.1:1", .is_loopback = true, .people_sign_in = true}), "|");
  EXPECT_THAT(outcome({.address = address}),
              HasSubstr("refusing unauthenticated plain HTTP on non-loopback address 192.0.2.1:49374"));
  EXPECT_THAT(outcome({.address = address, .has_authentication = true}), HasSubstr("|authentication is"));
  EXPECT_THAT(outcome({.address = address, .allows_no_authentication = true, .in_container = true}),
              HasSubstr("because --allow-insecure-no-auth was supplied"));
  EXPECT_THAT(outcome({.address = address, .in_container = true}), HasSubstr("Inside a container"));

  ExposureFacts people{.address = address, .has_authentication = true, .people_sign_in = true};
  EXPECT_THAT(outcome(people), HasSubstr("refusing human authentication"));
  people.cookies_need_https = true;
  EXPECT_THAT(outcome(people), HasSubstr("|authentication is enabled"));
  people.cookies_need_https = false;
  people.allows_people_in_clear = true;
  EXPECT_THAT(outcome(people), HasSubstr("HUMAN AUTHENTICATION on plain HTTP at 192.0.2.1:49374"));
}

}  // namespace
}  // namespace orvane::cli
