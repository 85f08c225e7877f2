/*
 * Checks the form of a hash and what it matches, then lets a crowd of threads compete for the two
 * places.
 */
#include "auth/secret_hash.h"

#include <atomic>
#include <gtest/gtest.h>
#include <latch>
#include <thread>

namespace orvane {
namespace {

TEST(SecretHashTest, AHashFitsItsSecretAlone) {
  const std::string hash = hash_secret("correct horse");
  EXPECT_TRUE(hash.starts_with("$argon2id$v=19$m=19456,t=2,p=1$")) << hash;
  // 31 characters of parameters, 22 of salt, a "$" and 43 of hash.
  EXPECT_EQ(hash.size(), 97u);
  EXPECT_TRUE(verify_secret("correct horse", hash));
  EXPECT_FALSE(verify_secret("correct horse ", hash));
  EXPECT_NE(hash_secret("correct horse"), hash);
  EXPECT_THROW(verify_secret("x", "plain text"), std::runtime_error);
  verify_nobodys_secret("x");
}

TEST(SecretHashTest, ACrowdOfStrangersIsSentAwayAndKeepsNobodyElseWaiting) {
  const std::string hash = hash_secret("secret");
  constexpr int crowd = 3 * most_waiting_strangers;
  std::atomic<int> refused = 0, answered = 0;
  // One more than the crowd, for the test's own thread: all start together.
  std::latch all_here(crowd + 1);
  std::vector<std::jthread> strangers;
  for (int i = 0; i < crowd; ++i)
    strangers.emplace_back([&] {
      all_here.arrive_and_wait();
      try {
        verify_secret("guess", hash, AskedBy::strangers);
        ++answered;
      } catch (const HashesBusy&) {
        ++refused;
      }
    });
  all_here.arrive_and_wait();
  while (refused == 0) std::this_thread::yield();
  // By now the strangers' queue has been full once, and a known caller still gets through.
  EXPECT_TRUE(verify_secret("secret", hash));
  EXPECT_LT(answered, most_waiting_strangers) << "the known go first";
  // Joins the threads, so the counts below are final.
  strangers.clear();
  EXPECT_EQ(answered + refused, crowd);
  EXPECT_GE(answered, most_waiting_strangers);
}

}  // namespace
}  // namespace orvane
