// Turns a session into the page that a colleague would have written, by asking a language model.
//
// The model is asked outside the store, for minutes. What is written then has as its condition the
// page as it was before: whatever people or agents have made of it stays.
#pragma once

#include <atomic>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "core/sanitize.h"
#include "core/settings.h"
#include "knowledge/sessions/topic_pages.h"
#include "knowledge/shared_answers.h"
#include "llm/model.h"
#include "store/people/reader.h"
#include "store/sessions/sessions.h"
#include "wiki/admission.h"
#include "wiki/wiki.h"

namespace orvane::knowledge {

struct ConsolidationRequest {
  sessions::Session session;  // its scope is where the page goes, and whose events are told
  Caller caller{};
  std::optional<std::string> instructions{};  // in place of those that the project has
  bool is_preview = false;                    // asks no model and writes nothing
  // By somebody. Then `stop` says that they have gone, and the page is written all the same: it is
  // paid for.
  bool is_awaited = false;
  std::stop_token stop{};
};

// What became of a page.
struct PageOutcome {
  enum class What {
    written,
    kept,  // what a person or an agent did with the page stays: wrote it, or removed it
    previewed,
  };
  What what;
  std::string path;
  std::string title{};
  std::string body{};
  std::vector<std::string> tags{};
  std::optional<Uuid> version{};
};

struct TopicOutcomes {
  std::vector<PageOutcome> pages;
  std::vector<LeftOutPage> left_out;
};

std::vector<std::string> tags_of(const json::Value& frontmatter);

// Any number of threads may use it.
class Consolidator {
 public:
  // All of them have to outlive it.
  Consolidator(Wiki& wiki, AdmissionChain& admission, const Sanitizer& sanitizer,
               const Config& config, llm::Model& model, bool leaves_checkpoints = true)
      : store_(wiki.store()),
        wiki_(wiki),
        admission_(admission),
        sanitizer_(sanitizer),
        config_(config),
        leaves_checkpoints_(leaves_checkpoints),
        model_(model) {}

  // Both throw a ConsolidateError, what the model throws, or what the wiki throws.
  PageOutcome consolidate(const ConsolidationRequest& request);
  // Up to five pages: the session's own, and others for what is worth knowing beyond it.
  TopicOutcomes consolidate_by_topic(const ConsolidationRequest& request);

  // Ends what goes on for those who have gone: the server ends.
  void stop() { stopping_.request_stop(); }

  // When a page of the model was written last, for whomever: it answers then.
  Micros written_at() const { return written_at_; }

 private:
  // What makes two requests the same.
  std::string question_of(const ConsolidationRequest& request) const;
  template <class Outcome>
  Outcome share(SharedAnswers<Outcome>& answers, const ConsolidationRequest& request,
                Outcome (Consolidator::*write)(const ConsolidationRequest&));
  PageOutcome write_page(const ConsolidationRequest& request);
  TopicOutcomes write_topics(const ConsolidationRequest& request);
  // For the model, if the webhooks let the session's page be written.
  llm::Call admit(const ConsolidationRequest& request) const;

  void leave_checkpoint(const std::string& message) const {
    if (leaves_checkpoints_) wiki_.history().checkpoint(message);
  }
  std::size_t characters_of(std::uint64_t tokens) const;
  // How many characters a request may have, beside what is fixed in it, and how many of them may
  // tell of other things than the session.
  struct Room {
    std::size_t all;
    std::size_t beside;
  };
  Room room(std::size_t fixed) const;
  std::optional<std::string> preferences(db::Connection& db,
                                         const ConsolidationRequest& request) const;
  // `reader` is whoever will read what is written with them.
  static std::vector<std::string> other_titles(db::Connection& db, const sessions::Session& session,
                                               const Reader& reader);

  struct Material;
  static void look_at_page(db::Connection& db, const sessions::Session& session,
                           Material& material);
  Material gather(db::Connection& db, const ConsolidationRequest& request) const;
  PageOutcome write(const ConsolidationRequest& request, CompiledPage page, Material material);

  struct TopicMaterial;
  TopicMaterial gather_topics(db::Connection& db, const ConsolidationRequest& request) const;
  static std::string slots_section(db::Connection& db, const Scope& project, const Reader& reader,
                                   std::size_t budget);

  Store& store_;
  Wiki& wiki_;
  AdmissionChain& admission_;
  const Sanitizer& sanitizer_;
  const Config& config_;
  const bool leaves_checkpoints_;  // in the wiki's history, right after the pages
  llm::Model& model_;
  std::atomic<Micros> written_at_ = 0;
  SharedAnswers<PageOutcome> pages_;
  SharedAnswers<TopicOutcomes> topics_;
  std::stop_source stopping_;
};

}  // namespace orvane::knowledge
