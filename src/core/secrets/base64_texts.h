// Texts that somebody has written in base64: Kubernetes does it with whatever it keeps, and scripts with whole files.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::secrets {

struct Base64Text {
  std::size_t begin, end;
  std::string decoded;
};

// All that can be read. Pictures, programs, checksums and keys are no texts.
std::vector<Base64Text> find_base64_texts(std::string_view text);

}  // namespace orvane::secrets
