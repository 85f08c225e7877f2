#include "wiki/okf_bundle.h"

#include <algorithm>
#include <fmt/format.h>
#include <set>

#include "base/archive.h"
#include "base/error.h"
#include "base/text.h"
#include "base/url.h"
#include "base/uuid.h"
#include "base/yaml.h"
#include "core/excerpt.h"
#include "core/okf.h"
#include "core/okf_rules.h"
#include "core/page_path.h"
#include "store/pages/listing.h"
#include "wiki/errors.h"
#include "wiki/links.h"

namespace orvane::wiki {
namespace {

namespace fs = std::filesystem;

constexpr auto mode = fs::perms(0644);

std::string_view name_of(std::string_view path) {
  return path.substr(path.rfind('/') + 1);
}

bool has_type(const json::Value& frontmatter) {
  return !text::is_blank(json::text_of(frontmatter, "type"));
}

// Other programs know these by their names, and expect no frontmatter there.
bool is_well_known(std::string_view path) {
  static constexpr std::string_view names[] = {"SKILL.md", "CONTRIBUTING.md", "README.md",
                                               "AGENTS.md"};
  return std::ranges::find(names, name_of(path)) != std::end(names);
}

// At every level they list and log what is beside them.
bool is_reserved(std::string_view path) {
  return name_of(path) == "index.md" || name_of(path) == "log.md";
}

std::string escaped(std::string_view name) {
  const bool has_emphasis = std::ranges::count(name, '_') >= 2;
  std::string result;
  for (const char c : name) {
    if (std::string_view("&()*<>[\\]`~").find(c) != std::string_view::npos ||
        (c == '_' && has_emphasis))
      result += '\\';
    result += c;
  }
  return result;
}

class Bundler {
 public:
  Bundler(Wiki& wiki, const Scope& project, std::string_view workspace_name,
          std::string_view project_name, const fs::path& archive)
      : wiki_(wiki),
        project_(project),
        workspace_name_(workspace_name),
        project_name_(project_name),
        writer_(archive) {}

  std::vector<std::string> run() {
    list();
    add("index.md", index());
    for (const std::string& path : paths_)
      if (path != "index.md" || has_page_there_) add_page(path);
    writer_.finish();
    return std::move(changes_);
  }

 private:
  void list() {
    const std::string folder = page_file(project_.workspace, project_.project);
    const auto personal =
        wiki_.store().read([&](db::Connection& db) { return pages::personal_paths(db, project_); });
    if (wiki_.files().kind(folder) != files::Kind::directory)
      throw WikiError(WikiError::Kind::io, "project has no wiki directory yet");
    wiki_.files().for_each(
        folder,
        [&](const std::string& file) {
          const std::string path = file.substr(folder.size() + 1);
          if (wiki_.files().is_page(file) && !personal.contains(path)) paths_.insert(path);
        },
        Files::Obstacles::passed_over);
    if (!personal.empty())
      note("{} page(s) of single people were left out: their own slots, and what sums up their sessions",
           personal.size());
  }

  // Of the whole bundle. A project may have a page of that name.
  std::string index() {
    json::Value said;
    if (paths_.contains("index.md")) {
      const auto page = wiki_.read({project_, "index.md"});
      has_page_there_ = page && has_type(page->frontmatter);
      if (page && !has_page_there_) said = page->frontmatter;
    }
    std::string text = "---\n" + yaml::write(okf::index_frontmatter(said)) +
                       "---\n\n# Bundle index — concept files by directory\n\n";
    std::set<std::string_view> folders;
    for (const std::string& path : paths_)
      if (const std::size_t end = path.find('/'); end != path.npos)
        folders.insert(std::string_view(path).substr(0, end));
    for (const std::string_view folder : folders)
      text += fmt::format("- [{}/]({}/)\n", escaped(folder), percent_encode(folder));
    return text;
  }

  void add_page(const std::string& path) {
    std::optional<ParsedPage> page;
    try {
      page = wiki_.read({project_, path});
    } catch (const std::exception& error) {
      return note("{} was left out: {}", path, describe(error));
    }
    if (!page) return;  // just deleted
    if (has_type(page->frontmatter)) return add_concept(path, *std::move(page));
    if (is_reserved(path)) return;
    if (!is_well_known(path)) return add_concept(path, *std::move(page));
    const bool has_frontmatter = !page->frontmatter.is_null();
    add(path, has_frontmatter ? render_page(*page) : page->body);
  }

  void add_concept(const std::string& path, ParsedPage page) {
    std::string place = path;
    if (is_reserved(path)) {
      place = free_place(path);
      note("{} is called {} there, because bundles keep that name for lists", path, place);
    }
    okf::complete(page.frontmatter, path);
    json::Object& members = page.frontmatter.get_object();
    mend(members, place);
    if (text::is_blank(json::text_of(page.frontmatter, "title")))
      members["title"] = page_title(page.frontmatter, page.body, path);
    for (const char* other : {"summary", "abstract"})
      if (const std::string text(json::text_of(page.frontmatter, other));
          text::is_blank(json::text_of(page.frontmatter, "description")) && !text::is_blank(text))
        members["description"] = text;
    page.body = export_wiki_links(page.body, place, workspace_name_, project_name_);
    add(place, render_page(page));
  }

  // Other programs refuse the whole file for one value that they can't read.
  void mend(json::Object& members, const std::string& path) {
    for (const char* name : {"resource", "computation", "superseded_by"})
      if (json::Value* value = members.if_contains(name)) point_from_top(*value, path);
    for (const char* name : {"executor", "attester", "sources"}) {
      json::Value* value = members.if_contains(name);
      if (!value) continue;
      json::Array* list = value->if_array();
      for (std::size_t i = 0; i < (list ? list->size() : 1); ++i) {
        json::Object* item = (list ? (*list)[i] : *value).if_object();
        if (json::Value* resource = item ? item->if_contains("resource") : nullptr)
          point_from_top(*resource, path);
      }
    }
    std::vector<std::string> faulty;
    for (const auto& [name, value] : members) {
      const auto fault = okf::fault(name, value, path);
      if (!fault) continue;
      faulty.emplace_back(name);
      note("a property was left out: {}", *fault);
    }
    for (const std::string& name : faulty) members.erase(name);
  }

  // Pages name others from the top of their project; bundles from the page's own folder, or behind
  // "/".
  void point_from_top(json::Value& value, const std::string& path) {
    if (!value.is_string()) return;
    const std::string_view said = value.get_string();
    const auto from_here = okf::file_of_reference(path, said),
               from_top = okf::file_of_reference("", said);
    if (said.starts_with('/') || (from_here && paths_.contains(*from_here))) return;
    if (from_top && paths_.contains(*from_top)) value = "/" + std::string(said);
  }

  std::string free_place(const std::string& path) const {
    const std::string stem = path.substr(0, path.size() - page_path::extension.size());
    std::string place = stem + "-page.md";
    for (int n = 2; paths_.contains(place); ++n) place = fmt::format("{}-page-{}.md", stem, n);
    return place;
  }

  void add(const std::string& path, std::string_view text) { writer_.add(path, text, mode); }

  template <class... Values>
  void note(fmt::format_string<const Values&...> form, const Values&... values) {
    changes_.push_back(fmt::format(form, values...));
  }

  Wiki& wiki_;
  const Scope project_;
  const std::string_view workspace_name_;
  const std::string_view project_name_;
  archive::Writer writer_;
  std::set<std::string> paths_;  // of pages, in their project
  bool has_page_there_ = false;  // called index.md
  std::vector<std::string> changes_;
};

}  // namespace

OkfBundle pack_okf_bundle(Wiki& wiki, const Scope& project, std::string_view workspace_name,
                          std::string_view project_name) {
  const fs::path archive =
      fs::temp_directory_path() / ("orvane-" + Uuid::generate().text() + ".tar.gz");
  std::vector<std::string> changes =
      Bundler(wiki, project, workspace_name, project_name, archive).run();
  auto file = files::SharedFile::open(archive);
  fs::remove(archive);
  if (!file) throw std::runtime_error("the bundle was removed while it was made");
  return {*std::move(file), std::move(changes)};
}

}  // namespace orvane::wiki
