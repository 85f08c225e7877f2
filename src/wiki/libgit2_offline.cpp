// The wiki's history never leaves the machine. These functions stand in for the archive's own
// network modules, which would bring three more libraries (TLS, SSH, Kerberos), the last one only
// shared, and read every root certificate of the system before the first commit.
namespace {

constexpr int done = 0;
constexpr int not_available = -1;

}  // namespace

extern "C" {

int git_mbedtls_stream_global_init() { return done; }
int git_mbedtls__set_cert_location() { return not_available; }
int git_mbedtls_stream_new() { return not_available; }
int git_mbedtls_stream_wrap() { return not_available; }

int git_transport_ssh_global_init() { return done; }
int git_smart_subtransport_ssh() { return not_available; }

int git_http_auth_negotiate() { return not_available; }

}  // extern "C"
