#include <arpa/inet.h>
#include <linux/inet_diag.h>
#include <linux/netlink.h>
#include <linux/sock_diag.h>
#include <netinet/in.h>
#include <pwd.h>
#include <sys/socket.h>
#include <sys/stat.h>
#include <unistd.h>

#include <fmt/format.h>

#include <cstdint>
#include <cstdio>
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <utility>

#include "base/descriptor_posix.h"
#include "base/port_owner.h"

namespace orvane {
namespace {

// Accounts of services are strangers like others: they exist to be able to read little.
constexpr uid_t root = 0;
// Stands for all users whom a container does not know.
constexpr uid_t unknown_user = 65534;

std::string trusted_account;

// One end of a connection, as Linux lists it.
struct End {
  std::string address;
  unsigned port = 0;

  bool operator==(const End&) const = default;
};

// Linux lists addresses as numbers of 32 bits in the machine's byte order.
template <class Address>
std::string listed(const Address& address) {
  std::string text;
  std::uint32_t words[sizeof address / 4];
  std::memcpy(words, &address, sizeof address);
  for (const std::uint32_t word : words) text += fmt::format("{:08X}", word);
  return text;
}

// How an address of IPv4 is listed when its listener takes both.
std::string listed_as_v6(const in_addr& address) {
  in6_addr mapped{};
  mapped.s6_addr[10] = mapped.s6_addr[11] = 0xFF;
  std::memcpy(mapped.s6_addr + 12, &address, sizeof address);
  return listed(mapped);
}

// The user of the socket at `own`: that which is connected to `other`, else that which listens there or at all
// addresses.
std::optional<uid_t> user_at(const char* list, const End& own, const std::optional<End>& other = {}) {
  const std::string everywhere(own.address.size(), '0');
  std::ifstream file(list);
  std::string line;
  std::getline(file, line);  // the titles
  while (std::getline(file, line)) {
    char address[33] = {}, other_address[33] = {};
    End found, connected;
    unsigned state = 0, user = 0;
    constexpr const char* form = " %*u: %32[0-9A-F]:%X %32[0-9A-F]:%X %X %*s %*s %*s %u";
    if (std::sscanf(line.c_str(), form, address, &found.port, other_address, &connected.port, &state, &user) != 6)
      continue;
    found.address = address;
    connected.address = other_address;
    constexpr unsigned listening = 10;
    if (other) {
      if (found == own && connected == *other) return user;
      continue;
    }
    if (state != listening) break;  // they come first, and of others there may be thousands
    if (found == own || found == End{everywhere, own.port}) return user;
  }
  return std::nullopt;
}

constexpr const char* v4_sockets = "/proc/net/tcp";
constexpr const char* v6_sockets = "/proc/net/tcp6";

std::optional<uid_t> listener_at_v4(in_addr address, unsigned port) {
  if (const auto user = user_at(v4_sockets, {listed(address), port})) return user;
  return user_at(v6_sockets, {listed_as_v6(address), port});
}

bool is_localhost(const Url& url) {
  return url.host == "localhost" || url.host.ends_with(".localhost");
}

std::optional<uid_t> listener_behind(const Url& url) {
  const in_addr loopback{htonl(INADDR_LOOPBACK)};
  std::optional<uid_t> user;
  if (in_addr v4{}; is_localhost(url) || url.host == "0.0.0.0")
    user = listener_at_v4(loopback, url.port);
  else if (url.host.starts_with("127.") && ::inet_aton(url.host.c_str(), &v4) != 0)
    user = listener_at_v4(v4, url.port);
  if (!user && (is_localhost(url) || url.host == "::1" || url.host == "::"))
    user = user_at(v6_sockets, {listed(in6addr_loopback), url.port});
  return user;
}

void set_end(const sockaddr_storage& end, __be32* address, __be16& port) {
  if (end.ss_family == AF_INET6) {
    const auto& v6 = reinterpret_cast<const sockaddr_in6&>(end);
    std::memcpy(address, &v6.sin6_addr, sizeof v6.sin6_addr);
    port = v6.sin6_port;
  } else {
    const auto& v4 = reinterpret_cast<const sockaddr_in&>(end);
    address[0] = v4.sin_addr.s_addr;
    port = v4.sin_port;
  }
}

// The user of the connection from `own` to `other`, asked of the kernel. The lists tell the same, but reading them takes
// 20 ms where thousands of connections have just ended. Nothing where it doesn't answer.
std::optional<uid_t> ask_for_user(const sockaddr_storage& own, const sockaddr_storage& other) {
  struct {
    nlmsghdr head;
    inet_diag_req_v2 body;
  } question{};
  question.head = {.nlmsg_len = sizeof question, .nlmsg_type = SOCK_DIAG_BY_FAMILY, .nlmsg_flags = NLM_F_REQUEST};
  question.body.sdiag_family = static_cast<__u8>(own.ss_family);
  question.body.sdiag_protocol = IPPROTO_TCP;
  question.body.idiag_states = ~0U;
  inet_diag_sockid& id = question.body.id;
  set_end(own, id.idiag_src, id.idiag_sport);
  set_end(other, id.idiag_dst, id.idiag_dport);
  id.idiag_cookie[0] = id.idiag_cookie[1] = INET_DIAG_NOCOOKIE;

  const Descriptor kernel(::socket(AF_NETLINK, SOCK_RAW | SOCK_CLOEXEC, NETLINK_SOCK_DIAG));
  alignas(nlmsghdr) char buffer[4096];
  if (kernel.number() < 0 || ::send(kernel.number(), &question, sizeof question, 0) < 0) return std::nullopt;
  const auto size = ::recv(kernel.number(), buffer, sizeof buffer, 0);
  const auto* const head = reinterpret_cast<const nlmsghdr*>(buffer);
  if (size < static_cast<ssize_t>(NLMSG_LENGTH(sizeof(inet_diag_msg))) || head->nlmsg_type != SOCK_DIAG_BY_FAMILY)
    return std::nullopt;
  const auto* const answer = static_cast<const inet_diag_msg*>(NLMSG_DATA(head));
  constexpr unsigned listening = 10;
  return answer->idiag_state == listening ? std::nullopt : std::optional<uid_t>(answer->idiag_uid);
}

// Whose program holds the other end. A connection that nobody has accepted yet is listed as root's.
std::optional<uid_t> user_connected_to(int socket) {
  sockaddr_storage ends[2] = {};
  socklen_t size = sizeof ends[0], peer_size = sizeof ends[1];
  if (::getsockname(socket, reinterpret_cast<sockaddr*>(&ends[0]), &size) != 0 ||
      ::getpeername(socket, reinterpret_cast<sockaddr*>(&ends[1]), &peer_size) != 0)
    return std::nullopt;
  if (const auto user = ask_for_user(ends[1], ends[0])) return user;
  if (ends[0].ss_family == AF_INET6) {
    const auto end = [&](int i) {
      const auto& address = reinterpret_cast<const sockaddr_in6&>(ends[i]);
      return End{listed(address.sin6_addr), ntohs(address.sin6_port)};
    };
    return user_at(v6_sockets, end(1), end(0));
  }
  const auto& own = reinterpret_cast<const sockaddr_in&>(ends[0]);
  const auto& peer = reinterpret_cast<const sockaddr_in&>(ends[1]);
  const unsigned own_port = ntohs(own.sin_port), peer_port = ntohs(peer.sin_port);
  if (const auto user = user_at(v4_sockets, {listed(peer.sin_addr), peer_port}, End{listed(own.sin_addr), own_port}))
    return user;
  return user_at(v6_sockets, {listed_as_v6(peer.sin_addr), peer_port}, End{listed_as_v6(own.sin_addr), own_port});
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

std::string name_of(uid_t user) {
  char buffer[16 * 1024];
  passwd entry{};
  passwd* found = nullptr;
  ::getpwuid_r(user, &entry, buffer, sizeof buffer, &found);
  return found ? found->pw_name : std::to_string(user);
}

std::optional<std::string> stranger(std::optional<uid_t> user) {
  if (!user || *user == root || *user == ::geteuid() || is_owner_of_home(*user) ||
      (*user == unknown_user && !knows_all_users()))
    return std::nullopt;
  std::string name = name_of(*user);
  if (!trusted_account.empty() && (trusted_account == name || trusted_account == std::to_string(*user)))
    return std::nullopt;
  return name;
}

}  // namespace

std::optional<std::string> stranger_behind(const Url& url) {
  return stranger(listener_behind(url));
}

std::optional<std::string> stranger_behind(const Url& url, int socket) {
  const std::optional<uid_t> listener = listener_behind(url);
  if (const auto found = stranger(listener)) return found;
  const bool is_here = is_localhost(url) || url.host.starts_with("127.") || url.host == "0.0.0.0" ||
                       url.host == "::1" || url.host == "::";
  return is_here ? stranger(user_connected_to(socket)) : std::nullopt;
}

void trust_listener(std::string account) {
  trusted_account = std::move(account);
}

}  // namespace orvane
