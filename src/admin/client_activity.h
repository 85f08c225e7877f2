// GET /admin/activity/by-client
#pragma once

#include <vector>

#include "admin/operation.h"
#include "store/people/client_activity.h"

namespace orvane::admin {

struct ClientActivityQuery {
  std::uint32_t since_days = 0;  // besides today; 0: since ever

  static const record::Table& table();
};

struct ClientActivityAnswer {
  std::vector<client_activity::Total> by_client;  // the busiest first

  static const record::Table& table();
};

ClientActivityAnswer client_activity(const ClientActivityQuery& query, const Context& context);

}  // namespace orvane::admin
