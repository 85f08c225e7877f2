/*
 * Turns a stored session into calls on a Teller. read_session goes through database rows or
 * through files of lines, depending on the session's form; either way record_in parses a record,
 * teller.begin names and times it, and only then does the form's reader tell what is in it. Files
 * whose form knows nodes are gone through twice, first for their branches and then to tell what
 * has not been taken back. Unreadable records are counted rather than thrown. read_session uses
 * the form without a check, so is_readable has to be asked first.
 */
#include "cli/transcripts/reading.h"

#include <system_error>

#include "base/digest.h"
#include "base/text.h"
#include "base/time.h"
#include "cli/checkout/strangers_files.h"
#include "cli/transcripts/forms.h"
#include "cli/transcripts/lines.h"
#include "core/agents/payload.h"

namespace orvane::cli::transcripts {
namespace {

namespace fs = std::filesystem;

fs::path records_of(const LocalSession& session) {
  fs::path found = session.file;
  for (const std::string_view place : text::split(session.form->records, ' ')) {
    if (place.empty()) continue;
    found = session.file.parent_path() / text::replace_all(std::string(place), "{}", session.id);
    if (std::error_code missing; fs::exists(found, missing)) break;
  }
  return found;
}

// Hashing the line gives a record without an id the same name at every reading; two equal lines
// share one name.
std::string name_of(const json::Value& record, std::string_view text, const Form& form) {
  const std::string_view own = form.record_id.empty() ? "" : json::text_of(record, form.record_id);
  return own.empty() ? digest::sha256_hex(text) : std::string(own);
}

// Some agents cut texts in the middle of a character.
json::Value record_in(std::string_view line) {
  // Finding out what is wrong with a text takes a hundred times as long as this.
  if (const std::string_view shown = text::trim(line); !shown.starts_with('{') || !shown.ends_with('}')) return {};
  // Behind the test for braces the text can't be a plain `null`, so null means here that parsing
  // failed, and only then is the text mended and tried again.
  const json::Value record = json::parse_or_null(line);
  if (!record.is_null()) return record;
  try {
    return parse_payload(text::to_valid_utf8(line));
  } catch (const json::ParseError&) {
    return {};
  }
}

// Which records are on other branches than the conversation as it stands.
Branches branches_of(const fs::path& path, const Form& form) {
  Branches branches;
  // A form without nodes opens no file, and the empty result holds back no record.
  auto lines = form.node ? Lines::open(path) : std::nullopt;
  while (const auto line = lines ? lines->next() : std::nullopt)
    if (const json::Value record = record_in(*line); record.is_object())
      if (const auto node = form.node(record)) branches.add(*node);
  return branches;
}

std::size_t read_piece(const Form::Piece& piece, const Form& form, const Reader& read, Teller& teller) {
  auto lines = Lines::open(piece.file, piece.bytes);
  if (!lines)
    throw fs::filesystem_error("reading a session", piece.file,
                               std::make_error_code(std::errc::no_such_file_or_directory));
  // Collected from the whole file before anything is told, since a later record can show that an
  // earlier one is on another branch.
  Branches branches = branches_of(piece.file, form);
  std::size_t unreadable = 0;
  while (const auto line = lines->next()) {
    const json::Value record = record_in(*line);
    if (!record.is_object()) {
      // Adds 1 for a line with something in it, 0 for a blank one.
      unreadable += !text::is_blank(*line);
      continue;
    }
    if (const auto node = form.node ? form.node(record) : std::nullopt; node && branches.is_taken_back(node->id)) continue;
    teller.begin(name_of(record, *line, form), json::text_of(record, "timestamp"));
    read(record, teller);
  }
  return lines->skipped() + unreadable;
}

std::size_t read_lines(const LocalSession& session, Teller& teller) {
  const Form& form = *session.form;
  const fs::path path = records_of(session);
  // One that was opened and left has a file that says so, and none with records.
  if (path != session.file && !fs::exists(path) && fs::exists(session.file)) return 0;
  const Reader read = form.reader();
  std::size_t unreadable = 0;
  // Without a way to split it, the whole file is one piece.
  for (const Form::Piece& piece : form.pieces ? form.pieces(path) : std::vector<Form::Piece>{{path}})
    unreadable += read_piece(piece, form, read, teller);
  return unreadable;
}

// A row brings its own name and a time in milliseconds, so neither a hash nor a timestamp field is
// needed here, and branches are not looked at.
std::size_t read_rows(const LocalSession& session, Teller& teller) {
  const Form::Database& form = *session.form->database;
  const Reader read = session.form->reader();
  std::size_t unreadable = 0;
  strangers_files::read_rows(session.file, form.table, form.records, session.id, std::chrono::seconds(60),
                             [&](const strangers_files::Row& row) {
    const json::Value record = row.text ? record_in(*row.text) : json::Value();
    if (!record.is_object()) {
      ++unreadable;
      return;
    }
    teller.begin(row.name, time_of_millis(row.number));
    read(record, teller);
  });
  return unreadable;
}

}  // namespace

// One of the two folders is enough. An error while looking counts as not there.
bool may_be_forged(const fs::path& data_dir) {
  std::error_code unknown;
  return fs::exists(data_dir / "jails", unknown) || fs::exists(data_dir / "jail-origins", unknown);
}

bool is_readable(const LocalSession& session) { return session.form && session.form->reader; }

// A file changed 14 minutes ago is at work, one changed 15 minutes ago is not. If the time can't
// be read, it is not at work either. A database holds many sessions, so there the session's own
// time is taken and `missing` stays unset.
bool is_at_work(const LocalSession& session) {
  constexpr std::chrono::minutes longest_silence(15);
  std::error_code missing;
  const auto changed =
      session.form->database ? session.changed : fs::last_write_time(records_of(session), missing);
  return !missing && fs::file_time_type::clock::now() - changed < longest_silence;
}

std::size_t read_session(const LocalSession& session, const Teller::Take& take, bool is_over) {
  Teller teller(session.agent, take, session.id);
  const std::size_t skipped = session.form->database ? read_rows(session, teller) : read_lines(session, teller);
  if (is_over) teller.end();
  return skipped;
}

}  // namespace orvane::cli::transcripts
