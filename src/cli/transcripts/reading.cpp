#include "cli/transcripts/reading.h"

#include <system_error>

#include "base/digest.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/lines.h"

namespace orvane::cli::transcripts {
namespace {

namespace fs = std::filesystem;

fs::path records_of(const LocalSession& session) {
  return session.form->records.empty() ? session.file : session.file.parent_path() / session.form->records;
}

std::string name_of(const json::Value& record, std::string_view text, const Form& form) {
  const std::string_view own = form.record_id.empty() ? "" : json::text_of(record, form.record_id);
  return own.empty() ? digest::sha256_hex(text) : std::string(own);
}

}  // namespace

bool is_readable(const LocalSession& session) { return session.form && session.form->reader; }

bool is_at_work(const LocalSession& session) {
  constexpr std::chrono::minutes longest_silence(15);
  std::error_code missing;
  const auto changed = fs::last_write_time(records_of(session), missing);
  return !missing && fs::file_time_type::clock::now() - changed < longest_silence;
}

std::size_t read_session(const LocalSession& session, const Teller::Take& take) {
  const Form& form = *session.form;
  const fs::path path = records_of(session);
  auto lines = Lines::open(path);
  if (!lines) throw fs::filesystem_error("reading a session", path, std::make_error_code(std::errc::no_such_file_or_directory));
  const bool is_over = !is_at_work(session);
  Teller teller(session.agent, take);
  const Reader read = form.reader();
  while (const auto line = lines->next()) {
    const json::Value record = json::parse_or_null(*line);
    if (!record.is_object()) continue;
    teller.begin(name_of(record, *line, form), json::text_of(record, "timestamp"));
    read(record, teller);
  }
  if (is_over) teller.end();
  return lines->skipped();
}

}  // namespace orvane::cli::transcripts
