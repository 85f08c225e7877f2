/*
 * Makes a storable page of what a model answered about a session. `page_write` leads: it cleans
 * the title, then the tags, then sets the title apart from those of other pages, and only then
 * builds the frontmatter, which reads the results of these steps. The summary is checked last,
 * against the final title. The two tables at the end tie the members to their JSON names and
 * describe them in words.
 */
#include "knowledge/sessions/compiled_page.h"

#include "base/log.h"
#include "base/text.h"
#include "core/page_path.h"
#include "store/pages/listing.h"

namespace orvane::knowledge {
namespace {

constexpr log::Target log_consolidator{"orvane_consolidate::consolidator"};

// Small models repeat themselves without end.
constexpr std::size_t longest_title = 200, longest_summary = 500, longest_tag = 100, most_tags = 10;

// Expects a title and tags that `page_write` has already cleaned; the summary it checks itself.
// Tags and summary have no key at all when nothing usable is left of them.
json::Value frontmatter_of(const sessions::Session& session, const CompiledPage& page) {
  json::Object frontmatter = {{"title", page.title},
                              {"tier", record::name(Tier::episodic)},
                              {"session_id", session.id.text()},
                              {"agent", record::name(session.agent)}};
  if (!page.tags.empty()) frontmatter["tags"] = record::to_json(page.tags);
  if (auto summary = usable_summary(page.summary, page.title))
    frontmatter["summary"] = *std::move(summary);
  frontmatter["relations"] = record::to_json(page.relations);
  frontmatter["consolidated"] = true;
  return frontmatter;
}

}  // namespace

void make_title_unique(db::Connection& db, const sessions::Session& session, std::string& title,
                       std::string& body) {
  // The title comes back unchanged when there is nothing to tell apart, and then the body is not
  // touched either.
  std::string own = pages::session_title(db, session.scope, session.id, title);
  if (own == title) return;
  log_consolidator.warn("session page title collided with an existing page; disambiguated",
                        {{"session", session.id.text()}, {"old", title}, {"new", own}});
  // The heading is replaced only if it is the whole first line. With the title "Cache", a body
  // that starts with "# Cache" and a line break gets the new heading, while "# Cache layers" stays
  // as it is.
  const std::string heading = "# " + title;
  if (body == heading || body.starts_with(heading + "\n"))
    body.replace(0, heading.size(), "# " + own);
  // Comes last, because the log entry and the search for the heading need the old title.
  title = std::move(own);
}

std::string usable_title(std::string_view title) {
  // White space is collapsed before the cut, so that runs of it do not use up the 200 characters.
  return text::shortened_to_characters(text::collapse_white_space(title), longest_title);
}

std::optional<std::string> usable_summary(const std::optional<std::string>& summary,
                                          std::string_view title) {
  const std::string_view line = summary ? text::trim(*summary) : "";
  // The text is trimmed by now, so a line break at its end does no harm; one inside means more
  // than one line.
  if (line.empty() || line.find('\n') != line.npos || line == text::trim(title))
    return std::nullopt;
  // List marks count only with their space: "-5 degrees" passes and "- five degrees" does not. "#"
  // needs none, so "#12 is fixed" is refused too. Such a summary is dropped whole, not stripped of
  // its mark.
  for (const char* mark : {"#", "---", "___", "***", "- ", "* ", "+ "})
    if (line.starts_with(mark)) return std::nullopt;
  return text::shortened_to_characters(line, longest_summary);
}

std::vector<std::string> usable_tags(std::vector<std::string> tags) {
  // The size is in bytes, so a tag in a script with several bytes to a character reaches the limit
  // sooner. A tag that is too long is dropped, since a piece of one would be another tag.
  std::erase_if(tags, [](std::string_view tag) {
    return text::is_blank(tag) || tag.size() > longest_tag || tag.find('\n') != tag.npos;
  });
  // Counted after the unusable ones are gone: of twelve tags with three bad ones all nine others
  // stay.
  if (tags.size() > most_tags) tags.resize(most_tags);
  return tags;
}

PageWrite page_write(db::Connection& db, const sessions::Session& session, CompiledPage page) {
  page.title = usable_title(page.title);
  page.tags = usable_tags(std::move(page.tags));
  make_title_unique(db, session, page.title, page.body_markdown);
  // The members are initialized in the order in which they stand. The body is moved out before
  // `frontmatter_of` reads the page, which works because that function does not look at the body;
  // the title it does read, so the title is copied.
  return {.scope = session.scope,
          .path = page_path::of_session(session.id),
          .body = std::move(page.body_markdown),
          .title = page.title,
          .frontmatter = frontmatter_of(session, page),
          .tier = Tier::episodic,
          .keeps_properties = true,
          .trust = TrustClass::model_generated};
}

const record::Table& Relations::table() {
  using R = Relations;
  // Built at the first call and kept until the program ends, so the reference stays good; the
  // language lets only one thread build it.
  static const auto table =
      record::Table::of<R>("Relations",
                           {
                               record::defaulted<&R::causes>("causes").left_out().says(
                                   "Wiki paths this page describes a cause of."),
                               record::defaulted<&R::fixes>("fixes").left_out().says(
                                   "Wiki paths whose described problem this page fixes."),
                               record::defaulted<&R::contradicts>("contradicts")
                                   .left_out()
                                   .says("Wiki paths this page contradicts."),
                           })
          .says(
              "Typed edges to existing wiki pages. Declare only relations supported by the "
              "session's evidence; empty arrays are the normal case.");
  return table;
}

const record::Table& CompiledPage::table() {
  using P = CompiledPage;
  static const auto table =
      record::Table::of<P>(
          "ConsolidatedPage",
          {
              record::required<&P::title>("title").says(
                  "Page title; rendered as the first H1 by the wiki layer."),
              record::required<&P::body_markdown>("body_markdown")
                  .says("Markdown body (no frontmatter; the wiki layer adds that)."),
              record::defaulted<&P::tags>("tags").says(
                  "Up to ~5 short tags surfaced into the page's frontmatter."),
              record::optional<&P::summary>("summary").says(
                  "One line of plain prose saying what this page covers, shown beside the\n"
                  "title in retrieval listings."),
              record::defaulted<&P::relations>("relations")
                  .says("Typed edges to existing pages. One field per closed-vocabulary relation\n"
                        "kind; values are wiki paths of the target pages. Only declare a relation\n"
                        "when the session's evidence states it plainly — all-empty is the normal "
                        "case."),
          })
          .says("What one session becomes: a page of the wiki.");
  return table;
}

}  // namespace orvane::knowledge
