// Answers of a model that take minutes, for callers with less patience. Clients give up after a
// minute and ask again: then they wait for the answer that is under way already, and one that
// nobody waited for is kept for the next who asks.
#pragma once

#include <chrono>
#include <functional>
#include <future>
#include <map>
#include <mutex>
#include <stop_token>
#include <string>

namespace orvane::knowledge {

template <class Answer>
class SharedAnswers {
 public:
  // Asks on this thread if nobody is at it. `caller` says when whoever waits has gone; that stops
  // nothing.
  Answer get(const std::string& question, const std::stop_token& caller,
             const std::function<Answer()>& ask) {
    std::unique_lock guard(lock_);
    if (auto kept = kept_.extract(question); kept && kept.mapped().until > Clock::now())
      return std::move(kept.mapped().answer);
    if (const auto found = running_.find(question); found != running_.end()) {
      const std::shared_future<Answer> running = found->second;
      guard.unlock();
      Answer answer = running.get();
      guard.lock();
      if (!caller.stop_requested()) kept_.erase(question);
      return answer;
    }
    std::promise<Answer> promise;
    running_.emplace(question, promise.get_future().share());
    guard.unlock();
    try {
      Answer answer = ask();
      guard.lock();
      running_.erase(question);
      if (caller.stop_requested()) keep(question, answer);
      promise.set_value(answer);
      return answer;
    } catch (...) {
      if (!guard.owns_lock()) guard.lock();
      running_.erase(question);
      promise.set_exception(std::current_exception());
      throw;
    }
  }

 private:
  using Clock = std::chrono::steady_clock;
  struct Kept {
    Answer answer;
    Clock::time_point until;
  };

  void keep(const std::string& question, const Answer& answer) {
    constexpr std::chrono::minutes while_asked_for{10};
    const auto now = Clock::now();
    std::erase_if(kept_, [&](const auto& other) { return other.second.until <= now; });
    kept_.insert_or_assign(question, Kept{answer, now + while_asked_for});
  }

  std::mutex lock_;
  std::map<std::string, std::shared_future<Answer>> running_;
  std::map<std::string, Kept> kept_;
};

}  // namespace orvane::knowledge
