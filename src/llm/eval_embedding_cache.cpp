/*
 * Wraps another embedder and keeps its document vectors as files of raw floats, named by a hash of
 * the text. A file that is missing, unreadable or of the wrong size leads to the inner embedder,
 * and its vector is then written for the next run.
 */
#include "llm/eval_embedding_cache.h"

#include <cstring>
#include <fmt/format.h>
#include <re2/re2.h>

#include "base/digest.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"

namespace orvane::llm {
namespace {

constexpr log::Target log_cache{"orvane_cli::commands::eval_embedding_cache"};

// Runs differ in nothing but the times in their pages.
std::string key_of(std::string_view document) {
  // Latin1 makes RE2 match byte by byte, so pages that are not valid UTF-8 work too.
  static const RE2 time(R"([0-9]{4}-[0-9]{2}-[0-9]{2}T[0-9]{2}:[0-9]{2}:[0-9]{2}(?:\.[0-9]+)?Z)",
                        RE2::Latin1);
  std::string text(document);
  // The length is given because the mark begins with a zero byte, at which a C string would end.
  RE2::GlobalReplace(&text, time, re2::StringPiece("\0ts\0", 4));
  return digest::sha256_hex(text);
}

}  // namespace

EvalEmbeddingCache::EvalEmbeddingCache(std::shared_ptr<Embedder> inner,
                                       const std::filesystem::path& root)
    : Embedder(inner->space()),
      inner_(std::move(inner)),
      directory_(root / fmt::format("{}-{}-{}", space().provider, space().dimension,
                                    digest::sha256_hex(space().model).substr(0, 16))) {}

std::vector<float> EvalEmbeddingCache::embed(std::string_view text, Side side,
                                             const EmbeddingCall& call) {
  // Queries must not reach the files: the key doesn't tell the sides apart.
  if (side == Side::query) return inner_->embed(text, side, call);
  const std::string key = key_of(text);
  const std::filesystem::path file = directory_ / key.substr(0, 2) / (key + ".f32");
  std::vector<float> vector(space().dimension);
  const std::size_t size = vector.size() * sizeof(float);
  try {
    if (const auto known = files::read_if_exists(file); known && known->size() == size) {
      std::memcpy(vector.data(), known->data(), size);
      return vector;
    }
  } catch (const std::exception&) {
    // As if there were none.
  }
  vector = inner_->embed(text, side, call);
  try {
    files::create_directories(file.parent_path());
    // `size` comes from the space's dimension, so the inner embedder must return exactly that many
    // floats.
    files::replace(file, {reinterpret_cast<const char*>(vector.data()), size});
  } catch (const std::exception& error) {
    log_cache.debug("eval embedding cache write failed", {{"error", describe(error)}});
  }
  return vector;
}

}  // namespace orvane::llm
