// A change of a page that somebody proposed, as it is stored, shown and sent.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "base/sqlite.h"
#include "base/time.h"
#include "core/scope.h"

namespace orvane {

enum class ProposalStatus {
  pending,
  approved,
  rejected,
  conflict,  // the page changed before anybody decided
  failed,    // a webhook refused it
};
const record::Names& names_of(ProposalStatus);

enum class ProposalOperation { create, update };
const record::Names& names_of(ProposalOperation);

enum class EditMode { full_page, patch };
const record::Names& names_of(EditMode);

struct ProposalSummary {
  Uuid id;
  Uuid run_id;
  Uuid workspace_id;
  Uuid project_id;
  ProposalStatus status = ProposalStatus::pending;
  ProposalOperation operation = ProposalOperation::create;
  std::string target_path;
  std::string kind;
  std::string title;
  double confidence = 0;
  Micros staged_at = 0;
  std::optional<Micros> decided_at;

  static const record::Table& table();
};

struct ProposalEvent {
  std::int64_t id = 0;
  Uuid proposal_id;
  std::string event;
  json::Value actor_json;
  std::optional<Uuid> author_id;
  json::Value detail_json;
  Micros at = 0;

  static const record::Table& table();
};

struct Proposal {
  ProposalSummary summary;
  std::string rationale;
  json::Value evidence_json;
  std::string body_markdown;
  db::Blob body_sha256;
  std::string artifact_path;  // of the file that shows it to people
  std::optional<db::Blob> artifact_sha256;
  // The page as it was when the change was proposed.
  std::optional<Uuid> target_latest_page_id_at_stage;
  std::optional<db::Blob> target_body_sha256_at_stage;
  std::optional<Micros> target_updated_at_at_stage;
  std::optional<std::string> decision_reason;
  std::optional<Uuid> decided_by_author_id;
  std::optional<json::Value> decided_by_actor_json;
  std::optional<Uuid> applied_page_id;
  std::optional<std::string> checkpoint;
  EditMode edit_mode = EditMode::full_page;
  std::optional<json::Value> patch_json;
  std::optional<db::Blob> expected_base_body_sha256;
  std::optional<db::Blob> materialized_base_body_sha256;
  std::vector<ProposalEvent> events;
  std::optional<std::string> staged_by_actor_user;

  Scope scope() const { return {summary.workspace_id, summary.project_id}; }

  static const record::Table& table();
};

struct SkippedProposal {
  std::string target_path;
  std::string reason;

  static const record::Table& table();
};

// How many of a project's proposals wait for somebody.
struct PendingProposals {
  std::string workspace;
  std::string project;
  std::uint64_t count = 0;

  static const record::Table& table();
};

}  // namespace orvane
