// Tokens by which programs act for a person: /admin/api-credentials
#pragma once

#include <string>
#include <vector>

#include "admin/operation.h"
#include "store/people/api_credentials.h"

namespace orvane::admin {

struct Credentials {
  std::vector<api_credentials::Credential> credentials;  // the newest first
  static const record::Table& table();
};

struct Revocation {
  api_credentials::Credential credential;
  static const record::Table& table();
};

struct CredentialRequest {
  std::string username;
  std::string label;
  static const record::Table& table();
};

Credentials list_credentials(const Context& context);
// The answer is the only place where the token is ever shown.
api_credentials::Issued issue_credential(const CredentialRequest& request, const Context& context);
api_credentials::Issued rotate_credential(const Context& context);
// It is refused from the next request on.
Revocation revoke_credential(const Context& context);

}  // namespace orvane::admin
