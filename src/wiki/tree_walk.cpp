/*
 * Walks down the wiki's directories and hands each file to a visitor, with every entry wrapped in
 * `attempt`, so that one refusal is noted in the health record and its neighbours are still
 * visited. Errors of git pass through all levels of the walk.
 */
#include "wiki/tree_walk.h"

#include <new>
#include <system_error>

#include "wiki/git.h"

namespace orvane::wiki {
namespace {

// For errors of the system only the message of the code, since `what()` may hold more than the
// reason.
std::string reason_of(const std::exception& error) {
  const auto* refusal = dynamic_cast<const std::system_error*>(&error);
  return refusal ? refusal->code().message() : error.what();
}

}  // namespace

// The two rethrows have to stand before the general handler, which would otherwise note them as
// the fault of one file.
void attempt(const std::string& path, HistoryHealth& health, const std::function<void()>& action) {
  try {
    action();
  } catch (const git::Error&) {
    throw;
  } catch (const std::bad_alloc&) {
    throw;
  } catch (const std::exception& error) {
    health.leave_out(path, reason_of(error));
  }
}

void walk(const std::filesystem::path& root, const std::string& directory, HistoryHealth& health,
          const std::function<void(const std::string& path, const FileState& state)>& visit) {
  std::error_code error;
  std::filesystem::directory_iterator found(root / directory, error);
  for (; !error && found != std::filesystem::directory_iterator(); found.increment(error)) {
    const std::string name = found->path().filename();
    if (name == ".git") continue;
    const std::string path = directory.empty() ? name : directory + "/" + name;
    attempt(path, health, [&] {
      const FileState state = state_of(found->path());
      if (state.kind != files::Kind::directory)
        visit(path, state);
      else if (state_of(found->path() / ".git").kind == files::Kind::missing)
        walk(root, path, health, visit);
      else
        health.leave_out(path, "a git repository of its own");
    });
  }
  // A directory that vanished, or became a file since it was listed, has nothing left to read and
  // counts as looked at.
  if (!error || error == std::errc::no_such_file_or_directory ||
      error == std::errc::not_a_directory)
    health.take_in(directory);
  else
    health.leave_out(directory, error.message());
}

}  // namespace orvane::wiki
