/*
 * Ties the JSON that a model answers with to the structs of answer.h, by one table for each struct
 * that pairs JSON names with members and carries the words for the schema. The tables nest: an
 * answer holds proposals and rejected candidates, and a proposal holds its evidence. Evidence goes
 * through a reader of its own first, which brings looser forms to the one form its table knows.
 * The schema is made from the same tables and then narrowed, so that what the model is told and
 * what is read share their names.
 */
#include "knowledge/reviews/answer.h"

#include "base/text.h"

namespace orvane::knowledge {
namespace {

// One text for two refusals in evidence_from: an item that is neither a string nor an object, and
// a page or quote that isn't a string.
constexpr std::string_view no_evidence =
    "data did not match any variant of untagged enum EvidenceInput";

// Brings one item to the form {"page", "quote"}. The bare string "it failed twice" becomes
// {"page": "unspecified", "quote": "it failed twice"}. Both names are written even when empty,
// since the table of ReviewEvidence requires both.
json::Value evidence_from(const json::Value& item) {
  std::string page, quote;
  if (item.is_string()) {
    quote = item.get_string();
  } else if (const json::Object* object = item.if_object()) {
    // The pairs hold pointers, so that the loop fills the two strings above and not copies.
    for (const auto& [name, text] : {std::pair("page", &page), std::pair("quote", &quote)}) {
      const json::Value* value = object->if_contains(name);
      // A name that is missing leaves its text empty, but one that is there with a number or null
      // is refused.
      if (value && !value->is_string()) throw record::Error(std::string(no_evidence));
      if (value) *text = value->get_string();
    }
  } else {
    throw record::Error(std::string(no_evidence));
  }
  // A quote without a source still gets a label. Where the quote is blank too, the page stays
  // blank, so that an empty item doesn't look as if it cited something.
  if (text::is_blank(page) && !text::is_blank(quote)) page = "unspecified";
  return {{"page", page}, {"quote", quote}};
}

// Models also give bare quotes.
json::Value evidence_list(const json::Value& value, record::Source) {
  // What isn't a list goes back unchanged, and no item is looked at.
  if (!value.is_array()) return value;
  json::Array list;
  // An item that throws ends the whole list; the good ones before it are not kept.
  for (const json::Value& item : value.get_array()) list.push_back(evidence_from(item));
  return list;
}

}  // namespace

// Copies what it needs, so the proposal can still be used or moved afterwards. The four optional
// members are set even from empty texts: a proposal without a path gives an empty target_path, not
// a missing one.
RejectedCandidate RejectedCandidate::of(const ReviewProposal& proposal, std::string_view reason,
                                        std::string evidence) {
  return {.reason = std::string(reason),
          .evidence = std::move(evidence),
          .target_path = proposal.path,
          .kind = proposal.kind,
          .operation = proposal.operation,
          .edit_mode = proposal.edit_mode};
}

// The names looked up here must be those that ReviewProposal::table() gives its record and its
// fields; a rename there has to be made here too.
json::Value ReviewAnswer::schema() {
  json::Value schema = record::schema_document(table());
  json::Value& properties = schema.at("$defs").at("AutoImproveProposal").at("properties");
  // These lists bind what the model is told and not what is read: operation and edit_mode are
  // plain strings in the table, so another word still arrives as it was written.
  properties.at("operation").as_object()["enum"] = json::Array{"create_or_update"};
  properties.at("edit_mode").as_object()["enum"] = json::Array{"full_page", "patch"};
  return schema;
}

const record::Table& ReviewEvidence::table() {
  using E = ReviewEvidence;
  // Made at the first call and shared by later ones; the language makes that first call safe among
  // threads. The other tables here are built in the same way.
  static const auto table =
      record::Table::of<E>("AutoImproveEvidence",
                           {
                               record::required<&E::page>("page").says(
                                   "Source page or observation label, such as `sessions/<id>.md`."),
                               record::required<&E::quote>("quote").says(
                                   "Bounded quote supporting the proposed durable edit."),
                           })
          .says("One evidence quote cited by a proposal.");
  return table;
}

// A field left out keeps the value its member starts with, such as "full_page" for edit_mode.
// needs_person has no entry, so an answer can't set it through this table.
const record::Table& ReviewProposal::table() {
  using P = ReviewProposal;
  static const auto table =
      record::Table::of<P>(
          "AutoImproveProposal",
          {
              record::defaulted<&P::operation>("operation")
                  .says("Currently only `create_or_update` is supported."),
              record::defaulted<&P::path>("path").says(
                  "Relative wiki path that would be created or updated."),
              record::defaulted<&P::title>("title").says("Human title for the proposed page."),
              record::defaulted<&P::kind>("kind").says(
                  "Semantic kind: gotcha, decision, concept, procedure, rule, fact, note, or "
                  "slot."),
              record::defaulted<&P::confidence>("confidence")
                  .says("Model confidence from 0.0 to 1.0."),
              record::defaulted<&P::rationale>("rationale")
                  .says("Why the lesson is durable enough to propose."),
              record::defaulted<&P::evidence>("evidence")
                  .also_as(evidence_list)
                  .says("Evidence quotes that justify the proposal."),
              record::defaulted<&P::body_markdown>("body_markdown")
                  .alias("body content markdown")
                  .says("Markdown body without frontmatter."),
              record::defaulted<&P::edit_mode>("edit_mode")
                  .says("`full_page` (default) or `patch`."),
              record::defaulted<&P::edits>("edits").says(
                  "Patch edits for existing _rules/ or procedures/ pages."),
              record::optional<&P::expected_base_body_sha256>("expected_base_body_sha256")
                  .says("Base body sha256 computed when a patch is materialized."),
          })
          .says("One proposed wiki edit returned by the LLM and accepted by validation.");
  return table;
}

// Serves both the rejections a model reports and those made by RejectedCandidate::of. A model may
// leave out the last four, which then stay unset.
const record::Table& RejectedCandidate::table() {
  using C = RejectedCandidate;
  static const auto table =
      record::Table::of<C>(
          "AutoImproveRejectedCandidate",
          {
              record::defaulted<&C::reason>("reason").says(
                  "Machine-readable-ish reason for rejection."),
              record::defaulted<&C::evidence>("evidence").says("Evidence label or short detail."),
              record::optional<&C::target_path>("target_path")
                  .says("Optional target path for validator/model rejections."),
              record::optional<&C::kind>("kind").says(
                  "Optional semantic kind for the rejected edit."),
              record::optional<&C::operation>("operation").says("Optional requested operation."),
              record::optional<&C::edit_mode>("edit_mode").says("Optional edit mode."),
          })
          .says("A candidate the reviewer or validator rejected.");
  return table;
}

// The root of the answer, and where schema() starts from.
const record::Table& ReviewAnswer::table() {
  using A = ReviewAnswer;
  static const auto table =
      record::Table::of<A>(
          "AutoImproveLlmResponse",
          {
              record::defaulted<&A::summary>("summary").says("Short summary of the review."),
              record::defaulted<&A::proposals>("proposals").says("Candidate edits."),
              record::defaulted<&A::rejected_candidates>("rejected_candidates")
                  .says("Candidates the model chose not to promote."),
          })
          .says("Structured response requested from the LLM.");
  return table;
}

}  // namespace orvane::knowledge
