// Files that somebody else has made, read by a second process of this program: a database may hold a question without an end,
// and a name may stand for a pipe on which one waits for ever. That process has limits of time, memory and written bytes, and
// costs 5 ms.
#pragma once

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace orvane::cli::strangers_files {

// Takes the rows that the statement gives in an SQLite database, which may be in use. `value` stands for ?1. No rows where the
// database has no such table; throws where it can't be read, or not in time, maybe after some of them.
struct Row {
  std::string name;
  std::int64_t number;
  std::optional<std::string> text;
};
void read_rows(const std::filesystem::path& database, std::string_view table, std::string_view statement,
               const std::string& value, std::chrono::milliseconds time, const std::function<void(const Row&)>& take);

// Which of the sentences stand in a file of the checkout around `directory`, whatever signs, line breaks and capitals are
// there. What git ignores is left out, if git can say so; `others` are files and folders to look into besides. Nothing where
// that can't be told within some seconds: then nobody knows whose words they are.
std::optional<std::vector<bool>> find_sentences(const std::vector<std::string>& sentences,
                                                const std::filesystem::path& directory,
                                                const std::vector<std::filesystem::path>& others = {});

// What the second process does: it takes a question, and gives the answer in lines.
constexpr const char* command = "read-files";
void answer(std::string_view question, const std::function<void(std::string_view)>& give);

}  // namespace orvane::cli::strangers_files
