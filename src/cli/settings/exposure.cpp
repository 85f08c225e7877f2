#include "cli/settings/exposure.h"

#include <fmt/format.h>

#include <stdexcept>

namespace orvane::cli {

ExposureWarning check_exposure(const ExposureFacts& facts) {
  if (facts.is_loopback) return {};
  if (facts.people_sign_in && !facts.cookies_need_https) {
    if (!facts.has_authentication || !facts.allows_people_in_clear) {
      throw std::runtime_error(fmt::format(
          "refusing human authentication on non-loopback plain HTTP address {}: passwords and session "
          "cookies require [auth].secure_cookie=true behind a trusted HTTPS reverse proxy. Non-Secure "
          "human cookies are allowed only on loopback unless --allow-insecure-human-auth explicitly "
          "accepts plaintext transport.",
          facts.address));
    }
    return {fmt::format("WARNING: orvane is serving HUMAN AUTHENTICATION on plain HTTP at {} because "
                        "--allow-insecure-human-auth was supplied. Passwords, API credentials, session "
                        "cookies, and memory data are unencrypted; a network peer can steal or modify "
                        "them. Use this only on a network whose plaintext risk you explicitly accept.",
                        facts.address),
            "starting human authentication on non-loopback plain HTTP because "
            "--allow-insecure-human-auth was supplied — passwords, API credentials, session cookies, and "
            "memory data cross the network unencrypted"};
  }
  if (facts.has_authentication) {
    return {"",
            "authentication is enabled but the server is bound to a non-loopback address on plain HTTP — "
            "bearer credentials travel cleartext on the network. Front orvane with a TLS-terminating "
            "reverse proxy (Caddy, Cloudflare Tunnel, nginx). See docs/https-via-proxy.md for copy-paste "
            "templates."};
  }
  if (facts.allows_no_authentication) {
    return {fmt::format("WARNING: orvane is listening on {} with NO AUTHENTICATION because "
                        "--allow-insecure-no-auth was supplied. Anyone who can reach this address can "
                        "call destructive MCP tools.",
                        facts.address),
            "starting unauthenticated plain HTTP on a non-loopback address because "
            "--allow-insecure-no-auth was supplied — anyone on the network can call destructive MCP "
            "tools"};
  }
  if (facts.in_container) {
    return {fmt::format("WARNING: orvane is listening on {} with NO AUTHENTICATION. Inside a container "
                        "the bind address cannot show whether this port reaches the network - the host "
                        "publish spec decides. Published with `-p 127.0.0.1:49374:49374` you are fine; "
                        "published on 0.0.0.0 or a LAN address, anyone on the network can call "
                        "destructive MCP tools. Run `orvane generate-auth-token` and set "
                        "ORVANE_AUTH_TOKEN.",
                        facts.address),
            "no ORVANE_AUTH_TOKEN configured. Inside a container the bind address cannot show whether "
            "this port reaches the network — that is decided by the host publish spec. If you published "
            "it with `-p 127.0.0.1:49374:49374` you are fine; if you published it on 0.0.0.0 or to a LAN "
            "address, anyone on the network can call destructive MCP tools. Generate a token with "
            "`orvane generate-auth-token` and set ORVANE_AUTH_TOKEN"};
  }
  throw std::runtime_error(fmt::format(
      "refusing unauthenticated plain HTTP on non-loopback address {}: anyone on the network could access "
      "orvane. Configure ORVANE_AUTH_TOKEN or bind to a loopback address. For intentional LAN use, pass "
      "--allow-insecure-no-auth explicitly and review TLS options in docs/https-via-proxy.md.",
      facts.address));
}

}  // namespace orvane::cli
