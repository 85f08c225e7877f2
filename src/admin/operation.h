// The administration API: what operators do with a running server, by the command line or by
// programs of their own. An operation is a function in its own file and a line in routes.cpp:
//
//   PageAnswer read_page(const PageQuery& query, const Context& context);
//
// It gets the query of a GET or the JSON body of any other request, and what it returns is the
// answer. Commands use the same records.
#pragma once

#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>

#include "auth/auth_state.h"
#include "core/ingest_counts.h"
#include "core/settings.h"
#include "core/tool_counts.h"
#include "store/projects/scope.h"
#include "store/search/index_statistics.h"
#include "store/store.h"
#include "wiki/wiki.h"

namespace orvane::llm {
class Chains;
class Reranking;
}
namespace orvane::knowledge {
class Bootstrapper;
class Consolidator;
class Improver;
class ProfilePass;
class RecallNotes;
class SessionWorker;
}  // namespace orvane::knowledge

namespace orvane {
class ActiveProjects;
class AdmissionChain;
class Meaning;
}

namespace orvane::admin {

class Compaction;

// The same for all requests.
struct Services {
  Store& store;
  Wiki& wiki;
  const Config& config;
  AuthState& auth;
  const IngestCounts* ingest = nullptr;                  // of a server to which agents report
  llm::Chains* models = nullptr;                         // of a server that may ask some
  knowledge::SessionWorker* session_worker = nullptr;  // the same
  Meaning* meaning = nullptr;                            // of a server that finds pages by it
  llm::Reranking* reranking = nullptr;                   // where one is configured
  knowledge::RecallNotes* recall = nullptr;              // where what people read is kept for them
  knowledge::Improver* improver = nullptr;             // of one that can learn from sessions
  knowledge::ProfilePass* profiles = nullptr;  // of a server that learns from several projects
  const ToolCounts* tools = nullptr;             // of a server with tools
  statistics::IndexStatistics* index = nullptr;
  knowledge::Bootstrapper* bootstrapper = nullptr;  // of a server that others can ask
  AdmissionChain* admission = nullptr;
  ActiveProjects* active_projects = nullptr;  // of a server to which agents report
  std::optional<std::string> home{};          // of its user: no checkout, even if somebody works there
  std::shared_ptr<Compaction> compaction{};           // made with the routes
};

struct Context : Services {
  const http::Request& request;
  const Caller& caller;
};

// The request can't be fulfilled. The answer is {"error": text}, behind what else there is to say.
class Refusal : public std::runtime_error {
 public:
  Refusal(int status, const std::string& text, json::Object answer = {})
      : std::runtime_error(text), status_(status), answer_(std::move(answer)) {
    answer_["error"] = text;
  }
  int status() const { return status_; }
  const json::Object& answer() const { return answer_; }

 private:
  int status_;
  json::Object answer_;
};

// An existing project. Whoever gets here may see and change all of them.
ResolvedScope find_project(const Context& context, std::string_view workspace,
                           std::string_view project);

// An existing account.
Uuid find_user(db::Connection& db, std::string_view username);

// Refuses what is no path of a page.
void check_path(std::string_view path);
// The page that a request means, under the name that it has: accents can be written in two ways.
WikiFile find_page(const Context& context, const Scope& project, std::string_view path);

}  // namespace orvane::admin
