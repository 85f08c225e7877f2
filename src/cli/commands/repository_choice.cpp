/*
 * Finds the directory of a repository to work in and fetches the pages that describe its files. A
 * directory that was named must lie in a repository, while the working directory may lie outside
 * of one.
 */
#include "cli/commands/repository_choice.h"

#include "base/files.h"
#include "cli/checkout/checkout.h"

namespace orvane::cli {

std::optional<std::filesystem::path> chosen_repository(const RepositoryArgs& args,
                                                       const Invocation& invocation) {
  const ProcessEnv& env = invocation.env;
  const auto directory = args.repo ? args.repo : working_directory(env);
  if (!directory) return std::nullopt;
  const std::filesystem::path mounted = mounted_at(*directory, env);
  if (find_repository(mounted)) return mounted;
  if (!args.repo) return std::nullopt;
  // Names the directory as it was given, not the mounted path that was searched.
  throw std::runtime_error(invocation.localizer.text("cli-check-diff-not-a-git-repository",
                                                     {{"value0", directory->string()}}));
}

std::vector<DescribingPage> fetch_describing_pages(ServerClient& server, const CommandScope& scope,
                                                   const Invocation& invocation) {
  return about_project(scope, invocation, [&] {
    return server.get_json<std::vector<DescribingPage>>(
        "/admin/source-files", {{"workspace", scope.workspace}, {"project", scope.key}});
  });
}

}  // namespace orvane::cli
