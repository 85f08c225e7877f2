/*
 * Keeps a note on the directory that an agent works in, and reads it back once that directory is
 * gone. remember_workplace flattens a Workplace into a Note and writes it as JSON below the data
 * directory; last_workplace turns it back. Both find the note through note_path, from the
 * directory as it is spelled. A server is kept by its name alone and looked up anew on reading.
 */
#include "cli/hook/workplace.h"

#include <system_error>

#include "base/files.h"
#include "cli/checkout/checkout.h"
#include "cli/hook/cursor_file.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// An agent may come back to its directory after many others have been at work.
constexpr std::size_t most_notes = 10'000;

struct MarkerNote {
  std::string directory;
  std::optional<std::string> text;

  static const record::Table& table() {
    static const auto table = record::Table::of<MarkerNote>("MarkerNote", {
        record::required<&MarkerNote::directory>("directory"),
        record::optional<&MarkerNote::text>("text"),
    });
    return table;
  }
};

// Server and refusal together tell three cases: neither means no server, a server alone is a
// chosen one, and a refusal is a refused one whose name stands in server. The project's marker is
// kept beside the project and put back into it on reading.
struct Note {
  std::optional<MarkerNote> marker{};
  std::optional<std::string> server{};
  std::optional<std::string> refusal{};
  EventProject project{};
  std::optional<MarkerNote> project_marker{};

  static const record::Table& table() {
    static const auto table = record::Table::of<Note>("WorkplaceNote", {
        record::optional<&Note::marker>("marker"),
        record::optional<&Note::server>("server"),
        record::optional<&Note::refusal>("refusal"),
        record::defaulted<&Note::project>("project"),
        record::optional<&Note::project_marker>("project_marker"),
    });
    return table;
  }
};

std::optional<MarkerNote> note_of(const std::optional<marker::File>& marker) {
  return marker ? std::optional(MarkerNote{marker->directory, marker->text}) : std::nullopt;
}

std::optional<marker::File> marker_of(const std::optional<MarkerNote>& note) {
  return note ? std::optional(marker::File{note->directory, note->text}) : std::nullopt;
}

fs::path note_path(const fs::path& directory, const fs::path& data_dir) {
  return cursor_path(data_dir / "hook-state" / "workplaces", directory.native());
}

}  // namespace

void remember_workplace(const Workplace& workplace, const fs::path& directory, const fs::path& data_dir) {
  const EventProject& project = workplace.project;
  // Without any of these, the folders above it tell as much when it is gone.
  if (!workplace.marker && !workplace.server && !project.identity && !project.project) return;
  Note note{.marker = note_of(workplace.marker), .project = project, .project_marker = note_of(project.marker)};
  if (workplace.server) {
    const auto* refused = std::get_if<RefusedServer>(&*workplace.server);
    note.server = refused ? refused->name : std::get<ChosenServer>(*workplace.server).name;
    if (refused) note.refusal = record::name(refused->reason);
  }
  const fs::path path = note_path(directory, data_dir);
  const json::Value now = record::to_json(note);
  const std::string text = json::write(now);
  const auto known = files::SharedFile::open(path);
  // An unchanged note is not written again. Asking for one byte more than the text shows up a
  // longer file that only begins with it: for 40 bytes it reads up to 41, and a 41st makes the two
  // differ.
  if (!known || known->read(0, text.size() + 1) != text) write_cursor_file(path, now, most_notes);
}

std::optional<Workplace> last_workplace(const fs::path& directory, const fs::path& data_dir, const ProcessEnv& env) {
  std::error_code unknown;
  // A path that is plainly missing leaves no error, so an error means that nobody can tell, for
  // instance for want of permission. The directory then counts as still there and its note is not
  // used.
  if (fs::exists(mounted_at(directory, env), unknown) || unknown) return std::nullopt;
  const json::Value known = read_cursor_file(note_path(directory, data_dir));
  if (known.is_null()) return std::nullopt;
  const auto note = record::from_json<Note>(known);
  Workplace workplace{.marker = marker_of(note.marker), .project = note.project};
  workplace.project.marker = marker_of(note.project_marker);
  // The refusal is looked at first, because a refused server has a name too and would otherwise
  // come back as a chosen one. A reason that is not known here becomes unreadable_marker, so a
  // refusal stays a refusal.
  if (note.refusal)
    workplace.server = RefusedServer{record::find<ServerRefusal>(*note.refusal).value_or(ServerRefusal::unreadable_marker),
                                     note.server.value_or("")};
  else if (note.server)
    workplace.server = named_server(data_dir, *note.server);
  return workplace;
}

}  // namespace orvane::cli
