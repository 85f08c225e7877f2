// Where a search finds pages.
#pragma once

#include <optional>
#include <string>
#include <unordered_map>
#include <vector>

#include "core/match_snippet.h"
#include "store/search/page_search.h"
#include "store/search/text_search.h"
#include "store/words/stopwords.h"

namespace orvane {

// One search on its way through the sources.
class Search {
 public:
  // Without a project it goes through all that the reader may see.
  Search(db::Connection& db, const std::optional<Scope>& project, const PageQuery& query,
         const Reader& reader, const Config& config);

  db::Connection& db;
  const std::optional<Scope> project;
  const PageQuery& query;
  const Reader& reader;
  const Config& config;
  const Stopwords stopwords;
  const std::vector<SearchWord> words;
  // How many pages a source should name. There must be some to choose from.
  const std::int64_t candidates;

  // A condition for the pages `pg` that may be found. It takes the parameters 1 to 12, which
  // `pages` binds; a statement's own begin with 13.
  std::string eligible() const;
  // The same with pages that went into others: what was said in their sessions did not.
  std::string eligible_sessions() const;
  template <class... Values>
  db::Rows pages(std::string_view sql, const Values&... values) const {
    const auto read = [&](const auto& where, const auto& who) {
      return db.query(sql, where, who, query.as_of, query.includes_superseded, now_,
                      query.filter.kind, query.filter.tier, query.filter.path_prefix,
                      query.filter.tag, reader.own_slots, reader.sessions.sees_all,
                      reader.sessions.owner, values...);
    };
    return project ? read(project->workspace, project->project)
                   : read(reader.viewer.is_unrestricted, reader.viewer.person());
  }

  // What speaks for a page as an answer. Others have some word of the question by accident, or are the nearest in meaning
  // because one has to be.
  //
  // How much of the question it has, or what was said in its session (TextMatch::share).
  std::unordered_map<std::int64_t, double> shares;
  void note_share(std::int64_t page, double share);
  double share_of(std::int64_t page) const;
  // The most of it that any has, and that any has without what was said in sessions.
  double share_in_words() const;
  double share_in_pages = 0;
  // How far it stands out as one that is near in meaning. Empty where only words are compared.
  std::unordered_map<std::int64_t, double> meanings;
  // Both together: much of either will do.
  double evidence_for(std::int64_t page) const;
  bool has_answer() const;
  // Beside an answer.
  bool is_worth_reading(std::int64_t page) const;

  // Where no page is one: pages may know the matter by other words, "newsletter" for a mailing list. Then the nearest in
  // meaning are worth a look.
  bool has_guess() const;
  double nearness = 0;  // of the nearest, as in `meanings`

  // Pages by their row ids.
  std::unordered_map<std::int64_t, ScoreDetails> found;

 private:
  const Micros now_;
};

// What the best page of a source adds to its score; others add less, as they fit less. A source
// that can only tell an order gives its pages 1/61, 1/62, 1/63 and so on.
constexpr double first_place = 1.0 / 61;

struct SearchSource {
  std::string_view name;
  bool (*is_asked)(const Search&);
  void (*find)(Search&);
  std::optional<double> SearchTimes::*time;
};
// In the order in which they are asked: some go on from what others have found.
const std::vector<SearchSource>& search_sources();

// Afterwards: the less of a question the best page has, the less any page's words count. So those that match by
// accident drown no answer that was found by its meaning or in another project, and look like none themselves.
// And what hardly speaks for a page is held against it, whichever source found it.
void weigh(Search& search);

}  // namespace orvane
