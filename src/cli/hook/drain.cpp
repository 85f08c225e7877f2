/*
 * Sends what waits in the spool, which has one queue for each server, and starts the background
 * process that does the same. drain sorts events into queues, serves those that aren't empty in
 * parallel and adds up their reports; deliver turns the exception of one queue into a trouble in
 * its report. start_drain runs this program again with hook-drain and leaves its process number in
 * .last-drain for the next call.
 */
#include "cli/hook/drain.h"

#include <algorithm>
#include <cstdlib>
#include <fstream>
#include <system_error>
#include <thread>

#include "base/child_process.h"
#include "base/error.h"
#include "base/files.h"
#include "cli/hook/queue_delivery.h"
#include "cli/hook/spool.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

// What to do for one server. It fails alone.
DrainReport deliver(const Invocation& invocation, const DrainLimits& limits, const fs::path& queue) {
  try {
    return QueueDelivery(invocation, limits, queue).run();
  } catch (const std::exception& error) {
    DrainReport report{.waiting = spool::waiting_in(queue).events};
    report.troubles.push_back({DeliveryTrouble::Kind::unreadable, display_path(queue), describe(error)});
    return report;
  }
}

}  // namespace

void tell_of(const DeliveryTrouble& trouble, const Invocation& invocation) {
  using enum DeliveryTrouble::Kind;
  const std::string_view id = trouble.kind == away            ? "cli-delivery-away"
                              : trouble.kind == unauthorized  ? "cli-delivery-unauthorized"
                              : trouble.kind == other_program ? "cli-delivery-other-program"
                              : trouble.kind == refuses       ? "cli-delivery-refuses"
                                                              : "cli-delivery-unreadable";
  invocation.note(id, {{"server", trouble.server}, {"detail", trouble.detail}});
}

DrainReport drain(const Invocation& invocation, const DrainLimits& limits, const fs::path& queue) {
  const fs::path& data_dir = invocation.config.data_dir;
  DrainReport report;
  if (!fs::is_directory(spool::directory(data_dir))) return report;
  // Comes before the queues are listed and counted, so that events sorted just now are served in
  // this run.
  report.dropped = spool::sort_into_queues(data_dir);
  std::vector<fs::path> queues = queue.empty() ? spool::queues(data_dir) : std::vector{queue};
  std::erase_if(queues, [](const fs::path& each) { return spool::waiting_in(each).events == 0; });
  // Has its full size before a thread starts: each writes to its own element only, so no lock is
  // needed and none of them moves.
  std::vector<DrainReport> parts(queues.size());
  {
    // The end of this block joins the threads; the parts may be read only after that.
    std::vector<std::jthread> threads;
    for (std::size_t i = 0; i < queues.size(); ++i) {
      const auto work = [&, i] { parts[i] = deliver(invocation, limits, queues[i]); };
      try {
        // The last queue is served on the calling thread: three queues take two more threads, a
        // single one takes none.
        if (i + 1 < queues.size()) threads.emplace_back(work);
        else work();
      } catch (const std::system_error&) {  // the user may have no more threads
        // The loop goes on only when this queue is done, so those after it start later.
        work();
      }
    }
  }
  for (DrainReport& part : parts) {
    report.delivered += part.delivered;
    report.waiting += part.waiting;
    report.dropped += part.dropped;
    report.busy += part.busy;
    std::ranges::move(part.troubles, std::back_inserter(report.troubles));
  }
  return report;
}

// A log that belongs to another user, or a full disk, must not keep the events here.
fs::path detached_log(const fs::path& data_dir, std::string_view name) {
  constexpr std::uintmax_t longest_log = 1'048'576;
  const fs::path log = data_dir / "logs" / name;
  try {
    std::error_code missing;
    // A log of more than 1'048'576 bytes takes the place of the former ".old", so one older log is
    // kept. If the renaming fails, the log simply grows on.
    if (const auto size = fs::file_size(log, missing); !missing && size > longest_log)
      fs::rename(log, log.string() + ".old", missing);
    // Adds nothing to the log, but finds out now whether it can be written; if not, the output
    // goes to /dev/null.
    files::append(log, "");
    return log;
  } catch (const std::system_error&) {
    return "/dev/null";
  }
}

bool start_drain(const fs::path& data_dir) {
  const fs::path last = spool::directory(data_dir) / ".last-drain";
  const std::string process = files::read_trimmed(last).value_or("");
  // The drain started last is still there as a dead entry, so another one would only add to them.
  // Without a number in the file, atoi gives 0.
  if (is_unburied(std::atoi(process.c_str()))) return false;
  const auto started =
      start_detached({program_path(), "--data-dir", data_dir, "hook-drain"}, detached_log(data_dir, "hook-drain.log"));
  try {
    files::create_private_file(last);
    // The number is only for the check in the next call, so failing to write it doesn't make the
    // start a failure.
    std::ofstream(last) << started;
  } catch (const std::system_error&) {  // it runs all the same
  }
  return true;
}

}  // namespace orvane::cli
