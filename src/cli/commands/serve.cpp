/*
 * Runs the server as one ServeRun object: its constructor lays the command line over the
 * configuration, run() goes through the table of phases and then waits for the end. Phases fill
 * members that later phases dereference, so their order is also one of dependencies. HTTP and
 * stdio share most of the way and part in bind_listener and start_serving. At the end the
 * knowledge, model and meaning work is told to stop first; transport, watcher, schedule and store
 * follow, each with its own grace period. If one of them overruns, the process exits without
 * running destructors.
 */
#include "cli/commands/serve.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <memory>
#include <optional>
#include <stdexcept>

#include "auth/identity.h"
#include "auth/root_name.h"
#include "auth/startup_checks.h"
#include "base/end_signals.h"
#include "base/error.h"
#include "base/http_server.h"
#include "base/log.h"
#include "base/memory.h"
#include "base/scheduler.h"
#include "cli/line/invocation.h"
#include "cli/serve/active_projects.h"
#include "cli/serve/arguments.h"
#include "cli/serve/container.h"
#include "cli/serve/knowledge.h"
#include "cli/serve/listener.h"
#include "cli/serve/models.h"
#include "cli/serve/routes.h"
#include "cli/serve/migration_backup.h"
#include "cli/serve/upkeep.h"
#include "cli/server/serve_lock.h"
#include "cli/settings/config.h"
#include "cli/settings/exposure.h"
#include "cli/settings/runtime_bounds.h"
#include "core/sanitize.h"
#include "hooks/context.h"
#include "hooks/workstream_routes.h"
#include "hooks/ingest.h"
#include "knowledge/meaning.h"
#include "mcp/http_transport.h"
#include "mcp/stdio_transport.h"
#include "store/clock.h"
#include "store/people/api_credentials.h"
#include "store/people/ownership.h"
#include "store/store.h"
#include "wiki/history_care.h"
#include "wiki/lost_projects.h"
#include "wiki/migration_archive.h"
#include "wiki/restoring.h"
#include "wiki/slot_folders.h"
#include "wiki/watcher.h"
#include "wiki/wiki.h"

namespace orvane::cli {
namespace {

using namespace std::chrono_literals;

constexpr log::Target log_serve{"orvane_cli::commands::serve"};

// How long each part of the server may take to end after a signal.
constexpr auto grace = 5s;

// The waiting is over by the time this is called: callers pass the result of a stop or drain. It
// is handed back unchanged, so that it can be gathered into one verdict.
bool ends_in_time(bool has_ended, std::string_view complaint) {
  if (!has_ended)
    log_serve.warn(fmt::format("{}; exiting anyway", complaint), {{"grace_secs", grace.count()}});
  return has_ended;
}

// The server starts without it, too.
template <class Step>
void try_to(std::string_view what, const Step& step) {
  // Only exceptions derived from std::exception are swallowed; anything else still ends the
  // start-up.
  try {
    step();
  } catch (const std::exception& error) {
    log_serve.warn(fmt::format("{} failed (non-fatal)", what), {{"error", describe(error)}});
  }
}

// A server in the making, then running. Its members stand in the order in which the phases make
// them, and go in the reverse order.
class ServeRun {
 public:
  // `args` and `invocation` are kept by reference and must outlive the object. The configuration
  // is copied, so what the command line overrides here doesn't show in the invocation.
  ServeRun(const ServeArgs& args, const Invocation& invocation)
      : args_(args), invocation_(invocation), config_(invocation.config), env_(invocation.env) {
    if (args.bind) config_.bind = *args.bind;
    if (args.base_path) config_.base_path = *args.base_path;
    // Origins add to those of the configuration, whereas bind and base_path replace theirs.
    for (const std::string& origin : args.cors_allow_origin) config_.cors_allow_origins.push_back(origin);
  }

  int run() {
    // An exception from a phase leaves run() at once. The later phases don't happen, and what was
    // built so far is destroyed with the object.
    for (const auto& [name, phase] : phases) {
      log_serve.debug("start-up phase", {{"phase", name}});
      (this->*phase)();
    }
    return serve_until_signalled();
  }

 private:
  void check_settings();
  void take_lock();
  void finish_restoring() { backup::finish_restoring(config_.data_dir); }
  // The qualifier picks the function of the namespace. The bare name would find this member again.
  void back_up_before_migration() { cli::back_up_before_migration(config_.data_dir, env_); }
  void open_store();
  void check_accounts();
  void build_models();
  void build_sanitizer();
  void build_admission_chain();
  void open_wiki();
  void take_in_lost_projects();
  void find_active_projects();
  void refresh_manifests();
  void start_watcher();
  void build_knowledge();
  void build_hook_intake();
  void start_schedule();
  void build_mcp_server();
  void bind_listener();
  void start_serving();
  int serve_until_signalled();

  http::Router routes() const;
  bool stop_listening(std::string_view signal);
  bool stop_stdio(std::string_view signal);

  // The order is a promise: nothing is touched before the lock is held, and nobody is served before
  // all of it stands.
  static constexpr std::pair<std::string_view, void (ServeRun::*)()> phases[] = {
      {"check the settings", &ServeRun::check_settings},
      {"take the single-instance lock", &ServeRun::take_lock},
      {"end a restore that was cut off", &ServeRun::finish_restoring},
      {"build the language models", &ServeRun::build_models},
      {"back up before a migration", &ServeRun::back_up_before_migration},
      {"open the store", &ServeRun::open_store},
      {"check the accounts", &ServeRun::check_accounts},
      {"build the sanitizer", &ServeRun::build_sanitizer},
      {"build the admission webhook chain", &ServeRun::build_admission_chain},
      {"open the wiki", &ServeRun::open_wiki},
      // In this order: a wiki that was brought along has a default project already.
      {"take in lost projects", &ServeRun::take_in_lost_projects},
      {"find the active projects", &ServeRun::find_active_projects},
      {"refresh the wiki's manifests", &ServeRun::refresh_manifests},
      {"start the watcher", &ServeRun::start_watcher},
      {"build what works on knowledge", &ServeRun::build_knowledge},
      {"build the hook intake", &ServeRun::build_hook_intake},
      {"start the schedule", &ServeRun::start_schedule},
      {"build the MCP server", &ServeRun::build_mcp_server},
      {"bind the listener", &ServeRun::bind_listener},
      {"start serving", &ServeRun::start_serving},
  };

  const ServeArgs& args_;
  const Invocation& invocation_;
  // A copy with the command line laid over it. Later phases have to read this one, not
  // invocation_.config.
  Config config_;
  const ProcessEnv& env_;

  // The wait at the end hangs on this one object: a signal ends it, and so does the stdio
  // transport through end().
  const EndSignals end_signals_;
  // Stands before the store and the wiki, so it is destroyed after them. It may be empty, which
  // bind_listener checks.
  std::optional<FileLock> lock_;
  // open_store moves the embedder out of it; the chains and the reranking are still used from here
  // afterwards.
  ServerModels models_;
  std::unique_ptr<Store> store_;
  std::unique_ptr<Meaning> meaning_;
  std::unique_ptr<statistics::IndexStatistics> index_statistics_;
  std::optional<std::string> former_root_;  // the key of root, where the settings call it otherwise now
  std::unique_ptr<AuthState> auth_;
  std::unique_ptr<Sanitizer> sanitizer_;
  std::unique_ptr<AdmissionChain> admission_;
  std::unique_ptr<Wiki> wiki_;
  std::unique_ptr<ActiveProjects> active_projects_;
  // Null when the watcher is turned off.
  std::unique_ptr<wiki::Watcher> watcher_;
  std::unique_ptr<Knowledge> knowledge_;
  // Shared by the hook intake and the context, which both get a reference to it.
  hooks::Deliveries deliveries_;
  std::unique_ptr<hooks::SessionEnds> session_ends_;
  std::unique_ptr<hooks::Ingest> hooks_;
  std::unique_ptr<hooks::Context> context_;
  // Its jobs reach into the members above through `this`. Standing below them, it is destroyed
  // first.
  Scheduler scheduler_;
  std::unique_ptr<mcp::Server> mcp_;
  // Null with stdio, as stdio_ is with HTTP. The end of the run tells the two apart by stdio_.
  std::unique_ptr<http::Server> server_;
  std::unique_ptr<mcp::StdioTransport> stdio_;
};

void ServeRun::check_settings() {
  // Unknown settings only cause a warning, and the start goes on.
  if (!config_.unknown.empty())
    log_serve.warn(
        "config.toml has settings that don't exist; those that belong to no [table] must stand "
        "above the first one",
        {{"settings", fmt::format("{}", fmt::join(config_.unknown, ", "))}});
  args_.check();
  check_origins(config_.cors_allow_origins);
  check_auth_settings(config_.auth);
}

void ServeRun::take_lock() {
  lock_ = acquire_serve_lock(config_.data_dir, args_.force);
}

// Has to come before open_store, which takes the embedder and the recorder from the result. The
// thread bound from the environment wins; if there is none, the HTTP server's default number of
// workers is passed.
void ServeRun::build_models() {
  models_ = build_server_models(
      config_, env_,
      runtime_bounds(env_).max_blocking_threads.value_or(http::ServerOptions{}.most_workers));
}

void ServeRun::open_store() {
  const auto new_projects =
      config_.auth.new_projects_restricted ? AccessMode::restricted : AccessMode::open;
  in_context([&] { return fmt::format("opening store at {}", config_.data_dir.string()); },
             [&] { store_ = std::make_unique<Store>(config_.data_dir, new_projects); });
  // Looked at right after opening, and then every minute by a scheduled job.
  clock::look(*store_);
  index_statistics_ = std::make_unique<statistics::IndexStatistics>(*store_);
  constexpr std::uint64_t year = 365 * 24 * 3600;
  // Capped at a year, as the setting is an unsigned 64-bit number and std::chrono::seconds counts
  // in signed ones. 3600 stays 3600, while 1,000,000,000,000 becomes 31,536,000. With maintenance
  // turned off it is 0, whatever the setting says.
  const std::uint64_t backfill =
      config_.maintenance.enabled
          ? std::min(config_.maintenance.embedding_backfill_interval_secs, year)
          : 0;
  // The embedder is moved away here, so models_.embedder must not be used after this.
  meaning_ = std::make_unique<Meaning>(*store_, std::move(models_.embedder),
                                       models_.chains->recorder(), std::chrono::seconds(backfill));
}

void ServeRun::check_accounts() {
  store_->write("check_accounts", [&](db::Connection& db) {
    if (args_.revoke_api_keys)
      log_serve.warn("all API keys are revoked", {{"count", api_credentials::revoke_all(db, now_micros())}});
    // Root is brought in line with the settings before the accounts are checked against them. The
    // former key is kept for open_wiki, since there is no wiki yet whose folders could follow.
    former_root_ = follow_root(db, *named_root(config_.auth).identity_key());
    check_auth_accounts(db, config_.auth);
  });
  // Made after the write above, so that it starts from the accounts as that write left them.
  auth_ = std::make_unique<AuthState>(config_.auth, *store_);
}

void ServeRun::find_active_projects() {
  active_projects_ =
      cli::find_active_projects(*store_, config_.auto_scope, args_.workspace, args_.project);
}

void ServeRun::build_sanitizer() {
  in_context("compiling sanitizer.extra_patterns from config", [&] {
    sanitizer_ =
        std::make_unique<Sanitizer>(config_.sanitize.extra_patterns, config_.sanitize.allowlist);
  });
}

// Needs the sanitizer, which is dereferenced here. The chain is built even without webhooks,
// because the wiki, the knowledge and others dereference admission_ without a check.
void ServeRun::build_admission_chain() {
  const auto& webhooks = config_.admission_webhooks;
  in_context("building admission webhook chain",
             [&] { admission_ = std::make_unique<AdmissionChain>(webhooks, *sanitizer_); });
  if (!webhooks.empty())
    log_serve.info("admission webhook chain attached", {{"count", webhooks.size()}});
}

void ServeRun::open_wiki() {
  wiki_ = std::make_unique<Wiki>(config_.data_dir, *store_, *sanitizer_, *admission_);
  // Set by check_accounts when root had another key before. The folders are renamed through the
  // wiki's files, so this can't be done any earlier.
  if (former_root_)
    wiki::rename_slot_folders(*store_, wiki_->files(), ActorContext::of_identity(*former_root_),
                              named_root(config_.auth));
}

void ServeRun::take_in_lost_projects() {
  try_to("looking for lost projects",
         [&] { wiki::take_in_lost_projects(*wiki_); });
}

void ServeRun::refresh_manifests() {
  try_to("scope-manifest backfill", [&] {
    // Zero manifests written is the quiet case: nothing is logged.
    if (const int count = wiki_->refresh_scope_manifests())
      log_serve.info("wrote _meta.md scope manifests", {{"count", count}});
  });
}

// With --no-watcher the member stays null, which the shutdown counts as already stopped.
void ServeRun::start_watcher() {
  if (args_.no_watcher) {
    log_serve.info("watcher disabled by --no-watcher");
    return;
  }
  log_serve.info("starting wiki watcher", {{"root", wiki_->files().root().string()},
                                           {"workspace", args_.workspace},
                                           {"project", args_.project}});
  watcher_ = std::make_unique<wiki::Watcher>(
      *wiki_, config_.maintenance.reconcile_tombstones_deleted_pages);
}

void ServeRun::build_knowledge() {
  // Benchmarks consolidate thousands of sessions and never look into the history.
  const auto skips = env_.var("ORVANE_EVAL_SKIP_WIKI_CHECKPOINTS");
  // Only these two exact spellings count. `yes` or `TRUE` leaves the checkpoints on, and so does
  // an unset variable, since an empty optional equals no string.
  const bool skips_checkpoints = skips == "1" || skips == "true";
  knowledge_ = std::make_unique<Knowledge>(
      Knowledge::Services{*wiki_, *admission_, *sanitizer_, config_, *models_.chains,
                          models_.consolidation_route, !skips_checkpoints},
      args_.transport == Transport::http);
}

// Comes after build_knowledge: the worker is looked up here already, and the callback reaches for
// knowledge_ whenever it is called. knowledge_ is declared above session_ends_ and so outlives it.
void ServeRun::build_hook_intake() {
  const auto home_path = env_.home();
  const auto home = home_path ? std::optional(home_path->string()) : std::nullopt;
  session_ends_ = std::make_unique<hooks::SessionEnds>(*wiki_, *admission_, config_,
                                                       [this] { knowledge_->session_has_ended(); },
                                                       knowledge_->session_worker() != nullptr);
  // The intake and the context below get the same deliveries_ and the same home. The intake also
  // holds session_ends_, which therefore has to be made first.
  hooks_ = std::make_unique<hooks::Ingest>(hooks::Services{*store_, config_, *auth_,
                                                           *active_projects_, *sanitizer_, *wiki_,
                                                           *session_ends_, deliveries_, home});
  context_ = std::make_unique<hooks::Context>(hooks::ContextServices{
      *store_, config_, *auth_, *active_projects_, *admission_, deliveries_, home});
}

// The jobs capture `this` and use members without null checks, so this phase has to follow those
// that build the wiki, the meaning, the knowledge and the session ends.
void ServeRun::start_schedule() {
  knowledge_->schedule(scheduler_);
  // Both calls sit in one job so that they run in this order: write_pages finds what end_silent
  // has changed in the same pass.
  scheduler_.every(15min, "orvane-idle-end",
                   [this](const std::stop_token& stop) {
                     session_ends_->end_silent(stop);
                     session_ends_->write_pages(stop);
                   });
  scheduler_.every(2s, "orvane-meaning",
                   [this](const std::stop_token& stop) { meaning_->work(stop); });
  // After a crowd or a large page: most of it is not used again soon.
  scheduler_.every(5min, "orvane-memory", [](const std::stop_token&) { give_back_free_memory(); });
  scheduler_.every(60s, "orvane-history", [this](const std::stop_token& stop) {
    wiki::look_after(*wiki_, stop);
  });
  // Decides whether the upkeep gets the model chains: with HTTP it does, with stdio it gets a null
  // pointer.
  const bool is_lasting = args_.transport == Transport::http;
  scheduler_.every(1h, "orvane-backup",
                   [this](const std::stop_token&) { backup::drop_old_archive(config_.data_dir); });
  scheduler_.every(24h, "orvane-damage", [this](const std::stop_token&) { store_->look_for_damage(); });
  scheduler_.every(60s, "orvane-clock", [this](const std::stop_token&) { clock::look(*store_); });
  // Whether there is a consolidator is settled once, here, and passed on as a plain bool.
  schedule_upkeep(scheduler_,
                  {*wiki_, *admission_, config_, *meaning_, knowledge_->consolidator() != nullptr,
                   is_lasting ? models_.chains.get() : nullptr, *active_projects_});
}

// Projects are looked up through context_, so build_hook_intake must have run. context_ is
// declared above mcp_ and outlives the lambda that mcp_ is given.
void ServeRun::build_mcp_server() {
  const auto project_at = [this](std::string_view place, const Caller& caller) {
    return context_->project_at(place, caller);
  };
  // The references must be filled by earlier phases. The consolidator is a pointer that can be
  // null, as the comparison in start_schedule shows.
  mcp_ = std::make_unique<mcp::Server>(mcp::Services{.store = *store_,
                                                     .wiki = *wiki_,
                                                     .config = config_,
                                                     .auth = *auth_,
                                                     .active_projects = *active_projects_,
                                                     .sanitizer = *sanitizer_,
                                                     .admission = *admission_,
                                                     .project_at = project_at,
                                                     .consolidator = knowledge_->consolidator(),
                                                     .meaning = meaning_.get(),
                                                     .improver = knowledge_->improver(),
                                                     .models = models_.chains.get(),
                                                     .reranking = models_.reranking.get()},
                                       args_.mcp_tool_profile);
}

void ServeRun::bind_listener() {
  if (args_.transport != Transport::http) return;
  server_ = cli::bind_listener(config_, env_);
  // The server is asked, not the configuration: with port 0 the system picks the port, and only
  // the bound socket knows it.
  const auto url = local_url_for_bind(server_->address());
  // Other commands are told of this server only if it holds the lock and its address yields a
  // local URL. A server without the lock stays unannounced.
  if (lock_ && url) announce_server(config_.data_dir, *url + normalise_base_path(config_.base_path));
}

void ServeRun::start_serving() {
  if (args_.transport == Transport::stdio) {
    log_serve.info("MCP server ready on stdio (Ctrl-C to stop)");
    // The first callback passes each message to the MCP server. The second ends the wait in
    // serve_until_signalled without any signal, which stop_stdio recognises by the empty name.
    stdio_ = std::make_unique<mcp::StdioTransport>(
        [this](const json::Value& message, mcp::Peer& client, const std::stop_token& gone) {
          return mcp_->receive(message, client, gone);
        },
        [this] { end_signals_.end(); });
    return;
  }
  // Judges the address that was really bound, together with the sign-in settings and the two flags
  // that allow exceptions. It stands before start(), so that an exception from it ends the run
  // before any request is answered. Stdio has returned by now and isn't checked.
  const ExposureWarning warning =
      check_exposure({.address = server_->address(),
                      .is_loopback = server_->is_loopback(),
                      .has_authentication = auth_->is_required(),
                      .people_sign_in = auth_->expects_people(),
                      .cookies_need_https = config_.auth.secure_cookie,
                      .allows_no_authentication = args_.allow_insecure_no_auth,
                      .allows_people_in_clear = args_.allow_insecure_human_auth,
                      .in_container = in_container(env_)});
  http::Router served = routes();
  // `body_limit_mb` is only a text here. The limit itself is set in routes(), and the two numbers
  // have to be changed together.
  log_serve.info(
      "MCP HTTP server ready (POST /mcp, POST /hook, Ctrl-C to stop)",
      {{"local_addr", server_->address()}, {"auth", auth_->is_required()}, {"body_limit_mb", 10}});
  // The banner goes straight to standard error, the log line through the log. Either can be empty,
  // independently of the other.
  if (!warning.banner.empty()) fmt::print(stderr, "{}\n", warning.banner);
  if (!warning.log_line.empty())
    log_serve.warn(warning.log_line, {{"local_addr", server_->address()}});
  // Last of all, and it takes the router over: `served` is moved from.
  server_->start(std::move(served));
}

http::Router ServeRun::routes() const {
  const auto home = env_.home();
  log_serve.info("MCP Streamable HTTP transport mode", {{"stateful", args_.http_stateful}});
  // Whether sessions are kept between requests is decided by the --http-stateful setting alone.
  http::Router for_agents =
      mcp::http_routes(*mcp_, args_.http_stateful ? mcp::Sessions::kept : mcp::Sessions::none);
  for_agents.merge(identity_routes(*auth_));
  for_agents.merge(hooks::routes(*hooks_));
  for_agents.merge(hooks::routes(*context_));
  for_agents.merge(hooks::workstream_routes(context_->services(), *sanitizer_));
  // 10 * 1024 * 1024 is 10,485,760 bytes. The call comes after the merges and before server_routes
  // gets the router.
  for_agents.limit_body(10 * 1024 * 1024);
  // Hands out references and pointers to members, not copies. server_ is declared below all of
  // them and is destroyed before them.
  return server_routes(args_, std::move(for_agents), *admission_,
                       {.store = *store_,
                        .wiki = *wiki_,
                        .config = config_,
                        .auth = *auth_,
                        .ingest = &hooks_->counts(),
                        .models = models_.chains.get(),
                        .session_worker = knowledge_->session_worker(),
                        .meaning = meaning_.get(),
                        .reranking = models_.reranking.get(),
                        .recall = &mcp_->notes(),
                        .improver = knowledge_->improver(),
                        .profiles = knowledge_->profiles(),
                        .tools = &mcp_->counts(),
                        .index = index_statistics_.get(),
                        .bootstrapper = &knowledge_->bootstrapper(),
                        .admission = admission_.get(),
                        .active_projects = active_projects_.get(),
                        .home = home ? std::optional(home->string()) : std::nullopt},
                       invocation_);
}

// Needs server_, which exists only with HTTP; the caller makes sure by testing stdio_ first.
bool ServeRun::stop_listening(std::string_view signal) {
  log_serve.info("shutdown signal received; draining", {{"signal", signal}});
  return ends_in_time(server_->drain(grace),
                      "connections still open past the shutdown grace period");
}

bool ServeRun::stop_stdio(std::string_view signal) {
  // An empty name means that the input ended by itself. Only a real signal has to cancel the
  // transport.
  if (!signal.empty()) {
    log_serve.info(stdio_->was_used()
                       ? "shutdown signal received; stopping the stdio transport"
                       : "shutdown signal received before a client connected; stopping",
                   {{"signal", signal}});
    stdio_->cancel();
  } else if (!stdio_->was_used()) {
    // Reached when the input ended and no client had ever used it. The exception also leaves
    // serve_until_signalled, so the steps that follow there are skipped and the destructors do the
    // rest. If a client was there, the end of input is an ordinary end and goes on to the drain.
    throw std::runtime_error(
        "standard input ended before an MCP client connected; to serve over HTTP, start with "
        "`orvane serve --transport http`");
  }
  return ends_in_time(stdio_->drain(grace),
                      "stdio transport did not stop within the shutdown grace period");
}

int ServeRun::serve_until_signalled() {
  // Blocks here for the whole life of the server.
  const std::string_view signal = end_signals_.wait();
  // These three are told to stop before anything is waited for. A job or request that hangs on a
  // model's answer could otherwise use up the grace periods below.
  knowledge_->stop();
  models_.chains->stop();  // their answers may take minutes
  meaning_->stop();
  // Gathers whether all parts ended. `&=` doesn't short-circuit, so each later part is still
  // stopped after an earlier one overran. Transport, watcher, schedule and store may take 5
  // seconds each, which makes 20 at worst if each keeps to its period.
  bool is_over = stdio_ ? stop_stdio(signal) : stop_listening(signal);
  // No watcher counts as one that has stopped.
  is_over &= ends_in_time(!watcher_ || watcher_->stop(grace),
                          "wiki watcher did not stop within the shutdown grace period");
  is_over &= ends_in_time(scheduler_.stop(grace),
                          "scheduled jobs did not stop within the shutdown grace period");
  // Saved only while no writes are queued, so that the counts don't have to wait behind them. It
  // must come before close(), as the store takes nothing in afterwards.
  if (store_->write_queue() == 0) mcp_->save_counts();
  is_over &=
      ends_in_time(store_->close(grace), "store did not close within the shutdown grace period");
  if (!is_over) {
    // Threads still run and use what would be destroyed under them.
    log::stop();
    // Leaves without destructors, exit handlers or flushing of streams, which is why the log is
    // stopped just before. The exit code is 0 as in the orderly case: an overrun is no failure.
    std::_Exit(0);
  }
  return 0;
}

// The object is a temporary: its members are destroyed at the end of this statement, after run()
// has returned or thrown.
int run_serve(const ServeArgs& args, Invocation& invocation) {
  return ServeRun(args, invocation).run();
}

}  // namespace

Command serve_command() {
  return Command::of<ServeArgs>("serve", run_serve, ServeArgs::arguments());
}

}  // namespace orvane::cli
