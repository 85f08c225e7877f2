// How the answers about profiles are written and read.
#include "admin/profile.h"

namespace orvane::admin {

using record::defaulted;
using record::optional;
using record::required;
using record::Table;

// The workspace may be left out and is then project_names::default_workspace, as the struct
// initializes it.
const Table& ProfileQuery::table() {
  using Q = ProfileQuery;
  // A static local is built at the first call, once even if several threads arrive together, and
  // lives until the program ends, so the returned reference stays valid. The other tables here
  // rely on the same.
  static const auto table = Table::of<Q>("ProfileQuery", {
                                                             defaulted<&Q::workspace>("workspace"),
                                                             optional<&Q::user>("user"),
                                                         });
  return table;
}

// Shared by the scope of several answers and by contribute_opt_outs, so a renamed key changes them
// together.
const Table& ProfilePlace::table() {
  using P = ProfilePlace;
  static const auto table = Table::of<P>("ScopeNames", {
                                                           required<&P::workspace>("workspace"),
                                                           required<&P::project>("project"),
                                                       });
  return table;
}

// share is what is configured, effective_share what find worked out, where empty stands for off.
// That is why the first is required and the second optional.
const Table& ProfileStatus::table() {
  using S = ProfileStatus;
  // do_not_record_count repeats the length of do_not_record, and the two byte limits are the
  // clamped ones, not those in the configuration. scope is empty and entries 0 as long as the
  // profile doesn't exist.
  static const auto table = Table::of<S>(
      "StatusResponse", {
                            required<&S::enabled>("enabled"),
                            required<&S::share>("share"),
                            optional<&S::effective_share>("effective_share"),
                            required<&S::distinguishes_operators>("distinguishes_operators"),
                            required<&S::min_projects>("min_projects"),
                            optional<&S::min_sessions>("min_sessions"),
                            defaulted<&S::do_not_record>("do_not_record"),
                            defaulted<&S::do_not_record_count>("do_not_record_count"),
                            required<&S::inject_on_session_start>("inject_on_session_start"),
                            required<&S::digest_max_bytes>("digest_max_bytes"),
                            required<&S::baseline_max_bytes>("baseline_max_bytes"),
                            required<&S::apply_max_lines>("apply_max_lines"),
                            required<&S::llm>("llm"),
                            optional<&S::scope>("scope"),
                            required<&S::entries>("entries"),
                            required<&S::digest_bytes>("digest_bytes"),
                            required<&S::contribute_opt_outs>("contribute_opt_outs"),
                        });
  return table;
}

const Table& ListedEntry::table() {
  using E = ListedEntry;
  // category is empty for a page directly in profile/, and it is the one field here that isn't
  // required. enforced_by is a plain flag, filled from is_enforced, and names no tool.
  static const auto table = Table::of<E>("ListEntry", {
                                                          required<&E::path>("path"),
                                                          defaulted<&E::category>("category"),
                                                          required<&E::statement>("statement"),
                                                          required<&E::applies_to>("applies_to"),
                                                          required<&E::enforced_by>("enforced_by"),
                                                      });
  return table;
}

const Table& ProfileList::table() {
  using L = ProfileList;
  // An empty scope goes with empty entries, since both come from the same lookup: without a
  // profile there is no place and nothing to load.
  static const auto table = Table::of<L>("ListResponse", {
                                                             optional<&L::scope>("scope"),
                                                             required<&L::entries>("entries"),
                                                         });
  return table;
}

const Table& ReviewedEntry::table() {
  using E = ReviewedEntry;
  // The optional fields come from the frontmatter of a page that people may edit, so a missing or
  // mistyped value is left empty and doesn't fail the review. confidence also takes whole numbers,
  // such as 1. evidence is passed on as whatever JSON the page holds.
  static const auto table = Table::of<E>("ReviewEntry", {
                                                            required<&E::path>("path"),
                                                            defaulted<&E::category>("category"),
                                                            required<&E::statement>("statement"),
                                                            optional<&E::projects>("projects"),
                                                            optional<&E::confidence>("confidence"),
                                                            optional<&E::first_seen>("first_seen"),
                                                            optional<&E::last_seen>("last_seen"),
                                                            optional<&E::generality>("generality"),
                                                            required<&E::managed>("managed"),
                                                            defaulted<&E::evidence>("evidence"),
                                                        });
  return table;
}

const Table& ProfileReview::table() {
  using R = ProfileReview;
  // entries comes from the pages as they are; waiting, pending_updates, hand_edited, forgotten and
  // blocked come from the preview. On a server without a profile pass these lists are empty, and
  // share may still be set.
  static const auto table =
      Table::of<R>("ReviewResponse", {
                                         optional<&R::share>("share"),
                                         required<&R::entries>("entries"),
                                         required<&R::waiting>("waiting"),
                                         required<&R::pending_updates>("pending_updates"),
                                         required<&R::hand_edited>("hand_edited"),
                                         required<&R::forgotten>("forgotten"),
                                         defaulted<&R::blocked>("blocked"),
                                     });
  return table;
}

const Table& ProfileLinesQuery::table() {
  using Q = ProfileLinesQuery;
  // Unlike in ProfileQuery the workspace is required: together with project it selects the stack
  // and the choice to consume, besides the profile.
  static const auto table = Table::of<Q>("ApplyQuery", {
                                                           required<&Q::workspace>("workspace"),
                                                           required<&Q::project>("project"),
                                                           optional<&Q::user>("user"),
                                                       });
  return table;
}

const Table& ProfileLines::table() {
  using L = ProfileLines;
  // Look at consume before taking empty lines for an empty profile: false means that the project
  // wants none, and lines and omitted are then left at their defaults. Otherwise the number of
  // lines plus omitted is the number of entries that fit the project.
  static const auto table = Table::of<L>("ApplyResponse", {
                                                              optional<&L::scope>("scope"),
                                                              required<&L::consume>("consume"),
                                                              required<&L::lines>("lines"),
                                                              required<&L::omitted>("omitted"),
                                                          });
  return table;
}

}  // namespace orvane::admin
