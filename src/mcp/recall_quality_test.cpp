// Asks memory_query what agents ask, of a small wiki that looks like those of real projects, and
// counts how often the page with the answer comes first.
#include <algorithm>
#include <fmt/format.h>
#include <fstream>
#include <gtest/gtest.h>

#include "base/files.h"
#include "base/test_data.h"
#include "base/text.h"
#include "core/excerpt.h"
#include "mcp/test_server.h"
#include "store/pages/pages.h"
#include "wiki/frontmatter.h"
#include "wiki/links.h"

namespace orvane::mcp {
namespace {

const auto fixtures = test_data("");

// "a | b"
using Question = std::pair<std::string, std::string>;
// Splits at the first bar, so further ones stay in the second half: "a.md | x | y" gives "a.md"
// and "x | y". Lines that begin with '#' or have no bar are left out, and a file that cannot be
// opened gives no pairs at all.
std::vector<Question> pairs(const std::filesystem::path& file) {
  std::vector<Question> pairs;
  std::ifstream lines(file);
  for (std::string line; std::getline(lines, line);) {
    const std::size_t bar = line.find('|');
    if (line.starts_with('#') || bar == line.npos) continue;
    pairs.emplace_back(text::trim(line.substr(0, bar)), text::trim(line.substr(bar + 1)));
  }
  return pairs;
}

struct RecallQualityTest : testing::Test, TestServer {
  void write_pages() {
    std::vector<std::filesystem::path> files;
    for (const auto& entry : std::filesystem::recursive_directory_iterator(fixtures / "wiki"))
      if (entry.is_regular_file()) files.push_back(entry.path());
    // A directory iterator promises no order. Sorted, the pages are written in the same order in
    // each run.
    std::ranges::sort(files);
    store.write("fill", [&](db::Connection& db) {
      for (const auto& file : files) {
        // Relative to the wiki's folder and with forward slashes on each platform, since the
        // questions name their pages this way.
        const std::string path = file.lexically_relative(fixtures / "wiki").generic_string();
        ParsedPage page = parse_page(files::read(file));
        const auto links = page_links(page.frontmatter, page.body, path);
        if (page.frontmatter.is_null()) page.frontmatter = json::Object();
        const std::string title = page_title(page.frontmatter, page.body, path);
        pages::write(db, {project, path, title, page.body, page.frontmatter, links});
      }
    });
  }
  void write_observations() {
    store.write("fill", [&](db::Connection& db) {
      for (const auto& [session, body] : pairs(fixtures / "wiki_observations.txt")) {
        // Several lines may name the same session. Its row is written for the first of them and
        // ignored for the others, while each line adds an observation.
        db.run(
            "INSERT OR IGNORE INTO sessions (id, workspace_id, project_id, agent_kind, started_at)"
            " VALUES (uuid(?1), ?2, ?3, 'other', 0)",
            session, project.workspace, project.project);
        db.run(
            "INSERT INTO observations (id, session_id, workspace_id, project_id, kind, title, body,"
            " created_at) VALUES (?1, uuid(?2), ?3, ?4, 'user-prompt', 'Prompt', ?5, 0)",
            Uuid::generate(), session, project.workspace, project.project, body);
      }
    });
  }
};

TEST_F(RecallQualityTest, ThePageWithTheAnswerComesFirst) {
  write_pages();
  write_observations();
  const auto questions = pairs(fixtures / "wiki_questions.txt");
  int first = 0;
  int among_five = 0;
  std::string report;
  for (const auto& [path, question] : questions) {
    const json::Value answer = call("memory_query", {{"query", question}, {"explain", true}});
    const json::Array& hits = answer.at("hits").as_array();
    // Here "-" stands for a question that no page answers: the right answer is no hits, and it
    // counts in neither total.
    if (path == "-") {
      EXPECT_EQ(hits.size(), 0u) << question;
      continue;
    }
    // Where the page is not found, the place is the number of hits. With three hits that is 3,
    // which is less than 5, so the counts below must also ask whether it was found.
    const auto found = std::ranges::find_if(
        hits, [&](const json::Value& hit) { return json::text_of(hit, "path") == path; });
    const auto place = found - hits.begin();
    if (found != hits.end() && place == 0) ++first;
    if (found != hits.end() && place < 5) ++among_five;
    // Without hits the place is 0, as for a page that came first, so that case needs its own test.
    // Places are printed from 1, and a page missing among three hits shows as 4.
    if (place > 0 || hits.empty()) report += fmt::format("{:2} {} | {}\n", place + 1, path, question);
  }
  const auto count = questions.size() - std::ranges::count(questions, "-", &Question::first);
  report += fmt::format("first {} of {}, among five {}\n", first, count, among_five);
  // These are numbers of questions, not shares: whoever adds or removes questions must look at
  // both limits again. The report names each question whose page did not come first.
  EXPECT_GE(first, 70) << report;
  EXPECT_GE(among_five, 76) << report;
}

}  // namespace
}  // namespace orvane::mcp
