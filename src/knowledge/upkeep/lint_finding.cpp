/*
 * Describes how findings, reports and model passes are read from and written to JSON: the names of
 * their fields, which may be missing, and the text that explains them. lint_report.cpp stores
 * findings in a page through these tables and reads them back in later runs, so a renamed field
 * makes what is already stored unreadable unless the old name stays as an alias.
 */
#include "knowledge/upkeep/lint_finding.h"

namespace orvane::knowledge {

const record::Table& LintFinding::table() {
  using F = LintFinding;
  // Built at the first call and then shared. An object such as {"kind": "stale", "summary": "Old"}
  // is enough: the message becomes "Old", the severity `warning`, and the list of pages stays
  // empty.
  static const auto table =
      record::Table::of<F>(
          "LintFinding",
          {
              record::required<&F::kind>("kind").says(
                  "Discriminator: `contradiction` | `similarity_candidate` | `stale` |\n"
                  "`duplicate` | `empty` | `ungrounded` | `code_stale` | `other`."),
              record::defaulted<&F::severity>("severity")
                  .says("`info` | `warning`. Defaults to `\"warning\"` so older prompts that\n"
                        "omit the field don't hard-fail deserialization."),
              record::required<&F::message>("message").alias("summary").says(
                  "One-paragraph description. Also accepts `\"summary\"` (the field name\n"
                  "the old prompt used) so existing LLM responses still deserialize."),
              record::defaulted<&F::pages>("pages").says("Wiki paths the finding refers to."),
              record::optional<&F::detail>("detail").says(
                  "Optional longer markdown explanation emitted by the LLM prompt."),
          })
          .says("One lint finding (rule-based or LLM-emitted).");
  return table;
}

// The list is required even when there is nothing to tell, so an empty report is {"findings": []}.
const record::Table& LintReport::table() {
  static const auto table =
      record::Table::of<LintReport>("LintReport",
                                    {
                                        record::required<&LintReport::findings>("findings")
                                            .says("Findings the LLM identified."),
                                    })
          .says("Structured output the LLM produces.");
  return table;
}

// last_pass() puts an object with just these two keys together from the report's frontmatter.
const record::Table& ModelPass::table() {
  static const auto table = record::Table::of<ModelPass>(
      "LlmPass", {
                     record::required<&ModelPass::checked_at>("checked_at"),
                     record::required<&ModelPass::findings>("findings"),
                 });
  return table;
}

}  // namespace orvane::knowledge
