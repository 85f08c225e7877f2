/*
 * Lists, for the three structs that make up a webhook request, which fields are written and under
 * which keys. The request's table has the page and the context as its two fields, each of which
 * has a table of its own.
 */
#include "wiki/admission_request.h"

namespace orvane {

using record::defaulted;
using record::optional;
using record::required;

const record::Table& AdmissionContext::table() {
  using C = AdmissionContext;
  // Built once on the first call, even when threads race for it. A field without a row here, such
  // as skipped_webhooks, stays out of the record.
  static const auto table = record::Table::of<C>("AdmissionContext", {
      required<&C::workspace>("workspace"),
      required<&C::project>("project"),
      optional<&C::destination_workspace>("destination_workspace").left_out(),
      optional<&C::destination_project>("destination_project").left_out(),
      required<&C::actor>("actor"),
      required<&C::op>("op"),
      defaulted<&C::partial_failure>("partial_failure").left_out(),
      optional<&C::message_id>("message_id").left_out(),
      optional<&C::to_agent>("to_agent").left_out(),
      optional<&C::from_workspace>("from_workspace").left_out(),
      optional<&C::from_project>("from_project").left_out(),
  });
  return table;
}

const record::Table& AdmissionPage::table() {
  using P = AdmissionPage;
  // The order of the rows is the order of the keys in the JSON, which the tests compare as text.
  static const auto table = record::Table::of<P>("AdmissionPage", {
      required<&P::path>("path"),
      required<&P::frontmatter>("frontmatter"),
      required<&P::body>("body"),
  });
  return table;
}

const record::Table& AdmissionRequest::table() {
  using R = AdmissionRequest;
  static const auto table = record::Table::of<R>("AdmissionRequest", {
      required<&R::page>("page"),
      required<&R::ctx>("ctx"),
  });
  return table;
}

}  // namespace orvane
