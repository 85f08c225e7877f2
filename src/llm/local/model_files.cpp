/*
 * Loads config, tokenizer and weights from their fixed names in a model's directory. Reading and
 * parsing both happen inside the function given to `in_context`, so a failure in either is
 * reported with the same words.
 */
#include "llm/local/model_files.h"

#include "base/error.h"
#include "base/files.h"

namespace orvane::local {

json::Value read_config(const std::filesystem::path& directory) {
  return in_context("parsing model config",
                    [&] { return json::parse(files::read(directory / "config.json")); });
}

Tokenizer read_tokenizer(const std::filesystem::path& directory) {
  return in_context("loading tokenizer", [&] {
    return Tokenizer(json::parse(files::read(directory / "tokenizer.json")));
  });
}

Weights read_weights(const std::filesystem::path& directory) {
  return in_context("loading model weights",
                    [&] { return Weights(directory / "model.safetensors"); });
}

}  // namespace orvane::local
