// What commands that manage people and their rights have in common: they ask before they take
// something away, show a secret once, and list what the server knows.
#pragma once

#include <initializer_list>
#include <string>
#include <string_view>
#include <vector>

#include "base/error.h"
#include "base/json.h"
#include "base/record.h"
#include "cli/server/client.h"
#include "core/i18n.h"

namespace orvane::cli {

// What `step` returns. `doing` is the message that tells what could not be done, should it fail.
template <class Step>
auto in_message(const Invocation& invocation, std::string_view doing, const Step& step) {
  return in_context([&] { return invocation.localizer.text(doing); }, step);
}

// The same for what the configured server is asked.
template <class Request>
auto ask_server(const Invocation& invocation, std::string_view doing, const Request& request) {
  return in_message(invocation, doing, [&] {
    ServerClient server = client_for_installation(invocation);
    return request(server);
  });
}

// "y", "yes", "s" and "sim", in any letter case.
bool is_yes(std::string_view answer);

// Asks on standard error and reads the answer from standard input, whatever that is. Throws unless
// it is a yes.
void confirm(const std::string& question);

// On standard output, where a script can catch it. Fails where it did not arrive: nobody will see
// it again.
void print_secret(std::string_view text);

// Lines whose cells stand below each other, made safe for a terminal. The titles are messages
// "cli-column-...".
std::string in_columns(const Localizer& localizer, std::initializer_list<std::string_view> titles,
                       std::vector<std::vector<std::string>> rows);

// The record with all its members: those that are absent are null.
json::Value with_all_members(json::Value written, const record::Table& table);
template <record::Record T>
json::Value with_all_members(const T& value) {
  return with_all_members(record::to_json(value), T::table());
}

}  // namespace orvane::cli
