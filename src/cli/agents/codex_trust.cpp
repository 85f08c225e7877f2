/*
 * Asks Codex which hooks it trusts, and moves the trust entries in its settings when our hooks
 * leave the hooks file. For the first, codex_hooks holds a short dialogue with the program and
 * trust_in sorts the answer by event, for one owner. For the second, codex_trust_keys works out
 * the old and new place of the hooks from the hooks file as it is before the removal, and
 * without_codex_trust applies that list to the settings in the same order.
 */
#include "cli/agents/codex_trust.h"

#include <fmt/format.h>
#include <re2/re2.h>

#include "base/child_process.h"
#include "base/jsonc.h"
#include "base/record.h"
#include "base/text.h"
#include "base/toml_document.h"
#include "cli/agents/own_entry.h"

namespace orvane::cli::agents {
namespace {

namespace fs = std::filesystem;

// An entry of the answer. Without an event, a trust status or a source it can't be read, and
// trust_in then gives nothing for the whole answer. Command and plugin may be missing.
struct Hook {
  std::string event, trust, source;
  std::optional<std::string> command, plugin;

  static const record::Table& table() {
    using H = Hook;
    static const auto table =
        record::Table::of<H>("CodexHook", {
                                              record::required<&H::event>("eventName"),
                                              record::required<&H::trust>("trustStatus"),
                                              record::required<&H::source>("sourcePath"),
                                              record::optional<&H::command>("command"),
                                              record::optional<&H::plugin>("pluginId"),
                                          });
    return table;
  }
};

struct Group {
  std::vector<Hook> hooks;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Group>("CodexHooks", {record::required<&Group::hooks>("hooks")});
    return table;
  }
};

struct Answer {
  std::vector<Group> data;

  static const record::Table& table() {
    static const auto table =
        record::Table::of<Answer>("CodexHookList", {record::required<&Answer::data>("data")});
    return table;
  }
};

// A plugin is told by its id alone. A hooks file may hold the user's hooks beside ours, so there
// the command must be ours as well. Paths are compared by their parts: "/h//hooks.json" is
// "/h/hooks.json".
bool is_of(const CodexHookOwner& owner, const Hook& hook) {
  if (const auto* plugin = std::get_if<CodexPlugin>(&owner)) return hook.plugin == plugin->id;
  return std::get<fs::path>(owner) == fs::path(hook.source) && hook.command &&
         is_own_hook_command(*hook.command);
}

// Writes all three messages at once, one JSON text a line, then reads until the reply with id 2.
// The second has no id, as JSON-RPC wants of a notification, so no reply to it is awaited.
json::Value ask(const fs::path& directory, const std::string& program,
                std::chrono::milliseconds patience) {
  Dialogue codex({program, "app-server"},
                 {.directory = directory, .time = patience, .most_output = 16 << 20});
  const auto say = [&](const json::Value& message) { codex.write(json::write(message) + "\n"); };
  say({{"jsonrpc", "2.0"},
       {"id", 1},
       {"method", "initialize"},
       {"params", {{"clientInfo", {{"name", "orvane-doctor"}, {"version", ORVANE_VERSION}}}}}});
  say({{"jsonrpc", "2.0"}, {"method", "initialized"}});
  // A folder's name may hold any bytes on Linux, but JSON text must be valid UTF-8.
  say({{"jsonrpc", "2.0"},
       {"id", 2},
       {"method", "hooks/list"},
       {"params", {{"cwds", json::Array{json::Value(text::to_valid_utf8(directory.native()))}}}}});
  // Lines that aren't JSON and replies with other ids, such as 1 for "initialize", are passed
  // over. An error for id 2 has no "result" and gives null at once, without waiting for the end of
  // the output.
  while (const auto line = codex.read_line()) {
    const json::Value message = json::parse_or_null(*line);
    const json::Value* id = json::find(message, "id");
    const json::Value* result = json::find(message, "result");
    if (id && *id == 2) return result ? *result : nullptr;
  }
  return nullptr;
}

}  // namespace

json::Value to_json(const CodexHookTrust& trust) {
  json::Array skipped;
  for (const auto& [event, status] : trust.skipped)
    skipped.push_back(json::Array{json::Value(event), json::Value(status)});
  return {{"trusted", json::Array(trust.trusted.begin(), trust.trusted.end())},
          {"skipped", std::move(skipped)}};
}

json::Value codex_hooks(const fs::path& directory, const std::string& program,
                        std::chrono::milliseconds patience) {
  try {
    return ask(directory, program, patience);
  } catch (const std::exception&) {  // there is no Codex, or another one
    return nullptr;
  }
}

// Only "trusted" and "managed", written just so, count as trusted. Any other status is kept with
// its event, for people to read. An event comes once for each hook of ours, so it may stand there
// twice.
std::optional<CodexHookTrust> trust_in(const json::Value& answer, const CodexHookOwner& owner) {
  CodexHookTrust trust;
  try {
    for (const Group& group : record::from_json<Answer>(answer).data) {
      for (const Hook& hook : group.hooks) {
        if (!is_of(owner, hook)) continue;
        if (hook.trust == "trusted" || hook.trust == "managed")
          trust.trusted.push_back(hook.event);
        else
          trust.skipped.emplace_back(hook.event, hook.trust);
      }
    }
  } catch (const record::Error&) {
    return std::nullopt;
  }
  // An answer without hooks of ours is nothing, rather than two empty lists.
  return trust == CodexHookTrust() ? std::nullopt : std::optional(std::move(trust));
}

// A key is file, event, group and hook, with both numbers from 0: "/h/hooks.json:stop:1:0". Each
// hook gets its present key and the one it has once ours are gone. A hooks file without an object
// "hooks" gives no keys.
std::vector<CodexTrustKey> codex_trust_keys(const fs::path& hooks_file, const std::string& hooks) {
  static const RE2 capital("([a-z])([A-Z])");
  std::vector<CodexTrustKey> keys;
  const jsonc::Document document(hooks);
  const json::Value* events = document.find({"hooks"});
  if (!events || !events->is_object()) return keys;
  for (const auto& [name, groups] : events->get_object()) {
    std::string event(name);
    // The keys have the events in snake case: "SessionStart" becomes "Session_Start" here and
    // "session_start" below.
    RE2::GlobalReplace(&event, capital, R"(\1_\2)");
    const auto key = [&, event = text::ascii_lower(event)](std::size_t group, std::size_t hook) {
      return fmt::format("{}:{}:{}:{}", hooks_file.native(), event, group, hook);
    };
    // Counts the groups that remain. It falls behind `group` with each group that held nothing but
    // hooks of ours.
    std::size_t left_groups = 0;
    for (std::size_t group = 0; groups.is_array() && group < groups.get_array().size(); ++group) {
      const json::Value* handlers = json::find(groups.get_array()[group], "hooks");
      const json::Array none;
      const json::Array& all = handlers && handlers->is_array() ? handlers->get_array() : none;
      std::size_t left = 0;
      // `left` moves on only for hooks that stay. With ours at 0 and another at 1, the keys are
      // "0:0" to nothing and "0:1" to "0:0".
      for (std::size_t i = 0; i < all.size(); ++i)
        keys.push_back({key(group, i), is_own_hook(all[i]) ? "" : key(left_groups, left++)});
      // A group that was empty before stays in the file and keeps its number. One that only our
      // hooks filled goes, and later groups move up.
      if (left > 0 || all.empty()) ++left_groups;
    }
  }
  return keys;
}

WithoutEntries without_codex_trust(const std::string& settings,
                                   const std::vector<CodexTrustKey>& keys) {
  toml::Document document(settings);
  bool is_changed = false;
  // From the first on: each moves to a place that is free by then.
  for (const auto& [now, later] : keys) {
    const std::vector<std::string> place = {"hooks", "state", now};
    const json::Value* present = document.find(place);
    if (!present || now == later) continue;
    // A copy, because `present` points into the document, from which the entry is removed next.
    const json::Value trust = *present;
    document.remove(place);
    if (!later.empty()) document.set({"hooks", "state", later}, trust);
    is_changed = true;
  }
  // Without a change the text goes back as it came, not written anew by the document.
  if (!is_changed) return {settings, {}};
  remove_empty(document, {"hooks", "state"});
  return {document.text(), {"trust in hooks"}};
}

}  // namespace orvane::cli::agents
