// Texts that somebody has written in another way: Kubernetes puts whatever it keeps into base64, scripts do it with whole
// files, and addresses carry what would end them with percent signs.
#pragma once

#include <string>
#include <string_view>
#include <vector>

namespace orvane::secrets {

struct HiddenText {
  std::size_t begin, end;
  std::string decoded;
};

// All that can be read. Pictures, programs, checksums and keys are no texts.
std::vector<HiddenText> find_base64_texts(std::string_view text);

// Those that assign something: "next=%2Fa%3Ftoken%3D...".
std::vector<HiddenText> find_percent_texts(std::string_view text);

}  // namespace orvane::secrets
