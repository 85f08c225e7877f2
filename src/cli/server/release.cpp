/*
 * Finds, downloads and unpacks releases of the program. Releases::fetch() streams the archive into
 * an unfinished file next to the target, then gets the checksum file, compares it with the SHA-256
 * of what is on disk, and only after that lets unpack() write the program. Both kinds of download
 * build their request with request_of() and have the status judged by check_answer(). The
 * functions for tags and versions work on text alone and need no network.
 */
#include "cli/server/release.h"

#include <algorithm>
#include <array>
#include <fmt/format.h>
#include <re2/re2.h>
#include <stdexcept>

#include "base/archive.h"
#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/http_redirects.h"
#include "base/mapped_file.h"
#include "base/text.h"
#include "base/unfinished_file.h"
#include "cli/settings/config.h"

namespace orvane::cli::release {
namespace {

namespace fs = std::filesystem;
using namespace std::chrono_literals;

constexpr std::uint64_t largest_download = 128 << 20;
// The download limit says little about the size once unpacked, so that has its own: 512 << 20 is
// 536,870,912 bytes, for one member as for all together.
constexpr archive::Limits limits{
    .members = 4096, .one_member = 512 << 20, .all_members = 512 << 20, .noun = "release archive"};

http::Client::Request request_of(const std::string& url) {
  const auto parsed = Url::parse(url);
  if (!parsed) throw std::runtime_error("no address of a release: " + redact_url(url));
  http::Client::Request request{.url = *parsed, .timeout = 1h};  // a slow line needs most of it
  request.headers.set("user-agent", "orvane-cli/" ORVANE_VERSION);
  return request;
}

void check_answer(const http::Client::Response& answer, const std::string& url) {
  if (!answer.is_success())
    throw std::runtime_error(
        fmt::format("GET {} returned {}", redact_url(url), http::status_text(answer.status)));
}

// What a release has around the program.
bool is_known(const archive::Member& member) {
  static constexpr std::string_view tops[] = {"LICENSE", "README.md", "docs", "packaging", "hooks"};
  // Only what stands before the first slash counts: "docs/install.md" is looked up as "docs".
  // Without a slash, find() returns npos and substr() keeps the whole name.
  return std::ranges::find(tops, member.name.substr(0, member.name.find('/'))) != std::end(tops);
}

// Reads the archive to its end before the program is put in place, so that an unexpected path
// behind the program still stops it. A second "orvane", or a directory of that name, falls through
// to is_known() and is refused.
void unpack(const fs::path& packed, const fs::path& program) {
  archive::Reader reader(packed, limits);
  std::optional<files::UnfinishedFile> file;
  while (const auto member = reader.next()) {
    if (member->name == "orvane" && !member->is_directory && !file) {
      file.emplace(program);
      reader.read([&](std::string_view piece) { file->write(piece); });
    } else if (!is_known(*member)) {
      throw archive::Error("release archive contains unexpected path: " + member->name);
    }
  }
  if (!file) throw archive::Error("release archive is missing the orvane binary");
  file->close();
  file->put_in_place();
}

}  // namespace

std::string_view asset() {
#if defined(__linux__) && defined(__x86_64__)
  return "orvane-linux-x86_64.tar.gz";
#elif defined(__linux__) && defined(__aarch64__)
  return "orvane-linux-aarch64.tar.gz";
#else
  return "";
#endif
}

std::string tag_of(std::string_view version) {
  version = text::trim(version);
  if (version.empty()) throw ConfigError("--version must be a non-empty release tag (e.g. v2.3.2)");
  return version.starts_with('v') ? std::string(version) : "v" + std::string(version);
}

bool is_running_version(std::string_view tag) {
  tag = text::trim(tag);
  while (tag.starts_with('v')) tag.remove_prefix(1);
  return tag == ORVANE_VERSION;
}

// Compares number by number: 3.9.2 is earlier than 3.10.0 because 9 < 10, though as text it would
// come later. What follows "-" or "+" is matched but not compared, so 3.10.0-rc1 is not earlier
// than 3.10.0. The answer is false when either side has another form.
bool is_earlier_version(std::string_view tag, std::string_view running) {
  const auto numbers = [](std::string_view version) -> std::optional<std::array<int, 3>> {
    // Nine digits at most keep each number within an int.
    static const re2::RE2 form(R"(v*(\d{1,9})\.(\d{1,9})\.(\d{1,9})(?:[-+].*)?)");
    std::array<int, 3> found{};
    if (!re2::RE2::FullMatch(version, form, &found[0], &found[1], &found[2])) return std::nullopt;
    return found;
  };
  const auto offered = numbers(text::trim(tag)), present = numbers(running);
  return offered && present && *offered < *present;
}

// The first line that is neither blank nor a "#" comment decides, and later ones are not read. A
// hash with no name behind it is accepted for any file. The result is in lower case, whatever the
// text had.
std::string read_checksum(std::string_view text, std::string_view file) {
  for (std::string_view line : text::split(text, '\n')) {
    line = text::trim(line);
    if (line.empty() || line.starts_with('#')) continue;
    const std::string hash = text::ascii_lower(line.substr(0, line.find_first_of(" \t")));
    std::string_view name = text::trim(line.substr(hash.size()));
    while (name.starts_with('*')) name.remove_prefix(1);
    if (hash.size() != 64 || hash.find_first_not_of("0123456789abcdef") != hash.npos)
      throw std::runtime_error("checksum line has invalid sha256 hash: " + hash);
    if (!name.empty() && name != file)
      throw std::runtime_error(fmt::format("checksum sidecar names {}, expected {}", name, file));
    return hash;
  }
  throw std::runtime_error("checksum sidecar contained no hash line");
}

Releases::Releases(std::string base) : base_(std::move(base)) {
  // The checksum comes from the same base as the archive, so it can't show who sent them. That
  // rests on https, or on the address being this machine's own.
  if (!base_.starts_with("https://") && !is_this_machine(base_))
    throw ConfigError(
        "release_base_url must begin with https://: over {} anybody on the way could hand you another program",
        redact_url(base_));
}

std::string Releases::get(const std::string& url) {
  const http::Client::Response answer =
      in_context("GET " + redact_url(url), [&] { return http::download(http_, request_of(url)); });
  // Before the look at the encoding, so that an error page is reported by its status.
  check_answer(answer, url);
  if (!text::is_valid_utf8(answer.body)) throw std::runtime_error("response body is not UTF-8");
  return answer.body;
}

std::string Releases::latest() {
  std::string tag(
      text::trim(in_context("fetching latest tag", [&] { return get(base_ + "/latest/tag"); })));
  if (tag.empty()) throw std::runtime_error("latest tag endpoint returned empty body");
  return tag;
}

void Releases::fetch(const std::string& tag, const fs::path& program,
                     const std::function<void(std::uint64_t)>& look) {
  const std::string url = fmt::format("{}/download/{}/{}", base_, tag, asset());
  files::UnfinishedFile packed(program.native() + ".tar.gz");
  in_context("downloading " + redact_url(url), [&] {
    const auto answer =
        http::download(http_, request_of(url), [&](const auto&, std::string_view piece) {
          packed.write(piece);
          // Looked at after each piece, so the file outgrows the limit by one piece at most,
          // however long the answer goes on.
          if (packed.size() > largest_download)
            throw std::runtime_error(
                fmt::format("GET {} body exceeded upgrade download limit of {} bytes",
                            redact_url(url), largest_download));
          look(packed.size());
        });
    // The status is judged once the transfer is over. Pieces that came with a failed answer are in
    // `packed` by then, and throwing here keeps them from being unpacked.
    check_answer(answer, url);
  });
  // Writing has to end before the file is mapped below, as the digest must cover the whole
  // archive.
  packed.close();
  const std::string sidecar = in_context("downloading " + redact_url(url + ".sha256"),
                                         [&] { return get(url + ".sha256"); });
  const std::string expected = in_context(fmt::format("parsing checksum sidecar for {}", asset()),
                                          [&] { return read_checksum(sidecar, asset()); });
  const std::string actual = digest::sha256_hex(files::MappedFile(packed.path()).content());
  if (actual != expected)
    throw std::runtime_error(
        fmt::format("release archive checksum mismatch (expected {}, got {})", expected, actual));
  in_context("extracting release archive", [&] { unpack(packed.path(), program); });
}

}  // namespace orvane::cli::release
