/*
 * Builds the texts that a model reads beside a session's observations, and shares one byte budget
 * among them. review_context gives fixed fractions of the budget to the recent pages, the
 * patchable pages, the earlier rejections and the session page, and then measures what they really
 * took to find the room left for observations. Most cuts leave a marker in the text, and several
 * also leave a note for the caller. A session page first loses its machine-written list of events,
 * so that its share goes to what was written about them.
 */
#include "knowledge/reviews/context.h"

#include <algorithm>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/text.h"
#include "base/time.h"
#include "core/clip.h"
#include "core/code_fence.h"

namespace orvane::knowledge {
namespace {

constexpr std::string_view none = "(none)";

// A text within its limit, and whether something was lost on the way, which callers need for their
// notes.
struct Cut {
  std::string text;
  bool is_cut;
};
// The marker gets a line of its own behind the limit.
Cut cut_with_line(std::string_view text, std::size_t limit, std::string_view marker) {
  if (text.size() <= limit) return {std::string(text), false};
  // The result is longer than the limit by the marker and one line break, so callers that must
  // keep to a budget have to measure it.
  return {fmt::format("{}\n{}", text::first_bytes(text, limit), marker), true};
}

std::string session_section(const std::optional<pages::Page>& page, std::size_t budget,
                            std::vector<std::string>& notes) {
  constexpr std::size_t most = 32'000;
  if (!page) return "(none; relying on sampled observations)";
  // A third of the budget, but no more than `most`: 60'000 gives 20'000, and 120'000 gives 32'000
  // instead of 40'000. This limits the body; the title and the other lines come on top.
  const std::size_t room = std::min(budget / 3, most);
  if (room == 0) {
    notes.push_back("session page exists but input budget left no room for it");
    return "(omitted by input budget)";
  }
  // The index goes before the cut. The other way round, a long index could use up the room, or be
  // cut in the middle of a line and no longer be recognised.
  const auto [body, is_cut] =
      cut_with_line(without_observation_index(page->body), room, "[session page truncated]");
  if (is_cut)
    notes.push_back(fmt::format("session page body truncated to {} chars before review", room));
  return fmt::format("title: {}\ntier: {}\npinned: {}\nbody:\n{}\n", page->title,
                     record::name(page->tier), page->pinned, body);
}

// Takes no budget and cuts nothing; review_context subtracts its full size from the room for
// observations. Without pages it is empty and not "(none)", so the opening isn't told for nothing.
std::string global_section(const std::vector<pages::Heading>& pages) {
  constexpr std::string_view opening =
      "Standing cross-project pages in the reserved _global scope, listed read-only for duplicate "
      "avoidance. They already apply to this project: never propose a project page that restates "
      "one, and full-page proposals must not reuse these paths or titles:\n";
  return pages.empty() ? "" : fmt::format("{}{}\n", opening, page_list(pages));
}

// The lines of an index of events, and what was in them.
struct IndexScan {
  // Counts the entries seen and also those that an omission line says were left out.
  std::uint64_t events = 0;
  // In the order of the lines; the times themselves are not compared.
  std::string first, last;  // when they were

  // False for a line that somebody else wrote.
  bool take(std::string_view line) {
    // Two forms of entry, each with its time in a group of its own: "- `edit` @ 2024-05-01T10:00"
    // fills the first, "- 2024-05-01T10:00 [edit]" the second. The group that took no part comes
    // back empty.
    static const RE2 entry(
        R"(- (?:`[^`]*[^`\s][^`]*` @ (\d{4}-\d\d-\d\d\S*)|(\d{4}-\d\d-\d\d\S*)\s+\[.*\S.*\]).*)");
    static const RE2 omission(R"(_\.\.\. (\d+) .*raw observations omitted.*_)");
    std::string by_kind, by_date;
    std::uint64_t omitted = 0;
    if (text::is_blank(line)) return true;
    // "_... 40 more raw observations omitted_" adds 40 but no time. A number too large for 64 bits
    // doesn't match, so the line then counts as somebody else's.
    if (RE2::FullMatch(text::trim(line), omission, &omitted)) {
      events += omitted;
      return true;
    }
    if (!RE2::FullMatch(text::trim(line), entry, &by_kind, &by_date)) return false;
    ++events;
    last = by_kind.empty() ? by_date : by_kind;
    if (first.empty()) first = last;
    return true;
  }

  std::string text() const {
    // A single time is told once and not as a range from itself to itself.
    const std::string range =
        first == last ? fmt::format(" ({})", first) : fmt::format(" ({} .. {})", first, last);
    return fmt::format(
        "[Machine-generated observation index compacted for review: {} entries{}; substantive "
        "observations are projected separately below.]\n",
        events, range);
  }
};

// Both spellings are taken, and the closing underscore is required, so a sentence that merely
// starts alike is not a footer.
bool is_footer(std::string_view line) {
  line = text::trim(line);
  return line.ends_with('_') &&
         (line.starts_with("_Synthesised by orvane") || line.starts_with("_Synthesized by orvane"));
}

}  // namespace

std::string cut_with_marker(std::string_view text, std::size_t limit, std::string_view marker) {
  if (text.size() <= limit) return std::string(text);
  // Makes room for the marker first: with a limit of 256 and a marker of 12 bytes, 244 bytes of
  // the text stay.
  const std::string cut =
      fmt::format("{}{}", text::first_bytes(text, left_of(limit, marker.size())), marker);
  // Matters where the marker alone is longer than the limit; then the marker is cut as well.
  return std::string(text::first_bytes(cut, limit));
}

std::string page_list(const std::vector<pages::Heading>& pages) {
  std::string list;
  for (const pages::Heading& page : pages)
    list += fmt::format("- {} | {} | {} | updated {}\n", page.path, page.title, page.kind,
                        rfc3339(page.updated_at));
  return list.empty() ? std::string(none) : list;
}

std::string recent_pages_section(const std::vector<pages::Heading>& pages, std::size_t budget,
                                 std::vector<std::string>& notes) {
  const std::string list = page_list(pages);
  // The same test as in cut_with_marker, so there is a note exactly when the list was cut.
  if (list.size() > budget) notes.push_back("recent page context truncated by input budget");
  return cut_with_marker(list, budget, " [recent context truncated by input budget]");
}

namespace {

// Without its digest a section can't be replaced: whoever has seen `shown` bytes of the page would
// lose the rest of it.
std::string patchable_header(const PatchTarget& target, std::size_t shown) {
  std::string header = fmt::format("path: {}\ntitle: {}\nkind: {}\nbody_sha256: {}\nanchors:\n",
                                   target.path, target.title, target.kind, target.body_sha256);
  // With 2000 bytes shown, a section that ends at 900 gets its digest and one that ends at 2500
  // gets "(none)". A section includes those below it, so a title's section can lack a digest while
  // smaller ones within it have theirs.
  for (const PageSection& part : sections_of(target.body))
    header += fmt::format("- {} | section_sha256: {}\n", part.heading,
                          part.end <= shown ? part.sha256(target.body) : std::string(none));
  return header;
}

}  // namespace

// Adds the pages in their order, whole where there is room and otherwise as a header without a
// body. The paths returned are those that stand in the text in either form.
PatchableSection patchable_section(const std::vector<PatchTarget>& targets,
                                   std::size_t longest_body, std::size_t budget,
                                   std::vector<std::string>& notes) {
  PatchableSection section;
  for (const PatchTarget& target : targets) {
    const auto [body, is_cut] =
        cut_with_line(target.body, longest_body, "[patchable target body truncated]");
    const std::string whole = fmt::format("{}body:\n```markdown\n{}\n```\n\n",
                                          patchable_header(target, longest_body), body);
    // With 0 bytes shown no section gets a digest, since the model sees none of the body.
    const std::string brief = fmt::format("{}body: (omitted by patchable context budget)\n\n",
                                          patchable_header(target, 0));
    const std::size_t room = left_of(budget, section.text.size());
    // Both are tested because the brief form isn't always the shorter one: a body of a few bytes
    // takes less room than the words that say it was left out. The first page that fits in neither
    // form ends the list, even if a later one would fit.
    if (brief.size() > room && whole.size() > room) {
      notes.push_back("patchable target context truncated by input budget");
      break;
    }
    if (is_cut)
      notes.push_back(fmt::format("patchable target {} body truncated to {} chars before review",
                                  target.path, longest_body));
    if (whole.size() > room)
      notes.push_back(
          fmt::format("patchable target {} body omitted by patchable context budget", target.path));
    section.text += whole.size() > room ? brief : whole;
    section.paths.insert(target.path);
  }
  if (section.text.empty()) section.text = none;
  return section;
}

std::string rejections_section(const std::vector<rejections::Rejection>& rejections,
                               std::size_t budget) {
  constexpr std::size_t most = 12'000;
  budget = std::min(budget, most);
  // Limits by field keep one long summary from taking the room of the other rejections: the field
  // texts of an entry come to 2688 bytes at most.
  const auto field = [](const std::optional<std::string>& text, std::size_t limit = 256) {
    return cut_with_marker(text.value_or(std::string(none)), limit, " [truncated]");
  };
  std::string section;
  for (const rejections::Rejection& past : rejections) {
    const std::string entry = fmt::format(
        "{}- path: {}; kind: {}; op: {}; edit_mode: {}; reason: {}; fingerprint: {}; summary: {}",
        section.empty() ? "" : "\n", field(past.target_path), field(past.kind),
        field(past.operation), field(past.edit_mode), field(past.reason, 512),
        field(past.fingerprint, 128), field(past.summary, 1024));
    const std::size_t room = left_of(budget, section.size());
    section += cut_with_marker(entry, room, " [rejection context truncated]");
    // An entry that reaches the room has used it up, whether it fitted exactly or was cut, so
    // nothing can follow.
    if (entry.size() >= room) break;
  }
  return section.empty() ? std::string(none) : section;
}

// Finds the section, checks every line in it, and puts one summary in its place. A line that is no
// entry, omission, footer or blank gives back the whole body unchanged.
std::string without_observation_index(std::string_view body) {
  const std::vector<std::string_view> lines = text::split(body, '\n');
  CodeFence fence;
  // The number of lines stands for "not found". Without a heading the scan below has nothing to
  // read, counts no events, and the body comes back as it was.
  std::size_t heading = lines.size(), end = lines.size();
  for (std::size_t i = 0; i < lines.size() && end == lines.size(); ++i) {
    // The fence remembers whether it is open, so it has to see the lines in order. A heading
    // inside a code block neither starts nor ends the section.
    if (fence.is_code(lines[i])) continue;
    if (heading == lines.size())
      heading = text::trim(lines[i]) == "## Raw observations" ? i : heading;
    else if (lines[i].starts_with("# ") || lines[i].starts_with("## "))
      end = i;
  }
  IndexScan index;
  std::string_view footer;
  for (std::size_t i = heading + 1; i < end; ++i) {
    // One footer is kept. A second goes to the scan, which doesn't know it, and so the page stays
    // as it is.
    if (footer.empty() && is_footer(lines[i]))
      footer = lines[i];
    else if (!index.take(lines[i]))
      return std::string(body);
  }
  if (index.events == 0) return std::string(body);
  std::string result;
  for (std::size_t i = 0; i <= heading; ++i) result.append(lines[i]).append("\n");
  result.append("\n").append(index.text());
  if (!footer.empty()) result.append("\n").append(footer).append("\n");
  // The line break goes before each line here, which sets the next heading apart from the summary
  // and gives back the body's own ending.
  for (std::size_t i = end; i < lines.size(); ++i) result.append("\n").append(lines[i]);
  return result;
}

// With a budget of 48'000 the shares are 6000 for recent pages, 12'000 for patchable ones, 6000
// for rejections and 16'000 for the session's body. If all are used and there are no global pages,
// about 8000 are left, and 4000 of these are held back.
ReviewContext review_context(const ReviewMaterial& material,
                             const std::optional<pages::Page>& session_page, std::size_t budget,
                             const AutoImproveSettings& settings) {
  constexpr std::size_t reserved = 4000;
  ReviewContext context;
  context.recent_pages = recent_pages_section(material.pages, budget / 8, context.notes);
  context.global_pages = global_section(material.global_pages);
  PatchableSection patchable = patchable_section(
      material.patchable, settings.max_patchable_body_chars, budget / 4, context.notes);
  context.patchable_targets = std::move(patchable.text);
  context.patchable_paths = std::move(patchable.paths);
  context.rejections = rejections_section(material.rejections, budget / 8);
  context.session_page = session_section(session_page, budget, context.notes);
  // Measured on the finished texts and not on the shares: unused room goes to the observations,
  // and what the global pages or the session's title take is counted.
  context.observation_room =
      left_of(budget, context.recent_pages.size() + context.global_pages.size() +
                          context.patchable_targets.size() + context.rejections.size() +
                          context.session_page.size() + reserved);
  // Without a session page the observations are all there is to tell of the session, so more of
  // them may be told.
  context.most_observations = session_page ? 48 : 72;
  return context;
}

}  // namespace orvane::knowledge
