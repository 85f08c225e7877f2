/*
 * Answers the address of a wiki path with either one page or the list of a folder. wiki_page
 * gathers what the store knows of the path into an Around; a page found there wins, and a folder
 * is looked for only without one. A folder goes to folder_page, which reads the headings it shows.
 * A page's text comes from the wiki, is rendered, and is joined by its links, its evidence and, on
 * request, the reason why a search found it. The members of Query that begin with recall_ carry
 * that search from link to link.
 */
#include <fmt/format.h>

#include <algorithm>
#include <charconv>

#include "base/text.h"
#include "base/url.h"
#include "core/page_path.h"
#include "store/pages/evidence.h"
#include "store/pages/links.h"
#include "store/pages/listing.h"
#include "web/frame/links.h"
#include "web/frame/markdown.h"
#include "web/pages/pages.h"
#include "web/pages/score_table.h"
#include "wiki/links.h"
#include "wiki/page_reading.h"

namespace orvane::web {
namespace {

enum class FolderOrder { updated, title };
const record::Names& names_of(FolderOrder) {
  static const record::Names names("FolderOrder",
                                   {{FolderOrder::updated, "updated", {""}}, {FolderOrder::title, "title"}});
  return names;
}

// What the address may say besides the path. The page number and the limit of the search stay
// text, since page_number and add_explanation read them leniently: what is no number falls back to
// a default and doesn't fail the request.
struct Query {
  FolderOrder sort = FolderOrder::updated;  // of a folder, as the next one
  std::string page;
  // Counts origins, not parts of the list: 20 begins with the twenty-first.
  std::uint64_t evidence_offset = 0;
  // The search that led here.
  std::string recall_q;
  std::string recall_kind;
  std::string recall_tier;
  std::string recall_limit;
  std::string recall_global;
  std::string recall_explain;  // asks why that search found the page

  static const record::Table& table() {
    using Q = Query;
    static const auto table = record::Table::of<Q>(
        "Query", {record::defaulted<&Q::sort>("sort"), record::defaulted<&Q::page>("page"),
                  record::defaulted<&Q::evidence_offset>("evidence_offset"),
                  record::defaulted<&Q::recall_q>("recall_q"), record::defaulted<&Q::recall_kind>("recall_kind"),
                  record::defaulted<&Q::recall_tier>("recall_tier"),
                  record::defaulted<&Q::recall_limit>("recall_limit"),
                  record::defaulted<&Q::recall_global>("recall_global"),
                  record::defaulted<&Q::recall_explain>("recall_explain")});
    return table;
  }
};

// How many linked pages the store is asked for. linked_pages tells how many there are beyond them.
constexpr std::int64_t most_links = 10;
// The first is the size of one step through the origins. The second serves twice, as the limit of
// the store's read and as the cap on both directions taken together.
constexpr std::size_t evidence_per_page = 20, most_contradictions = 20;

// --- A folder ------------------------------------------------------------------------------------

std::size_t page_number(std::string_view text, std::size_t most) {
  // Stays 1 where from_chars can't read a number, as for an empty text, letters or a number too
  // large for the type. Digits before other characters do count, so "3x" is 3.
  std::size_t number = 1;
  std::from_chars(text.data(), text.data() + text.size(), number);
  // `most` must be at least 1, for clamp needs its bounds in order. With 3 pages, 0 becomes 1 and
  // 9 becomes 3.
  return std::clamp<std::size_t>(number, 1, most);
}

// `found` holds the paths of the folder's pages, the latest first. It must not be empty, or
// page_number would be given zero pages; wiki_page calls this only when there are some.
http::Response folder_page(const Visit& visit, const ResolvedScope& project, std::string_view path,
                           const std::vector<std::string>& found, const Query& query) {
  constexpr std::size_t per_page = 25;
  const std::string name = fmt::format("{}/", path);
  const bool is_by_title = query.sort == FolderOrder::title;
  // Rounds up: 60 found make (60 + 24) / 25 = 3 pages.
  const std::size_t pages = (found.size() + per_page - 1) / per_page;
  const std::size_t page = page_number(query.page, pages);
  // `last` is one past the end. Page 3 of 60 found runs from 50 to 60 and not to 75.
  const std::size_t first = (page - 1) * per_page, last = std::min(first + per_page, found.size());

  const std::vector<pages::Heading> shown = visit.site.store.read([&](db::Connection& db) {
    // By time the paths are in order already, so only those on show need their headings read.
    if (!is_by_title) return pages::headings(db, project.ids, std::span(found).subspan(first, last - first));
    // By title the order is known only once all the titles are, so the whole folder is read and
    // then cut down to the page.
    std::vector<pages::Heading> all = pages::headings(db, project.ids, visit.reader, name);
    // Case doesn't count, and equal titles keep the order in which the store gave them.
    std::ranges::stable_sort(all, {}, [](const pages::Heading& each) { return text::lower(each.title); });
    // The tail goes first, because erasing the head would shift the positions that `last` counts.
    // This read comes after the one that filled `found`, so there may be fewer headings than paths
    // by now; the min keeps both cuts within the vector.
    all.erase(all.begin() + static_cast<std::ptrdiff_t>(std::min(last, all.size())), all.end());
    all.erase(all.begin(), all.begin() + static_cast<std::ptrdiff_t>(std::min(first, all.size())));
    return all;
  });
  json::Array rows;
  for (const pages::Heading& heading : shown)
    rows.push_back({{"link", page_link(project.workspace, project.project, heading.path)},
                    {"title", heading.title},
                    {"kind", heading.kind},
                    {"path", heading.path},
                    {"updated", visit.time(heading.updated_at)}});
  const std::string here = page_link(project.workspace, project.project, path) + "/";
  // The first page gets an empty number, which page_number reads as 1 again.
  const auto link = [&](std::string_view sort, std::size_t number) {
    return with_query(here, {{"sort", std::string(sort)}, {"page", number > 1 ? fmt::to_string(number) : ""}});
  };
  // The links to the previous and the next page keep the order in use, while those that choose an
  // order start at page 1.
  const std::string_view sort = record::name(query.sort);
  return visit.show({.title = fmt::format("{} — {}", name, project.project),
                     .workspace = project.workspace,
                     .project = project.project},
                    "web/templates/folder.html",
                    {{"workspace", project.workspace},
                     {"project", project.project},
                     {"project_link", project_link(project.workspace, project.project)},
                     {"folder", name},
                     {"count", found.size()},
                     {"is_part", pages > 1},
                     {"first", first + 1},
                     {"last", last},
                     {"is_by_title", is_by_title},
                     {"by_time", link("updated", 1)},
                     {"by_title", link("title", 1)},
                     {"pages", std::move(rows)},
                     {"previous_link", page > 1 ? link(sort, page - 1) : ""},
                     {"next_link", page < pages ? link(sort, page + 1) : ""}});
}

// --- Its text ------------------------------------------------------------------------------------

RenderedMarkdown render(const pages::Detail& page, std::string_view title, std::string_view body,
                        std::string_view here) {
  // Wiki links get page addresses before the Markdown is rendered. A workspace or project that a
  // target leaves out is taken from this page.
  const std::string linked = address_wiki_links(body, [&](const PageLink& target) {
    return std::optional(page_link(target.workspace.value_or(page.workspace), target.project.value_or(page.project),
                                   target.path));
  });
  // Must match how page_link's addresses begin. Otherwise those just written would be taken below
  // for paths relative to this page.
  const std::string pages_of_projects = "w/";
  return render_markdown(without_title(linked, title), here,
                         [&](std::string_view destination) -> std::optional<std::string> {
                           // Those of wiki links are addresses already.
                           if (destination.starts_with(pages_of_projects)) return std::string(destination);
                           // Other destinations are resolved against this page's path. Where no
                           // path comes out, the callback gives no address.
                           const auto path = markdown_link_path(destination, page.path);
                           if (!path) return std::nullopt;
                           // Without a '#', find gives npos, which min turns into the size, so
                           // that substr gives an empty text and doesn't throw. Of
                           // "setup.md#install", "#install" is put after the page's address.
                           const std::size_t anchor = std::min(destination.find('#'), destination.size());
                           return page_link(page.workspace, page.project, *path).append(destination.substr(anchor));
                         });
}

// --- What it rests on ----------------------------------------------------------------------------

json::Object linked_pages(const links::LinkedPages& linked, const pages::Detail& page) {
  json::Array items;
  for (const links::LinkedPage& other : linked.pages) {
    // Both names must match for a page to be near. Only the others have their place named.
    const bool is_near = other.workspace == page.workspace && other.project == page.project;
    items.push_back({{"link", page_link(other.workspace, other.project, other.path)},
                     {"title", other.title},
                     {"place", is_near ? "" : fmt::format("{}/{}", other.workspace, other.project)}});
  }
  // `total` also counts what the limit of the read left out: of 14 links with 10 read, 4 more
  // remain.
  return {{"pages", std::move(items)}, {"more", linked.total - static_cast<std::int64_t>(linked.pages.size())}};
}

// Joins both directions into one list, where is_ours tells the links that start at this page from
// those that lead to it.
json::Array contradictions(const links::Neighbours& contradicting) {
  json::Array items;
  // Both calls fill the same list, so the cap holds for the two together: 15 links and 8 backlinks
  // give rows for 15 and 5.
  const auto add = [&](const links::LinkedPages& linked, bool is_ours) {
    for (const links::LinkedPage& other : linked.pages)
      if (items.size() < most_contradictions)
        items.push_back({{"link", page_link(other.workspace, other.project, other.path)},
                         {"label", fmt::format("{}/{} · {}", other.workspace, other.project, other.title)},
                         {"is_ours", is_ours}});
  };
  add(contradicting.links, true);
  add(contradicting.backlinks, false);
  return items;
}

json::Array evidence(const Visit& visit, std::span<const page_evidence::Origin> origins, const pages::Detail& page) {
  json::Array items;
  for (const page_evidence::Origin& origin : origins) {
    // An observation gives the label even where there is a session too, but the row's link depends
    // on the session alone. An origin with neither gets a text of its own.
    const std::string label = origin.observation ? visit.text("web-page-observation", {{"id", text::replace_all(origin.observation->text(), "-", "")}})
                              : origin.session   ? visit.text("web-page-session", {{"id", origin.session->text()}})
                                                 : visit.text("web-page-no-source");
    items.push_back(
        {{"kind", record::name(origin.kind)},
         {"at", rfc3339(origin.created_at)},
         {"link", origin.session ? session_link(page.workspace, page.project, origin.session->text()) : ""},
         {"label", label}});
  }
  return items;
}

// Leaves out recall_explain, so that stepping through the evidence doesn't run the search again.
QueryMembers recall_members(const Query& query) {
  return {{"recall_q", query.recall_q},
          {"recall_kind", query.recall_kind},
          {"recall_tier", query.recall_tier},
          {"recall_limit", query.recall_limit},
          {"recall_global", query.recall_global}};
}

// Leads back to the search with the same question, under the names that its address uses. Unless
// the search was global, this page's workspace and project are filled in, since the recall_
// members don't carry them.
std::string search_link(const Query& query, const pages::Detail& page) {
  const bool is_global = query.recall_global == "1";
  return with_query("search", {{"q", std::string(text::trim(query.recall_q))},
                               {"explain", "1"},
                               {"limit", query.recall_limit},
                               {"workspace", is_global ? "" : page.workspace},
                               {"project", is_global ? "" : page.project},
                               {"kind", query.recall_kind},
                               {"tier", query.recall_tier}});
}

// What the read in wiki_page yields. With a page, `below` stays empty; without one, only `below`
// may be filled. Where both are missing, the answer is NotFound.
struct Around {
  std::optional<pages::Detail> page;
  std::vector<std::string> below;  // where it is a folder: the pages in it, the latest first
  // Both are about the same page, but the second is limited to Relation::contradicts and has a
  // larger limit.
  links::Neighbours neighbours, contradicting;
  // Read without a limit; add_evidence cuts out the part on show.
  std::vector<page_evidence::Origin> origins;
};

// Needs around.page to be set. Besides the evidence, it adds the contradictions and the links that
// have to do with the search.
void add_evidence(json::Object& values, const Visit& visit, const Around& around, const Query& query,
                  const std::string& here) {
  const pages::Detail& page = *around.page;
  const auto total = around.origins.size();
  // An offset past the end becomes the total, which makes the span empty and keeps it in bounds.
  // With 45 origins, offset 40 shows the last 5.
  const auto first = std::min<std::size_t>(query.evidence_offset, total);
  const auto shown = std::span(around.origins).subspan(first, std::min(evidence_per_page, total - first));
  const auto link = [&](std::size_t offset) {
    // The search goes along, so that it isn't lost on the way through the evidence.
    QueryMembers members = recall_members(query);
    members.emplace_back("evidence_offset", fmt::to_string(offset));
    return with_query(here, members);
  };
  values["evidence"] = evidence(visit, shown, page);
  values["evidence_total"] = total;
  // The inner min keeps the unsigned subtraction from wrapping: a step back from 40 ends at 20,
  // and one from 10 at 0.
  values["newer_evidence"] = first > 0 ? link(first - std::min(first, evidence_per_page)) : "";
  // Empty on the last part: with 45 origins, 20 leads on to 40, and 40 leads nowhere.
  values["older_evidence"] = first + evidence_per_page < total ? link(first + evidence_per_page) : "";
  values["contradictions"] = contradictions(around.contradicting);
  // May exceed the number of rows, which stop at most_contradictions.
  values["contradiction_total"] = around.contradicting.links.total + around.contradicting.backlinks.total;
  values["recall_query"] = text::trim(query.recall_q);
  values["search_link"] = search_link(query, page);
  QueryMembers members = recall_members(query);
  members.emplace_back("evidence_offset", fmt::to_string(query.evidence_offset));
  // This member is what makes wiki_page call add_explanation.
  members.emplace_back("recall_explain", "1");
  values["explain_link"] = with_query(here, members);
}

// Asks the search that led here once more, and so perhaps paid models: only when somebody wants to know.
void add_explanation(json::Object& values, const Visit& visit, const pages::Detail& page, const Query& query) {
  // Stays 20 where the text is no number. The clamp then makes 1 of 0 and 100 of 500.
  std::size_t limit = 20;
  std::from_chars(query.recall_limit.data(), query.recall_limit.data() + query.recall_limit.size(), limit);
  limit = std::clamp<std::size_t>(limit, 1, 100);
  PageQuery wanted{.text = std::string(text::trim(query.recall_q)),
                   .limit = static_cast<std::int64_t>(limit),
                   .explains = true};
  // An empty kind or tier sets no filter, rather than one that asks for an empty name.
  if (!query.recall_kind.empty()) wanted.filter.kind = query.recall_kind;
  if (!query.recall_tier.empty()) wanted.filter.tier = text::ascii_lower(query.recall_tier);
  const bool is_global = query.recall_global == "1";
  // A global search goes through the store alone. Otherwise the ranker searches, and only in this
  // page's scope.
  const std::vector<PageHit> hits =
      is_global ? visit.site.store
                      .read([&](db::Connection& db) {
                        return page_search::everywhere(db, wanted, visit.reader, visit.site.config);
                      })
                      .hits
                : visit.site.ranker.search({page.scope}, wanted, visit.reader, visit.request.gone).hits;
  const auto hit = std::ranges::find(hits, page.id, &PageHit::id);
  // Counted from 1, and of use only once `hit` is known not to be the end.
  const std::int64_t position = hit - hits.begin() + 1;
  if (hit == hits.end()) {
    values["explanation"] = visit.text("web-page-not-found-again");
  } else if (is_global) {
    values["explanation"] = visit.text("web-page-found-by-words", {{"position", position}});
  } else {
    values["explanation"] = visit.text("web-page-found-again");
    // Only a hit of the ranker gets the table of scores; a global one is told by its position
    // alone.
    values["score"] = score_table(visit, *hit, static_cast<std::size_t>(position));
  }
}

}  // namespace

http::Response wiki_page(const Visit& visit) {
  const auto query = visit.query<Query>();
  const std::string_view path = visit.request.parameter("path");
  std::optional<ResolvedScope> project;
  // `project` is set in here but lives outside, as the folder's list and the reading of the text
  // need it afterwards.
  const Around around = visit.site.store.read([&](db::Connection& db) {
    project = visit.project(db);
    Around found;
    found.page = pages::detail(db, project->ids, path, visit.reader);
    if (!found.page) {
      // Drops the slashes at the end. For a path of nothing but slashes, find_last_not_of gives
      // npos, and adding 1 makes that 0, so the folder is empty and nothing is listed.
      const std::string_view folder = path.substr(0, path.find_last_not_of('/') + 1);
      // The slash at the end of the prefix keeps the folder "guide" from taking in "guides/setup".
      if (const std::string prefix = fmt::format("{}/", folder); !folder.empty()) {
        found.below = pages::paths(db, project->ids, visit.reader);
        std::erase_if(found.below, [&](const std::string& page) { return !page.starts_with(prefix); });
      }
      return found;
    }
    found.neighbours = links::neighbours(db, project->ids, path, visit.reader, most_links);
    found.contradicting =
        links::neighbours(db, project->ids, path, visit.reader, most_contradictions, Relation::contradicts);
    found.origins = page_evidence::of_page(db, project->ids, path, visit.reader.sessions);
    return found;
  });
  if (!around.below.empty())
    return folder_page(visit, *project, path.substr(0, path.find_last_not_of('/') + 1), around.below, query);
  // The text is read from the wiki after the store's read has ended. Where it is missing, the page
  // counts as not found even though the store has an entry for it.
  const auto text = around.page ? wiki::read_page(visit.site.wiki, {project->ids, std::string(path)}) : std::nullopt;
  if (!text) throw NotFound();

  const pages::Detail& page = *around.page;
  const std::string here = page_link(page.workspace, page.project, page.path);
  const RenderedMarkdown body = render(page, text->title, text->body, here);
  json::Object values = {{"workspace", page.workspace},
                         {"project", page.project},
                         {"project_link", project_link(page.workspace, page.project)},
                         {"path", page.path},
                         {"title", page.title},
                         {"tier", record::name(page.tier)},
                         {"kind", page.kind},
                         {"is_pinned", page.pinned},
                         {"is_expired", text->is_expired},
                         {"updated", visit.time(page.updated_at)},
                         {"created", visit.time(page.created_at)},
                         {"history_link", history_link(page.workspace, page.project, page.path)},
                         {"version", page.id.text()},
                         {"expires", page.expires_at ? rfc3339(*page.expires_at) : ""},
                         {"body", body.html},
                         {"contents", body.contents(here)},
                         {"cites", linked_pages(around.neighbours.links, page)},
                         {"cited_by", linked_pages(around.neighbours.backlinks, page)}};
  // Where the superseded path is the page's own, a link would only lead back here, so none is
  // given.
  if (page.supersedes_path && *page.supersedes_path != page.path) {
    values["supersedes"] = *page.supersedes_path;
    values["supersedes_link"] = page_link(page.workspace, page.project, *page.supersedes_path);
  }
  if (page.author)
    values["author"] = {{"username", page.author->username},
                        {"name", page.author->name.value_or("")},
                        {"email", page.author->email.value_or("")}};
  add_evidence(values, visit, around, query, here);
  // Takes both the request and a question to repeat; a blank one starts no search.
  if (query.recall_explain == "1" && !text::is_blank(query.recall_q)) add_explanation(values, visit, page, query);
  // Comes after the text was found, so neither a folder nor a missing page gets here.
  visit.has_read(page.id);
  return visit.show({.title = page.title, .workspace = page.workspace, .project = page.project},
                    "web/templates/page.html", std::move(values));
}

}  // namespace orvane::web
