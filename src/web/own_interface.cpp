/*
 * Serves a folder on disk as the web interface, with a meta and a base tag put into its index
 * once, while the routes are added. A request that resolves to a regular file inside the folder
 * gets that file, read anew each time; the others get the prepared index.
 */
#include "web/own_interface.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/files.h"
#include "base/html_template.h"
#include "web/files.h"

namespace orvane::web {

std::string with_head(std::string page, std::string_view tags) {
  // Stays 0 if no head is found, which puts the tags at the very front.
  std::size_t at = 0;
  for (std::size_t i = 0; i < page.size(); ++i) {
    const std::string_view rest = std::string_view(page).substr(i);
    if (rest.starts_with("<!--")) {
      const std::size_t end = rest.find("-->");
      if (end == rest.npos) break;
      // Lands on the ">" of "-->", and the loop's ++i steps past it. In "<!--a--><head>" `end` is
      // 5, i becomes 7 and then 8, where the head starts; `at` becomes 14. Skipping comments keeps
      // a head inside one from being taken.
      i += end + 2;
    } else if (rest.starts_with("<head") && rest.find('>') != rest.npos) {
      at = i + rest.find('>') + 1;
      break;
    }
  }
  return page.insert(at, tags);
}

void add_own_interface(GuardedRoutes& routes, const SitePaths& paths, std::string_view slug,
                       const std::filesystem::path& folder) {
  // Throws if the folder does not exist. The root must be canonical because requested files are
  // compared with it in canonical form.
  const std::filesystem::path root = std::filesystem::canonical(folder);
  std::string index;
  in_context([&] { return fmt::format("reading custom web UI index at {}", (folder / "index.html").string()); },
             [&] { index = files::read(root / "index.html"); });
  index = with_head(std::move(index), fmt::format(R"(<meta name="orvane-base-path" content="{}"><base href="{}">)",
                                                  html::escaped(paths.base), html::escaped(paths.href())));
  const http::Handler first = [index](const http::Request&) { return file_answer("index.html", index); };
  http::Router router;
  if (!slug.empty()) router.get(slug, first);
  router.get(fmt::format("{}/", slug), first);
  router.get(fmt::format("{}/{{*path}}", slug), [root, first](http::Request& request) {
    std::error_code error;
    const std::filesystem::path file = std::filesystem::canonical(root / request.parameter("path"), error);
    // A link may not lead out either.
    const bool is_served = !error && files::is_within(file, root) && std::filesystem::is_regular_file(file, error);
    // The index asked for by name also gets the prepared copy, not the raw file without its tags.
    return is_served && file != root / "index.html" ? file_answer(file.string(), files::read(file)) : first(request);
  });
  routes.add(Gate::everybody, std::move(router), not_framed);
}

}  // namespace orvane::web
