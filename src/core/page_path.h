// The paths of pages: relative to their project, with "/" between the names, ending in ".md".
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

#include "base/uuid.h"

namespace orvane::page_path {

// What is wrong with the form of a path ("dot segment in ../a.md"); nothing for a clean relative
// one. A path that came from outside leads nowhere else once it passes this.
std::optional<std::string> form_fault(std::string_view path);

// What is wrong with the names in a path. Pages are files that have to exist under the same name on
// Windows and Linux and in git. Asked before a page gets its path; a file that somebody else put
// into the wiki may be named as its system allows.
std::optional<std::string> name_fault(std::string_view path);

// Folders in folders cost whoever looks through them a step each: nobody needs so many.
constexpr std::ptrdiff_t most_names = 32;
constexpr std::size_t longest = 1024;  // bytes
std::optional<std::string> length_fault(std::string_view path);

// What is wrong with the path of a page that somebody wants to write: all of the above, and whether
// it would be a page.
std::optional<std::string> fault(std::string_view path);

// Whether a file of a project is a page, as far as its path tells: a Markdown file that is neither
// hidden nor the server's own. Whoever finds a file, or is asked for one, asks this. Only the
// ledgers of events look like pages by their paths; `wiki::Files::is_page` tells them apart.
bool is_page(std::string_view path);

constexpr std::string_view extension = ".md";

// The folder of a project where texts wait until somebody accepts them as pages.
constexpr std::string_view proposals = "_pending";

// Files of the wiki with these beginnings are on their way to or from a page, and never pages
// themselves.
constexpr std::string_view temporary_prefix = ".orvane-tmp.";
constexpr std::string_view deleted_prefix = ".orvane-delete.";

// Says whose directory it lies in. The server writes it, and no page may take its place.
constexpr std::string_view manifest = "_meta.md";

// Two paths of a project with the same key are one file where letter case or the way accents are
// written does not count: they must not both exist.
std::string key(std::string_view path);

// The path for a page that a model has named: with the ending of pages, and without what no name may
// hold: "tools/node.js: why?" is "tools/node.js- why-.md". What leads elsewhere keeps its fault.
std::string of_proposal(std::string_view path);

// The page that somebody means by a name: "notes/plan" is notes/plan.md. Nothing for other files.
std::optional<std::string> from_name(std::string_view name);

// The session that "sessions/<id>.md" sums up.
std::optional<Uuid> session_of(std::string_view path);
std::string of_session(const Uuid& session);
// People sort these pages into folders, and programs leave copies of them: "sessions/2026/<id> 2.md". Whose they are
// doesn't change by that.
bool is_among_sessions(std::string_view path);
std::optional<Uuid> session_named_in(std::string_view path);

// --- Slots ---------------------------------------------------------------------------------------

// Pinned pages about the work at hand. "_slots/current-focus.md" is shared;
// "_slots/u-anna/current-focus.md" is what Anna's agents see and change in its place.
constexpr std::string_view slots = "_slots/";

// Whether the path is the slot `name` ("current-focus.md"), shared or somebody's own.
bool is_slot(std::string_view path, std::string_view name);

// The folder of the person whose slot it is, "_slots/u-anna/", also where it lies in another folder ("recovered/_slots/..").
// Nothing for shared slots and all other pages.
std::optional<std::string> private_slot(std::string_view path);

// Where a write to `path` goes: to the writer's own slot where it means a shared one. Nothing if
// the slot is somebody else's. `owner` is the writer's directory below _slots/ ("u-anna"), if there
// is one.
std::optional<std::string> for_writing(std::string_view path,
                                       std::optional<std::string_view> owner);

}  // namespace orvane::page_path
