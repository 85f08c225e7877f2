// A careful look at what a project's wiki could do without: pages that have faded, slots that
// nobody keeps up to date, titles that several pages share, links to other projects that lead
// nowhere. Changes nothing.
#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/record.h"
#include "store/projects/projects.h"

namespace orvane::knowledge {

struct CuratorFinding {
  std::string kind;
  std::string severity;
  std::string message;
  std::vector<std::string> pages;
  std::optional<json::Value> detail{};  // the numbers behind it

  static const record::Table& table();
};

// In place of `lambda` for the pages of one tier.
struct TierLambdas {
  std::optional<double> working;
  std::optional<double> episodic;
  std::optional<double> semantic;
  std::optional<double> procedural;

  static const record::Table& table();
};

// What the fading of pages follows. See [decay] in the configuration.
struct DecayParams {
  double lambda = 0.02;
  double sigma = 0.6;
  double mu = 0.04;
  double salience_default = 1;
  double cold_threshold = 0.2;
  std::int64_t hard_delete_after_days = 180;
  TierLambdas tier_lambda;

  static const record::Table& table();
};

struct CuratorParams {
  std::uint64_t max_findings_per_kind = 25;
  double current_focus_stale_days = 7;
  double other_slot_stale_days = 30;
  DecayParams decay_params;

  static const record::Table& table();
};

struct CuratorReport {
  std::string workspace;
  std::string project;
  std::string generated_at;
  bool dry_run = true;
  std::string summary;
  CuratorParams params;
  std::vector<CuratorFinding> findings;

  static const record::Table& table();
};

// Always by the same measure, whatever the configuration says. Only how much it counts that several
// people read a page comes from there (`breadth_weight`).
CuratorReport curate(db::Connection& db, const projects::Project& project, double breadth_weight,
                     Micros now = now_micros());

// As a page.
std::string markdown_of(const CuratorReport& report);

}  // namespace orvane::knowledge
