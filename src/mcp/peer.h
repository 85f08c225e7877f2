// The program at the other end, for as long as a transport remembers it.
#pragma once

#include <functional>
#include <map>
#include <mutex>
#include <stop_token>
#include <string>

#include "base/json.h"

namespace orvane::mcp {

class Peer {
 public:
  // What it called itself when it connected; empty before.
  std::string name() const;
  void introduce(std::string_view name);

  // A request that is being answered. It is to stop when the peer cancels it or `gone` fires.
  class Call {
   public:
    Call(Peer& peer, const json::Value& id, const std::stop_token& gone);
    ~Call();
    std::stop_token stop() const { return stop_.get_token(); }

   private:
    Peer& peer_;
    const std::string id_;
    std::stop_source stop_;
    std::stop_callback<std::function<void()>> gone_;
  };
  void cancel(const json::Value& id);

 private:
  mutable std::mutex lock_;
  std::string name_;
  std::map<std::string, std::stop_source> calls_;
};

}  // namespace orvane::mcp
