/*
 * Computes and checks Argon2id hashes, and holds a Turn while it does so. Turns share one set of
 * counters for the whole program, so hashing and checking compete for the same two places.
 * Strangers beyond the limit get HashesBusy at once instead of waiting.
 */
#include "auth/secret_hash.h"

#include <argon2.h>
#include <array>
#include <condition_variable>
#include <cstdint>
#include <mutex>

#include "base/digest.h"

namespace orvane {
namespace {

// verify_nobodys_secret spells out the same costs, 19 * 1024 = 19456 among them: change both
// together, or its time gives it away.
constexpr std::uint32_t passes = 2, kibibytes = 19 * 1024, lanes = 1;
constexpr std::size_t hash_bytes = 32;

// One's turn to compute, from when it is made.
class Turn {
 public:
  explicit Turn(AskedBy by) : is_stranger_(by == AskedBy::strangers) {
    std::unique_lock lock(lock_);
    // Thrown before any counter has changed, as no destructor will run to undo it.
    if (is_stranger_ && strangers_ == most_waiting_strangers) throw HashesBusy();
    if (is_stranger_)
      ++strangers_;
    else
      ++known_waiting_;
    // The known go first.
    free_.wait(lock,
               [&] { return computing_ < most_at_once && (!is_stranger_ || known_waiting_ == 0); });
    if (!is_stranger_) --known_waiting_;
    ++computing_;
  }
  ~Turn() {
    {
      const std::lock_guard lock(lock_);
      --computing_;
      // Strangers count until they are done, so the limit includes those computing.
      if (is_stranger_) --strangers_;
    }
    // Wakes all, because a single one woken might be a stranger who must still let the known go
    // first.
    free_.notify_all();
  }
  Turn(const Turn&) = delete;
  Turn& operator=(const Turn&) = delete;

 private:
  static constexpr int most_at_once = 2;
  static inline std::mutex lock_;
  static inline std::condition_variable free_;
  static inline int computing_ = 0, strangers_ = 0, known_waiting_ = 0;

  const bool is_stranger_;
};

[[noreturn]] void fail(int code) {
  throw std::runtime_error(std::string("password hash: ") + argon2_error_message(code));
}

}  // namespace

std::string hash_secret(std::string_view secret, AskedBy by) {
  std::array<std::uint8_t, 16> salt;
  digest::fill_random(salt);
  std::array<char, 128> text;
  const Turn turn(by);
  const int failure =
      argon2id_hash_encoded(passes, kibibytes, lanes, secret.data(), secret.size(), salt.data(),
                            salt.size(), hash_bytes, text.data(), text.size());
  if (failure != ARGON2_OK) fail(failure);
  return text.data();
}

bool verify_secret(std::string_view secret, const std::string& hash, AskedBy by) {
  const Turn turn(by);
  const int outcome = argon2id_verify(hash.c_str(), secret.data(), secret.size());
  // A wrong secret is an answer; every other code is an error and throws.
  if (outcome != ARGON2_OK && outcome != ARGON2_VERIFY_MISMATCH) fail(outcome);
  return outcome == ARGON2_OK;
}

void verify_nobodys_secret(std::string_view secret, AskedBy by) {
  static const std::string hash =
      "$argon2id$v=19$m=19456,t=2,p=1$bm9ib2R5IGlzIGhlcmU$" + std::string(43, 'A');
  verify_secret(secret, hash, by);
}

}  // namespace orvane
