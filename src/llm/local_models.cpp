/*
 * Keeps the list of embedding models and the one reranking model, and sees to it that their files
 * on disk are the pinned ones. A name given by people is looked up in the static list, and the
 * entry found goes to check_model or fetch_model together with the directory of all models. Both
 * hash whole files through digest_of, so a call costs a full read of the model even when nothing
 * is wrong. fetch_model downloads just the files whose digest differs, each into a part file that
 * gets its real name once its own digest fits. The lists are built on first use and do not change
 * afterwards, so pointers and references to their entries stay good.
 */
#include "llm/local_models.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>
#include <optional>
#include <system_error>
#include <utility>

#include "base/digest.h"
#include "base/files.h"
#include "base/http_redirects.h"
#include "base/log.h"
#include "base/mapped_file.h"
#include "base/text.h"
#include "base/unfinished_file.h"
#include "llm/error.h"
#include "llm/exchange.h"

namespace orvane::llm {
namespace {

using namespace std::chrono_literals;
using Kind = LlmError::Kind;

constexpr log::Target log_local{"orvane_llm::local"};

// The digests are matched to the files by position: weights, tokenizer, configuration. With fewer
// than three, at() throws while the list is being built. The revision becomes part of the address,
// so the pinned digests keep fitting when the repository moves on. The dimension of 384 holds for
// every model made here; one with another needs it set afterwards.
LocalModel published(std::string id, std::string directory, std::string_view repository,
                     std::string_view revision, std::vector<std::string> digests) {
  return {.id = std::move(id),
          .directory = std::move(directory),
          .url = fmt::format("https://huggingface.co/{}/resolve/{}", repository, revision),
          .files = {{"model.safetensors", std::move(digests.at(0))},
                    {"tokenizer.json", std::move(digests.at(1))},
                    {"config.json", std::move(digests.at(2))}},
          .dimension = 384};
}

// Nothing when it cannot be read, for whatever reason: then it has to be fetched or brought.
std::optional<std::string> digest_of(const std::filesystem::path& file) {
  try {
    // Hashes the file through a mapping, so the weights need not be copied into a string first.
    return digest::sha256_hex(files::MappedFile(file).content());
  } catch (const std::system_error&) {
    return std::nullopt;
  }
}

// --- Downloads -----------------------------------------------------------------------------------

void fetch_file(http::Client& http, const std::filesystem::path& directory, const LocalModel& model,
                const LocalModel::File& file, const std::stop_token& stop) {
  const std::filesystem::path target = directory / file.name;
  // The extension is replaced, not added: model.safetensors is written as model.part and
  // config.json as config.part. Two files that differ in nothing but their extension would share a
  // part file, which works as long as they are fetched one after the other.
  files::UnfinishedFile part(target, std::filesystem::path(target).replace_extension("part"));
  // Whoever answers in the model's place could go on until the disk is full.
  const std::size_t most = (std::size_t{2} * model.megabytes + 1) * 1024 * 1024;
  http::Client::Request request{.url = parsed_url(model.url + "/" + file.name),
                                .timeout = 1h,  // a slow line needs most of it
                                .stop = stop};
  request.headers.set("user-agent", "orvane/" ORVANE_VERSION);
  const auto answer =
      http::download(http, std::move(request), [&](const auto&, std::string_view piece) {
        part.write(piece);
        // The ceiling is twice the stated size plus one megabyte: 87 gives 175 MiB, and a model
        // that states 0 still gets 1 MiB. It is checked after the write, so the part can exceed it
        // by one piece before the download is given up.
        if (part.size() > most)
          throw LlmError(
              Kind::unexpected_shape,
              fmt::format("downloaded {} exceeds {} byte safety ceiling", file.name, most));
      });
  if (!answer.is_success()) throw refusal(answer, "");
  // Closed before it is hashed, because digest_of opens the file anew by its path and has to see
  // all that was written.
  part.close();
  // The digest is that of the file as read back, not of the pieces as they arrived, so a fault in
  // writing shows too. A part that cannot be read gives an empty text, which matches no pinned
  // digest.
  const std::string digest = digest_of(part.path()).value_or("");
  if (digest != file.sha256)
    throw LlmError(Kind::unexpected_shape,
                   fmt::format("downloaded {} sha256 {} does not match pin {}; refusing to install "
                               "an unverified model",
                               file.name, digest, file.sha256));
  // Must stay the last step: until here a failure leaves the file of that name as it was.
  part.put_in_place();
}

}  // namespace

const std::vector<LocalModel>& embedding_models() {
  static const auto all = [] {
    LocalModel mini =
        published("all-MiniLM-L6-v2", "all-MiniLM-L6-v2", "sentence-transformers/all-MiniLM-L6-v2",
                  "1110a243fdf4706b3f48f1d95db1a4f5529b4d41",
                  {"53aa51172d142c89d9012cce15ae4d6cc0ca6895895114379cacb4fab128d9db",
                   "be50c3628f2bf5bb5e3a7f17b1f74611b2561a3a27eeab05e5aa30f411572037",
                   "953f9c0d463486b10a6871cc2fd59f223b2c70184f49815e7efbcab5d8908b41"});
    // This is more than a figure to show: fetch_file derives its ceiling from it. A number under
    // half the true size would make every download fail.
    mini.megabytes = 87;
    mini.is_english = true;
    LocalModel e5 =
        published("intfloat/multilingual-e5-small", "multilingual-e5-small",
                  "intfloat/multilingual-e5-small", "614241f622f53c4eeff9890bdc4f31cfecc418b3",
                  {"1a55775f53449dac10a2bcbc312469fac40b96d53198c407081a831f81c98477",
                   "0b44a9d7b51c3c62626640cda0e2c2f70fdacdc25bbbd68038369d14ebdf4c39",
                   "69137736cab8b8903a07fe8afaafdda25aac55415a12a55d1bffa9f581abf959"});
    e5.names = {"multilingual-e5-small"};
    e5.megabytes = 470;
    // Queries and documents get different prefixes. They are part of what is embedded, so changing
    // one gives other vectors under the same id, and those already stored would no longer compare
    // well.
    e5.form = {.query_prefix = "query: ", .document_prefix = "passage: "};
    LocalModel bge =
        published("BAAI/bge-small-en-v1.5", "bge-small-en-v1.5", "BAAI/bge-small-en-v1.5",
                  "5c38ec7c405ec4b44b94cc5a9bb96e735b38267a",
                  {"3c9f31665447c8911517620762200d2245a2518d6e7208acc78cd9db317e21ad",
                   "d241a60d5e8f04cc1b2b3e9ef7a4921b27bf526d9f6050ab90f9267a1f9e5c66",
                   "094f8e891b932f2000c92cfc663bac4c62069f5d8af5b5278c4306aef3084750"});
    bge.names = {"bge-small-en-v1.5"};
    bge.megabytes = 128;
    bge.is_english = true;
    // Here the first token's vector stands for the text, and a prefix is set for queries alone.
    bge.form = {.pooling = EmbeddingForm::Pooling::first_token,
                .query_prefix = "Represent this sentence for searching relevant passages: "};
    return std::vector{std::move(mini), std::move(e5), std::move(bge)};
  }();
  return all;
}

// It has no url, so fetch_model merely checks it, and no digests, so check_model is content when
// all three files can be read.
const LocalModel& reranking_model() {
  static const LocalModel model{
      .id = "vu-zudade-1",
      .directory = "vu-zudade-1",
      .files = {{"model.safetensors", ""}, {"tokenizer.json", ""}, {"config.json", ""}},
      .megabytes = 250};
  return model;
}

const LocalModel* find_embedding_model(std::string_view name) {
  name = text::trim(name);
  const auto& all = embedding_models();
  const auto found = std::ranges::find_if(all, [&](const LocalModel& model) {
    // Compares whole names, and case counts. The id and the other names are equally good for
    // finding a model.
    return model.id == name || std::ranges::count(model.names, name);
  });
  return found == all.end() ? nullptr : &*found;
}

const LocalModel& embedding_model(std::string_view name) {
  if (const LocalModel* model = find_embedding_model(name)) return *model;
  std::vector<std::string_view> ids;
  for (const LocalModel& model : embedding_models()) ids.push_back(model.id);
  // Lists the ids alone, not the shorter names that would be accepted as well.
  throw LlmError(Kind::not_configured,
                 fmt::format("unknown local embedding model '{}'; supported local models: {}",
                             text::trim(name), fmt::join(ids, ", ")));
}

// Stops at the first file that is wrong, so after one is put right the next call may name another.
void check_model(const std::filesystem::path& models, const LocalModel& model) {
  const std::filesystem::path directory = models / model.directory;
  for (const LocalModel::File& file : model.files) {
    const std::filesystem::path path = directory / file.name;
    const auto digest = digest_of(path);
    // No digest means that the file could not be read, which includes missing rights, not just
    // absence. The two messages differ because a model without a url has to be brought by hand.
    if (!digest && model.url.empty())
      throw LlmError(Kind::not_configured,
                     fmt::format("local model file missing: {}. Nothing can fetch this model; put "
                                 "its model.safetensors, tokenizer.json and config.json into {}",
                                 path.string(), directory.string()));
    if (!digest)
      throw LlmError(
          Kind::not_configured,
          fmt::format("local embedding model file missing: {}. Start the server once with network "
                      "access to fetch it, or download {}/{} manually into {}",
                      path.string(), model.url, file.name, directory.string()));
    if (!file.sha256.empty() && *digest != file.sha256)
      throw LlmError(Kind::not_configured,
                     fmt::format("local embedding model file {} sha256 {} does not match the "
                                 "pinned {}; delete it and re-fetch",
                                 path.string(), *digest, file.sha256));
  }
}

void fetch_model(http::Client& http, const std::filesystem::path& models, const LocalModel& model,
                 const std::stop_token& stop) {
  // Nothing can be downloaded without a url, so the files have to be there already, and the caller
  // gets check_model's error if they are not.
  if (model.url.empty()) return check_model(models, model);
  const std::filesystem::path directory = models / model.directory;
  try {
    files::create_private_directories(directory);
    for (const LocalModel::File& file : model.files) {
      // An empty optional equals no string, so a missing file and a damaged one both go on to the
      // download. Files that are already right are skipped: after a broken fetch the next call
      // resumes at the first bad file, though that one starts from its beginning.
      if (digest_of(directory / file.name) == file.sha256) continue;
      log_local.info("fetching local embedding model file",
                     {{"model", model.id}, {"file", file.name}});
      fetch_file(http, directory, model, file, stop);
    }
  } catch (const http::ClientError& error) {
    throw_failure(error);
  } catch (const std::system_error& error) {
    // Covers the directory and the part file, for instance when the disk is full, so that callers
    // have one type of error to handle.
    throw LlmError(Kind::unexpected_shape, error.what());
  }
}

}  // namespace orvane::llm
