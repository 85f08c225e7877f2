#include "cli/commands/generate_auth_token.h"

#include "base/error.h"
#include "base/terminal.h"
#include "cli/server/root_token.h"

namespace orvane::cli {
namespace {

struct GenerateAuthTokenArgs {
  std::uint64_t bytes = 32;
};

int generate(const GenerateAuthTokenArgs& args, Invocation&) {
  write_stdout(in_context("generating random token", [&] { return new_secret(args.bytes); }) +
               "\n");
  return 0;
}

}  // namespace

Command generate_auth_token_command() {
  constexpr std::uint64_t most = 1024 * 1024;  // a slip of the finger must not fill the memory
  return Command::of<GenerateAuthTokenArgs>(
             "generate-auth-token", generate,
             {option<&GenerateAuthTokenArgs::bytes>("bytes").between(0, most)})
      .needs(Preparation::none);
}

}  // namespace orvane::cli
