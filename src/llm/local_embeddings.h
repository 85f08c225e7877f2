// The embedder `local`: a model on this machine, with some of its processors.
#pragma once

#include <condition_variable>
#include <filesystem>
#include <mutex>

#include "llm/embedder.h"
#include "llm/local/local_embedder.h"
#include "llm/local_models.h"

namespace orvane::llm {

// Texts take turns: as many at once as half the processors, two to six. One of these places is
// never taken by pages, so that searches find it free.
class Places {
 public:
  explicit Places(unsigned count) : count_(count) {}

  // Given back at the end of its scope.
  class Place {
   public:
    explicit Place(Places& places, bool is_query) : places_(places), is_query_(is_query) {}
    Place(const Place&) = delete;
    ~Place();

   private:
    Places& places_;
    const bool is_query_;
  };
  // A query waits for a quarter of a second, then it throws an LlmError: the search goes on without
  // its vector. A page waits as long as it takes. Throws Stopped.
  Place take(Embedder::Side side, const std::stop_token& stop);

 private:
  const unsigned count_;
  std::mutex lock_;
  std::condition_variable_any freed_;
  unsigned queries_ = 0;
  unsigned documents_ = 0;
};

class LocalEmbeddings : public Embedder {
 public:
  // Throws an LlmError where the model's files are missing, damaged or can't be used.
  LocalEmbeddings(const std::filesystem::path& models, const LocalModel& model);

  std::vector<float> embed(std::string_view text, Side side, const EmbeddingCall& call) override;
  // About 110 tokens. On long pages the mean of such pieces found a third more than one vector of
  // the beginning.
  std::size_t good_length() const override { return 450; }
  bool understands(std::string_view text) const override;

 private:
  const bool is_english_;
  Places places_;
  const LocalEmbedder model_;
};

}  // namespace orvane::llm
