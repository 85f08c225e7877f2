/*
 * Turns the server's status answer and the facts found on this machine into a report for the
 * terminal or a JSON object. `render_status_text` takes a `StatusText` through its sections in a
 * fixed order, and each writes a heading and then lines, mostly by message id with numbered
 * values. The JSON takes the whole answer as its base and adds the local facts to it. The figures
 * on the spool don't come from the server: `summarize_hook_spool` reads them from the queues in
 * the data directory.
 */
#include "cli/doctor/status_report.h"

#include <algorithm>
#include <charconv>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/byte_size.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/hook/spool.h"

namespace orvane::cli {
namespace {


std::string on_one_line(const std::string& text) {
  return terminal_safe_line(text);
}

// The smaller of the two times is taken off, because the numbers are unsigned: a time ahead of our
// clock would wrap around to a huge age. At 5000, the time 2000 gives 3000 and 7000 gives 0.
std::uint64_t age_of(std::uint64_t time_ms) {
  const auto now_ms = static_cast<std::uint64_t>(now_micros() / 1000);
  return now_ms - std::min(now_ms, time_ms);
}

// Gives 1 for `v1.4.2` and for `1`. Nothing comes back for an empty text, for a number too large,
// or for `1-beta`, where digits are followed by something else.
std::optional<std::uint64_t> parse_major_version(std::string_view version) {
  while (version.starts_with('v')) version.remove_prefix(1);
  version = version.substr(0, version.find('.'));
  std::uint64_t major = 0;
  const auto [end, error] = std::from_chars(version.begin(), version.end(), major);
  // `from_chars` is content with leading digits, so the end has to be checked as well.
  return error == std::errc() && end == version.end() ? std::optional(major) : std::nullopt;
}

// --- Models --------------------------------------------------------------------------------------

std::string provider_label(const llm::RoleHealth& role) {
  // Grows as far as the facts go: `provider`, then `p`, `p/m` and `p/m (768d)`. A dimension
  // without a model isn't shown.
  if (!role.provider) return "provider";
  std::string label = on_one_line(*role.provider);
  if (!role.model) return label;
  label += "/" + on_one_line(*role.model);
  return role.dim ? fmt::format("{} ({}d)", label, *role.dim) : label;
}

// Joins what is known, as in `status 429; too many requests`. An empty message is left out, since
// it would leave two separators in a row, and with no part at all a fixed text is given, so the
// line never ends in nothing.
std::string error_details(const Localizer& localizer, const llm::RoleHealth& role) {
  std::vector<std::string> parts;
  if (role.last_error_status) parts.push_back(fmt::format("status {}", *role.last_error_status));
  if (role.last_error_message && !role.last_error_message->empty())
    parts.push_back(on_one_line(*role.last_error_message));
  if (role.last_error_at)
    parts.push_back(localizer.text("cli-status-last-error", {{"value0", *role.last_error_at}}));
  return parts.empty() ? "last call failed" : fmt::to_string(fmt::join(parts, "; "));
}

std::string render_provider_health(const Localizer& localizer, const llm::RoleHealth& role) {
  const std::string label = provider_label(role);
  // There is no `default`, so that a compiler can warn when a new status has no case. `error`
  // leaves the switch for the return below it.
  switch (role.status) {
    case llm::HealthStatus::disabled:
      return localizer.text("cli-status-provider-disabled");
    case llm::HealthStatus::unknown:
      return localizer.text("cli-status-provider-unknown", {{"value0", label}});
    case llm::HealthStatus::ok:
      return localizer.text(
          "cli-status-provider-ok",
          {{"value0", label},
           {"value1", role.last_call_at.value_or(localizer.text("cli-status-time-unknown"))}});
    case llm::HealthStatus::error:
      break;
  }
  return localizer.text("cli-status-provider-error",
                        {{"value0", label}, {"value1", error_details(localizer, role)}});
}

std::string name_of(const llm::CandidateHealth& candidate) {
  return on_one_line(candidate.provider) + "/" + on_one_line(candidate.model);
}

// Needs both: a reason without a time until which the circuit is open doesn't count. Callers rely
// on this when they dereference `circuit_open_until`.
bool is_exhausted(const llm::CandidateHealth& candidate) {
  return candidate.circuit_open_until && candidate.circuit_reason == "quota-exhausted";
}

std::string render_candidate_line(const llm::CandidateHealth& candidate) {
  std::string line = name_of(candidate);
  if (candidate.last_selected) line += " (last selected)";
  // The line tells one trouble only, the gravest first. An exhausted candidate has an open circuit
  // too, so this test must come before the general one, which would otherwise hide the reason. The
  // last error is told only while the circuit is closed, and its status is preferred to its class.
  if (is_exhausted(candidate))
    return line + fmt::format(" — out of credit/quota; skipped until {}, then probed again",
                              *candidate.circuit_open_until);
  if (candidate.circuit_open_until)
    return line + " — circuit open until " + *candidate.circuit_open_until;
  if (candidate.last_error_status)
    return line + fmt::format(" — last error: status {}", *candidate.last_error_status);
  if (candidate.last_error_class)
    return line + " — last error: " + on_one_line(*candidate.last_error_class);
  return line;
}

// --- The report ----------------------------------------------------------------------------------

class StatusText {
 public:
  // Keeps references only: the writer and the localizer have to outlive this object.
  StatusText(TerminalWriter& writer, const Localizer& localizer)
      : writer_(writer), localizer_(localizer) {}

  void connection(const admin::StatusAnswer& report, const LocalFacts& facts) const {
    writer_.banner(localizer_.text("cli-presentation-status-memory-capture"));
    // Made fit for a line here, because the next line goes to the writer directly and not through
    // `line`, which would do it.
    const std::string server_version = on_one_line(report.version);
    writer_.line("orvane " + server_version + " (server)");
    line("cli-status-client-version", ORVANE_VERSION);
    const auto server = parse_major_version(server_version);
    const auto client = parse_major_version(ORVANE_VERSION);
    // Warns for server `2.1.0` with client `1.9.3`, but not for `2.1.0` with `2.7.0`. A version
    // that can't be parsed gives no warning, since nothing can be said about it.
    if (server && client && server != client)
      line("cli-status-major-version-mismatch", ORVANE_VERSION, server_version);

    heading("cli-presentation-connection");
    line("cli-presentation-server", facts.server_url);
    line("cli-presentation-data-dir", report.data_dir);
    line("cli-presentation-db", report.db_path);
    line("cli-presentation-bind", report.bind);
    line("cli-presentation-auth-2", describe_auth_posture(facts.auth_posture(), localizer_));
  }

  void memory(const statistics::Counts& counts) const {
    heading("cli-presentation-memory");
    line("cli-presentation-pages-all-versions", counts.pages_latest, counts.pages_all);
    line("cli-presentation-sessions", counts.sessions);
    line("cli-presentation-observations", counts.observations);
  }

  void search_index(const statistics::Derived& derived) const {
    heading("cli-presentation-search-index");
    // The values go into the message by position, `$value0` to `$value3`. They are all counts, so
    // two in the wrong order would compile and show false numbers.
    line("cli-presentation-fts-pages-observations", derived.pages_fts_rows,
         derived.pages_latest_rows, derived.observations_fts_rows, derived.observations_rows);
    line("cli-presentation-embeddings-rows-latest-pages-missing", derived.embedding_rows,
         derived.latest_pages_missing_embeddings);
    if (derived.latest_pages_unembeddable > 0)
      line("cli-presentation-unembeddable-empty-body-no-embedder-can-cover-these",
           derived.latest_pages_unembeddable);
    for (const statistics::EmbeddingTriple& triple : derived.embedding_triples)
      line("cli-presentation-dim-rows", triple.provider, triple.model, triple.dim, triple.count);
    // Recovered failures are told only next to unresolved ones: with 0 unresolved and 5 recovered
    // there is no line.
    if (derived.embed_failures_unresolved > 0)
      line("cli-presentation-embed-failures-unresolved-recovered-since",
           derived.embed_failures_unresolved, derived.embed_failures_recovered);
  }

  void storage(const admin::StatusAnswer& report) const {
    heading("cli-presentation-storage-links");
    // The size is the divisor below, so an empty or unknown one must not get in. The free space
    // and the advice to compact are left out with it.
    if (const statistics::Storage& storage = report.storage; storage.database_bytes > 0) {
      // Of 200,000,000 bytes with 25,000,000 reclaimable this makes 12.5.
      const double percent = 100.0 * static_cast<double>(storage.reclaimable_bytes) /
                             static_cast<double>(storage.database_bytes);
      line("cli-presentation-storage-on-disk-reclaimable-pct-1",
           short_byte_size_text(storage.database_bytes),
           short_byte_size_text(storage.reclaimable_bytes), fmt::format("{:.1f}", percent));
      if (storage.data_dir_free_bytes)
        line("cli-presentation-filesystem-free",
             short_byte_size_text(*storage.data_dir_free_bytes));
      if (storage.is_worth_compacting())
        line("cli-presentation-would-return-it-blocks-writes-while-it-runs",
             "orvane compact --confirm");
    }
    if (const auto& archive = report.migration_archive)
      line("cli-presentation-archive", archive->archive_path, short_byte_size_text(archive->size_bytes),
           archive->goes_on());
    const statistics::Derived& derived = report.derived;
    line("cli-presentation-links-latest-page-links-unresolved-stale",
         derived.links_from_latest_pages, derived.unresolved_links_from_latest_pages,
         derived.stale_links_from_latest_pages);
    std::vector<std::string> types;
    // Each entry should be a pair of a name and a count, so `["cites", 3]` becomes `cites: 3`.
    // Entries of another shape are passed over, and without a good one the line is left out.
    for (const json::Value& pair : derived.typed_links_from_latest_pages)
      if (const auto* type = pair.if_array();
          type && type->size() == 2 && type->front().is_string())
        types.push_back(fmt::format("{}: {}", std::string_view(type->front().get_string()),
                                    json::write(type->back())));
    if (!types.empty())
      line("cli-presentation-typed-edges", fmt::to_string(fmt::join(types, ", ")));
    line("cli-presentation-wiki-format-migrated", report.wiki_format.okf_migrated
                                                      ? "OKF v0.3 (migrated)"
                                                      : "OKF v0.3 (native, no migration needed)");
  }

  void capture(const admin::StatusAnswer& report, const LocalFacts& facts) const {
    heading("cli-presentation-capture-delivery");
    // The two numbers are the queued writes and the capacity. The size is checked before either is
    // read, and an empty queue isn't worth a line.
    if (report.write_queue.size() == 2 && report.write_queue[0] > 0)
      line("cli-presentation-write-queue-queued-capacity", report.write_queue[0],
           report.write_queue[1]);
    // Sessions in work count as waiting too: 2 pending and 1 running make 3. This message takes an
    // argument named `count`, which `line` can't give, hence the direct call.
    if (const auto waiting = report.consolidation.pending + report.consolidation.running;
        waiting > 0)
      writer_.line(localizer_.text("cli-status-waiting-sessions", {{"count", waiting}}));
    // These texts bypass `line`, so the finished message is made safe for the terminal here. The
    // names are quoted for the shell, as they may hold spaces.
    for (const PendingProposals& pending : report.pending_writes)
      writer_.line(terminal_safe_line(localizer_.text(
          "cli-status-pending-writes", {{"count", pending.count},
                                        {"workspace", text::shell_quoted(pending.workspace)},
                                        {"project", text::shell_quoted(pending.project)}})));
    // From here to the retries the numbers are those of this machine; the ingest that follows is
    // the server's.
    line("cli-presentation-spool");
    line("cli-presentation-pending", facts.spool.pending);
    line("cli-presentation-oldest", format_age_ms(facts.spool.oldest_age_ms));
    line("cli-presentation-retries", facts.spool.retries_total);
    if (report.ingest) ingest(*report.ingest);
    if (facts.capture_mode == CaptureMode::allowlist)
      line(
          "cli-presentation-capture-mode-allowlist-repositories-without-a-orvane-toml-marker-send-"
          "not");
  }

  void providers(const llm::HealthReport& providers) const {
    heading("cli-presentation-optional-models");
    line("cli-presentation-providers");
    // Where tasks have chains of their own, this provider is named as the default, since the tasks
    // are listed separately below.
    line(
        providers.llm_task_chains.empty() ? "cli-presentation-llm" : "cli-presentation-llm-default",
        render_provider_health(localizer_, providers.llm));
    line("cli-presentation-embedding", render_provider_health(localizer_, providers.embedding));
    if (providers.llm.status == llm::HealthStatus::error && providers.llm.retry_hint)
      line("cli-presentation-retry-hint", *providers.llm.retry_hint);
    // `fallbacks` reads the first candidate unasked, so an empty list must not reach it.
    if (!providers.llm_candidates.empty()) fallbacks(providers.llm_candidates);
    for (const llm::TaskHealth& task : providers.llm_task_chains) {
      std::string name(record::name(task.task));
      // Works on a copy of the name, so a task `a-b` is shown as `a_b`.
      std::ranges::replace(name, '-', '_');
      line("cli-presentation-llm-task", name,
           on_one_line(task.provider) + "/" + on_one_line(task.model),
           localizer_.status(record::name(task.status)));
      // Only the plain list: the note on an exhausted primary is made for the default chain alone.
      candidates(task.candidates);
    }
  }

 private:
  void heading(std::string_view id) const { writer_.heading(localizer_.text(id)); }

  // The message with $value0, $value1...
  template <class... Values>
  void line(std::string_view id, const Values&... values) const {
    // The number of arguments so far picks the next name: the first value finds none and becomes
    // `value0`, the second `value1`. The comma fold goes from left to right, so the order of the
    // call is kept. There are five names, which makes five the most values that a call may pass; a
    // longer message needs a longer list. Values arrive as text, numbers too, and each is put on
    // one line on the way.
    static constexpr std::string_view names[] = {"value0", "value1", "value2", "value3", "value4"};
    fluent::Arguments arguments;
    (arguments.emplace_back(names[arguments.size()], on_one_line(fmt::to_string(values))), ...);
    writer_.line(localizer_.text(id, arguments));
  }

  void ingest(const IngestReport& ingest) const {
    line("cli-presentation-ingest-server-this-process");
    line("cli-presentation-accepted", ingest.accepted);
    line("cli-presentation-dropped-capture-policy", ingest.dropped_by_policy);
    line("cli-presentation-outcomes-stored-replayed-resumed-ignored-end-failed", ingest.stored,
         ingest.replayed, ingest.resumed, ingest.ignored_end, ingest.failed);
    line("cli-presentation-drops-unauthorized-collision-invalid", ingest.dropped_unauthorized,
         ingest.dropped_collision, ingest.dropped_invalid);
    line("cli-presentation-shed-saturated-rate-limited", ingest.shed_saturated,
         ingest.shed_rate_limited);
    const auto& last = ingest.last_persisted_ms;
    // The server gives a point in time, which is made an age by the clock of this machine. A
    // server whose clock is ahead shows `0s`, and one that has written nothing shows `-`.
    line("cli-presentation-last-write",
         format_age_ms(last ? std::optional(age_of(*last)) : std::nullopt));
  }

  // Needs a chain that isn't empty; its first candidate is the primary.
  void fallbacks(const std::vector<llm::CandidateHealth>& chain) const {
    line("cli-presentation-fallback-chain");
    if (const llm::CandidateHealth& primary = chain.front(); is_exhausted(primary)) {
      // The search starts behind the primary, so only a fallback can be found. In a chain of one
      // it starts at the end, and the text says that none has answered yet.
      const auto answered = std::find_if(chain.begin() + 1, chain.end(),
                                         [](const auto& c) { return c.last_selected; });
      writer_.line(fmt::format("      primary {} exhausted (credit/quota); {}", name_of(primary),
                               answered == chain.end() ? "no fallback has answered yet"
                                                       : "using fallback " + name_of(*answered)));
    }
    candidates(chain);
  }

  void candidates(const std::vector<llm::CandidateHealth>& chain) const {
    for (const llm::CandidateHealth& candidate : chain)
      writer_.line("      " + render_candidate_line(candidate));
  }

  TerminalWriter& writer_;
  const Localizer& localizer_;
};

}  // namespace

// Shows the two largest units and cuts off the rest. 59,999 ms is `59s`, 183,000 ms is `3m 3s`,
// 3,725,000 ms is `1h 2m`, and 90,000,000 ms, 25 hours, is `1d 1h`. No age at all, as for an empty
// spool, is `-`.
std::string format_age_ms(const std::optional<std::uint64_t>& age_ms) {
  if (!age_ms) return "-";
  const std::uint64_t seconds = *age_ms / 1000;
  const std::uint64_t minutes = seconds / 60;
  const std::uint64_t hours = minutes / 60;
  if (minutes == 0) return fmt::format("{}s", seconds);
  if (hours == 0) return fmt::format("{}m {}s", minutes, seconds % 60);
  if (hours < 24) return fmt::format("{}h {}m", hours, minutes % 60);
  return fmt::format("{}d {}h", hours / 24, hours % 24);
}

// Decides what goes into the JSON of the spool. `is_full` isn't listed, so it stays inside the
// program. The table is built at the first call and shared from then on.
const record::Table& SpoolSummary::table() {
  using S = SpoolSummary;
  static const auto table = record::Table::of<S>(
      "HookSpoolSummary", {
                              record::required<&S::pending>("pending"),
                              record::optional<&S::oldest_age_ms>("oldest_age_ms"),
                              record::required<&S::retries_total>("retries_total"),
                              record::required<&S::capacity>("capacity"),
                          });
  return table;
}

SpoolSummary summarize_hook_spool(const std::filesystem::path& data_dir) {
  SpoolSummary summary{.capacity = spool::most_entries};
  std::vector<std::filesystem::path> queues = spool::queues(data_dir);
  // Events can also lie in the spool directory itself, outside the separate queues, and count like
  // those.
  queues.push_back(spool::directory(data_dir));
  for (const std::filesystem::path& queue : queues) {
    const spool::Waiting waiting = spool::waiting_in(queue);
    // An empty queue has no oldest event, so its time must not take part in the maximum below. If
    // all are empty, `oldest_age_ms` stays without a value.
    if (waiting.events == 0) continue;
    summary.pending += waiting.events;
    // The limit holds for each queue, not for the sum. If it were 100, two queues with 60 events
    // each would make 120 pending and still not be full, while one with 100 would be.
    summary.is_full |= waiting.events >= spool::most_entries;
    // The oldest event of all is the one with the greatest age; the 0 is only where the first
    // comparison starts.
    summary.oldest_age_ms = std::max(summary.oldest_age_ms.value_or(0), age_of(waiting.oldest_ms));
    summary.retries_total += spool::attempts_in(queue);
  }
  return summary;
}

void render_status_text(TerminalWriter& writer, const Localizer& localizer,
                        const admin::StatusAnswer& report, const LocalFacts& facts) {
  const StatusText text(writer, localizer);
  text.connection(report, facts);
  text.memory(report.counts);
  text.search_index(report.derived);
  text.storage(report);
  text.capture(report, facts);
  text.providers(report.providers);
}

json::Object build_status_json(const admin::StatusAnswer& report, const LocalFacts& facts) {
  const AuthPosture posture = facts.auth_posture();
  // The server's answer comes first, and what is assigned after it replaces an entry of the same
  // name.
  json::Object all = record::to_json(report).as_object();
  all["spool"] = record::to_json(facts.spool);
  all["capture_mode"] = record::name(facts.capture_mode);
  // `auth` says only whether there is a token; the token itself is not put out.
  all["client"] = {
      {"version", ORVANE_VERSION}, {"server_url", facts.server_url}, {"auth", facts.has_token}};
  // `fix` is there in any case, and null where this command is not the remedy, so readers can
  // count on the key.
  all["auth_posture"] = {
      {"posture", record::name(posture)},
      {"fix", posture == AuthPosture::none_loopback ? json::Value("orvane auth enable") : nullptr}};
  return all;
}

}  // namespace orvane::cli
