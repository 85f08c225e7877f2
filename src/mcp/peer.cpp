/*
 * Keeps a stop source for each running request under its id, so that a cancellation can reach it
 * from another thread.
 */
#include "mcp/peer.h"

namespace orvane::mcp {

std::string Peer::name() const {
  const std::lock_guard guard(lock_);
  return name_;
}

void Peer::introduce(std::string_view name) {
  const std::lock_guard guard(lock_);
  name_ = name;
}

// If `gone` has already fired, the callback runs during construction, so `stop_` must be declared
// before `gone_`.
Peer::Call::Call(Peer& peer, const json::Value& id, const std::stop_token& gone)
    : peer_(peer), id_(json::write(id)), gone_(gone, [this] { stop_.request_stop(); }) {
  const std::lock_guard guard(peer_.lock_);
  peer_.calls_.insert_or_assign(id_, stop_);
}

Peer::Call::~Call() {
  const std::lock_guard guard(peer_.lock_);
  peer_.calls_.erase(id_);
}

void Peer::cancel(const json::Value& id) {
  std::unique_lock guard(lock_);
  const auto call = calls_.find(json::write(id));
  if (call == calls_.end()) return;
  // The copy shares its state with the call's own source and stays valid if the call ends
  // meanwhile.
  std::stop_source stop = call->second;
  guard.unlock();  // whoever listens may take its time
  stop.request_stop();
}

}  // namespace orvane::mcp
