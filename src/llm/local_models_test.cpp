/*
 * Runs fetch_model and check_model against a small local server that hands out prepared answers in
 * order, and looks up models by name. The fixture makes a two-file model whose digests are
 * computed from short texts, so a test decides by the answer's body whether a file fits. How many
 * answers a test prepares is part of what it checks.
 */
#include "llm/local_models.h"

#include <gtest/gtest.h>

#include "base/digest.h"
#include "base/files.h"
#include "base/test_directory.h"
#include "base/test_http_server.h"
#include "llm/error.h"

namespace orvane::llm {
namespace {

struct ModelDownloadTest : testing::Test {
  TestDirectory models;
  // Initialised from models, which therefore has to be declared first.
  const std::filesystem::path directory = models.path() / "small";

  LocalModel model(const TestHttpServer& server) const {
    return {.id = "small",
            .directory = "small",
            .url = "http://" + server.address() + "/of/it",
            .files = {{"model.safetensors", digest::sha256_hex("weights")},
                      {"config.json", digest::sha256_hex("{}")}}};
  }
  void fetch(const LocalModel& model) {
    http::Client client;
    fetch_model(client, models.path(), model, {});
  }
  // An empty text means that the fetch succeeded, so a test can search the result for the words it
  // expects.
  std::string failure(const LocalModel& model) {
    try {
      fetch(model);
    } catch (const LlmError& error) {
      return error.what();
    }
    return "";
  }
  std::size_t file_count() const {
    // Counts every entry, so a part file left behind would show up as one too many.
    return std::distance(std::filesystem::directory_iterator(directory), {});
  }
};

TEST_F(ModelDownloadTest, FetchesOnlyWhatIsMissingOrDamaged) {
  // Two answers serve the first fetch, and the third replaces the damaged weights alone.
  const TestHttpServer server({http_answer("200 OK", "weights"), http_answer("200 OK", "{}"),
                               http_answer("200 OK", "weights")});
  const LocalModel wanted = model(server);
  EXPECT_THROW(check_model(models.path(), wanted), LlmError);
  fetch(wanted);
  check_model(models.path(), wanted);

  files::replace(directory / "model.safetensors", "weigh");
  EXPECT_THROW(check_model(models.path(), wanted), LlmError);
  fetch(wanted);
  check_model(models.path(), wanted);
  fetch(wanted);  // the server has no more answers
  EXPECT_EQ(file_count(), 2u);
}

TEST_F(ModelDownloadTest, LeavesNothingOfAFailedDownload) {
  // Each attempt fails at the weights, so the configuration is never asked for. The third answer
  // promises 7 bytes and sends 3.
  const TestHttpServer server({http_answer("200 OK", "something else"),
                               http_answer("404 Not Found", "gone"),
                               "HTTP/1.1 200 OK\r\nContent-Length: 7\r\n\r\nwei", "",
                               http_answer("200 OK", std::string(2 << 20, 'x'))});
  EXPECT_NE(failure(model(server)).find("does not match pin"), std::string::npos);
  EXPECT_NE(failure(model(server)).find("gone"), std::string::npos);
  EXPECT_NE(failure(model(server)), "");
  // The model states no size, so its ceiling is 1 MiB, and the body of 2 MiB goes past it.
  EXPECT_NE(failure(model(server)).find("safety ceiling"), std::string::npos);
  EXPECT_EQ(file_count(), 0u);
}

TEST_F(ModelDownloadTest, KnowsModelsByTheirNames) {
  EXPECT_EQ(embedding_model(" bge-small-en-v1.5 ").id, "BAAI/bge-small-en-v1.5");
  EXPECT_EQ(find_embedding_model("sentence-transformers/all-MiniLM-L6-v2"), nullptr);
  // Differs from a known name in one capital letter, which is enough to be unknown.
  EXPECT_THROW(embedding_model("Bge-small-en-v1.5"), LlmError);
}

}  // namespace
}  // namespace orvane::llm
