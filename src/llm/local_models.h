// The models that run on this machine: where their files come from, and that they are the right
// ones.
#pragma once

#include <cstdint>
#include <filesystem>
#include <stop_token>
#include <string>
#include <string_view>
#include <vector>

#include "base/http_client.h"
#include "llm/local/local_embedder.h"

namespace orvane::llm {

struct LocalModel {
  struct File {
    std::string name;
    std::string sha256;  // empty where nobody knows it: then every file will do
  };

  std::string id;                  // stored with the vectors, so it never changes
  std::vector<std::string> names;  // what else people may call it
  std::string directory;           // among the models
  std::string url;                 // of the directory; empty where people have to bring the files
  std::vector<File> files;
  std::uint32_t megabytes = 0;
  std::uint32_t dimension = 0;  // of embeddings
  bool is_english = false;      // and has hardly learned any other language
  EmbeddingForm form{};
};

// The first one is used unless people choose another.
const std::vector<LocalModel>& embedding_models();
const LocalModel& reranking_model();

// Null when none has that name. White space around it does not count.
const LocalModel* find_embedding_model(std::string_view name);
// Throws an LlmError that names those there are.
const LocalModel& embedding_model(std::string_view name);

// `models` is the directory of all of them.

// Throws an LlmError that says what to do when a file is missing or another than it should be.
// Reads all of them.
void check_model(const std::filesystem::path& models, const LocalModel& model);

// Fetches what is missing or damaged. A file is there as a whole and with the right digest, or not
// at all. Throws an LlmError, or Stopped.
void fetch_model(http::Client& http, const std::filesystem::path& models, const LocalModel& model,
                 const std::stop_token& stop);

}  // namespace orvane::llm
