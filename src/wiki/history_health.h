// What a person should know about the wiki's history: why there are no commits at the moment, and
// which files are left out of it. The log tells when that begins and when it ends, not every time
// that somebody notices; the status tells it as long as it lasts.
#pragma once

#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/record.h"

namespace orvane::wiki {

class HistoryHealth {
 public:
  struct LeftOut {
    std::string path;
    std::string reason;
    static const record::Table& table();
  };
  struct Report {
    std::optional<std::string> problem;  // no commits until it is solved
    std::vector<LeftOut> left_out;       // by path; a directory stands for all below it
    static const record::Table& table();
  };

  void leave_out(const std::string& path, std::string_view reason);
  // Around a look at all files: what it does not leave out again is forgotten.
  void begin_look();
  void end_look();
  // It is in the history.
  void take_in(const std::string& path);
  // It is gone, with all that was below it.
  void forget(const std::string& path);

  void failed(std::string_view problem);
  void succeeded();

  // Of all files, or of those below a directory.
  Report report(std::string_view directory = {}) const;

 private:
  struct Reason {
    std::string text;
    bool is_old = false;  // from before the look that goes on
  };

  mutable std::mutex lock_;  // held for a few instructions only
  std::map<std::string, Reason> left_out_;
  std::optional<std::string> problem_;
};

}  // namespace orvane::wiki
