// For tests: a server on an empty store, with the project default/scratch.
#pragma once

#include "mcp/server.h"
#include "wiki/test_wiki.h"

namespace orvane::mcp {

// Builds a whole server in memory of the test and calls its tools as a client would, by a
// "tools/call" message. The order of the members matters: auth and active_projects refer to
// config, services to all of them, and server is made from services. What else they need comes
// from TestWiki, which as the base is constructed first.
struct TestServer : TestWiki {
  Config config;
  AuthState auth{config.auth, store};
  ActiveProjects active_projects{config.auto_scope, project};
  Services services{store, wiki, config, auth, active_projects, sanitizer, admission};
  Server server{services};

  // The tool's answer, or the text of its error.
  json::Value call(std::string_view tool, json::Object arguments = {}) {
    return call(server, tool, std::move(arguments));
  }
  static json::Value call(Server& server, std::string_view tool, json::Object arguments,
                          const http::Request* request = nullptr) {
    Peer peer;
    const json::Object message = {
        {"id", 1},
        {"method", "tools/call"},
        {"params", {{"name", tool}, {"arguments", std::move(arguments)}}}};
    const json::Value reply = *server.receive(message, peer, {}, request).message;
    // A refused message has an "error" and no "result", so this comes before the result is read. A
    // tool that failed gives its plain text, which is not parsed as JSON.
    if (const json::Value* error = json::find(reply, "error")) return error->at("message");
    const json::Value& text = reply.at("result").at("content").at(0).at("text");
    return reply.at("result").at("isError") == true ? text : json::parse(text.as_string());
  }
};

}  // namespace orvane::mcp
