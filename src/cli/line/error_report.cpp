/*
 * Turns a failure and the exceptions nested in it into the text a user reads. The messages are
 * translated one by one and collected from the outermost inwards; the first becomes the report and
 * the others its causes. Redaction and cleaning for the terminal come last, so that they see the
 * joined text.
 */
#include "cli/line/error_report.h"

#include <fmt/format.h>

#include "base/error.h"
#include "base/terminal.h"
#include "base/text.h"
#include "core/sanitize.h"

namespace orvane::cli {
namespace {

// The causes below "Caused by:", numbered when there are several.
std::string cause_lines(const std::vector<std::string>& causes) {
  std::string lines;
  for (std::size_t i = 0; i < causes.size(); ++i) {
    const std::string label = causes.size() == 1 ? "    " : fmt::format("{:>5}: ", i);
    // Further lines of a cause begin below its first: 4 blanks in for a single cause, 7 behind a
    // label such as "    0: ".
    const std::string indented =
        text::replace_all(causes[i], "\n", "\n" + std::string(label.size(), ' '));
    lines += fmt::format("\n{}{}", label, indented);
  }
  return lines;
}

}  // namespace

std::string error_report(const std::exception& error, const Localizer& localizer) {
  std::vector<std::string> chain;
  any_in_chain(error, [&](const std::exception& link) {
    chain.push_back(localizer.diagnostic(link.what()));
    // True ends the walk: a FinishedReport is still collected, but not what lies beneath it.
    return dynamic_cast<const FinishedReport*>(&link) != nullptr;
  });

  std::string report;
  if (dynamic_cast<const FinishedReport*>(&error)) {
    report = chain.front();
  } else {
    report = localizer.text("cli-error-report", {{"message", chain.front()}});
    if (chain.size() > 1) {
      report += "\n\n" + localizer.text("cli-error-caused-by") +
                cause_lines({chain.begin() + 1, chain.end()});
    }
  }
  return terminal_safe_text(redact_config_echo(report));
}

}  // namespace orvane::cli
