// One process's attempt to deliver what waits for one server.
#pragma once

#include <filesystem>
#include <map>
#include <set>
#include <span>
#include <string>
#include <unordered_set>
#include <vector>

#include "cli/hook/delivery.h"
#include "cli/hook/delivery_turn.h"
#include "cli/hook/drain.h"
#include "cli/hook/spool.h"
#include "cli/server/credentials.h"

namespace orvane::cli {

class QueueDelivery {
 public:
  QueueDelivery(const Invocation& invocation, const DrainLimits& limits, std::filesystem::path queue)
      : invocation_(invocation), limits_(limits), queue_(std::move(queue)) {}

  // Not to be called twice.
  DrainReport run();

 private:
  using Clock = std::chrono::steady_clock;

  struct Destination {
    std::string server;   // its URL
    Credential credential;
    std::string profile;  // empty: none

    auto operator<=>(const Destination&) const = default;
  };
  struct Event {
    std::filesystem::path file;
    spool::Entry entry;
    Destination destination;

    std::string query() const;
    std::string parameter(std::string_view name) const;
    std::string session() const;
    bool is_end() const;
  };
  // What has been learned of a destination.
  struct Route {
    Destination leads_to;
    bool is_open = true;
    std::vector<std::filesystem::path> failed{};  // events, since the server has last taken one
    std::size_t failures = 0;                     // in a row
    bool was_renewed = false;                     // its sign-in
  };

  std::chrono::milliseconds time_left() const;
  bool is_over() const { return is_away_ || Clock::now() >= end_; }
  void clean_waiting() const;
  std::vector<std::filesystem::path> take_new_files();
  void send(const std::vector<std::filesystem::path>& files);
  std::optional<Event> load(const std::filesystem::path& file);
  Credential credential_of(const spool::Entry& entry);

  static std::string batch_body(std::span<const Event> events);
  void send_batch(std::span<Event> events);
  void suspect(Route& route, std::size_t events);
  bool takes_newest(Route& route, std::span<Event>& events);
  std::span<Event> settle_batch(Route& route, std::span<Event> events, const HookClient::Answer& reply);
  bool comes_too_early(const Event& event) const;
  void send_alone(Route& route, const Event& event);
  HookClient::Answer post(Route& route, const std::string& path, const std::string& body, std::size_t events);
  bool renews(Route& route) const;
  std::optional<Destination> other_way(const Destination& tried, const HookClient::Answer& answer);
  bool is_same_person(const Destination& tried, const Credential& now);
  Credential newest_credential(const Destination& tried) const;
  std::optional<Destination> new_place(const Destination& tried) const;
  DeliveryTrouble trouble_with(const Destination& tried, const HookClient::Answer& answer) const;

  void settle(Route& route, const Event& event, std::string_view outcome);
  void fail(Route& route, const Event& event);
  void count_attempt(const std::filesystem::path& file);
  void remove(const std::filesystem::path& file, std::size_t& count);

  const Invocation& invocation_;
  const DrainLimits limits_;
  const std::filesystem::path queue_;
  Clock::time_point end_{};
  std::optional<DeliveryTurn> turn_;
  HookClient client_;
  std::map<std::string, Credential> kept_;  // by servers: to look one up may take a renewal
  std::unordered_set<std::string> seen_;  // files: paths take long to compare
  std::map<Destination, Route> routes_;
  std::set<std::string> interrupted_;  // sessions of which not all that came before has arrived
  bool is_away_ = false;               // nobody takes the connection
  bool takes_events_ = false;
  std::optional<DeliveryTrouble> trouble_;  // since it has last taken one
  DrainReport report_;
};

}  // namespace orvane::cli
