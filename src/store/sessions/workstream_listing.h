// The workstreams of all projects, for whoever runs the server: those that need a look come first.
#pragma once

#include "store/sessions/workstreams.h"

namespace orvane::workstreams {

// In the order in which they are listed.
enum class Attention {
  active,       // an agent is at work
  interrupted,  // the last one ended badly, or nobody knows how
  completed,
  empty,  // nothing was done yet
};
const record::Names& names_of(Attention);

struct LatestRun {
  Uuid id;
  AgentKind agent;
  Micros started_at;
  std::optional<Micros> ended_at;
};

struct Overview {
  Uuid id;
  std::string workspace;
  std::string project;
  std::string name;
  Micros updated_at;
  Attention attention;
  std::uint64_t events;
  std::optional<LatestRun> run;
  std::vector<AgentKind> agents;  // whose sessions go on there, the latest first
};
std::vector<Overview> by_attention(db::Connection& db, Micros now, std::uint64_t limit, std::uint64_t offset);

}  // namespace orvane::workstreams
