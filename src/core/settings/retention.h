// What is forgotten, merged and repaired, and when.
#pragma once

#include <cstdint>
#include <optional>

#include "base/record.h"

namespace orvane {

// [decay.half_life_days]: in place of `lambda` for the pages of one tier.
struct DecayHalfLifeDays {
  std::optional<double> working;
  std::optional<double> episodic;
  std::optional<double> semantic;
  std::optional<double> procedural;

  static const record::Table& table();
};

// [decay]
struct DecaySettings {
  double lambda = 0.02;
  double sigma = 0.6;
  double mu = 0.04;
  double salience_default = 1.0;
  double cold_threshold = 0.2;
  std::int64_t hard_delete_after_days = 180;
  double breadth_weight = 0.0;
  std::int64_t observation_retention_days = 0;
  std::int64_t token_call_tool_retention_days = 0;
  std::uint64_t observation_prune_batch = 5000;
  std::int64_t ledger_retention_months = 0;
  bool compact_cold_episodic = false;
  bool dedup_cold_clusters = false;
  std::uint64_t dedup_min_pts = 0;
  float dedup_max_eps = 0.0f;
  DecayHalfLifeDays half_life_days;

  static const record::Table& table();
};

// [maintenance]
struct MaintenanceSettings {
  bool enabled = true;
  std::uint64_t forget_sweep_interval_secs = 86'400;
  std::uint64_t lint_interval_secs = 86'400;
  std::uint64_t lint_llm_interval_secs = 0;
  std::uint64_t embedding_backfill_interval_secs = 0;
  bool reconcile_tombstones_deleted_pages = false;

  static const record::Table& table();
};

// [dream]. A 0 stands for the default of whoever uses the value.
struct DreamSettings {
  bool enabled = false;
  std::uint64_t interval_secs = 3600;
  std::uint64_t idle_window_secs = 0;
  std::uint64_t min_pts = 0;
  float max_eps = 0.0f;
  std::uint64_t max_clusters_per_run = 0;
  std::uint64_t min_cold_pages = 0;

  static const record::Table& table();
};

}  // namespace orvane
