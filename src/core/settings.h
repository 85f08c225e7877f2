// Everything that can be set, each key declared once: its name, type, default and description. A
// section is a record of its own, which the components that use it include alone.
//
// cli/config.h reads the record from config.toml and the environment and checks it.
#pragma once

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

#include "core/i18n.h"
#include "core/settings/auth.h"
#include "core/settings/auto_improve.h"
#include "core/settings/capture.h"
#include "core/settings/llm.h"
#include "core/settings/profile.h"
#include "core/settings/retention.h"
#include "core/settings/retrieval.h"
#include "core/settings/sessions.h"
#include "core/settings/webhooks.h"

namespace orvane {

// How the extension for the Pi agent declares the tools.
enum class PiToolExposure { direct, codemode };
const record::Names& names_of(PiToolExposure);

constexpr std::string_view default_bind = "127.0.0.1:49374";
constexpr std::string_view default_server_url = "http://127.0.0.1:49374";

struct Config {
  Language language = Language::english;
  std::filesystem::path data_dir;  // absolute once loaded
  std::string bind = std::string(default_bind);
  std::uint64_t tcp_keepalive_secs = 60;
  std::string server_url = std::string(default_server_url);
  std::optional<std::string> server_account;
  std::optional<std::string> release_base_url;
  std::string base_path;
  std::string log_level = "info";
  std::optional<std::string> llm_provider;
  std::optional<std::string> llm_model;
  std::optional<std::string> llm_base_url;
  bool llm_compat_strict = true;
  bool llm_compat_disable_thinking = false;
  std::optional<bool> llm_compat_stream;
  std::uint64_t llm_timeout_secs = 300;
  bool llm_request_metadata_headers = false;
  std::uint64_t bootstrap_max_concurrent = 1;
  std::uint64_t llm_max_concurrent = 4;
  std::uint64_t llm_max_background_per_project = 2;
  std::optional<ReasoningEffort> llm_reasoning_effort;
  std::optional<std::filesystem::path> llm_api_key_file;  // absolute once loaded
  std::vector<std::string> llm_headers;
  std::vector<FallbackProfile> llm_fallbacks;
  std::map<std::string, TaskLlmSettings> llm;
  std::uint64_t llm_quota_cooldown_secs = 900;
  bool consolidate_on_session_end = false;
  bool capture_assistant = false;
  std::uint64_t assistant_excerpt_max_bytes = 2000;
  bool backfill_on_start = true;
  bool run_autowire = true;
  RunSettings run;
  bool claude_true_yolo = false;
  PiToolExposure pi_tool_exposure = PiToolExposure::direct;
  std::optional<std::vector<std::string>> pi_direct_tools;
  std::optional<std::string> pi_tool_overrides;
  bool strip_root_combinators = false;
  bool gemini_safe_schemas = false;
  std::optional<std::string> reranker;
  std::uint64_t rerank_timeout_secs = 20;
  std::optional<std::string> embedding_provider;
  std::optional<std::string> embedding_model;
  std::optional<std::uint32_t> embedding_dim;
  std::optional<std::string> embedding_base_url;
  std::optional<std::string> embedding_query_prefix;
  std::optional<std::string> embedding_document_prefix;
  DecaySettings decay;
  MaintenanceSettings maintenance;
  SessionsSettings sessions;
  float contradiction_band_min = 0.4f;
  float contradiction_band_max = 0.75f;
  DreamSettings dream;
  RetrievalSettings retrieval;
  SearchSettings search;
  SlotSettings slots;
  ConsolidationSettings consolidation;
  QueryAnswerSettings query_answer;
  AutoImproveSettings auto_improve;
  HandoffSettings handoff;
  RecoverySettings recovery;
  ProfileSettings profile;
  SanitizeConfig sanitize;
  AuthSettings auth;
  AutoScopeSettings auto_scope;
  RoutingSettings routing;
  HookSpoolSettings hook_spool;
  CaptureSettings capture;
  IngestSettings ingest;
  double hook_rate_per_sec = 0.0;
  double hook_rate_burst = 0.0;
  std::vector<std::string> allowed_hosts = {"localhost", "127.0.0.1", "::1"};
  std::vector<std::string> cors_allow_origins;
  std::vector<WebhookConfig> admission_webhooks;

  // Found out by the loader.
  std::filesystem::path file;        // config.toml, whether it exists or not
  std::string file_digest;           // of what it said, see `digest_of`
  bool data_dir_explicit = false;    // somebody chose `data_dir`
  bool server_url_explicit = false;  // somebody chose `server_url`
  std::optional<std::string> stored_server_url;  // the one in the file, whatever ORVANE_SERVER_URL says
  bool server_url_derived = false;   // `server_url` follows from `bind`
  std::vector<std::string> unknown;  // what the file says and nobody reads, such as "auth.bind"

  // Whether the file says something else by now.
  bool has_changed() const;
  // Of what a file's text sets, whatever its comments say.
  static std::string digest_of(std::string_view text);

  static const record::Table& table();
};

}  // namespace orvane
