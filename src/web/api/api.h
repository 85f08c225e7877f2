// GET /api/v1/...: what the pages show, as JSON for programs. An answer is a function and a line in routes.cpp.
// Where something can't be answered, the answer is {"error": text}.
#pragma once

#include <stdexcept>
#include <string>

#include "store/pages/listing.h"
#include "web/frame/visit.h"

namespace orvane::web::api {

class Refusal : public std::runtime_error {
 public:
  Refusal(int status, const std::string& text) : std::runtime_error(text), status_(status) {}
  int status() const { return status_; }

 private:
  int status_;
};

// That the path names, for whoever may read it.
ResolvedScope project(db::Connection& db, const Visit& visit);

// A page in a list.
json::Object entry(const pages::Heading& page);

// How many are wanted: at least one.
std::uint64_t bounded(std::uint64_t limit, std::uint64_t most);

json::Value workspaces(const Visit& visit);
json::Value projects(const Visit& visit);
json::Value pages(const Visit& visit);
json::Value recent(const Visit& visit);
json::Value source_files(const Visit& visit);
json::Value graph(const Visit& visit);
json::Value project_graph(const Visit& visit);
json::Value page(const Visit& visit);
json::Value history(const Visit& visit);
json::Value sessions(const Visit& visit);
json::Value observations(const Visit& visit);
json::Value handoffs(const Visit& visit);
json::Value briefing(const Visit& visit);
json::Value overview(const Visit& visit);
json::Value workspace_overview(const Visit& visit);
json::Value search(const Visit& visit);
json::Value guides(const Visit& visit);
json::Value guide(const Visit& visit);
json::Value feature_status(const Visit& visit);

}  // namespace orvane::web::api
