/*
 * Records how many tokens sessions used, by call and in total. `add_calls` merges each reported
 * call and its tools into what is stored, sums up all calls of the session and hands the sums to
 * `set_total`, which agents without single calls reach directly. Both levels keep the larger of
 * the stored and the reported count, so repeated or late reports do no harm.
 */
#include "store/sessions/usage.h"

#include <algorithm>

namespace orvane::usage {

const record::Names& names_of(ToolRelation) {
  using enum ToolRelation;
  static const record::Names names("TokenToolRelation",
                                   {{requested, "requested"}, {input, "input"}, {turn, "turn"}});
  return names;
}

namespace {

void add_call(db::Connection& db, const Uuid& session, const Call& call, Micros now) {
  const Tokens& tokens = call.tokens;
  // Each count is compared by itself: 120 stored and 90 reported stays 120, 150 makes it 150. The
  // latest model named wins, while turn, response and its time keep the first value known.
  // `observed_at` stays that of the first report.
  db.run(
      "INSERT INTO token_calls (session_id, call_id, model, input_tokens, output_tokens,"
      " cache_write_tokens, cache_read_tokens, observed_at, turn_id, native_response_id,"
      " response_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7, ?8, ?9, ?10, ?11)"
      " ON CONFLICT (session_id, call_id) DO UPDATE SET model = COALESCE(excluded.model, model),"
      " input_tokens = MAX(input_tokens, excluded.input_tokens),"
      " output_tokens = MAX(output_tokens, excluded.output_tokens),"
      " cache_write_tokens = MAX(cache_write_tokens, excluded.cache_write_tokens),"
      " cache_read_tokens = MAX(cache_read_tokens, excluded.cache_read_tokens),"
      " turn_id = COALESCE(turn_id, excluded.turn_id),"
      " native_response_id = COALESCE(native_response_id, excluded.native_response_id),"
      " response_at = COALESCE(response_at, excluded.response_at)",
      session, call.id, call.model, tokens.input, tokens.output, tokens.cache_write,
      tokens.cache_read, now, call.turn, call.response, call.answered_at);
  for (const Tool& tool : call.tools) {
    // The relation is part of the key: one tool use may be requested by a call and also stand in
    // its turn. In SQLite MAX of two values is NULL if either is, so COALESCE then takes the known
    // one; once an error is reported, a later success doesn't clear it.
    db.run(
        "INSERT INTO token_call_tools (session_id, call_id, tool_id, tool_name, relation, is_error)"
        " VALUES (?1, ?2, ?3, ?4, ?5, ?6)"
        " ON CONFLICT (session_id, call_id, tool_id, relation) DO UPDATE SET"
        " tool_name = excluded.tool_name,"
        " is_error = COALESCE(MAX(is_error, excluded.is_error), excluded.is_error, is_error)",
        session, call.id, tool.id, tool.name, record::name(tool.relation), tool.is_error);
  }
}

}  // namespace

void add_calls(db::Connection& db, const Uuid& session, const std::vector<Call>& calls,
               Micros now) {
  for (const Call& call : calls) add_call(db, session, call, now);

  // Summed from the table after all calls are in, so calls from earlier reports count, too. An
  // aggregate without GROUP BY gives one row even for no calls, with COALESCE turning its NULLs
  // into 0.
  db::Rows sums = db.query(
      "SELECT COALESCE(SUM(input_tokens), 0), COALESCE(SUM(output_tokens), 0),"
      " COALESCE(SUM(cache_write_tokens), 0), COALESCE(SUM(cache_read_tokens), 0)"
      " FROM token_calls WHERE session_id = ?1",
      session);
  sums.next();
  const db::Row& row = sums.row();
  // The first model named in this report; if there is none, `set_total` keeps the stored one.
  const auto named = std::ranges::find_if(calls, [](const Call& call) { return !!call.model; });
  set_total(db, session,
            {row.get<std::uint64_t>(0), row.get<std::uint64_t>(1), row.get<std::uint64_t>(2),
             row.get<std::uint64_t>(3)},
            named == calls.end() ? std::nullopt : named->model, now);
}

// A sum below the stored total doesn't lower it, for instance after a larger total was set
// directly. `updated_at` moves on even if no count grew.
void set_total(db::Connection& db, const Uuid& session, const Tokens& total,
               const std::optional<std::string>& model, Micros now) {
  db.run(
      "INSERT INTO session_usage (session_id, input_tokens, output_tokens, cache_write_tokens,"
      " cache_read_tokens, model, updated_at) VALUES (?1, ?2, ?3, ?4, ?5, ?6, ?7)"
      " ON CONFLICT (session_id) DO UPDATE SET"
      " input_tokens = MAX(input_tokens, excluded.input_tokens),"
      " output_tokens = MAX(output_tokens, excluded.output_tokens),"
      " cache_write_tokens = MAX(cache_write_tokens, excluded.cache_write_tokens),"
      " cache_read_tokens = MAX(cache_read_tokens, excluded.cache_read_tokens),"
      " model = COALESCE(excluded.model, model), updated_at = excluded.updated_at",
      session, total.input, total.output, total.cache_write, total.cache_read, model, now);
}

}  // namespace orvane::usage
