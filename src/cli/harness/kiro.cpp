/*
 * Finds which of Kiro's two engines has a session, and what has to be added to the command line to
 * reach it. The user's arguments are read first, then the files of both engines are probed; a
 * choice in the arguments outweighs what is found on disk.
 */
#include "cli/harness/kiro.h"

#include <algorithm>
#include <stdexcept>

#include "base/text.h"
#include "cli/transcripts/local_sessions.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

enum class Engine { second, third };

// Nothing means that the user left the choice open. --v3 and --mode win over --v2 wherever they
// stand, and these win over --agent-engine, of which the first counts; any value but v3 there
// means the second engine.
std::optional<Engine> engine_in(const Arguments& arguments) {
  const auto has = [&](std::string_view option) {
    // Cut at "=", so that "--mode=x" counts as --mode; without one the whole word is compared.
    return std::ranges::any_of(arguments, [&](std::string_view each) { return each.substr(0, each.find('=')) == option; });
  };
  if (has("--v3") || has("--mode")) return Engine::third;
  if (has("--v2")) return Engine::second;
  for (std::size_t i = 0; i < arguments.size(); ++i) {
    if (arguments[i] == "--agent-engine")
      return i + 1 < arguments.size() && arguments[i + 1] == "v3" ? Engine::third : Engine::second;
    if (arguments[i].starts_with("--agent-engine=")) return arguments[i].ends_with("=v3") ? Engine::third : Engine::second;
  }
  return std::nullopt;
}

// `store` is the second engine's; the other's folders stand beside it.
bool has_session(Engine engine, const fs::path& store, const std::string& id) {
  // With an error code, a folder that can't be read counts as one without the session instead of
  // throwing.
  std::error_code unreadable;
  return fs::exists(engine == Engine::second ? store / (id + ".json") : store.parent_path() / id / "session.json", unreadable);
}

}  // namespace

std::optional<KiroSession> find_kiro_session(const std::string& id, const Arguments& arguments, const Invocation& invocation) {
  // The id becomes part of a path, and a slash would make it name a file in some other folder.
  if (id.find('/') != id.npos) return std::nullopt;
  const fs::path store = transcripts::store_of(AgentKind::kiro_cli, invocation.env);
  const fs::path at_home = transcripts::usual_store_of(AgentKind::kiro_cli, invocation.env);
  const bool is_second = has_session(Engine::second, store, id), is_third = has_session(Engine::third, store, id);
  const auto wanted = engine_in(arguments);
  if (!wanted && is_second && is_third)
    throw std::runtime_error(
        invocation.localizer.text("cli-run-kiro-engines", {{"session", text::shortened_to_characters(id, 64)}}));
  // No option is needed: either the arguments choose this engine already, or it alone has the
  // session.
  if (is_second && wanted != Engine::third) return KiroSession{};
  if (wanted == Engine::second) return std::nullopt;
  // The third engine has been seen to leave its sessions at home.
  const bool is_left = !is_third && store != at_home && has_session(Engine::third, at_home, id);
  if (!is_third && !is_left) return std::nullopt;
  return KiroSession{.option = wanted ? "" : "--v3", .is_at_home = is_left};
}

}  // namespace orvane::cli
