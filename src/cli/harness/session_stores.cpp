/*
 * Keeps a note for each session of the folder its agent stored it in, so that a later run can look
 * there again. Both functions get the file from note_of, so a note is found only with the same
 * server, agent and id.
 */
#include "cli/harness/session_stores.h"

#include <fmt/format.h>

#include "cli/checkout/checkout.h"
#include "cli/hook/cursor_file.h"

namespace orvane::cli {
namespace {

constexpr std::size_t most_sessions = 1000;

std::filesystem::path note_of(const std::filesystem::path& data_dir, const StoredSession& session) {
  return cursor_path(data_dir / "session-stores",
                     fmt::format("{}\n{}\n{}", session.server, record::name(session.agent), session.id));
}

}  // namespace

void remember_store(const std::filesystem::path& data_dir, const StoredSession& session,
                    const std::filesystem::path& store) {
  write_cursor_file(note_of(data_dir, session), json::Value(store.native()), most_sessions);
}

std::optional<std::filesystem::path> remembered_store(const std::filesystem::path& data_dir,
                                                      const StoredSession& session) {
  // Anything but a string counts as not remembered.
  const json::Value store = read_cursor_file(note_of(data_dir, session));
  return store.is_string() ? std::optional(with_names_on_disk(std::string(store.get_string()))) : std::nullopt;
}

}  // namespace orvane::cli
