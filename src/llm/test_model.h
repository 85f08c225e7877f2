// For tests: a language model that says what it is told to.
#pragma once

#include <deque>
#include <functional>
#include <mutex>
#include <string>
#include <utility>
#include <variant>
#include <vector>

#include "llm/error.h"
#include "llm/model.h"

namespace orvane::llm {

// Answers each call with the next one, and goes on with the last.
class TestModel : public Model {
 public:
  using Answer = std::variant<json::Value, LlmError>;

  // Needs at least one answer, because next reads the front of the queue without asking whether
  // there is one.
  explicit TestModel(std::vector<Answer> answers, std::string name = "test")
      : answers_(answers.begin(), answers.end()), name_(std::move(name)) {}

  // What others do while it thinks.
  std::function<void()> meanwhile{};

  std::string_view name() const override { return name_; }
  std::string_view model() const override { return "m"; }
  Completion complete(const Request& request, const Call& call) override {
    const json::Value value = next(request, call);
    return {value.is_string() ? std::string(value.get_string()) : json::write(value), "m"};
  }
  // The schema is ignored, and the usage is the same 10 and 5 on each call.
  JsonCompletion complete_json(const Request& request, const json::Value&,
                               const Call& call) override {
    return {next(request, call), Usage{10, 5}};
  }

  std::vector<Request> requests() const {
    const std::lock_guard guard(lock_);
    return requests_;
  }

 private:
  json::Value next(const Request& request, const Call& call) {
    // Runs before the lock is taken, so it may call requests() itself, and before the stop is
    // looked at, so it may stop this very call.
    if (meanwhile) meanwhile();
    const std::lock_guard guard(lock_);
    // Recorded before anything can throw, so stopped and failing calls are listed too. A stopped
    // call uses up no answer.
    requests_.push_back(request);
    if (call.stop.stop_requested()) throw Stopped();
    const Answer answer = answers_.front();
    // Given A and B, three calls get A, B and B. An error in the last place is thrown on each
    // further call.
    if (answers_.size() > 1) answers_.pop_front();
    if (const auto* error = std::get_if<LlmError>(&answer)) throw *error;
    return std::get<json::Value>(answer);
  }

  mutable std::mutex lock_;
  std::deque<Answer> answers_;
  std::vector<Request> requests_;
  const std::string name_;
};

}  // namespace orvane::llm
