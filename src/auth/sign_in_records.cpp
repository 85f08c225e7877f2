/*
 * Ties the fields of the sign-in records to their names in JSON, one table for each record. The
 * routes hand these tables to http::read_body for what comes in, and answers are turned into JSON
 * as records. Each table is built at the first call and kept for good, so the returned references
 * stay valid.
 */
#include "auth/sign_in_records.h"

namespace orvane {

// Both fields come from strangers; log_in trims the name but takes the password as it is.
const record::Table& Credentials::table() {
  static const auto table = record::Table::of<Credentials>("LoginBody", {
      record::required<&Credentials::username>("username"),
      record::required<&Credentials::password>("password").holds_secrets(),
  });
  return table;
}

// The table does not compare the new password with its confirmation: change_password does.
const record::Table& PasswordChange::table() {
  using P = PasswordChange;
  static const auto table = record::Table::of<P>(
      "ChangePasswordBody",
      {
          record::required<&P::current_password>("current_password").holds_secrets(),
          record::required<&P::new_password>("new_password").holds_secrets(),
          record::required<&P::new_password_confirmation>("new_password_confirmation")
              .holds_secrets(),
      });
  return table;
}

// Names no user, because recover takes the name of root from the settings.
const record::Table& Recovery::table() {
  using R = Recovery;
  static const auto table = record::Table::of<R>(
      "RecoveryBody",
      {
          record::required<&R::recovery_token>("recovery_token").holds_secrets(),
          record::required<&R::new_password>("new_password").holds_secrets(),
          record::required<&R::new_password_confirmation>("new_password_confirmation")
              .holds_secrets(),
      });
  return table;
}

// Also used within SignedIn, whose `capabilities` is one of these records.
const record::Table& Capabilities::table() {
  static const auto table = record::Table::of<Capabilities>("Capabilities", {
      record::required<&Capabilities::normal_read>("normal_read"),
      record::required<&Capabilities::normal_write>("normal_write"),
      record::required<&Capabilities::admin>("admin"),
      record::required<&Capabilities::user_management>("user_management"),
  });
  return table;
}

const record::Table& SignedIn::table() {
  static const auto table = record::Table::of<SignedIn>("UserSummary", {
      record::optional<&SignedIn::username>("username"),
      record::optional<&SignedIn::name>("name"),
      record::optional<&SignedIn::role>("role"),
      record::required<&SignedIn::must_change_password>("must_change_password"),
      record::required<&SignedIn::via>("via"),
      record::required<&SignedIn::capabilities>("capabilities"),
  });
  return table;
}

// `csrf` is optional here, though introspect turns down a changing method without it.
const record::Table& SessionQuestion::table() {
  static const auto table = record::Table::of<SessionQuestion>(
      "SessionIntrospectBody",
      {
          record::required<&SessionQuestion::session>("session").holds_secrets(),
          record::required<&SessionQuestion::method>("method"),
          record::optional<&SessionQuestion::csrf>("csrf").holds_secrets(),
      });
  return table;
}

// A refusal carries no username, so that field is optional while the two flags are required.
const record::Table& SessionVerdict::table() {
  static const auto table = record::Table::of<SessionVerdict>(
      "SessionIntrospection",
      {
          record::required<&SessionVerdict::authenticated>("authenticated"),
          record::optional<&SessionVerdict::username>("username").left_out(),
          record::required<&SessionVerdict::can_manage_api_keys>("can_manage_api_keys"),
      });
  return table;
}

}  // namespace orvane
