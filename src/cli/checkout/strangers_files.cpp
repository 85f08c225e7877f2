/*
 * Has a child process read files of unknown origin, and turns the lines it writes back into
 * results. read_rows() and find_sentences() run in the calling process: they send one JSON
 * question through ask(), read the answer and then call check_end(). answer() is the child's side
 * and sends either one line for each row or a single array of booleans. Both sides rely on the
 * same keys and the same order of values, so a change to either has to be made on both.
 */
#include "cli/checkout/strangers_files.h"

#include <algorithm>
#include <chrono>
#include <stdexcept>

#include "base/child_process.h"
#include "base/files.h"
#include "base/json.h"
#include "base/others_database.h"
#include "base/text.h"
#include "cli/checkout/checkout.h"
#include "cli/checkout/strangers_repository.h"

namespace orvane::cli::strangers_files {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

// Both kinds of question start the child here, so they share its limits and differ only in the
// time allowed.
Dialogue ask(const json::Value& question, std::chrono::milliseconds time) {
  return Dialogue({program_path(), command}, {.input = json::write(question) + "\n",
                                              .time = time,
                                              .most_output = 1 << 30,
                                              .most_errors = 64 * 1024,
                                              .most_memory = 1 << 30,
                                              .most_written = 64 << 20});
}

// To be called once the answer has been read: a child that was stopped halfway may have written
// lines that look complete, and only its status tells.
void check_end(Dialogue& dialogue) {
  const Finished finished = dialogue.finish();
  if (finished.status != 0)
    throw std::runtime_error("reading was given up: " + text::to_valid_utf8(text::trim(finished.errors)));
}

// --- Databases -----------------------------------------------------------------------------------

void give_rows(const json::Value& question, const std::function<void(std::string_view)>& give) {
  db::Connection db = db::open_anothers(std::string(json::text_of(question, "database")));
  const std::string_view table = json::text_of(question, "table");
  // The table is looked up first because the statement itself would fail without it, and a missing
  // table is to mean no rows.
  if (!db.value<bool>("SELECT EXISTS (SELECT 1 FROM sqlite_schema WHERE type = 'table' AND name = ?1)", table)) return;
  for (const db::Row& row : db.query(json::text_of(question, "statement"), json::text_of(question, "value"))) {
    // The statement has to give a name, a number and a text in this order; only the text may be
    // null. Bytes that are not UTF-8 are replaced first, as JSON is made of valid text.
    const auto text = row.get<std::optional<std::string>>(2);
    give(json::write(json::Array{text::to_valid_utf8(row.get<std::string_view>(0)), row.get<std::int64_t>(1),
                                 text ? json::Value(text::to_valid_utf8(*text)) : json::Value()}));
  }
}

// --- Sentences -----------------------------------------------------------------------------------

// Its words alone, with a blank around each. In JSON and TOML a line ends with "\n".
std::string words_of(std::string_view text) {
  std::string words = " ";
  for (std::size_t i = 0; i < text.size(); ++i) {
    const char c = text[i];
    // Where a line break is written as a backslash and an n, the n would otherwise stick to the
    // next word: `end\nNext` would give `nnext`. The pair is skipped and counts as one sign.
    const bool is_escape = c == '\\' && i + 1 < text.size() && std::string_view("nrt").find(text[i + 1]) != std::string_view::npos;
    // Bytes above 127 count as letters, so words in UTF-8 stay whole, but only A to Z are made
    // small.
    const bool is_letter = (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || (c >= '0' && c <= '9') || (c & 0x80) != 0;
    if (is_escape) ++i;
    if (is_letter) words += c >= 'A' && c <= 'Z' ? static_cast<char>(c + 'a' - 'A') : c;
    else if (words.back() != ' ') words += ' ';
  }
  // With a blank at both ends a plain find() matches whole words only: ` art ` is not in ` start
  // `.
  if (words.back() != ' ') words += ' ';
  return words;
}

class Search {
 public:
  // The two vectors run in parallel: the answer at an index belongs to the sentence at that index.
  explicit Search(const json::Array& sentences) : found_(sentences.size()) {
    for (const json::Value& sentence : sentences) sentences_.push_back(words_of(std::string_view(sentence.get_string())));
  }

  // A folder with all that it holds, but for the metadata of git.
  void look_into(const fs::path& place) {
    std::error_code unreadable;
    // A link to a folder is not taken for a folder, so the walk can't go round in circles.
    if (fs::symlink_status(place, unreadable).type() != fs::file_type::directory) return read(place);
    for (const fs::directory_entry& entry : fs::directory_iterator(place, unreadable))
      if (entry.path().filename() != ".git") look_into(entry.path());
  }

  json::Array found() const { return json::Array(found_.begin(), found_.end()); }

 private:
  void read(const fs::path& path) {
    constexpr std::size_t longest = 16 << 20, beginning = 8 * 1024;
    const auto file = files::SharedFile::open(path);
    // A file above 16 MiB is passed over whole, not searched in part.
    if (!file || file->size() > longest) return;
    const std::string text = file->read(0, longest);
    if (std::string_view(text).substr(0, beginning).find('\0') != std::string_view::npos) return;  // a picture, a program
    const std::string words = words_of(text);
    // A sentence without any word is a single blank, which would be found in every text, so it
    // stays false. One that was found already is not searched for again.
    for (std::size_t i = 0; i < sentences_.size(); ++i)
      if (!found_[i] && sentences_[i].size() > 1 && words.find(sentences_[i]) != words.npos) found_[i] = true;
  }

  std::vector<std::string> sentences_;
  std::vector<bool> found_;
};

// What git ignores may be a log of what its user has said. Where git can't tell, it counts as well.
json::Array files_of(const fs::path& directory) {
  const auto repository = find_repository(directory);
  const fs::path root = repository ? repository->root : directory;
  // Each way out with the root alone makes the child walk the whole tree, ignored files included,
  // so a failure of git widens the search and does not narrow it.
  try {
    if (!repository) return {root.native()};
    // Committed files are listed even where an ignore rule matches them; the rules only thin out
    // the untracked ones.
    const Finished list = StrangersGit(*repository).ask({"ls-files", "-z", "--cached", "--others", "--exclude-standard"});
    if (list.status != 0) return {root.native()};
    json::Array places;
    for (const std::string_view name : text::split(list.output, '\0'))
      if (!name.empty()) places.emplace_back((root / name).native());
    return places;
  } catch (const std::exception&) {  // whoever packed it has left out something, or spoilt it
    return {root.native()};
  }
}

}  // namespace

void read_rows(const fs::path& database, std::string_view table, std::string_view statement, const std::string& value,
               std::chrono::milliseconds time, const std::function<void(const Row&)>& take) {
  Dialogue reader = ask({{"database", database.native()}, {"table", table}, {"statement", statement}, {"value", value}}, time);
  // Rows are handed on as they arrive, before it is known whether the child ends well, so `take`
  // must not treat them as complete until this function returns.
  while (const auto line = reader.read_line()) {
    const json::Value row = json::parse(*line);
    const json::Array& values = row.get_array();
    take({std::string(values.at(0).get_string()), values.at(1).get_int64(),
          values.at(2).is_null() ? std::nullopt : std::optional<std::string>(std::string_view(values.at(2).get_string()))});
  }
  check_end(reader);
}

std::optional<std::vector<bool>> find_sentences(const std::vector<std::string>& sentences, const fs::path& directory,
                                                const std::vector<fs::path>& others) {
  try {
    json::Array places = files_of(directory);
    for (const fs::path& other : others) places.emplace_back(other.native());
    // Five seconds cover all places together, and the listing by git happens before they begin.
    Dialogue reader = ask({{"sentences", json::Array(sentences.begin(), sentences.end())}, {"places", std::move(places)}}, 5s);
    const json::Value found = json::parse(reader.read_line().value_or(""));
    check_end(reader);
    std::vector<bool> are_there;
    for (const json::Value& each : found.get_array()) are_there.push_back(each.get_bool());
    return are_there;
  } catch (const std::exception&) {
    // A failure gives nothing and not a row of false, which would claim that the sentences stand
    // nowhere.
    return std::nullopt;
  }
}

void answer(std::string_view question, const std::function<void(std::string_view)>& give) {
  const json::Value asked = json::parse(question);
  // Only a question about rows has the key `database`; any other is taken for a search and needs
  // `sentences` and `places`.
  if (asked.get_object().contains("database")) return give_rows(asked, give);
  Search search(asked.at("sentences").get_array());
  // One search goes through all places, so a sentence counts as found wherever it first turns up.
  for (const json::Value& place : asked.at("places").get_array()) search.look_into(std::string(place.get_string()));
  give(json::write(search.found()));
}

}  // namespace orvane::cli::strangers_files
