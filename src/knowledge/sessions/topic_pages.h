// Several pages that a language model makes of one session: the session's own, and what is worth
// knowing beyond it, by topic. Where they go and what they replace is not the model's to say.
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "knowledge/sessions/compiled_page.h"

namespace orvane::knowledge {

enum class TopicKind { rule, decision, gotcha, procedure, fact };
const record::Names& names_of(TopicKind);

// How easily a slot may be written anew.
enum class SlotKind { invariant, state };
const record::Names& names_of(SlotKind);

// What a person or an agent wrote may change only where it says so.
SlotKind slot_kind(db::Connection& db, const pages::Page& slot);

struct TopicPage {
  std::string path;
  Tier tier = Tier::semantic;
  TopicKind kind = TopicKind::fact;
  std::string title;
  std::string body_markdown;
  std::optional<std::string> summary;
  std::vector<std::string> tags;
  SlotKind slot_kind = SlotKind::state;
  std::vector<std::string> entities;
  Relations relations;

  static const record::Table& table();
};

struct TopicPages {
  std::vector<TopicPage> updates;
  std::string rationale;

  static const record::Table& table();
};

struct TopicContext {
  sessions::Session session;
  // Without it nobody has slots of their own.
  std::optional<std::string> own_slots;
  // Nobody but tools said anything: that makes no rules.
  bool is_by_tools_alone = false;
  // Rules wait for a person, or for the operator's own check. Both are for proposals.
  bool rules_must_wait = false;
  // Of the session: what a new page is made from.
  std::vector<Uuid> covered{};
  // The latest versions of all pages when the model was asked.
  std::unordered_map<std::string, Uuid> seen;
};

struct LeftOutPage {
  std::string path;  // as the model named it
  std::string reason;
};
struct AcceptedPages {
  std::vector<GuardedWrite> writes;
  std::vector<LeftOutPage> left_out;
};
// Those that may be written, each on the condition that its path holds what was there before the
// model was asked. What earlier sessions taught about the same thing stays in the page.
AcceptedPages acceptable(db::Connection& db, const TopicPages& pages, const TopicContext& context);

}  // namespace orvane::knowledge
