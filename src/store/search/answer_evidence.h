// What an answer has to know of the pages that it is drawn from: which of two tells the later state.
#pragma once

#include <map>
#include <optional>
#include <span>
#include <string>

#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane {

struct AnswerEvidence {
  Scope scope;
  std::string title;
  Micros time;  // when the session began that the page is about, else when the page was written
  std::optional<Uuid> supersedes;
};

std::map<Uuid, AnswerEvidence> answer_evidence(db::Connection& db, std::span<const Uuid> pages);

}  // namespace orvane
