// What may be stopped by two: whoever asked for it, and the server that ends.
#pragma once

#include <stop_token>

namespace orvane {

class EitherStop {
 public:
  EitherStop(const std::stop_token& one, const std::stop_token& other)
      : by_one_(one, Forward{source_}), by_other_(other, Forward{source_}) {}

  std::stop_token token() const { return source_.get_token(); }

 private:
  struct Forward {
    std::stop_source& to;
    void operator()() const { to.request_stop(); }
  };

  std::stop_source source_;
  std::stop_callback<Forward> by_one_, by_other_;
};

}  // namespace orvane
