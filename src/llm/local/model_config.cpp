/*
 * Reads sizes and numbers from a model's config and throws with the member's name where one is
 * missing or out of range, so that constructors can use the results unchecked.
 */
#include "llm/local/model_config.h"

#include <fmt/format.h>
#include <stdexcept>

namespace orvane::local {

float number_in(const json::Value& config, std::string_view name) {
  const json::Value* value = json::find(config, name);
  if (!value || !value->is_number())
    throw std::runtime_error(fmt::format("missing number `{}`", name));
  return value->to_number<float>();
}

std::size_t size_in(const json::Value& config, std::string_view name) {
  const float size = number_in(config, name);
  // Negated so that NaN fails as well. Up to 1e7 a float still holds each whole number exactly; a
  // fraction is cut off below, 2.5 to 2.
  if (!(size >= 1 && size <= 1e7f))
    throw std::runtime_error(fmt::format("`{}` cannot be {}", name, size));
  return static_cast<std::size_t>(size);
}

void check_heads(const json::Value& config) {
  if (size_in(config, "hidden_size") % size_in(config, "num_attention_heads") != 0)
    throw std::runtime_error("`hidden_size` is no multiple of `num_attention_heads`");
}

}  // namespace orvane::local
