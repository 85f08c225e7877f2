/*
 * Describes how pages and raw data fade, are merged and are finally deleted, and how often the
 * jobs for that run. Each struct has a table that ties configuration keys to members and explains
 * them; it is built on the first call and shared from then on. DecaySettings takes in
 * DecayHalfLifeDays as a nested section. Much of the care needed here lies in the value 0, which
 * means off, keep for good or use a built-in number, depending on the key.
 */
#include "core/settings/retention.h"

namespace orvane {

using record::defaulted;
using record::optional;

const record::Table& DecayHalfLifeDays::table() {
  using S = DecayHalfLifeDays;
  // All four are optional, so that a tier without a half-life can be told from one that has a
  // number. An unset tier stays with the common lambda, while the others are free to differ from
  // it.
  static const auto table = record::Table::of<S>("DecayHalfLifeDays", {
      optional<&S::working>("working").says("Half-life of working pages, in days."),
      optional<&S::episodic>("episodic").says("Half-life of episodic pages, in days."),
      optional<&S::semantic>("semantic").says("Half-life of semantic pages, in days."),
      optional<&S::procedural>("procedural").says("Half-life of procedural pages, in days."),
  });
  return table;
}

const record::Table& DecaySettings::table() {
  using S = DecaySettings;
  static const auto table = record::Table::of<S>("DecaySettings", {
      defaulted<&S::lambda>("lambda")
          .says("How fast a page fades, per day. Lower forgets less."),
      defaulted<&S::sigma>("sigma")
          .says("How much reading a page keeps it. Higher rewards reads more."),
      defaulted<&S::mu>("mu").says("How fast a read loses its weight, per day."),
      defaulted<&S::salience_default>("salience_default")
          .says("Weight of a page that nobody has called useful or not."),
      defaulted<&S::cold_threshold>("cold_threshold")
          .says("Score below which a page is cold and the next sweep removes it."),
      defaulted<&S::hard_delete_after_days>("hard_delete_after_days")
          .says("Days after which a removed page is gone for good."),
      defaulted<&S::breadth_weight>("breadth_weight")
          .says("Bonus for pages that several people use. 0 is off."),
      defaulted<&S::observation_retention_days>("observation_retention_days")
          .says("Days after which raw observations of consolidated sessions go. 0 keeps them."),
      defaulted<&S::token_call_tool_retention_days>("token_call_tool_retention_days")
          .says("Days after which token counts of closed sessions forget their tools. 0 keeps "
                "them."),
      defaulted<&S::observation_prune_batch>("observation_prune_batch")
          .says("How many rows are deleted at a time."),
      defaulted<&S::ledger_retention_months>("ledger_retention_months")
          .says("Months after which a monthly event ledger is deleted. 0 keeps them."),
      defaulted<&S::compact_cold_episodic>("compact_cold_episodic")
          .says("Shortens cold episodic pages instead of removing them."),
      defaulted<&S::dedup_cold_clusters>("dedup_cold_clusters")
          .says("Merges cold episodic pages that say nearly the same. Needs embeddings."),
      defaulted<&S::dedup_min_pts>("dedup_min_pts")
          .says("Fewest pages that are merged. 0 means 2."),
      defaulted<&S::dedup_max_eps>("dedup_max_eps")
          .says("Largest distance between pages that are merged. 0 means 0.15."),
      defaulted<&S::half_life_days>("half_life_days"),
  });
  return table;
}

const record::Table& MaintenanceSettings::table() {
  using S = MaintenanceSettings;
  // The order of the entries matters to the reader: "here and below" in the text of
  // forget_sweep_interval_secs also explains the 0 of the intervals after it, so an interval moved
  // above it would lose that explanation. By default the sweep and the plain check run every 86400
  // seconds, once a day, while the language model check and the embedding runs start at 0 and are
  // therefore off.
  static const auto table = record::Table::of<S>("MaintenanceSettings", {
      defaulted<&S::enabled>("enabled").says("Runs the scheduled jobs below."),
      defaulted<&S::forget_sweep_interval_secs>("forget_sweep_interval_secs")
          .says("Seconds between sweeps of cold pages. 0 is off, here and below."),
      defaulted<&S::lint_interval_secs>("lint_interval_secs")
          .says("Seconds between checks of the wiki."),
      defaulted<&S::lint_llm_interval_secs>("lint_llm_interval_secs")
          .says("Seconds between checks in which a language model looks for contradictions."),
      defaulted<&S::embedding_backfill_interval_secs>("embedding_backfill_interval_secs")
          .says("Seconds between runs in which an embedding service gets the pages from before the start."
                " A model on this machine gets them at once."),
      defaulted<&S::reconcile_tombstones_deleted_pages>("reconcile_tombstones_deleted_pages")
          .says("Takes a page out of the memory when its file has been deleted from the disk."),
  });
  return table;
}

const record::Table& DreamSettings::table() {
  using S = DreamSettings;
  // Here 0 does not switch anything off; enabled alone does that, and it starts as false. A 0
  // stands for the number in the text, for example 300 seconds for idle_window_secs. Those numbers
  // are repeated here as words only, so they have to be changed together with the code that
  // applies them.
  static const auto table = record::Table::of<S>("DreamSettings", {
      defaulted<&S::enabled>("enabled")
          .says("Lets a language model merge cold pages that say nearly the same. Needs "
                "embeddings."),
      defaulted<&S::interval_secs>("interval_secs").says("Seconds between runs. 0 means 3600."),
      defaulted<&S::idle_window_secs>("idle_window_secs")
          .says("Seconds without activity before a run begins. 0 means 300."),
      defaulted<&S::min_pts>("min_pts").says("Fewest pages that are merged. 0 means 2."),
      defaulted<&S::max_eps>("max_eps")
          .says("Largest distance between pages that are merged. 0 means 0.15."),
      defaulted<&S::max_clusters_per_run>("max_clusters_per_run")
          .says("Most merges in one run. 0 means 8."),
      defaulted<&S::min_cold_pages>("min_cold_pages")
          .says("Fewest cold pages for which a run begins. 0 means 2."),
  });
  return table;
}

}  // namespace orvane
