#include "base/fts_relevance.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <queue>
#include <span>
#include <sqlite3.h>

namespace orvane::db {
namespace {

// The usual constants of BM25: how soon repeating a word stops to count, and how much the length of
// a text is held against it.
constexpr double k1 = 1.2;
constexpr double b = 0.75;

// What stays the same for all rows of a search.
struct Ranking {
  std::vector<double> phrases;
  std::vector<double> columns;
  double average_length = 1;
  std::size_t wanted;
  std::priority_queue<double, std::vector<double>, std::greater<>>
      best{};  // the worst of them on top
  // Of the row at hand.
  std::vector<Presence::Found> found{};

  Ranking(const Fts5ExtensionApi& api, Fts5Context* context, std::span<sqlite3_value*> arguments)
      : phrases(api.xPhraseCount(context)),
        wanted(sqlite3_value_int(arguments[1])) {
    const std::size_t given = sqlite3_value_bytes(arguments[0]);
    if (given > 0)
      std::memcpy(phrases.data(), sqlite3_value_blob(arguments[0]),
                  std::min(given, phrases.size() * sizeof(double)));
    for (sqlite3_value* weight : arguments.subspan(2))
      columns.push_back(sqlite3_value_double(weight));
    sqlite3_int64 rows = 0;
    sqlite3_int64 words = 0;
    api.xRowCount(context, &rows);
    api.xColumnTotalSize(context, -1, &words);
    if (rows > 0 && words > 0)
      average_length = static_cast<double>(words) / static_cast<double>(rows);
  }
};

// How often a phrase stands in the row, by the weights of the columns.
double frequency(const Fts5ExtensionApi& api, Fts5Context* context, int phrase,
                 const std::vector<double>& columns) {
  double frequency = 0;
  Fts5PhraseIter position;
  int column = 0;
  int offset = 0;
  api.xPhraseFirst(context, phrase, &position, &column, &offset);
  for (; column >= 0; api.xPhraseNext(context, &position, &column, &offset))
    if (static_cast<std::size_t>(column) < columns.size()) frequency += columns[column];
  return frequency;
}

// Made at the first row. Nothing, and an error as the result, if that fails.
Ranking* ranking_of(const Fts5ExtensionApi& api, Fts5Context* context, sqlite3_context* result,
                    std::span<sqlite3_value*> arguments) {
  if (arguments.size() < 2) {
    sqlite3_result_error(result, "the function wants more arguments", -1);
    return nullptr;
  }
  if (void* const known = api.xGetAuxdata(context, 0)) return static_cast<Ranking*>(known);
  auto* const made = new Ranking(api, context, arguments);
  const int code = api.xSetAuxdata(context, made, [](void* old) { delete static_cast<Ranking*>(old); });
  if (code == SQLITE_OK) return made;
  sqlite3_result_error_code(result, code);
  return nullptr;
}

// What it counts that a phrase is said so many times, in a text of this length beside the usual one.
double part(double times, double length) {
  return times * (k1 + 1) / (times + k1 * (1 - b + b * length));
}

void relevance(const Fts5ExtensionApi* api, Fts5Context* context, sqlite3_context* result,
               int count, sqlite3_value** arguments) {
  auto* const ranking = ranking_of(*api, context, result, {arguments, static_cast<std::size_t>(count)});
  if (!ranking) return;

  std::vector<Presence::Found>& found = ranking->found;
  found.clear();
  for (std::size_t i = 0; i < ranking->phrases.size(); ++i) {
    const double weight = ranking->phrases[i];
    if (weight <= 0) continue;
    const double times = frequency(*api, context, static_cast<int>(i), ranking->columns);
    if (times > 0) found.push_back({i, times});
  }
  const auto score = [&](double length) {
    double sum = 0;
    for (const auto& [phrase, times] : found)
      sum += ranking->phrases[phrase] * part(times, length / ranking->average_length);
    return sum;
  };

  // The length is in another table, and looking it up takes longer than all the rest.
  auto& best = ranking->best;
  const bool is_full = best.size() >= ranking->wanted;
  if (is_full && score(0) <= best.top()) return sqlite3_result_double(result, 0);
  int length = 0;
  api->xColumnSize(context, -1, &length);
  const double exact = score(length);
  best.push(exact);
  if (is_full) best.pop();
  sqlite3_result_double(result, -exact);
  if (const Presence* const presence = Presence::current()) presence->note(api->xRowid(context), found, length);
}

thread_local const Presence* current_presence = nullptr;

}  // namespace

Presence::Presence(std::vector<double> weights, double usual_length, std::unordered_map<std::int64_t, double>& rows)
    : weights_(std::move(weights)), usual_length_(usual_length), rows_(rows) {
  current_presence = this;
}

Presence::~Presence() { current_presence = nullptr; }

const Presence* Presence::current() { return current_presence; }

void Presence::note(std::int64_t row, const std::vector<Found>& found, double length) const {
  double& sum = rows_[row];
  for (const auto& [phrase, times] : found)
    if (phrase < weights_.size()) sum += weights_[phrase] * std::min(1.0, part(times, length / usual_length_));
}

Blob phrase_weights(const std::vector<double>& weights) {
  const auto* bytes = reinterpret_cast<const std::uint8_t*>(weights.data());
  return {bytes, bytes + weights.size() * sizeof(double)};
}

void add_relevance_functions(sqlite3* connection) {
  fts5_api* api = nullptr;
  sqlite3_stmt* statement = nullptr;
  if (sqlite3_prepare_v2(connection, "SELECT fts5(?1)", -1, &statement, nullptr) == SQLITE_OK) {
    sqlite3_bind_pointer(statement, 1, &api, "fts5_api_ptr", nullptr);
    sqlite3_step(statement);
  }
  sqlite3_finalize(statement);
  if (!api) return;
  api->xCreateFunction(api, "relevance", nullptr, relevance, nullptr);
}

}  // namespace orvane::db
