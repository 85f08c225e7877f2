/*
 * Renders findings as text for a later prompt, checks them against the observation ids a stage was
 * given, and declares the tables that describe the answer to the model. The checks only report, so
 * the caller decides what follows. invented() looks at the findings and ignores the list of ids
 * without durable facts; is_complete() looks at both but counts on invented() having found
 * nothing. complete() rebuilds that list from the findings.
 */
#include "knowledge/sessions/extraction.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include "base/text.h"
#include "core/clip.h"
#include "knowledge/sessions/prompt_sections.h"

namespace orvane::knowledge {
namespace {

// Ten findings pass and eleven do not. The description in Extractions::table() tells the model the
// same number in words, so change both together.
constexpr std::size_t most_extractions = 10;

// Drops blank lines, trims the others and joins them, so "a\n\n b" becomes "a / b". The limit
// applies after joining and so includes the separators.
std::string one_line(std::string_view text) {
  constexpr std::size_t longest = 240;
  std::vector<std::string_view> lines;
  for (const std::string_view line : text::split(text, '\n'))
    if (!text::is_blank(line)) lines.push_back(text::trim(line));
  return std::string(first_characters(fmt::format("{}", fmt::join(lines, " / ")), longest));
}

}  // namespace

// Title and summary are folded to one line each because the layout depends on it; the body keeps
// its lines and comes last. Ids are not shortened, so they can still be cited. Without tags their
// whole line disappears, and entities are not shown.
std::string Extraction::text() const {
  constexpr std::size_t longest_body = 2000;
  return fmt::format(
      "- kind={} confidence={} title={}\n  observation_ids: {}\n  summary: {}\n{}  body:\n{}\n",
      record::name(kind), confidence, one_line(title), fmt::join(observation_ids, ", "),
      one_line(summary), tags.empty() ? "" : fmt::format("  tags: {}\n", fmt::join(tags, ", ")),
      cut(body_markdown, longest_body));
}

// Returns the first problem found, or nothing. An answer without findings passes here; whether
// that is enough is for is_complete() to say. Findings are numbered from zero in the messages.
std::optional<std::string> Extractions::invented(const std::set<std::string>& given) const {
  if (extractions.size() > most_extractions)
    return fmt::format("stage returned {} extractions, above the {} ceiling", extractions.size(),
                       most_extractions);
  for (std::size_t i = 0; i < extractions.size(); ++i) {
    const Extraction& extraction = extractions[i];
    if (extraction.observation_ids.empty())
      return fmt::format("extraction {} cites no observation ids", i);
    for (const std::string& id : extraction.observation_ids)
      if (!given.contains(id))
        return fmt::format(
            "extraction {} cites observation id {}, which is not in this stage's input", i, id);
    if (text::is_blank(extraction.title) || text::is_blank(extraction.body_markdown))
      return fmt::format("extraction {} has an empty title or body", i);
    // Written as a negated range so that NaN, which fails every comparison, is refused too.
    if (!(extraction.confidence >= 0 && extraction.confidence <= 1))
      return fmt::format("extraction {} has out-of-range confidence {}", i, extraction.confidence);
  }
  return std::nullopt;
}

// Several findings may cite the same id, but an id in the list must be neither cited nor listed
// twice. Given a, b and c, with a and b cited, a list of c is complete, while a list of b and c is
// not.
bool Extractions::is_complete(const std::set<std::string>& given) const {
  std::set<std::string> known;
  for (const Extraction& extraction : extractions)
    known.insert(extraction.observation_ids.begin(), extraction.observation_ids.end());
  for (const std::string& id : no_durable_fact_ids)
    if (!given.contains(id) || !known.insert(id).second) return false;
  // Comparing sizes is enough only if every cited id was given, which invented() establishes.
  return known.size() == given.size();
}

// Replaces whatever list the model gave, in the set's sorted order. If invented() found nothing,
// is_complete() holds afterwards.
void Extractions::complete(const std::set<std::string>& given) {
  std::set<std::string> rest = given;
  for (const Extraction& extraction : extractions)
    for (const std::string& id : extraction.observation_ids) rest.erase(id);
  no_durable_fact_ids.assign(rest.begin(), rest.end());
}

// The argument only picks the overload by its type; its value is not used.
const record::Names& names_of(ExtractionKind) {
  using enum ExtractionKind;
  static const record::Names names(
      "ExtractionKind",
      {
          {decision, "decision", {}, "Project chose X over Y (ADR-shaped)."},
          {gotcha, "gotcha", {}, "A failure mode or surprise worth remembering."},
          {rule, "rule", {}, "Durable project convention (\"always X\", \"never Y\")."},
          {procedure, "procedure", {}, "A reusable workflow or operating pattern."},
          {concept_, "concept", {}, "An evergreen concept the session clarified."},
          {fact, "fact", {}, "Episodic narrative or anything that fits no stronger category."},
      });
  return names;
}

// The descriptions state rules to the model, but the table does not enforce them: invented()
// checks the ids and the range of confidence.
const record::Table& Extraction::table() {
  using E = Extraction;
  static const auto table =
      record::Table::of<E>(
          "EvidenceExtraction",
          {
              record::required<&E::observation_ids>("observation_ids")
                  .says("Observation ids this extraction is grounded in. Non-empty and\n"
                        "validated against the stage's input before it is checkpointed."),
              record::required<&E::kind>("kind").says("Semantic class of the extraction."),
              record::required<&E::title>("title").says("Short page-worthy title."),
              record::required<&E::summary>("summary").says(
                  "One line of plain prose describing the evidence."),
              record::required<&E::body_markdown>("body_markdown")
                  .says("Short markdown note grounded only in the cited observations."),
              record::defaulted<&E::tags>("tags").says("Optional short tags."),
              record::defaulted<&E::entities>("entities")
                  .says("Specific nouns this extraction names."),
              record::required<&E::confidence>("confidence")
                  .says("Model confidence in the extraction, 0..=1, checked at ingestion."),
          })
          .says("One grounded evidence extraction.");
  return table;
}

const record::Table& Extractions::table() {
  using E = Extractions;
  static const auto table =
      record::Table::of<E>(
          "ExtractionResult",
          {
              record::required<&E::extractions>("extractions")
                  .says("Stage extractions. Empty is allowed only when\n"
                        "`no_durable_fact_ids` accounts for the whole stage input."),
              record::defaulted<&E::rationale>("rationale")
                  .says("Brief note about what the stage did."),
              record::defaulted<&E::no_durable_fact_ids>("no_durable_fact_ids")
                  .says("Input ids inspected but judged to carry no durable fact."),
          })
          .says(
              "Structured output of one map or reduce stage. At most ten extractions;\n"
              "every input id must be cited or listed in `no_durable_fact_ids`.");
  return table;
}

}  // namespace orvane::knowledge
