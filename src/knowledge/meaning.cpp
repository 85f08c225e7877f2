/*
 * Gives pages and questions vectors, so that searches can go by meaning as well as by words.
 * work() is run again and again: its first run loads the embedder or fetches the model's files,
 * and further runs embed the pages not yet seen, with pauses after failures. add_to() embeds a
 * question, but not before one pass over the pages is complete. The embedder and its vectors are
 * replaced together under the lock and copied out by means(), so slow calls run without holding
 * it.
 */
#include "knowledge/meaning.h"

#include <algorithm>
#include <cmath>
#include <fmt/format.h>
#include <limits>
#include <string>
#include <utility>
#include <vector>

#include "base/error.h"
#include "base/http_client.h"
#include "base/log.h"
#include "base/text.h"
#include "core/scripts.h"
#include "core/session_page.h"
#include "llm/embedders.h"
#include "llm/error.h"
#include "llm/local_models.h"

namespace orvane {
namespace {

using namespace std::chrono_literals;

// The target under which the messages below are logged.
constexpr log::Target log_meaning{"orvane_consolidate::meaning"};

// Also the size of one write: a batch is embedded first and then stored together.
constexpr std::int64_t pages_at_once = 16;
// After these the end of a page changes its mean little, and takes long.
constexpr std::size_t most_pieces = 64;
// A service that was away, and pages that it refused, get another chance.
constexpr auto pause = 1min;
// For pages that failed one by one while the service itself answered; `pause` is for a service
// that is away.
constexpr auto long_pause = 1h;
constexpr std::size_t longest_reason = 500;  // in characters

// Pieces overlap by a fifth, so that what is said across a border is whole in one of them. From the
// second on the title stands before them, too.
std::vector<std::string> pieces(std::string_view title, std::string_view body, std::size_t length) {
  const std::string whole = std::string(title) + "\n" + std::string(body);
  // Most short pages end here, with the title and body in one piece.
  if (whole.size() <= length) return {whole};
  // At most a quarter of the length, so that a long title leaves the better part of a piece to the
  // body.
  const std::string heading = std::string(text::first_bytes(title, length / 4)) + "\n";
  std::vector<std::string> pieces;
  std::string_view rest = whole;
  while (pieces.size() < most_pieces) {
    std::string_view piece =
        text::first_bytes(rest, pieces.empty() ? length : length - heading.size());
    const bool is_last = piece.size() == rest.size();
    // Cuts between words, unless the last space lies in the first half: then a long unbroken run
    // would leave a needlessly short piece.
    if (const std::size_t space = piece.find_last_of(" \n");
        !is_last && space != piece.npos && space > length / 2)
      piece = piece.substr(0, space);
    pieces.push_back((pieces.empty() ? "" : heading) + std::string(piece));
    if (is_last) break;
    // With a length of 1,000 bytes and no spaces, the first piece is bytes 0 to 999 and the second
    // begins at 800. Where there are spaces the step goes back to just after one, so that the next
    // piece starts with a whole word.
    std::string_view step = text::first_bytes(piece, piece.size() * 4 / 5);
    if (const std::size_t space = step.find_last_of(" \n");
        space != step.npos && space > length / 3)
      step = step.substr(0, space + 1);
    rest.remove_prefix(step.size());
  }
  return pieces;
}

// The point in the middle of the page's pieces. "post-tool-use" and its time, up to five hundred times, would say more of
// a session than all that people asked for.
std::vector<float> vector_of(llm::Embedder& embedder, const PageVectors::Page& page,
                             const std::stop_token& stop) {
  // The sum points the same way as the mean, so it needs no division by the number of pieces;
  // scaling it to length 1 is enough. (1, 0) and (0, 1) give (1, 1), of length 1.414, and so
  // (0.707, 0.707).
  std::vector<float> sum(embedder.space().dimension);
  for (const std::string& piece : pieces(page.title, session_page::said_in(page.body), embedder.good_length())) {
    const auto vector = embedder.embed(piece, llm::Embedder::Side::document, {.stop = stop});
    std::ranges::transform(sum, vector, sum.begin(), std::plus());
  }
  double squares = 0;
  for (const float number : sum) squares += double{number} * number;
  // The lower bound keeps pieces that cancel out, or are all zeros, from causing a division by
  // zero.
  const double length = std::max(std::sqrt(squares), 1e-9);
  for (float& number : sum) number = static_cast<float>(number / length);
  return sum;
}

// With the next page nothing would be better.
bool is_away(const LlmError& error) {
  // A permanent error speaks of this one page, except for a refused login, which would meet the
  // next page as well.
  return error.failure_class() != FailureClass::permanent || error.kind() == LlmError::Kind::auth;
}

}  // namespace

void Meaning::work(const std::stop_token& stop) {
  try {
    // Loading is tried in the first run alone; after a failure this process goes on without an
    // embedder.
    const bool is_first = !std::exchange(has_begun_, true);
    if (is_first && config_) load_or_fetch(stop);
    // Set whether loading worked or not: from here on why_absent() gives the reason instead of
    // asking for patience.
    is_settled_ = true;
    const Means means = this->means();
    if (!means.embedder) return;
    const auto now = Clock::now();
    store_.read([&](db::Connection& db) {
      if (is_first || now >= next_backfill_) begin_pass(db);
      // The position may point at a page that is no longer there. Then the pass begins anew and
      // the vectors in memory are read again.
      if (means.vectors->is_valid(db, unseen_)) return;
      begin_pass(db);
      means.vectors->load(db);
    });
    // A successful embed() of projects shows that the service is back and ends the pause early.
    // The exchange uses that news up, so it works once.
    if (!is_back_.exchange(false) && now < away_until_) return;
    // Comes after the check for the pause, so that the retry is not used up while the service is
    // away.
    if (has_failures_ && now >= next_retry_) {
      has_failures_ = false;
      store_.read([&](db::Connection& db) { begin_pass(db); });
    }
    Counts counts;
    const bool is_through = embed(means, unseen_, counts, stop);
    if (counts.failed > 0) {
      has_failures_ = true;
      next_retry_ = Clock::now() + long_pause;
    }
    // `unseen_` stays where embed() left it, so the next run goes on with the page that got no
    // vector.
    if (!is_through) {
      away_until_ = Clock::now() + pause;
      return;
    }
    // add_to() reads is_complete_ under the same lock, possibly on another thread. Once set it
    // stays set, and the message is logged once.
    const std::lock_guard guard(lock_);
    if (!std::exchange(is_complete_, true))
      log_meaning.info("searches go by words and by meaning",
                       {{"provider", means.embedder->space().provider},
                        {"model", means.embedder->space().model}});
  } catch (const llm::Stopped&) {
  }
}

// Sets where the next pass starts. A local model and a configured backfill start from the very
// beginning; otherwise the pass starts after the pages that were there at the start, as embedding
// those might cost money.
void Meaning::begin_pass(db::Connection& db) {
  unseen_ = {};
  if (!config_ || config_->kind == llm::EmbedderKind::local) return;
  if (backfill_interval_ > 0s) {
    // Counted from the beginning of this pass, not from its end.
    next_backfill_ = Clock::now() + backfill_interval_;
    return;
  }
  constexpr std::int64_t all = std::numeric_limits<std::int64_t>::max();
  // The position is remembered once: if the last page then stood at row 120, later passes begin
  // behind it, too.
  if (!written_since_start_) {
    written_since_start_ = PageVectors::latest_before(db, all);
    if (written_since_start_->after_row > 0)
      log_meaning.info(
          "pages from before the start get no vectors by themselves, as the service may have to be paid "
          "for: `orvane embed` gives them some, or [maintenance] embedding_backfill_interval_secs");
  } else if (!PageVectors::is_valid(db, *written_since_start_)) {
    // New pages take the last rows of deleted ones.
    written_since_start_ = PageVectors::latest_before(db, written_since_start_->after_row);
  }
  unseen_ = *written_since_start_;
}

// The copy keeps both objects alive for the caller even if use() puts others in their place.
Meaning::Means Meaning::means() const {
  const std::lock_guard guard(lock_);
  return means_;
}

std::optional<VectorSpace> Meaning::space() const {
  const Means means = this->means();
  return means.embedder ? std::optional(means.embedder->space()) : std::nullopt;
}

// Goes through the stages in order: nothing configured, not yet settled, failed. It is meant for
// when there is no embedder, as it doesn't look for one itself.
std::string Meaning::why_absent() const {
  if (!config_) return "embedder not configured on server";
  if (!is_settled_) return "the embedding model is still being loaded or fetched: try again in a moment";
  // Reads back what tell_why_not() or a failed call has recorded.
  const auto reason = health_ ? health_->report().embedding.last_error_message : std::nullopt;
  return fmt::format("the embedding model {} can't be used: {}", config_->model,
                     reason.value_or("the server's log says why"));
}

// Loads the vectors before taking the lock, so that searches don't wait for the database, and then
// sets both members in one step: nobody sees an embedder without its vectors.
void Meaning::use(std::shared_ptr<llm::Embedder> embedder) {
  auto vectors = std::make_shared<PageVectors>(embedder->space());
  store_.read([&](db::Connection& db) { vectors->load(db); });
  if (const VectorSpace& space = embedder->space(); health_)
    health_->set_up_embedding(space.provider, space.model, space.dimension);
  const std::lock_guard guard(lock_);
  means_ = {std::move(embedder), std::move(vectors)};
}

// Null stands for a call that went well.
void Meaning::record(const LlmError* error) const {
  if (health_) health_->record_embedding(error);
}

// Wraps the reason in an error so that it takes the same way as failed calls and turns up in
// why_absent().
void Meaning::tell_why_not(std::string reason) const {
  const LlmError error(LlmError::Kind::not_configured, std::move(reason));
  record(&error);
}

void Meaning::load_or_fetch(const std::stop_token& stop) {
  // Done before the attempt, so that a failure is reported with the provider and model it belongs
  // to.
  if (health_)
    health_->set_up_embedding(record::name(config_->kind), config_->model, config_->dimension);
  std::shared_ptr<llm::Embedder> embedder;
  try {
    embedder = llm::build_embedder(*config_);
  } catch (const LlmError& error) {
    // For a local model a failed build is taken to mean that its files are not there yet. For a
    // service there is nothing to fetch.
    if (config_->kind == llm::EmbedderKind::local) return fetch(stop);
    tell_why_not(error.detail());
    return log_meaning.warn("the embedder can't be used: searches go by words alone",
                            {{"error", error.what()}});
  }
  use(std::move(embedder));
}

// Brings the files but doesn't load them: this process stays without an embedder until it is
// started again.
void Meaning::fetch(const std::stop_token& stop) const {
  const llm::LocalModel& model = llm::embedding_model(config_->model);
  log_meaning.info(
      "fetching the model that finds pages by their meaning; searches go by words alone meanwhile",
      {{"model", model.id}, {"megabytes", model.megabytes}});
  try {
    http::Client http;
    llm::fetch_model(http, config_->models, model, stop);
    log_meaning.info("the model is there: searches go by meaning, too, from the next start on",
                     {{"model", model.id}});
    // Recorded as a reason although the fetch went well, since searches still have no vectors and
    // why_absent() must explain it.
    tell_why_not("its files have arrived since the server started");
  } catch (const LlmError& error) {
    tell_why_not(fmt::format("its files could not be fetched ({})", error.detail()));
    log_meaning.warn(
        "could not fetch the model: searches go by words alone, and the next start tries again. Let"
        " this machine reach the address, or put the files there yourself; with embedding_provider"
        " = \"none\" nothing is fetched",
        {{"model", model.id},
         {"from", model.url},
         {"to", (config_->models / model.directory).string()},
         {"error", error.what()}});
  }
}

// Tells a page that the model can't take from a service that is down, by trying a short text that
// should be no trouble. A failure here is not recorded, as the caller has already recorded the
// page's own.
bool Meaning::answers(llm::Embedder& embedder, const std::stop_token& stop) const {
  try {
    embedder.embed("memory", llm::Embedder::Side::document, {.is_awaited = true, .stop = stop});
    record(nullptr);
    return true;
  } catch (const LlmError&) {
    return false;
  }
}

// True once no pages are left, false if the service went away. `selection` moves along with the
// work, so the caller can go on from it or count what remains.
bool Meaning::embed(const Means& means, PageVectors::Selection& selection, Counts& counts,
                    const std::stop_token& stop) {
  PageVectors& vectors = *means.vectors;
  while (true) {
    // The read ends before the embedding starts, so the slow calls don't keep the database.
    const auto pages = store_.read(
        [&](db::Connection& db) { return vectors.pages(db, selection, pages_at_once); });
    if (pages.empty()) return true;
    // The pointers lead into `pages`, which lives as long as this round of the loop.
    std::vector<std::pair<const PageVectors::Page*, std::vector<float>>> done;
    std::vector<std::pair<const PageVectors::Page*, std::string>> failed;
    bool is_there = true;
    for (const PageVectors::Page& page : pages) {
      try {
        done.emplace_back(&page, vector_of(*means.embedder, page, stop));
        record(nullptr);
      } catch (const LlmError& error) {
        record(&error);
        log_meaning.warn("a page could not be embedded; trying again later",
                         {{"page", page.title}, {"error", error.what()}});
        // An error of the service ends it at once; any other is blamed on the page only if the
        // probe gets an answer. On leaving here the page is neither marked as failed nor passed
        // over, so it comes up again.
        is_there = !is_away(error) || answers(*means.embedder, stop);
        if (!is_there) break;
        failed.emplace_back(&page, text::shortened_to_characters(error.what(), longest_reason));
      }
      // Reached by embedded and refused pages alike: a refused one must not be met again in the
      // same pass, or the loop would never end.
      selection.after_row = page.row;
      selection.after_page = page.id;
    }
    // Also done when the service has just gone away, so that the finished part of the batch is not
    // lost.
    if (!done.empty() || !failed.empty())
      store_.write_note("store_page_vectors", [&](db::Connection& db) {
        for (const auto& [page, vector] : done) vectors.store(db, page->id, vector);
        for (const auto& [page, reason] : failed) PageVectors::store_failure(db, page->id, reason);
      });
    // Held in memory after the write, so that searches don't use a vector that failed to be
    // stored.
    for (const auto& [page, vector] : done) vectors.hold(*page, vector);
    counts.embedded += done.size();
    counts.failed += failed.size();
    if (!is_there) return false;
  }
}

void Meaning::pages_have_moved() {
  if (const auto vectors = means().vectors) store_.read([&](db::Connection& db) { vectors->load(db); });
}

Meaning::Counts Meaning::embed(std::span<const Uuid> projects, bool again, bool only_counts) {
  const Means means = this->means();
  Counts counts;
  if (!means.embedder) return counts;
  const auto count = [&](const PageVectors::Selection& selection) {
    return store_.read([&](db::Connection& db) { return means.vectors->count(db, selection); });
  };
  for (const Uuid& project : projects) {
    // With `again` pages that have a vector are selected, too, and get a new one.
    PageVectors::Selection selection{.project = project, .with_vector = again};
    const std::uint64_t wanted = count(selection);
    // Of ten pages, three without a vector: three are wanted and seven skipped. With `again` ten
    // are wanted and none is skipped.
    counts.skipped += count({.project = project, .with_vector = true}) - wanted;
    if (only_counts)
      counts.would_embed += wanted;
    else if (!embed(means, selection, counts, stopping_.get_token()))
      counts.failed += count(selection);
  }
  // Lets the next work() begin without waiting out its pause. Mere counting embeds nothing and so
  // proves nothing.
  if (counts.embedded > 0 && counts.failed == 0) is_back_ = true;
  return counts;
}

// Adds to the query what a search by meaning needs. Wherever it returns early, no vector is set
// and the search goes by words.
void Meaning::add_to(PageQuery& query, const std::stop_token& stop) {
  if (query.as_of || text::is_blank(query.text) || patience_.is_exhausted()) return;
  Means means;
  {
    const std::lock_guard guard(lock_);
    // Before the first full pass many pages may lack vectors, and would seem not to fit.
    if (!is_complete_) return;
    means = means_;  // at once: a moment ago they may have had no embedder yet
  }
  query.is_foreign = !means.embedder->understands(query.text);
  if (query.is_foreign && has_cjk(query.text)) return;  // it knows not one of these characters
  std::string failure;
  // Taken before the call, so that patience_ learns how long the question waited for nothing.
  const auto begin = llm::Patience::Clock::now();
  try {
    query.meaning = means.embedder->embed(query.text, llm::Embedder::Side::query,
                                          {.is_awaited = true, .stop = stop});
    // Set after the vector, and from the same copy of the means, so both belong to one space.
    query.vectors = means.vectors;
    record(nullptr);
  } catch (const LlmError& error) {
    // Too many ask at once.
    if (error.kind() == LlmError::Kind::capacity_busy) return;
    record(&error);
    patience_.waited_in_vain(begin);
    failure = error.what();
  }
  const std::lock_guard guard(lock_);
  // Logs the changes alone: two failures and then a success give one warning and one message that
  // it works again.
  const bool was_away = std::exchange(is_away_, !failure.empty());
  if (is_away_ && !was_away)
    log_meaning.warn("a question got no vector in time: searches go by words until one does",
                     {{"error", failure}});
  else if (was_away && !is_away_)
    log_meaning.info("questions get vectors again");
}

}  // namespace orvane
