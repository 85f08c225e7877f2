/*
 * Ties the enum values and struct members that describe a page to the names they carry in JSON,
 * with the limits and descriptions that go with them. A function here builds its table in a local
 * static at its first call and returns a reference, so callers share one instance.
 * core/page_metadata.cpp writes and reads enum names through these tables and asks the one of
 * PageWriteMetadata for limits, so a name or limit changed here also changes what is accepted
 * there and what is found again in stored pages.
 */
#include "core/page.h"

namespace orvane {

using record::defaulted;
using record::optional;
using record::required;

// The argument only picks the overload by its type; its value is not used. PageMetadata::read
// looks up a stored `tier` here by exact spelling: "working" is found, "Semantic" is refused as
// unknown. After a renaming, pages that hold the old name would be refused too.
const record::Names& names_of(Tier) {
  using enum Tier;
  static const record::Names names("Tier", {
      {working, "working", {}, "Current session: last N observations, current files."},
      {episodic, "episodic", {}, "Per-session summaries with concept tags and files touched."},
      {semantic, "semantic", {}, "Distilled facts/preferences/architecture notes — wiki pages proper."},
      {procedural, "procedural", {}, "Repeated patterns extracted from episodic clusters."},
  }, "Lifetime classification for a page.");
  return names;
}

const record::Names& names_of(Relation) {
  using enum Relation;
  // The names become keys under `relations` in the frontmatter. A request with another key, such
  // as `blocks`, is refused with a message that lists these names in the order of the rows.
  static const record::Names names("Relation", {
      {causes, "causes", {}, "The source page describes a cause of the target."},
      {fixes, "fixes", {}, "The source page fixes the problem the target describes."},
      {contradicts, "contradicts", {}, "The source page contradicts the target (lint surfaces these)."},
  }, "The closed vocabulary of typed edges, declared in a page's `relations:` frontmatter. Anything "
      "outside the set stays a plain reference: free texts would become a folksonomy that nobody can "
      "query, while `contradicts` feeds the lint pass.");
  return names;
}

const record::Names& names_of(FeedbackKind) {
  using enum FeedbackKind;
  static const record::Names names("FeedbackKind", {
      {helpful, "helpful", {}, "The page answered the question it surfaced for."},
      {not_helpful, "not_helpful", {}, "The page surfaced but did not help."},
      {stale, "stale", {}, "The content is outdated — the page needs a refresh."},
      {wrong, "wrong", {}, "The content is factually wrong, not merely dated."},
  }, "An explicit judgement on how useful a recalled page was.\n\n"
      "The access counter that every search hit bumps cannot tell a page that answered the question from "
      "one that merely surfaced. `helpful` and `not_helpful` nudge the page's salience within bounds; "
      "`stale` and `wrong` also route the page into the next `memory_lint` report. Nothing is deleted: an "
      "agent's judgement lowers confidence and does not destroy memory.");
  return names;
}

const record::Names& names_of(TrustClass) {
  using enum TrustClass;
  // page_origin.cpp writes these names into the frontmatter and looks them up again when asked for
  // a page's trust. After a renaming, pages marked before would give no answer there.
  static const record::Names names("TrustClass", {{tool_result, "tool_result"},
                                                  {model_generated, "model_generated"},
                                                  {operator_authored, "operator_authored"}});
  return names;
}

const record::Table& PageSource::table() {
  using S = PageSource;
  // The lengths stand here as text alone, without `at_most`; normal_source in page_metadata.cpp is
  // what checks them, after trimming.
  static const auto table =
      record::Table::of<S>("PageSource", {
          required<&S::path>("path")
              .says("Repository-relative path with `/` separators, at most 1024 raw characters."),
          required<&S::commit>("commit")
              .says("Commit id, 7-64 hex characters (SHA-1 or SHA-256 repositories); lowercased."),
      }).says("A repository file a page describes, and the commit the page was last\n"
              "checked against (`git rev-parse HEAD` when it was written).");
  return table;
}

const record::Table& PageWriteMetadata::table() {
  using S = PageWriteMetadata;
  // `at_most` is both what a schema shows and what limit_of in page_metadata.cpp reads: characters
  // for a text, items for a list. `relations` has none, because its 32 targets are counted over
  // all relations together, which relations_of does with a constant of its own. A record that
  // copies these rows into its table takes a field added here as well, but the field reaches the
  // frontmatter only once frontmatter_of handles it.
  static const auto table =
      record::Table::of<S>("PageWriteMetadata", {
          optional<&S::kind>("kind").at_most(64)
              .says("MCP semantic kind, at most 64 raw characters, then trimmed. Empty means absent."),
          defaulted<&S::entities>("entities").at_most(10)
              .says("Up to 10 input names, each at most 64 raw characters; validation precedes\n"
                    "whitespace normalization, lowercasing and deduplication."),
          optional<&S::abstract>("abstract").at_most(1024)
              .says("L0 summary, at most 1024 raw characters, then trimmed. Empty means absent."),
          defaulted<&S::relations>("relations")
              .says("Existing typed relations, up to 32 input targets total and 1024 raw\n"
                    "characters each. Wikilink syntax (`path`, `project:path`,\n"
                    "`workspace/project:path`) requires already-trimmed scope components."),
          defaulted<&S::applies_to>("applies_to").at_most(16)
              .says("Profile entries only: stack tags (`rust`, `typescript`, ...) that limit\n"
                    "the entry to projects on that stack. Up to 16, each a tag the profile\n"
                    "detects; lowercased and deduplicated."),
          optional<&S::enforced_by>("enforced_by").at_most(256)
              .says("Profile entries only: what already enforces the entry (`pre-push\n"
                    "hook`), which keeps it out of the session-start digest. At most 256 raw\n"
                    "characters, then trimmed. Empty means absent."),
          defaulted<&S::source_files>("source_files").at_most(16)
              .says("Repository files this page describes, each with the commit it was\n"
                    "checked against. Up to 16. Stored as-is; the server never reads the\n"
                    "files: a client compares each entry with its checkout and records\n"
                    "`stale` feedback when one changed. Not OKF `sources`, which holds the\n"
                    "page's session provenance."),
      }).says("Editable metadata shared by public page-write surfaces.\n"
              "\n"
              "Flattened into their existing request JSON. This is a full replacement,\n"
              "not a patch: omitted fields do not inherit previous frontmatter. Scope,\n"
              "attribution and admission controls cannot be supplied through this type.\n"
              "Admin consumes its existing `kind` field through a legacy adapter; MCP kind\n"
              "and the other shared fields are bounded before trimming or normalization.");
  return table;
}

}  // namespace orvane
