// Reading and writing a page file of 8 KB.
#include <benchmark/benchmark.h>

#include "core/okf.h"
#include "wiki/frontmatter.h"
#include "wiki/links.h"

namespace orvane {
namespace {

// The body holds both kinds of links, Markdown and wiki, and the frontmatter has a relation, so
// find_links meets all three. Two lines are added at a time until there are 7,500 bytes; the
// frontmatter brings the file near 8 KB.
ParsedPage make_page() {
  ParsedPage page;
  page.frontmatter =
      json::parse(R"({"title":"Token cache","kind":"decision","tags":["auth","cache"],
      "summary":"We keep tokens for an hour and renew them before they end.","tier":"semantic",
      "session_id":"0192f3c4-0000-7000-8000-00000000abcd","agent":"claude-code","pinned":true,
      "relations":{"fixes":["gotchas/expired-tokens.md"]},"expires_at":"2026-01-01"})");
  okf::complete(page.frontmatter, "decisions/cache.md");
  while (page.body.size() < 7500)
    page.body +=
        "Tokens are kept for [an hour](../notes/plan.md), see [[notes/auth|auth]] and `code`.\n"
        "A second line of plain text without any link in it, as most lines of real pages are.\n\n";
  return page;
}

void parse(benchmark::State& state) {
  // The input is what render_page writes, so this measures files in the form of the program
  // itself, not ones laid out by hand.
  const std::string file = render_page(make_page());
  for (auto _ : state) benchmark::DoNotOptimize(parse_page(file));
}
BENCHMARK(parse);

void render(benchmark::State& state) {
  const ParsedPage page = make_page();
  for (auto _ : state) benchmark::DoNotOptimize(render_page(page));
}
BENCHMARK(render);

void render_over_what_somebody_wrote(benchmark::State& state) {
  ParsedPage page = make_page();
  const std::string file = render_page(page);
  // Changed after the file was rendered, so the old text and the page differ in one field, and
  // render_page has to bring the two together.
  page.frontmatter.get_object()["summary"] = "Tokens live for an hour.";
  for (auto _ : state) benchmark::DoNotOptimize(render_page(page, file));
}
BENCHMARK(render_over_what_somebody_wrote);

// The path of the page goes along because a link such as ../notes/plan.md has a meaning only from
// there: seen from decisions/cache.md it is notes/plan.md.
void find_links(benchmark::State& state) {
  const ParsedPage page = make_page();
  for (auto _ : state)
    benchmark::DoNotOptimize(page_links(page.frontmatter, page.body, "decisions/cache.md"));
}
BENCHMARK(find_links);

}  // namespace
}  // namespace orvane
