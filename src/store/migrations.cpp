/*
 * Brings the tables of a database up to the newest version that the program knows. The list of
 * migrations is compared by position with the history table in the database: what is recorded
 * there must be the beginning of the list, and the rest is applied in one transaction. Each
 * applied entry leaves a row with its name and a checksum over its id and SQL, by which later
 * starts notice that an entry has changed. So entries that databases already hold must stay as
 * they are, and new ones go to the end.
 */
#include "store/migrations.h"

#include <fmt/format.h>

#include <cstdint>
#include <exception>
#include <iterator>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "base/digest.h"
#include "base/embedded.h"
#include "base/error.h"
#include "base/log.h"
#include "base/time.h"
#include "store/errors.h"

namespace orvane::migrations {
namespace {

constexpr log::Target log_migrations{"orvane_store::migrations"};

// Also built from rows of the history, just to word a message. The name is only a view, so the
// text it points to must outlive the entry.
struct Migration {
  int version;
  std::string_view name;
  bool is_folded = false;

  // How messages name it.
  std::string label() const { return fmt::format("V{} ({})", version, name); }
  // Part of the checksum, so this form is fixed too. It pads to two digits, the file name below to
  // three: version 7 is V07__ here and V007__ there.
  std::string id() const { return fmt::format("V{:02}__{}", version, name); }

  // A folded entry has no text and no file is looked up for it. The text goes into the checksum,
  // so folding an entry whose file held SQL changes its checksum, and databases that recorded the
  // old one are then refused.
  std::string_view sql() const {
    if (is_folded) return {};
    return embedded::text(fmt::format("store/schema/V{:03}__{}.sql", version, name));
  }

  // On disk: must never change.
  std::string checksum() const {
    // The first eight bytes of the hash, highest first, read as one number: 0 0 0 0 0 0 1 2 gives
    // 1 * 256 + 2 = 258.
    const digest::Sha256 hash = digest::sha256(fmt::format("{}\n{}", id(), sql()));
    std::uint64_t number = 0;
    for (int i = 0; i < 8; ++i) number = number << 8 | hash[i];
    // Kept as decimal text, since the number can exceed the signed 64 bits of an SQLite integer.
    return fmt::to_string(number);
  }
};

// The files of earlier entries hold the tables as these left them: nothing remains to be done.
constexpr bool folded = true;

// Versions must rise, as newest_version takes the last one. Gaps are fine, because the history is
// compared by position: 138 follows 135 directly. But a 136 put in between later would shift the
// entries behind it, and databases that already hold 138 would be refused for a gap.
constexpr Migration migrations[] = {
    {1, "init"},
    {2, "handoffs"},
    {3, "decay", folded},
    {4, "embeddings"},
    {5, "cascade_indexes", folded},
    {6, "wiki_migrations"},
    {7, "observations_fts_and_link_index"},
    {8, "performance_indexes", folded},
    {9, "sessions_supported_agent_kinds", folded},
    {10, "observation_extension_events", folded},
    {11, "sessions_antigravity_agent_kind", folded},
    {12, "fts_remove_diacritics", folded},
    {13, "cross_project_links", folded},
    {14, "users"},
    {15, "pages_author_id", folded},
    {16, "audit_log_author_id", folded},
    {17, "pages_fts_index_path", folded},
    {18, "enforce_project_workspace_pairing"},
    {19, "repair_orphan_observation_attribution", folded},
    {20, "sessions_grok_agent_kind", folded},
    {21, "auto_improve_pending_proposals"},
    {22, "auto_improve_scheduler"},
    {23, "auto_improve_patch_proposals", folded},
    {24, "auto_improve_rejections"},
    {25, "sessions_pi_agent_kind", folded},
    {26, "sessions_zero_agent_kind", folded},
    {27, "repair_nongit_fragment_attribution", folded},
    {28, "sessions_devin_agent_kind", folded},
    {29, "maintenance_scheduler"},
    {30, "sessions_kimi_code_agent_kind", folded},
    {31, "managed_workstreams"},
    {32, "sessions_crush_agent_kind", folded},
    {33, "ingest_keys"},
    {34, "session_consolidation_jobs"},
    {35, "session_end_observation_watermark", folded},
    {36, "page_expiry", folded},
    {37, "page_feedback"},
    {38, "entities"},
    {39, "handoff_ownership", folded},
    {40, "session_owner", folded},
    {41, "handoffs_listing_index", folded},
    {42, "auto_improve_proposal_author", folded},
    {43, "page_access_by_actor"},
    {44, "sessions_hermes_agent_kind", folded},
    {45, "sessions_kiro_cli_agent_kind", folded},
    {46, "client_activity"},
    {47, "sessions_command_code_agent_kind", folded},
    {48, "handoff_receiver_index", folded},
    {49, "decay_tombstone_index", folded},
    {50, "sessions_pool_agent_kind", folded},
    {51, "sessions_zcode_agent_kind", folded},
    {52, "purged_sessions_tombstones"},
    {53, "page_embed_failures"},
    {54, "human_auth"},
    {55, "api_credentials"},
    {56, "entity_link_validity", folded},
    {57, "experience_pass_state", folded},
    {58, "close_retired_entity_windows", folded},
    {59, "purged_scopes_tombstones"},
    {60, "bootstrap_chunk_progress"},
    {61, "page_abstract_embeddings"},
    {62, "page_ingestion_windows", folded},
    {63, "page_evidence"},
    {64, "agent_messages"},
    {65, "page_compacted_marker", folded},
    {66, "auto_improve_claim_attempts", folded},
    {67, "managed_run_session_link", folded},
    {68, "project_grants"},
    {69, "project_created_by", folded},
    {70, "project_identity", folded},
    {71, "managed_run_owner", folded},
    {72, "sessions_grizzybot_agent_kind", folded},
    {73, "sessions_copilot_cli_agent_kind", folded},
    {74, "project_profile_flags", folded},
    {75, "profile_candidates"},
    {76, "project_coordinate_keys", folded},
    {77, "recovery_ingest_keys", folded},
    {78, "sessions_droid_agent_kind", folded},
    {79, "drop_legacy_user_token_columns", folded},
    {80, "sessions_muse_agent_kind", folded},
    {81, "sessions_codebuddy_agent_kind", folded},
    {82, "managed_run_previous_native_session", folded},
    {83, "sessions_ibm_bob_agent_kind", folded},
    {84, "api_credential_pepper_verifier"},
    {85, "sessions_dsh_agent_kind", folded},
    {86, "sessions_cline_agent_kind", folded},
    {87, "cjk_search_indexes"},
    {88, "sessions_qwen_code_agent_kind", folded},
    {89, "sessions_qoder_agent_kind", folded},
    {90, "agent_message_epistemic_tags", folded},
    {91, "session_usage"},
    {92, "token_calls"},
    {93, "addressed_messages", folded},
    {94, "token_call_context", folded},
    {95, "message_editing_state", folded},
    {96, "managed_run_scope_by_id", folded},
    {97, "fts_split_path_separators", folded},
    {98, "query_page_signals"},
    {99, "observation_file_path", folded},
    {100, "fts_split_hyphenated_tokens", folded},
    {101, "handoff_manual_flag", folded},
    {102, "perf_read_io_indexes", folded},
    {103, "wiki_file_fingerprints"},
    {104, "backfill_watermarks_and_indexes"},
    {105, "cjk_repair_watermark_on_offline_edit"},
    {106, "session_display_name", folded},
    {107, "sessions_workbuddy_agent_kind", folded},
    {108, "session_origin", folded},
    {109, "project_retrieval_criteria", folded},
    {110, "project_min_relevance", folded},
    {111, "retrieval_history"},
    {112, "page_sources"},
    {113, "trust_class", folded},
    {114, "cjk_reindex_arabic_rows", folded},
    {115, "workspace_grants"},
    {116, "consolidation_chunk_progress"},
    {117, "session_consolidation_project_started_idx", folded},
    {118, "session_summary_backfill_cursor_idx", folded},
    {119, "project_creators_without_account"},
    {120, "search_what_people_wrote"},
    {121, "count_latest_pages"},
    {122, "prompts_by_arrival"},
    {123, "projects_that_move"},
    {124, "model_work"},
    {125, "clock_stretches"},
    {126, "root_owner_and_visitors"},
    {127, "session_visits"},
    {128, "file_moves"},
    {129, "workstreams_have_owners"},
    {130, "listed_messages"},
    {131, "runs_by_session"},
    {132, "pages_have_owners"},
    {133, "handoffs_for_all"},
    {134, "each_person_settles_their_own"},
    {135, "events_that_leave_ledgers"},
    {138, "pages_of_open_sessions"},
    {139, "conversations_begun_anew"},
    {140, "vectors_without_events"},
    {142, "doubtful_preferences"},
    {144, "where_people_worked"},
    {145, "endings_that_wait"},
};

struct Applied {
  int version;
  std::string name;
  std::string checksum;
};

// The order by version matters: check_history pairs the rows with the list by their position.
std::vector<Applied> read_history(db::Connection& db) {
  std::vector<Applied> history;
  for (const db::Row& row :
       db.query("SELECT version, name, checksum FROM refinery_schema_history ORDER BY version"))
    history.push_back({row.get<int>(0), row.get<std::string>(1), row.get<std::string>(2)});
  return history;
}

// Throws unless the history is the beginning of the list, which run relies on when it skips that
// many entries. An empty history passes.
void check_history(const std::vector<Applied>& history) {
  using Kind = StoreError::Kind;
  // Goes through all rows before any are compared, so that a database from a newer program is
  // reported as such and not as one with a gap.
  for (const Applied& applied : history) {
    if (applied.version > newest_version()) {
      throw StoreError(Kind::data_schema_ahead, Migration{applied.version, applied.name}.label(),
                       newest_version());
    }
  }
  for (std::size_t i = 0; i < history.size(); ++i) {
    const Applied& applied = history[i];
    // The index stays inside the list: versions are distinct and rise, and none is above the
    // newest, so a history with too many rows meets a mismatch, and throws, before its end.
    const Migration& ours = migrations[i];
    // With a history of 1, 2, 4 the third row meets entry 3, and the error names V3 (decay), the
    // entry that was expected.
    if (applied.version != ours.version)
      throw StoreError(Kind::migration_history_gap, ours.label());
    // Either the list or its SQL has changed since this was applied, so the tables may differ from
    // what later migrations expect.
    if (applied.name != ours.name || applied.checksum != ours.checksum()) {
      throw StoreError(Kind::migration,
                       fmt::format("applied migration {} is different than filesystem one {}",
                                   Migration{applied.version, applied.name}.id(), ours.id()));
    }
  }
}

// Must run inside the transaction of run: the history row is written before the script, and only a
// rollback takes it away again if the script fails.
void apply(db::Connection& db, const Migration& migration) {
  // Another process that opens the same database may have been faster.
  const bool is_missing = db.run(
      "INSERT OR IGNORE INTO refinery_schema_history (version, name, applied_on, checksum)"
      " VALUES (?1, ?2, ?3, ?4)",
      migration.version, migration.name, rfc3339(now_micros()), migration.checksum());
  // The row counts as missing if the insert wrote it; if it was there already, the script must not
  // run a second time. A folded entry passes an empty script and so leaves only its row.
  if (is_missing) in_context(migration.id(), [&] { db.script(migration.sql()); });
}

}  // namespace

// Right only as long as the last entry has the highest version.
int newest_version() { return std::rbegin(migrations)->version; }

int applied_version(db::Connection& db) {
  // Asked first because selecting from a table that does not exist is an error. A database without
  // the table and one with an empty table both give 0, and nothing is created here.
  const bool has_history = db.value<bool>(
      "SELECT EXISTS (SELECT 1 FROM sqlite_master"
      " WHERE type = 'table' AND name = 'refinery_schema_history')");
  if (!has_history) return 0;
  return db.value<int>("SELECT COALESCE(MAX(version), 0) FROM refinery_schema_history");
}

void run(db::Connection& db) {
  // Needed before the history can be read, and harmless when the table exists. It stands outside
  // the transaction below, so it stays even if the migrations fail.
  db.script(
      "CREATE TABLE IF NOT EXISTS refinery_schema_history (version int4 PRIMARY KEY,"
      " name VARCHAR(255), applied_on VARCHAR(255), checksum VARCHAR(255))");
  const std::vector<Applied> history = read_history(db);
  check_history(history);
  // The number of rows is the number of entries to skip, which holds only after check_history.
  const std::span pending = std::span(migrations).subspan(history.size());
  // A database that is up to date takes no write lock.
  if (pending.empty()) return;

  // The first figure counts rows and the second is a version: a database at version 140 has 138
  // rows, because 136 and 137 are not in the list.
  log_migrations.info("applying migrations", {{"from", history.size()}, {"to", newest_version()}});
  try {
    // All at once: an upgrade that fails leaves a database that the program before it still opens.
    db.transaction("BEGIN IMMEDIATE", [&] {
      // The history was read before the write lock was taken. If another process has migrated in
      // between, apply finds the rows there and skips their scripts.
      for (const Migration& migration : pending) apply(db, migration);
    });
  } catch (const std::exception&) {
    // The cause stays nested inside, so that a caller can still report which step failed and why.
    std::throw_with_nested(StoreError(StoreError::Kind::migration, "error applying update"));
  }
}

}  // namespace orvane::migrations
