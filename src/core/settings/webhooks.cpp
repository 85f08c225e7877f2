/*
 * Describes the webhooks that are called around changes to memory: where each one is, for which
 * operations it is called and what its failure means. WebhookConfig holds a list of WebhookHeader
 * entries, and the two enums supply the spellings for its policy and events. Tables and lists are
 * built on the first call and reused.
 */
#include "core/settings/webhooks.h"

namespace orvane {

using record::defaulted;
using record::required;

const record::Names& names_of(FailurePolicy) {
  using enum FailurePolicy;
  static const record::Names names("FailurePolicy", {{ignore, "ignore"}, {reject, "reject"}});
  return names;
}

const record::Names& names_of(AdmissionOp) {
  using enum AdmissionOp;
  // Enumerator and spelling agree except for delete_page, written "delete", which as a C++ keyword
  // can't name an enumerator. An operation added to the enum needs a row here as well.
  static const record::Names names("AdmissionOp", {
      {write_page, "write_page"},
      {consolidate, "consolidate"},
      {delete_page, "delete"},
      {delete_event_ledger, "delete_event_ledger"},
      {purge_project, "purge_project"},
      {purge_session, "purge_session"},
      {purge_workspace, "purge_workspace"},
      {move_project, "move_project"},
      {move_session, "move_session"},
      {handoff_begin, "handoff_begin"},
      {handoff_accept, "handoff_accept"},
      {handoff_cancel, "handoff_cancel"},
      {message_send, "message_send"},
      {message_pop, "message_pop"},
      {message_cancel, "message_cancel"},
  });
  return names;
}

const record::Table& WebhookHeader::table() {
  using S = WebhookHeader;
  // The entry takes the path of a file, not the value itself, so a secret stays out of the
  // configuration.
  static const auto table = record::Table::of<S>("WebhookHeader", {
      required<&S::name>("name").says("Name of the header."),
      required<&S::value_file>("value_file")
          .says("File that holds its value, relative to the data directory."),
  });
  return table;
}

const record::Table& WebhookConfig::table() {
  using S = WebhookConfig;
  // Name, url and events are required, since no default could sensibly replace them. With the
  // defaults a webhook is waited for, for 2000 milliseconds, and a failed call lets the operation
  // go on; only reject turns a failure into a refusal.
  static const auto table = record::Table::of<S>("WebhookConfig", {
      required<&S::name>("name").says("Name by which messages and callers call the webhook."),
      required<&S::url>("url").says("Where the operation is sent, as JSON."),
      defaulted<&S::timeout_ms>("timeout_ms").says("Milliseconds that an answer may take."),
      defaulted<&S::failure_policy>("failure_policy")
          .says("What a failed call means: ignore lets the operation go on, reject refuses it."),
      required<&S::events>("events").says("The operations for which it is called."),
      defaulted<&S::blocking>("blocking")
          .says("Waits for the answer, which may refuse or change the operation. Otherwise the "
                "webhook is told afterwards."),
      defaulted<&S::projects>("projects").left_out()
          .says("Only for these projects, each as workspace/project."),
      defaulted<&S::headers>("headers").left_out().says("Extra HTTP headers."),
  });
  return table;
}

}  // namespace orvane
