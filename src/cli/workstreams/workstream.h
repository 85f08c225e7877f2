// What the launcher and the commands for workstreams say to the server, see hooks/workstream_routes.h.
#pragma once

#include <chrono>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"
#include "cli/server/client.h"
#include "hooks/workstream_routes.h"

namespace orvane::cli {

// The server of a checkout, as its agents know it: with their key, where their user has another one, or work would belong
// to somebody else than their sessions.
ServerTarget agents_server(const Invocation& invocation, const std::optional<std::filesystem::path>& directory = {},
                           std::chrono::milliseconds patience = std::chrono::seconds(30));

// Whether the rules of a checkout keep its work out of that server's memory.
bool is_kept_out(const std::filesystem::path& directory, AgentKind agent, const Invocation& invocation);

// Which workstreams are those of a checkout. The options name another project than the directory does.
hooks::CheckoutRequest checkout_request(const std::filesystem::path& directory, const ProcessEnv& env,
                                        const std::optional<std::string>& workspace = {},
                                        const std::optional<std::string>& project = {});

// Throws, with the rule, for what can't be the name of a workstream.
void check_workstream_name(const std::optional<std::string>& name, const Localizer& localizer);

// "machine:1234"
std::string lease_owner(const ProcessEnv& env);

// Whether anybody does, without waiting for long where it has not lately. Agents wait for that.
bool answers(const ServerTarget& server, const Invocation& invocation);
// Whether nobody has answered, or only a proxy in the server's place.
bool is_server_away(const std::exception& error);
// Whether it would take another time what it has failed with now: its disk may be full, or a backup holds its database.
bool is_server_in_trouble(const std::exception& error);

}  // namespace orvane::cli
