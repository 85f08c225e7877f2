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

  // How much of the question the first few pages have, or what was said in their sessions (TextMatch::share).
  std::unordered_map<std::int64_t, double> shares;
  void note_share(std::int64_t page, double share);
  double share_of(std::int64_t page) const;
  // The most of it that any has.
  double share_in_words() const;
  // For one and the same page: its share, and how far it stands out as the one that is near in meaning. The highest sum;
  // nothing where only words are compared.
  std::optional<double> agreement{};

  // How far the nearest page in meaning stands out.
  double nearness = 0;

  // Or only pages that have some word of the question by accident, or are the nearest because one has to be.
  bool has_answer() const;
  // Where there is none: a term that pages may know by another word, "newsletter" for a mailing list. The nearest in meaning
  // is worth a look then. Questions say enough to be judged.
  bool has_guess() const;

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
void weigh_words(Search& search);

}  // namespace orvane
