#include "cli/agents/hook_document.h"

#include <algorithm>
#include <utility>

#include "base/jsonc.h"
#include "base/text.h"
#include "cli/agents/own_entry.h"

namespace orvane::cli::agents {
namespace {

json::Value handler_of(const Agent& agent, std::string_view event, const HookWiring& wiring,
                       const ProcessEnv& env) {
  json::Object handler = {{"type", "command"},
                          {"command", hook_command(agent, event, wiring, env)}};
  if (agent.hooks->timeout)
    handler["timeout"] =
        agent.hooks->timeout(record::find<HookEvent>(event).value_or(HookEvent::other));
  return handler;
}

// Without our handlers. Null when there was nothing else in it.
json::Value without_own(const json::Value& entry) {
  if (is_own_hook(entry)) return nullptr;
  const json::Value* handlers = json::find(entry, "hooks");
  if (!handlers || !handlers->is_array()) return entry;
  json::Array others;
  for (const json::Value& handler : handlers->get_array())
    if (!is_own_hook(handler)) others.push_back(handler);
  if (others.size() == handlers->get_array().size()) return entry;
  if (others.empty()) return nullptr;
  json::Value rest = entry;
  rest.get_object()["hooks"] = std::move(others);
  return rest;
}

// The user's entries, and ours.
std::pair<json::Array, json::Array> parted(const json::Value& entries) {
  json::Array others, own;
  if (!entries.is_array()) return {};
  for (const json::Value& entry : entries.get_array()) {
    json::Value rest = without_own(entry);
    if (rest != entry) own.push_back(entry);
    if (!rest.is_null()) others.push_back(std::move(rest));
  }
  return {std::move(others), std::move(own)};
}

jsonc::Path path_to_events(const Agent& agent, const std::filesystem::path& file) {
  jsonc::Path path;
  // Devin reads an older file too, which holds nothing but hooks.
  if (file.filename() != "hooks.v1.json" && !agent.hooks->at.empty())
    for (const std::string_view name : text::split(agent.hooks->at, '.')) path.emplace_back(name);
  return path;
}

jsonc::Path operator/(jsonc::Path path, std::string_view name) {
  path.emplace_back(name);
  return path;
}

// Cursor strips comments from its file before it reads it, and takes the "//" of a URL for one.
std::string with_escaped_slashes(std::string text, const json::Object& entries) {
  for (const auto& [event, list] : entries) {
    for (const json::Value& entry : list.get_array()) {
      const std::string command = json::write(*json::find(entry, "command"));
      text = text::replace_all(std::move(text), command, text::replace_all(command, "/", "\\/"));
    }
  }
  return text;
}

}  // namespace

bool has_hook_document(const Agent& agent) {
  return agent.hooks && agent.hooks->form <= HookForm::handlers;
}

json::Object hook_entries(const Agent& agent, const HookWiring& wiring, const ProcessEnv& env) {
  json::Object entries;
  for (const std::string_view event : text::split(agent.hooks->events, ' ')) {
    json::Value handler = handler_of(agent, event, wiring, env);
    switch (agent.hooks->form) {
      case HookForm::matcher_groups:
        handler = {{"matcher", ""}, {"hooks", json::Array{std::move(handler)}}};
        break;
      case HookForm::groups:
        handler = {{"hooks", json::Array{std::move(handler)}}};
        break;
      case HookForm::matched_handlers:
        handler.get_object()["matcher"] = "";
        break;
      default:
        break;
    }
    entries[event] = json::Array{std::move(handler)};
  }
  return entries;
}

std::string with_hooks(const std::string& settings, const Agent& agent,
                       const std::filesystem::path& file, const json::Object& entries) {
  jsonc::Document document(settings);
  if (!agent.hooks->beside.empty()) {
    const json::Value beside = json::parse(agent.hooks->beside);
    for (const auto& [name, value] : beside.as_object()) document.set({std::string(name)}, value);
  }
  const jsonc::Path events = path_to_events(agent, file);
  for (const auto& [event, ours] : entries) {
    const json::Value* present = document.find(events / event);
    auto [list, old] = parted(present ? *present : json::Value());
    if (present && old == ours.get_array()) continue;  // wherever they stand among the user's
    for (const json::Value& entry : ours.get_array()) list.push_back(entry);
    if (list.empty())
      document.remove(events / event);
    else
      document.set(events / event, list);
  }
  const bool is_cursor = agent.kind == AgentKind::cursor;
  return is_cursor ? with_escaped_slashes(document.text(), entries) : document.text();
}

std::string without_hooks(const std::string& settings, const Agent& agent,
                          const std::filesystem::path& file) {
  jsonc::Document document(settings);
  const jsonc::Path events = path_to_events(agent, file);
  const json::Value* present = events.empty() ? &document.value() : document.find(events);
  if (!present || !present->is_object()) return settings;
  const json::Object before = present->get_object();
  bool is_changed = false;
  for (const auto& [event, entries] : before) {
    const auto [others, own] = parted(entries);
    if (own.empty()) continue;
    is_changed = true;
    if (others.empty())
      document.remove(events / event);
    else
      document.set(events / event, others);
  }
  if (!is_changed) return settings;
  if (const json::Value* rest = document.find(events);
      !events.empty() && rest && rest->is_object() && rest->get_object().empty())
    document.remove(events);
  return document.text();
}

}  // namespace orvane::cli::agents
