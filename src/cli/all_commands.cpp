#include "cli/line/commands.h"
#include "cli/commands/api_key.h"
#include "cli/commands/auth.h"
#include "cli/commands/auto_improve.h"
#include "cli/commands/backfill.h"
#include "cli/commands/backfill_session_summaries.h"
#include "cli/commands/backup.h"
#include "cli/commands/backup_agents.h"
#include "cli/commands/bootstrap.h"
#include "cli/commands/call.h"
#include "cli/commands/check_diff.h"
#include "cli/commands/compact.h"
#include "cli/commands/completions.h"
#include "cli/commands/curator.h"
#include "cli/commands/delete_page.h"
#include "cli/commands/doctor.h"
#include "cli/commands/embed.h"
#include "cli/commands/finalize_session.h"
#include "cli/commands/export_okf.h"
#include "cli/commands/forget_sweep.h"
#include "cli/commands/generate_auth_token.h"
#include "cli/commands/handoffs.h"
#include "cli/commands/healthcheck.h"
#include "cli/commands/history.h"
#include "cli/commands/hook.h"
#include "cli/commands/hook_drain.h"
#include "cli/commands/init.h"
#include "cli/commands/install_hooks.h"
#include "cli/commands/install_instructions.h"
#include "cli/commands/install_mcp.h"
#include "cli/commands/install_skills.h"
#include "cli/commands/lint.h"
#include "cli/commands/llm_probe.h"
#include "cli/commands/mcp_bridge.h"
#include "cli/commands/message.h"
#include "cli/commands/pending_writes.h"
#include "cli/commands/profile.h"
#include "cli/commands/project.h"
#include "cli/commands/project_moves.h"
#include "cli/commands/purges.h"
#include "cli/commands/read_files.h"
#include "cli/commands/read_page.h"
#include "cli/commands/reclaim_ledger_versions.h"
#include "cli/commands/recover.h"
#include "cli/commands/reindex.h"
#include "cli/commands/render_plugins.h"
#include "cli/commands/repair_backfill_timestamps.h"
#include "cli/commands/reset.h"
#include "cli/commands/restore.h"
#include "cli/commands/restore_agents.h"
#include "cli/commands/restore_page.h"
#include "cli/commands/resume.h"
#include "cli/commands/run.h"
#include "cli/commands/search.h"
#include "cli/commands/serve.h"
#include "cli/commands/server.h"
#include "cli/commands/session_moves.h"
#include "cli/commands/setup_agent.h"
#include "cli/commands/show.h"
#include "cli/commands/status.h"
#include "cli/commands/uninstall.h"
#include "cli/commands/upgrade.h"
#include "cli/commands/user.h"
#include "cli/commands/workstream_save.h"
#include "cli/commands/workstreams.h"
#include "cli/commands/write_page.h"
#include "cli/harness/harnesses.h"
#include "cli/setup/command.h"

namespace orvane::cli {

std::span<const CommandEntry> all_commands() {
  static constexpr CommandEntry entries[] = {
      {"setup", setup_command},
      {"doctor", doctor_command},
      {"status", status_command},
      {"init", init_command},
      {"healthcheck", healthcheck_command},
      {"run", run_command},
      {"continue", continue_command},
      {"resume", resume_command},
      {"show", show_command},
      {"workstreams", workstreams_command},
      {"rename-workstream", rename_workstream_command},
      {"workstream-search", workstream_search_command},
      {"handoffs", handoffs_command},
      {"backfill", backfill_command},
      {"backfill-session-summaries", backfill_session_summaries_command},
      {"finalize-session", finalize_session_command},
      {"search", search_command},
      {"recent", recent_command},
      {"read-page", read_page_command},
      {"call", call_command},
      {"write-page", write_page_command},
      {"delete-page", delete_page_command},
      {"auto-improve", auto_improve_command},
      {"auto-improve-report", auto_improve_report_command},
      {"pending-writes", pending_writes_command},
      {"profile", profile_command},
      {"serve", serve_command},
      {"install-mcp", install_mcp_command},
      {"mcp-bridge", mcp_bridge_command},
      {"install-hooks", install_hooks_command},
      {"install-instructions", install_instructions_command},
      {"install-skills", install_skills_command},
      {"setup-agent", setup_agent_command},
      {"upgrade", upgrade_command},
      {"upgrade-refresh-hooks", upgrade_refresh_hooks_command},
      {"uninstall", uninstall_command},
      {"backup", backup_command},
      {"restore", restore_command},
      {"reset", reset_command},
      {"reindex", reindex_command},
      {"export-okf", export_okf_command},
      {"backup-agents", backup_agents_command},
      {"restore-agents", restore_agents_command},
      {"hook", hook_command},
      {"render-plugins", render_plugins_command},
      {"commit", commit_command},
      {"checkpoints", checkpoints_command},
      {"restore-page", restore_page_command},
      {"hook-drain", hook_drain_command},
      {"read-files", read_files_command},
      {"workstream-save", workstream_save_command},
      {"recover", recover_command},
      {"lint", lint_command},
      {"check-diff", check_diff_command},
      {"curator", curator_command},
      {"bootstrap", bootstrap_command},
      {"embed", embed_command},
      {"message", message_command},
      {"list-projects", list_projects_command},
      {"rename-project", rename_project_command},
      {"move-project", move_project_command},
      {"merge-project", merge_project_command},
      {"purge-project", purge_project_command},
      {"repair-split", repair_split_command},
      {"move-session", move_session_command},
      {"purge-session", purge_session_command},
      {"reorg", reorg_command},
      {"audit-contamination", audit_contamination_command},
      {"forget-sweep", forget_sweep_command},
      {"compact", compact_command},
      {"reclaim-ledger-versions", reclaim_ledger_versions_command},
      {"repair-backfill-timestamps", repair_backfill_timestamps_command},
      {"llm-test", llm_test_command},
      {"generate-auth-token", generate_auth_token_command},
      {"auth", auth_command},
      {"user", user_command},
      {"api-key", api_key_command},
      {"project", project_command},
      {"server", server_command},
      {"completions", completions_command},
  };
  return entries;
}

std::span<const Topic> help_topics() {
  static constexpr Topic topics[] = {
      {"start", "setup status doctor upgrade uninstall completions"},
      {"work", "run resume continue show workstreams rename-workstream workstream-search"},
      {"memory", "search recent read-page write-page delete-page checkpoints restore-page commit handoffs message "
                 "pending-writes profile"},
      {"sessions", "bootstrap backfill finalize-session recover backfill-session-summaries repair-backfill-timestamps"},
      {"care", "lint check-diff curator auto-improve auto-improve-report embed llm-test forget-sweep"},
      {"projects", "list-projects project rename-project move-project merge-project repair-split purge-project "
                   "move-session purge-session reorg audit-contamination"},
      {"agents", "install-hooks install-mcp install-instructions install-skills setup-agent backup-agents "
                 "restore-agents call hook"},
      {"server", "serve init healthcheck server backup restore reset reindex export-okf compact "
                 "reclaim-ledger-versions"},
      {"people", "auth user api-key generate-auth-token"},
  };
  return topics;
}

bool is_agent(std::string_view name) { return find_harness(name) != nullptr; }

}  // namespace orvane::cli
