// The last words of a command that failed.
#pragma once

#include <exception>
#include <stdexcept>
#include <string>

#include "core/i18n.h"

namespace orvane::cli {

// A failure whose text says all that its reader needs: its causes are for the log. It is printed alone when nothing
// stands around it.
class FinishedReport : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};

// "Error: ..." with its causes, in the language of the localizer, without secrets and safe for a terminal.
std::string error_report(const std::exception& error, const Localizer& localizer);

}  // namespace orvane::cli
