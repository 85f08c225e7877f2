#include <arpa/inet.h>
#include <pwd.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fmt/format.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <string_view>

#include "base/port_owner.h"

namespace orvane {
namespace {

// Of accounts that only the system's programs use. Whoever can start one of these can read everything
// anyway.
constexpr uid_t first_of_people = 1000;
// Stands for all users whom a container does not know.
constexpr uid_t unknown_user = 65534;

// Linux lists addresses as numbers of 32 bits in the machine's byte order.
template <class Address>
std::string listed(const Address& address) {
  std::string text;
  std::uint32_t words[sizeof address / 4];
  std::memcpy(words, &address, sizeof address);
  for (const std::uint32_t word : words) text += fmt::format("{:08X}", word);
  return text;
}

// The user who listens on the port, at the address or at all of them.
std::optional<uid_t> listener_at(const char* list, const std::string& address, unsigned port) {
  const std::string everywhere(address.size(), '0');
  std::ifstream file(list);
  std::string line;
  std::getline(file, line);  // the titles
  while (std::getline(file, line)) {
    char local[33] = {};
    unsigned local_port = 0, state = 0, user = 0;
    constexpr const char* form = " %*u: %32[0-9A-F]:%X %*[0-9A-F]:%*X %X %*s %*s %*s %u";
    if (std::sscanf(line.c_str(), form, local, &local_port, &state, &user) != 4) continue;
    constexpr unsigned listening = 10;
    if (state != listening) break;  // they come first, and of others there may be thousands
    if (local_port == port && (local == address || local == everywhere)) return user;
  }
  return std::nullopt;
}

std::optional<uid_t> listener_at_v4(in_addr address, unsigned port) {
  if (const auto user = listener_at("/proc/net/tcp", listed(address), port)) return user;
  // A listener at all addresses of IPv6 usually takes those of IPv4 too.
  in6_addr mapped{};
  mapped.s6_addr[10] = mapped.s6_addr[11] = 0xFF;
  std::memcpy(mapped.s6_addr + 12, &address, sizeof address);
  return listener_at("/proc/net/tcp6", listed(mapped), port);
}

std::optional<uid_t> listener_behind(const Url& url) {
  const in_addr loopback{htonl(INADDR_LOOPBACK)};
  const bool is_by_name = url.host == "localhost" || url.host.ends_with(".localhost");
  std::optional<uid_t> user;
  if (in_addr v4{}; is_by_name || url.host == "0.0.0.0")
    user = listener_at_v4(loopback, url.port);
  else if (url.host.starts_with("127.") && ::inet_aton(url.host.c_str(), &v4) != 0)
    user = listener_at_v4(v4, url.port);
  if (!user && (is_by_name || url.host == "::1" || url.host == "::"))
    user = listener_at("/proc/net/tcp6", listed(in6addr_loopback), url.port);
  return user;
}

bool knows_all_users() {
  std::ifstream map("/proc/self/uid_map");
  std::uint64_t inside = 1, outside = 1, count = 0;
  map >> inside >> outside >> count;
  return inside == 0 && outside == 0 && count == 0xFFFFFFFF;
}

// Also when root works for somebody else: `sudo` and `su` can keep the home directory.
bool is_owner_of_home(uid_t user) {
  const char* const home = std::getenv("HOME");
  struct stat status {};
  return home && ::stat(home, &status) == 0 && status.st_uid == user;
}

}  // namespace

std::optional<std::string> stranger_behind(const Url& url) {
  const auto user = listener_behind(url);
  if (!user || *user < first_of_people || *user == ::geteuid() || is_owner_of_home(*user) ||
      (*user == unknown_user && !knows_all_users()))
    return std::nullopt;
  char buffer[16 * 1024];
  passwd entry{};
  passwd* found = nullptr;
  ::getpwuid_r(*user, &entry, buffer, sizeof buffer, &found);
  return found ? found->pw_name : std::to_string(*user);
}

}  // namespace orvane
