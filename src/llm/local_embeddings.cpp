/*
 * Computes embeddings with a model in this process and limits how many texts are worked on at
 * once. embed takes a place, runs the model and gives the place back when its scope ends, also
 * after an exception. Exceptions of the model's code come out as LlmError, so callers handle one
 * type for them.
 */
#include "llm/local_embeddings.h"

#include <algorithm>
#include <thread>

#include "base/error.h"
#include "core/language.h"
#include "core/scripts.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;

// Whatever a model's own code throws, as callers of services expect it.
template <class Body>
auto as_llm_error(const Body& body) {
  try {
    return body();
  } catch (const LlmError&) {
    throw;
  } catch (const std::exception& error) {
    throw LlmError(LlmError::Kind::unexpected_shape, describe(error));
  }
}

unsigned place_count() {
  // Eight processors give 4 places, sixteen give 6. hardware_concurrency may return 0 when the
  // number isn't known, which gives 2.
  const unsigned processors = std::thread::hardware_concurrency();
  return std::clamp(processors / 2, 2u, 6u);
}

}  // namespace

Places::Place::~Place() {
  const std::lock_guard guard(places_.lock_);
  --(is_query_ ? places_.queries_ : places_.documents_);
  // Waiting queries and documents have different conditions. Waking just one could pick a document
  // that must go on waiting while a query sleeps.
  places_.freed_.notify_all();
}

Places::Place Places::take(Embedder::Side side, const std::stop_token& stop) {
  const bool is_query = side == Embedder::Side::query;
  std::unique_lock lock(lock_);
  const auto is_free = [&] {
    // With four places, documents can hold three at most, while queries may take all four.
    return queries_ + documents_ < count_ && (is_query || documents_ + 1 < count_);
  };
  const bool has_place =
      is_query ? freed_.wait_for(lock, stop, 250ms, is_free) : freed_.wait(lock, stop, is_free);
  // A false result means a stop or a timeout; the stop is tested first, so a cancelled query isn't
  // reported as busy.
  if (!has_place && stop.stop_requested()) throw Stopped();
  if (!has_place) throw LlmError(LlmError::Kind::capacity_busy, "embedding");
  // Counted while the lock is still held. Place can't be copied, so each count is taken back by
  // one destructor.
  ++(is_query ? queries_ : documents_);
  return Place(*this, is_query);
}

LocalEmbeddings::LocalEmbeddings(const std::filesystem::path& models, const LocalModel& model)
    : Embedder({"local", model.id, model.dimension}),
      is_english_(model.is_english),
      places_(place_count()),
      model_(as_llm_error([&] {
        check_model(models, model);
        return LocalEmbedder(models / model.directory, model.form);
      })) {}

std::vector<float> LocalEmbeddings::embed(std::string_view text, Side side,
                                          const EmbeddingCall& call) {
  const Places::Place place = places_.take(side, call.stop);
  auto vectors = as_llm_error(
      [&] { return model_.embed({std::string(text)}, side == Side::query, call.stop); });
  if (vectors.empty()) throw Stopped();
  return std::move(vectors.front());
}

bool LocalEmbeddings::understands(std::string_view text) const {
  if (!is_english_) return true;
  const std::string_view language = language::of(SpokenText(text));
  // A text whose language can't be told is accepted, unless it has CJK characters.
  return !has_cjk(text) && (language.empty() || language == "en");
}

}  // namespace orvane::llm
