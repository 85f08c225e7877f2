#include "wiki/page_files.h"

#include <system_error>

#include "base/text.h"
#include "core/page_path.h"

namespace orvane::wiki {
namespace {

// Only the form in which the wiki's directories are named.
std::optional<Uuid> parse_id(std::string_view name) {
  const auto id = Uuid::parse(name);
  return id && id->text() == name ? id : std::nullopt;
}

}  // namespace

std::string file_of(const WikiFile& page) {
  return page_file(page.scope.workspace, page.scope.project, page.path);
}

std::optional<WikiFile> page_at(std::string_view file) {
  const auto names = text::split(file, '/');
  if (names.size() < 3) return std::nullopt;
  const auto workspace = parse_id(names[0]);
  const auto project = parse_id(names[1]);
  const std::string_view path = file.substr(names[2].data() - file.data());
  if (!workspace || !project || !page_path::is_page(path)) return std::nullopt;
  return WikiFile{{*workspace, *project}, std::string(path)};
}

WikiFileFingerprints find_pages(const Files& files, const std::string& directory) {
  WikiFileFingerprints pages;
  files.for_each(
      directory,
      [&](const std::string& file) {
        const auto page = page_at(file);
        if (!page) return;
        try {
          if (files.is_log_page(file)) return;
          if (const auto fingerprint = files::fingerprint(files.root() / file))
            pages.emplace(*page, *fingerprint);
        } catch (const std::system_error& error) {
          files.note_fault(file, error.code().message());
        }
      },
      Files::Obstacles::passed_over);
  return pages;
}

}  // namespace orvane::wiki
