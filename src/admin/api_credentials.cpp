/*
 * Lists, issues, rotates and revokes the credentials by which programs act for a person. Issuing
 * and rotating need the server's pepper and ask for it before they touch the store; listing and
 * revoking work without it. Rotation and revocation take the credential's id from the request's
 * path, and turn an empty result from the store into a 404. Each change runs inside one named
 * write.
 */
#include "admin/api_credentials.h"

namespace orvane::admin {
namespace {

const std::string& token_pepper(const Context& context) {
  // The reference returned points into the context's configuration, so it is good only as long as
  // that is.
  if (const auto& pepper = context.config.auth.token_pepper) return *pepper;
  throw Refusal(503,
                "API keys need a secret that this server lacks: set [auth].token_pepper in its "
                "config.toml to the output of `orvane generate-auth-token`, and restart it");
}

// The one that the path names.
Uuid requested(const Context& context) {
  const std::string_view id = context.request.parameter("id");
  // Text that is no UUID is refused with 400 before the store is asked; a well-formed id that
  // matches nothing gets 404 later, from existing.
  if (const auto credential = Uuid::parse(id)) return *credential;
  throw Refusal(400, fmt::format("invalid uuid: {}", id));
}

// `credential` is empty when there is none.
template <class T>
T existing(std::optional<T> credential) {
  if (!credential) throw Refusal(404, "no such credential");
  return *std::move(credential);
}

}  // namespace

const record::Table& Credentials::table() {
  static const auto table = record::Table::of<Credentials>(
      "CredentialList", {
                            record::required<&Credentials::credentials>("credentials"),
                        });
  return table;
}

const record::Table& Revocation::table() {
  static const auto table = record::Table::of<Revocation>(
      "RevokeResponse", {
                            record::required<&Revocation::credential>("credential"),
                        });
  return table;
}

const record::Table& CredentialRequest::table() {
  static const auto table = record::Table::of<CredentialRequest>(
      "CreateApiCredentialRequest", {
                                        record::required<&CredentialRequest::username>("username"),
                                        record::required<&CredentialRequest::label>("label"),
                                    });
  return table;
}

Credentials list_credentials(const Context& context) {
  return {context.store.read(api_credentials::all)};
}

api_credentials::Issued issue_credential(const CredentialRequest& request, const Context& context) {
  const std::string& pepper = token_pepper(context);
  return context.store.write("create_api_credential", [&](db::Connection& db) {
    // The user is looked up inside the same write that issues the credential, so both steps see
    // the same state.
    return *api_credentials::issue(db, find_user(db, request.username), request.label, pepper,
                                   now_micros());
  });
}

api_credentials::Issued rotate_credential(const Context& context) {
  // The pepper comes first, so a server without one answers 503 even when the id is malformed.
  const std::string& pepper = token_pepper(context);
  const Uuid id = requested(context);
  return existing(context.store.write("rotate_api_credential", [&](db::Connection& db) {
    return api_credentials::rotate(db, id, pepper);
  }));
}

Revocation revoke_credential(const Context& context) {
  const Uuid id = requested(context);
  return {existing(context.store.write("revoke_api_credential", [&](db::Connection& db) {
    // The credential is read back after the revocation and within the same write, so the answer
    // shows it as revoked. For an unknown id the find comes back empty, and existing refuses once
    // the write is over.
    api_credentials::revoke(db, id, now_micros());
    return api_credentials::find(db, id);
  }))};
}

}  // namespace orvane::admin
