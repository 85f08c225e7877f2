/*
 * Gives vectors to pages on a background thread, and to questions on the threads that search.
 * `work` is called again and again: the first call prepares the embedder and the stored vectors,
 * then `fill` goes through the pages without a vector in batches, and when a pass reaches the end,
 * `ready_embedder_` is set under the lock. From then on `add_to` puts vectors into queries; before
 * that it leaves them to words alone. The other state of `work` has no lock, so one thread at a
 * time may call it.
 */
#include "consolidate/meaning.h"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/http_client.h"
#include "base/log.h"
#include "base/text.h"
#include "llm/embedders.h"
#include "llm/error.h"
#include "llm/local_models.h"

namespace orvane {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_meaning{"orvane_consolidate::meaning"};

constexpr std::int64_t pages_at_once = 16;
// After these the end of a page changes its mean little, and takes long.
constexpr std::size_t most_pieces = 64;
// A service that was away, and pages that it refused, get another chance.
constexpr auto pause = 1min;
// The short pause follows an error that would meet the next page as well, the long one a whole
// pass in which single pages were refused.
constexpr auto long_pause = 1h;

// Pieces overlap by a fifth, so that what is said across a border is whole in one of them. From the
// second on the title stands before them, too.
std::vector<std::string> pieces(std::string_view title, std::string_view body, std::size_t length) {
  const std::string whole = std::string(title) + "\n" + std::string(body);
  if (whole.size() <= length) return {whole};
  const std::string heading = std::string(text::first_bytes(title, length / 4)) + "\n";
  std::vector<std::string> pieces;
  std::string_view rest = whole;
  while (pieces.size() < most_pieces) {
    // The first piece has the title already, as the start of `whole`, so only the later ones leave
    // room for the heading.
    std::string_view piece =
        text::first_bytes(rest, pieces.empty() ? length : length - heading.size());
    const bool is_last = piece.size() == rest.size();
    // Cuts back to the end of a word, unless the last space lies in the first half: the piece
    // would get too short.
    if (const std::size_t space = piece.find_last_of(" \n");
        !is_last && space != piece.npos && space > length / 2)
      piece = piece.substr(0, space);
    pieces.push_back((pieces.empty() ? "" : heading) + std::string(piece));
    if (is_last) break;
    // With a length of 1000 the first piece takes up to 1000 bytes and the next starts about 800
    // bytes on, right after a space if there is one beyond byte 333.
    std::string_view step = text::first_bytes(piece, piece.size() * 4 / 5);
    if (const std::size_t space = step.find_last_of(" \n");
        space != step.npos && space > length / 3)
      step = step.substr(0, space + 1);
    rest.remove_prefix(step.size());
  }
  return pieces;
}

}  // namespace

void Meaning::work(const std::stop_token& stop) {
  try {
    // Set before the attempt, so that it is made once: if it yields no embedder, each later call
    // ends at the next line.
    if (!std::exchange(is_prepared_, true)) prepare(stop);
    if (!embedder_ || Clock::now() < next_attempt_) return;
    // Refused pages lie at or before `last_row_`, so only a pass from row 0 meets them again.
    if (has_failures_) {
      last_row_ = 0;
      has_failures_ = false;
    }
    if (!fill(stop)) return;
    // Refused pages don't keep the pass from being complete: searches by meaning begin without
    // them, and their next try is an hour away.
    if (has_failures_) next_attempt_ = Clock::now() + long_pause;
    // `vectors_` was set in `prepare` and isn't replaced later, so `add_to` reads that pointer
    // without the lock once it has seen `ready_embedder_`.
    const std::lock_guard guard(lock_);
    if (ready_embedder_) return;
    ready_embedder_ = embedder_;
    log_meaning.info(
        "searches go by words and by meaning",
        {{"provider", embedder_->space().provider}, {"model", embedder_->space().model}});
  } catch (const llm::Stopped&) {
  }
}

void Meaning::prepare(const std::stop_token& stop) {
  if (!embedder_) choose_embedder(stop);
  if (!embedder_) return;
  vectors_ = std::make_shared<PageVectors>(embedder_->space());
  store_.read([&](db::Connection& db) { vectors_->load(db); });
}

void Meaning::choose_embedder(const std::stop_token& stop) {
  // Declared outside the try, so that the handler can tell bad settings from a local model that
  // doesn't load. The latter is taken for files that aren't there yet.
  std::optional<llm::EmbedderConfig> embedder;
  try {
    embedder = llm::embedder_config(config_, env_);
    if (!embedder) return log_meaning.info("embeddings are off: searches go by words alone");
    embedder_ = llm::build_embedder(*embedder);
  } catch (const LlmError& error) {
    if (embedder && embedder->kind == llm::EmbedderKind::local) return fetch(*embedder, stop);
    return log_meaning.warn(
        "the embedder can't be used: searches go by words alone. Mend the settings embedding_* and "
        "start the server again, or set embedding_provider to \"none\"",
        {{"error", error.what()}});
  }
}

// Leaves `embedder_` unset: `choose_embedder` builds from the files at the next start.
void Meaning::fetch(const llm::EmbedderConfig& embedder, const std::stop_token& stop) const {
  const llm::LocalModel& model = llm::embedding_model(embedder.model);
  log_meaning.info(
      "fetching the model that finds pages by their meaning; searches go by words alone meanwhile",
      {{"model", model.id}, {"megabytes", model.megabytes}});
  try {
    http::Client http;
    llm::fetch_model(http, embedder.models, model, stop);
    log_meaning.info("the model is there: searches go by meaning, too, from the next start on",
                     {{"model", model.id}});
  } catch (const LlmError& error) {
    log_meaning.warn(
        "could not fetch the model: searches go by words alone, and the next start tries again. "
        "Let "
        "this machine reach the address or put the files there yourself; embedding_provider = "
        "\"none\" does without",
        {{"model", model.id},
         {"from", model.url},
         {"to", (embedder.models / model.directory).string()},
         {"error", error.what()}});
  }
}

bool Meaning::fill(const std::stop_token& stop) {
  while (true) {
    const auto pages = store_.read(
        [&](db::Connection& db) { return vectors_->without_vector(db, last_row_, pages_at_once); });
    if (pages.empty()) return true;
    std::vector<std::pair<const PageVectors::Page*, std::vector<float>>> done;
    // The store comes first: if the write throws, the vectors in memory aren't ahead of it. `done`
    // points into `pages`, so this has to run before the next batch is read.
    const auto keep = [&] {
      if (done.empty()) return;
      store_.write_note("store_page_vectors", [&](db::Connection& db) {
        for (const auto& [page, vector] : done) vectors_->store(db, page->id, vector);
      });
      for (const auto& [page, vector] : done) vectors_->hold(*page, vector);
    };
    for (const PageVectors::Page& page : pages) {
      try {
        done.emplace_back(&page, vector_of(page, stop));
      } catch (const LlmError& error) {
        log_meaning.warn("a page could not be embedded; trying again later",
                         {{"page", page.title}, {"error", error.what()}});
        // A permanent error other than `auth` is taken to be the page's own, and the loop goes on;
        // every other one ends the pass.
        has_failures_ = true;
        // With the next page nothing would be better.
        if (error.failure_class() != FailureClass::permanent ||
            error.kind() == LlmError::Kind::auth) {
          keep();
          next_attempt_ = Clock::now() + pause;
          return false;
        }
      }
      // Moves past refused pages, too; otherwise the next batch would begin with them again and
      // the loop might not end.
      last_row_ = page.row;
    }
    keep();
  }
}

// The sum points the same way as the mean, so scaling it to length 1 is enough: (3, 4) has the
// squares 25 and the length 5, and becomes (0.6, 0.8).
std::vector<float> Meaning::vector_of(const PageVectors::Page& page,
                                      const std::stop_token& stop) const {
  std::vector<float> sum(embedder_->space().dimension);
  for (const std::string& piece : pieces(page.title, page.body, embedder_->good_length())) {
    const auto vector = embedder_->embed(piece, llm::Embedder::Side::document, {.stop = stop});
    std::ranges::transform(sum, vector, sum.begin(), std::plus());
  }
  double squares = 0;
  for (const float number : sum) squares += double{number} * number;
  // The lower bound keeps a sum of zeros from being divided by zero.
  const double length = std::max(std::sqrt(squares), 1e-9);
  for (float& number : sum) number = static_cast<float>(number / length);
  return sum;
}

void Meaning::add_to(PageQuery& query, const std::stop_token& stop) {
  if (query.as_of || text::is_blank(query.text)) return;
  std::shared_ptr<llm::Embedder> embedder;
  {
    // Held just to copy the pointer: embedding may take seconds, and `work` and other searches
    // want the lock meanwhile.
    const std::lock_guard guard(lock_);
    embedder = ready_embedder_;
  }
  if (!embedder) return;
  std::string failure;
  try {
    query.meaning =
        embedder->embed(query.text, llm::Embedder::Side::query, {.is_awaited = true, .stop = stop});
    query.vectors = vectors_;
  } catch (const LlmError& error) {
    failure = error.what();
  }
  const std::lock_guard guard(lock_);
  if (std::exchange(is_away_, !failure.empty()) == is_away_) return;
  if (is_away_)
    log_meaning.warn("the question got no vector in time: searches go by words until one does",
                     {{"error", failure}});
  else
    log_meaning.info("questions get vectors again");
}

}  // namespace orvane
