/*
 * Puts accepted proposals for covered paths before a checker, and keeps those that it finds good
 * enough. evaluate reads the page as it is now and hands both texts to Gate::check, which asks
 * either an outside command, over its standard input and output, or the built-in score. A verdict
 * passes or is turned down by the gate's own rule; a checker that fails or runs out of time turns
 * the proposal down as well. Every check gives an Evaluation, and a refused proposal also becomes
 * a RejectedCandidate. A stop request is no verdict: it leaves evaluate as an exception.
 */
#include "knowledge/reviews/evaluation_gate.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/child_process.h"
#include "base/digest.h"
#include "base/log.h"
#include "base/text.h"
#include "core/clip.h"
#include "knowledge/reviews/structure_score.h"
#include "store/pages/pages.h"

namespace orvane::knowledge {
namespace {

using Status = EvaluationStatus;

constexpr log::Target log_gate{"orvane_consolidate::auto_improve"};

// What a command reads as JSON. It is filled by position in Gate::check, and most members are
// strings, so a changed order here would still compile there and mix up the texts.
struct Question {
  std::string path, kind, operation, edit_mode, title;
  float confidence;
  std::string rationale, before_body, after_body;
  std::optional<std::string> expected_base_body_sha256;

  static const record::Table& table();
};

const record::Table& Question::table() {
  using Q = Question;
  static const auto table = record::Table::of<Q>(
      "AutoImproveEvalRequest",
      {
          record::required<&Q::path>("path"),
          record::required<&Q::kind>("kind"),
          record::required<&Q::operation>("operation"),
          record::required<&Q::edit_mode>("edit_mode"),
          record::required<&Q::title>("title"),
          record::required<&Q::confidence>("confidence"),
          record::required<&Q::rationale>("rationale"),
          record::required<&Q::before_body>("before_body"),
          record::required<&Q::after_body>("after_body"),
          record::optional<&Q::expected_base_body_sha256>("expected_base_body_sha256"),
      });
  return table;
}

// Why there is no verdict.
struct Failure {
  // Thrown by run_command and caught in Gate::check, where the status also chooses the code of the
  // rejection. It isn't a std::exception, so a handler for those doesn't catch it.
  Status status = Status::failure;
  std::string text;
};

// Splits at white space and nothing else. Quotes have no meaning: sh -c "a b" gives the four words
// sh, -c, "a and b".
std::vector<std::string> words_of(std::string_view command) {
  const std::string plain = text::collapse_white_space(command);
  std::vector<std::string> words;
  if (!plain.empty())
    for (const std::string_view word : text::split(plain, ' ')) words.emplace_back(word);
  return words;
}

// Returns a verdict or throws Failure with the reason there is none, except for a stop, which
// passes through as ProgramEnded.
Verdict run_command(const AutoImproveEvalSettings& settings, std::string question,
                    const std::stop_token& stop) {
  constexpr std::size_t most_output = 65'536;
  // A day. The setting is capped before it becomes a duration.
  constexpr std::uint64_t longest = 24 * 3600;
  const std::vector<std::string> command = words_of(settings.command);
  // Also reached when neither a command nor a built-in score is set, since has_command() then says
  // yes.
  if (command.empty()) throw Failure{.text = "eval command is empty"};
  Finished finished;
  try {
    finished = run_program(command,
                           {.input = std::move(question),
                            .drops_errors = true,
                            .time = std::chrono::seconds(std::min(settings.timeout_secs, longest)),
                            .most_output = most_output,
                            .stop = stop});
  } catch (const ProgramEnded& ended) {
    // Must not become a Failure: the proposal would then be recorded as refused although nobody
    // judged it.
    if (ended.reason() == ProgramEnded::Reason::stopped) throw;
    if (ended.reason() == ProgramEnded::Reason::out_of_time)
      throw Failure{Status::timeout,
                    fmt::format("eval command timed out after {}s", settings.timeout_secs)};
    throw Failure{.text = fmt::format("eval stdout exceeded {} bytes", most_output)};
  } catch (const std::system_error& error) {
    throw Failure{.text = fmt::format("failed to start eval command: {}", error.what())};
  }
  // The exit status comes before the output: a command that fails has given no verdict, even if it
  // printed a valid one.
  if (finished.status != 0)
    throw Failure{
        .text = fmt::format("eval command exited with status exit code: {}", finished.status)};
  try {
    // A repeated key is refused, so that an answer with both "passed": false and "passed": true
    // can't be read in the checker's favour.
    return record::from_json<Verdict>(json::parse(finished.output, json::RepeatedKeys::refused));
  } catch (const std::exception& error) {
    throw Failure{.text = fmt::format("invalid eval JSON: {}", error.what())};
  }
}

class Gate {
 public:
  // Keeps references to all three, which have to outlive the gate.
  Gate(const AutoImproveEvalSettings& settings, const Sanitizer& sanitizer,
       const std::stop_token& stop)
      : settings_(settings), sanitizer_(sanitizer), stop_(stop) {}

  // Also says in the proposal that it has passed.
  Evaluation check(ReviewProposal& proposal, std::string before,
                   std::vector<RejectedCandidate>& rejected) const {
    // Digests of both texts are taken before anything is asked, so a failed check also records
    // what it was about.
    Evaluation result{.target_path = proposal.path,
                      .before_body_sha256 = digest::sha256_hex(before),
                      .after_body_sha256 = digest::sha256_hex(proposal.body_markdown),
                      .materialized_base_body_sha256 = proposal.expected_base_body_sha256};
    name_checker(result);
    // Written for the built-in score too, which doesn't read it, because its digest identifies the
    // proposal in the result. With a command, the digest is of the very bytes it is sent.
    const std::string question = json::write(record::to_json(
        Question{proposal.path, proposal.kind, proposal.operation, proposal.edit_mode,
                 proposal.title, proposal.confidence, proposal.rationale, before,
                 proposal.body_markdown, proposal.expected_base_body_sha256}));
    result.proposal_sha256 = digest::sha256_hex(question);
    // Stands for a verdict that wasn't good enough; the handler below replaces it where there was
    // no verdict.
    std::string_view code = "eval_gate_failed";
    std::string fault;
    try {
      const Verdict verdict = has_command()
                                  ? run_command(settings_, question, stop_)
                                  : structure_score(proposal.path, before, proposal.body_markdown);
      // The checker's own words are kept apart from the gate's status: `passed` can be true while
      // the status is rejected, when the gain is too small.
      result.passed = verdict.passed;
      result.score_before = verdict.score_before;
      result.score_after = verdict.score_after;
      fault = fault_in(verdict);
      result.status = fault.empty() ? Status::success : Status::rejected;
      if (fault.empty()) {
        // Stays with the proposal, so that whoever reads it later finds the scores beside the
        // model's own evidence.
        proposal.evidence.push_back({"auto_improve_eval", praise(verdict)});
        if (verdict.reason) result.reason = reason(*verdict.reason);
        return result;
      }
    } catch (const Failure& failure) {
      // A checker that doesn't work refuses the proposal instead of letting it through. `passed`
      // and the scores are not set on this path.
      code = failure.status == Status::timeout ? "eval_gate_timeout" : "eval_gate_error";
      result.status = failure.status;
      fault = failure.text;
      log_gate.warn("the check of proposals has failed, and refuses whatever it is asked about",
                    {{"path", proposal.path}, {"error", sanitizer_.clean(fault)}});
    }
    // Reached by refusals and failures alike; a proposal that passes has returned above. The
    // result keeps up to 2048 characters of the fault, the rejection up to 1024.
    result.reason = reason(fault);
    rejected.push_back(
        RejectedCandidate::of(proposal, code, bounded(fault, 1024, "eval rejection evidence")));
    return result;
  }

 private:
  // A command wins over a built-in score. With both blank this is true as well, which leads to the
  // failure for an empty command and so to a refusal.
  bool has_command() const {
    return !text::is_blank(settings_.command) || text::is_blank(settings_.builtin);
  }

  // Cleans before it clips: a cut could otherwise split something that the sanitizer knows only
  // when whole.
  std::string bounded(std::string_view text, std::size_t characters, std::string_view what) const {
    return clip(sanitizer_.clean(text), characters, what);
  }
  std::string reason(std::string_view text) const { return bounded(text, 2048, "eval reason"); }

  void name_checker(Evaluation& result) const {
    if (has_command()) {
      const std::vector<std::string> words = words_of(settings_.command);
      const std::string program = words.empty() ? "" : words.front();
      // "/opt/tools/score" gives "score". Without a slash find_last_of returns npos, and npos + 1
      // is 0, so the whole word stays. The directory is left out of the name.
      result.checker_name = reason(program.substr(program.find_last_of("/\\") + 1));
      // Of the command with its arguments, so two setups of the same program can be told apart
      // though their names are equal.
      result.checker_invocation_digest = digest::sha256_hex(settings_.command);
    } else {
      result.checker_name = fmt::format("builtin:{}", text::trim(settings_.builtin));
      // The version counts too, as the built-in score is part of the program and may differ
      // between versions.
      result.checker_invocation_digest =
          digest::sha256_hex(result.checker_name + ":" ORVANE_VERSION);
    }
  }

  // Empty for a proposal that passes.
  std::string fault_in(const Verdict& verdict) const {
    // A fault starts with "passed=", so it can't be empty by chance, whatever the checker gives as
    // its reason.
    const std::string why = reason(verdict.reason.value_or("eval did not pass"));
    // Without both scores there is no gain to measure, and the checker's word decides alone;
    // min_delta plays no part.
    if (!verdict.score_before || !verdict.score_after)
      return verdict.passed ? "" : fmt::format("passed=false; {}", why);
    const double gain = *verdict.score_after - *verdict.score_before;
    // Both are needed. From 0.70 to 0.72 is a gain of 0.02, which a min_delta of 0.05 refuses even
    // if the checker passed it. With a min_delta of 0, an equal score is enough.
    if (verdict.passed && gain >= settings_.min_delta) return "";
    return fmt::format(
        "passed={}; score_before={:.4f}; score_after={:.4f}; delta={:.4f}; min_delta={:.4f}; {}",
        verdict.passed, *verdict.score_before, *verdict.score_after, gain, settings_.min_delta,
        why);
  }

  static std::string praise(const Verdict& verdict) {
    if (!verdict.score_before || !verdict.score_after) return "eval passed";
    return fmt::format("eval passed; score_before={:.4f}, score_after={:.4f}, delta={:.4f}",
                       *verdict.score_before, *verdict.score_after,
                       *verdict.score_after - *verdict.score_before);
  }

  const AutoImproveEvalSettings& settings_;
  const Sanitizer& sanitizer_;
  const std::stop_token& stop_;
};

// Warns and changes nothing: the choice itself is made by Gate::has_command(), and the two have to
// agree on what counts as set.
void warn_of_settings(const AutoImproveEvalSettings& settings, std::vector<std::string>& warnings) {
  const bool has_command = !text::is_blank(settings.command);
  const bool has_builtin = !text::is_blank(settings.builtin);
  if (has_command && has_builtin)
    warnings.push_back(
        "auto-improve eval gate has both a builtin scorer and a command; the command wins and the "
        "builtin is ignored — set one of them");
  if (!has_command && !has_builtin)
    warnings.push_back(
        "auto-improve eval gate enabled without a command or builtin scorer; targeted proposals "
        "rejected");
}

}  // namespace

// Returns one result for each covered proposal, in their order. Proposals that are not covered
// stay accepted without a check. The list of accepted ones is replaced at the end, so after an
// exception some of its entries may have been moved from.
std::vector<Evaluation> evaluate(Store& store, const Scope& scope,
                                 const AutoImproveEvalSettings& settings,
                                 const Sanitizer& sanitizer, CheckedProposals& proposals,
                                 const std::stop_token& stop) {
  // When switched off, it leaves the proposals as they are and gives no warnings either.
  if (!settings.enabled) return {};
  warn_of_settings(settings, proposals.warnings);
  const Gate gate(settings, sanitizer, stop);
  std::vector<Evaluation> results;
  std::vector<ReviewProposal> passed;
  for (ReviewProposal& proposal : proposals.accepted) {
    if (settings.covers(proposal.path)) {
      // Read just before its check, so the comparison is with the page as it stands now. A page
      // that doesn't exist yet is compared as an empty text.
      const auto page =
          store.read([&](db::Connection& db) { return pages::latest(db, scope, proposal.path); });
      results.push_back(gate.check(proposal, page ? page->body : "", proposals.rejected));
      // Nothing more to do for a refused one: check() has already added it to the rejected.
      if (results.back().status != Status::success) continue;
    }
    passed.push_back(std::move(proposal));
  }
  proposals.accepted = std::move(passed);
  return results;
}

const record::Names& names_of(EvaluationStatus) {
  static const record::Names names("AutoImproveEvalStatus", {
                                                                {Status::success, "success"},
                                                                {Status::rejected, "rejected"},
                                                                {Status::failure, "failure"},
                                                                {Status::timeout, "timeout"},
                                                            });
  return names;
}

// The optional fields are those that a check may end without: a failed one has no verdict and so
// no scores, and a checker may pass a proposal without a reason.
const record::Table& Evaluation::table() {
  using E = Evaluation;
  using record::optional;
  using record::required;
  static const auto table = record::Table::of<E>(
      "AutoImproveEvalResult",
      {
          required<&E::eval_id>("eval_id"),
          required<&E::target_path>("target_path"),
          required<&E::checker_name>("checker_name"),
          required<&E::checker_invocation_digest>("checker_invocation_digest"),
          required<&E::proposal_sha256>("proposal_sha256"),
          required<&E::before_body_sha256>("before_body_sha256"),
          required<&E::after_body_sha256>("after_body_sha256"),
          optional<&E::materialized_base_body_sha256>("materialized_base_body_sha256"),
          required<&E::status>("status"),
          optional<&E::passed>("passed"),
          optional<&E::score_before>("score_before"),
          optional<&E::score_after>("score_after"),
          optional<&E::reason>("reason"),
      });
  return table;
}

}  // namespace orvane::knowledge
