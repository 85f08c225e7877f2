#include <csignal>
#include <string>
#include <vector>

#include "base/foreground_program.h"
#include "base/process_env.h"
#include "cli/line/run.h"

int main(int count, char** words) {
  // Whoever reads our output may leave early; writing then fails like any other write.
  std::signal(SIGPIPE, SIG_IGN);
  // The same for a file that may not grow any more (ulimit -f).
  std::signal(SIGXFSZ, SIG_IGN);
  const std::vector<std::string> typed(words + (count > 0), words + count);
  orvane::keep_own_words({words, words + count});
  return orvane::cli::run(typed, orvane::ProcessEnv::capture());
}
