/*
 * Turns the sources collected from a repository into a plan of what goes to the model and in how
 * many calls. plan_bootstrap cleans the sources, keeps the weightiest within the room of the whole
 * budget, and hands them to chunks_of, which spreads them over calls by the smaller budget of a
 * call. Both budgets pass through room_in, so the share held back is reckoned alike. The finished
 * plan can then be counted by kind in outcome and hashed by fingerprint, and the tables at the end
 * give the records their field names.
 */
#include "knowledge/bootstrap/plan.h"

#include <algorithm>
#include <fmt/format.h>
#include <limits>

#include "base/digest.h"
#include "base/text.h"
#include "core/clip.h"
#include "llm/token_estimate.h"

namespace orvane::knowledge {
namespace {

using Chunk = BootstrapPlan::Chunk;

// Less would be spent on instructions alone: a README in thousands of calls.
constexpr std::uint64_t least_room = 1000;
// The subjects of commits can be of any length, and stand in their texts too.
constexpr std::size_t longest_label = 200;

// The rest is for the instructions, and for texts that have more tokens than we think.
std::uint64_t room_in(std::uint64_t budget) {
  // 5,000 tokens make 400,000 / 100 = 4,000 usable, of which 3,000 are left after the
  // instructions.
  constexpr std::uint64_t share = 80, instructions = 1000;
  constexpr std::uint64_t most = std::numeric_limits<std::uint64_t>::max();
  // The product stops at the largest number instead of wrapping round, so a huge budget can't turn
  // into a tiny one.
  const std::uint64_t usable = (budget > most / share ? most : budget * share) / 100;
  return left_of(usable, instructions);
}

// In parts that fit into a call of their own.
Chunk split(const BootstrapSource& source, std::uint64_t room) {
  // What is taken off leaves space for the label, its part number and the heading. The subtraction
  // can't wrap as long as `room` is at least least_room, which chunks_of sees to.
  const std::size_t longest = room * llm::bytes_per_token - longest_label - 64;
  Chunk parts;
  for (std::string_view rest = source.text; !rest.empty();) {
    // Parts follow one another without gap or overlap, so joined in order they give the text
    // again.
    const std::string_view part = text::first_bytes(rest, longest);
    rest.remove_prefix(part.size());
    parts.push_back({source.kind, fmt::format("{} (part {})", source.label, parts.size() + 1),
                     std::string(part)});
  }
  return parts;
}

// `sources` come with the most important last, and `tokens` is their sum as plan_bootstrap counted
// it.
std::vector<Chunk> chunks_of(const std::vector<BootstrapSource>& sources, std::uint64_t tokens,
                             std::uint64_t budget) {
  if (sources.empty()) return {};
  const std::uint64_t room = std::max(room_in(budget), least_room);
  // A single call keeps the order of the plan, most important last; the loop below turns it round
  // for several calls.
  if (budget == 0 || tokens <= room) return {sources};

  // What matters most comes first: later calls are told what there is already.
  std::vector<Chunk> chunks(1);
  std::uint64_t filled = 0;
  // Takes its source by value: the plan's own sources have to stay whole, since outcome() counts
  // them later.
  const auto add = [&](BootstrapSource source) {
    const std::uint64_t size = estimated_tokens(source);
    // Without the check for `filled`, a first source larger than the room would leave an empty
    // chunk before it.
    if (filled > 0 && filled + size > room) {
      chunks.emplace_back();
      filled = 0;
    }
    filled += size;
    chunks.back().push_back(std::move(source));
  };
  for (auto source = sources.rbegin(); source != sources.rend(); ++source) {
    // A source may fit the whole budget and still be too long for one call. Its parts go through
    // `add` like the others, so the last part can share a chunk with what follows.
    if (estimated_tokens(*source) <= room)
      add(*source);
    else
      for (BootstrapSource& part : split(*source, room)) add(std::move(part));
  }
  return chunks;
}

}  // namespace

// The heading's tokens count for a source without text, too, so many tiny sources still use up the
// room.
std::uint64_t estimated_tokens(const BootstrapSource& source) {
  constexpr std::uint64_t of_heading = 4;
  return llm::tokens_of_bytes(source.label.size() + source.text.size()) + of_heading;
}

// An upper bound: labels and headings take their part of the same room.
std::uint64_t most_bytes(const BootstrapBudget& budget) {
  return room_in(budget.whole) * llm::bytes_per_token;
}

BootstrapPlan plan_bootstrap(std::vector<BootstrapSource> sources, const BootstrapBudget& budget,
                             const Sanitizer& sanitizer) {
  const std::uint64_t room = room_in(budget.whole);
  // Stable, because the order within a kind carries meaning: the later ones are kept first.
  std::ranges::stable_sort(sources, {}, &BootstrapSource::kind);
  BootstrapPlan plan;
  // Works from the back, where the most important stand, and drops each source from the list once
  // it is decided on.
  for (; !sources.empty(); sources.pop_back()) {
    BootstrapSource& source = sources.back();
    // Cleaning and shortening come before the count, as both can change the length. The plan thus
    // holds cleaned text, and its estimate is of what is really sent.
    source.label = text::shortened(sanitizer.clean(source.label), longest_label);
    source.text = sanitizer.clean(source.text);
    const std::uint64_t tokens = estimated_tokens(source);
    // One that never fits must not push out all the others.
    if (tokens > room) continue;
    // Ends here rather than looking for smaller ones further down: otherwise a less important
    // source could get in where a more important one was left out.
    if (plan.tokens + tokens > room) break;
    plan.tokens += tokens;
    plan.sources.push_back(std::move(source));
  }
  // Back to the order of the sort, so that planning these sources again walks them in the same
  // way.
  std::ranges::reverse(plan.sources);
  plan.chunks = chunks_of(plan.sources, plan.tokens, budget.chunk());
  return plan;
}

// `collected` comes from the caller, since the plan no longer knows what it dropped. Pages,
// rationale and dry_run keep their defaults.
BootstrapOutcome BootstrapPlan::outcome(std::uint64_t collected) const {
  BootstrapOutcome outcome{.sources_collected = collected,
                           .sources_sent = sources.size(),
                           .sources_dropped = left_of(collected, sources.size()),
                           .estimated_input_tokens = tokens,
                           .llm_chunks = chunks.size()};
  SourceCounts& counts = outcome.sources_by_kind;
  // Goes by sources and not by chunks: a README sent in three parts counts once.
  for (const BootstrapSource& source : sources) {
    switch (source.kind) {
      case SourceKind::module_header:
        ++counts.module_headers;
        break;
      case SourceKind::git_commit:
        ++counts.git_commits;
        break;
      case SourceKind::doc_file:
        ++counts.doc_files;
        break;
      case SourceKind::readme:
        ++counts.readme;
        break;
      case SourceKind::project_rules:
        ++counts.project_rules;
        break;
    }
  }
  return outcome;
}

// The zero byte after each text keeps neighbours apart: "ab" and "c" hash differently from "a" and
// "bc".
std::string BootstrapPlan::fingerprint(const Scope& project, const BootstrapBudget& budget) const {
  std::string all =
      fmt::format("{}{}{}{}", project.workspace.text(), '\0', project.project.text(), '\0');
  // Eight bytes, lowest first, whatever the machine's own order: 24,000 gives C0, 5D and six
  // zeros.
  for (int shift = 0; shift < 64; shift += 8)
    all += static_cast<char>(budget.chunk() >> shift & 0xFF);
  // Chunk borders go in as well, so the same texts divided otherwise give another fingerprint.
  for (const Chunk& chunk : chunks) {
    all += "|chunk|";
    for (const BootstrapSource& source : chunk)
      for (const std::string& text : {source.label, source.text}) all.append(text).push_back('\0');
  }
  return digest::sha256_hex(all);
}

const record::Names& names_of(SourceKind) {
  using enum SourceKind;
  // Built at the first call and kept until the program ends, so the reference stays valid; the
  // tables below do the same.
  static const record::Names names("SourceKind", {{git_commit, "git_commit"},
                                                  {readme, "readme"},
                                                  {doc_file, "doc_file"},
                                                  {module_header, "module_header"},
                                                  {project_rules, "project_rules"}});
  return names;
}

const record::Table& BootstrapSource::table() {
  using S = BootstrapSource;
  static const auto table =
      record::Table::of<S>("BootstrapSource", {
                                                  record::required<&S::kind>("kind"),
                                                  record::required<&S::label>("label"),
                                                  record::required<&S::text>("text"),
                                              });
  return table;
}

const record::Table& SourceCounts::table() {
  using C = SourceCounts;
  static const auto table = record::Table::of<C>(
      "SourceCounts", {
                          record::required<&C::git_commits>("git_commits"),
                          record::required<&C::readme>("readme"),
                          record::required<&C::doc_files>("doc_files"),
                          record::required<&C::module_headers>("module_headers"),
                          record::required<&C::project_rules>("project_rules"),
                      });
  return table;
}

const record::Table& BootstrapOutcome::table() {
  using O = BootstrapOutcome;
  static const auto table = record::Table::of<O>(
      "BootstrapOutcome",
      {
          record::required<&O::sources_collected>("sources_collected"),
          record::required<&O::sources_sent>("sources_sent"),
          record::required<&O::sources_dropped>("sources_dropped"),
          record::required<&O::sources_by_kind>("sources_by_kind"),
          record::required<&O::estimated_input_tokens>("estimated_input_tokens"),
          record::required<&O::pages_written>("pages_written"),
          record::required<&O::rationale>("rationale"),
          record::required<&O::dry_run>("dry_run"),
          record::defaulted<&O::llm_chunks>("llm_chunks"),
          record::optional<&O::manifest_warning>("manifest_warning").left_out(),
      });
  return table;
}

}  // namespace orvane::knowledge
