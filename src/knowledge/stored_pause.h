// The pause of the queue, kept in a file for the next server.
//
// It holds for one route to the model (llm::Models): whoever has mended the key, the address or the
// model is served at once.
#pragma once

#include <filesystem>

#include "base/digest.h"
#include "base/time.h"

namespace orvane::knowledge {

class StoredPause {
 public:
  StoredPause() = default;  // kept nowhere
  // Reads what the last server left. A file that can't be read is no pause.
  StoredPause(const std::filesystem::path& data_dir, const digest::Sha256& route);

  Micros until() const { return until_; }
  // The last pause was for another route: nobody knows yet how this one does.
  bool has_new_route() const { return has_new_route_; }

  // Failures are only logged.
  void begin(Micros until);
  // The queue goes on.
  void end();

 private:
  void write(Micros until);

  std::filesystem::path file_;
  digest::Sha256 route_{};
  Micros until_ = 0;
  bool has_new_route_ = false;
};

}  // namespace orvane::knowledge
