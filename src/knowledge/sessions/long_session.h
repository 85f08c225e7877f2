// Reads a session that is too long for one request in parts, so that nothing important is lost on
// the way: a model first says what each part has to tell, then joins what belongs together until it
// fits.
//
// Each answer is kept in the database. Whoever reads the session again after a failure asks only
// for the rest.
#pragma once

#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "knowledge/sessions/compiled_page.h"
#include "knowledge/sessions/extraction.h"
#include "llm/model.h"
#include "store/sessions/observations.h"
#include "store/store.h"

namespace orvane::knowledge {

class LongSession {
 public:
  // In characters.
  struct Limits {
    std::size_t request;
    std::size_t chunk;  // of the session, in one request
  };

  // Of an event that says nothing, with all that stands around it: a chunk must have more room.
  static std::size_t shortest_request();

  // All of them have to outlive it.
  LongSession(Store& store, llm::Model& model, const llm::Call& call,
              const observations::Part& part, Limits limits);

  // What the session has to tell, in no more than so many characters. Nothing for one that is too
  // long for this too.
  std::optional<std::string> evidence(std::size_t longest);
  // The observations that it rests on.
  std::vector<Uuid> cited() const;

  // Asks for the page, unless that was done.
  CompiledPage compile(const llm::Request& request);
  // That page is no use: whoever reads the session again asks for another.
  void refuse_page();
  // When the page is written, and the session has ended.
  void forget();

  // The same for a reading that would give the same page. `wishes` are what else it depends on.
  std::string mark(std::string_view wishes) const;

 private:
  struct Piece {
    std::string text;
    std::vector<std::string> observations;
    const Extraction* extraction = nullptr;  // when findings are joined
  };
  using Pieces = std::span<const Piece>;
  // A request, but for its pieces.
  struct Stage {
    std::string_view name;
    std::string_view prompt;
    std::string opening;
    std::string_view closing;
    bool joins;
  };

  std::optional<std::vector<std::vector<Piece>>> chunks() const;
  bool fits(const Stage& stage, Pieces pieces) const;

  std::vector<Extraction> work(const Stage& stage, Pieces pieces, int depth = 0);
  std::vector<Extraction> work_on_halves(const Stage& stage, Pieces pieces, int depth);
  bool may_split(Pieces pieces, int depth);
  std::vector<Extraction> give_up(const Stage& stage, Pieces pieces, const std::string& fault);
  void join_all();

  const std::string* find(const std::string& key) const;
  void keep(const std::string& key, std::string answer);

  Store& store_;
  llm::Model& model_;
  const llm::Call& call_;
  const observations::Part part_;
  const Limits limits_;
  std::map<std::string, std::string> answers_;
  std::string page_key_;
  std::vector<Extraction> found_;
  std::size_t pieces_ = 0, dropped_ = 0;
  int splits_ = 0;
};

}  // namespace orvane::knowledge
