/*
 * Follows the way from settings to vectors: what embedder_config makes of a Config, what the
 * services are sent, what comes of busy or wrong answers, and how local models and the benchmark
 * cache behave. A TestHttpServer plays the services and gives out its answers in order, so where a
 * test lists several, the order of its calls matters. outcome and service are the helpers for the
 * two halves: one turns a config or its refusal into text, the other makes a config that points at
 * the test server.
 */
#include "llm/embedders.h"

#include <gtest/gtest.h>

#include "base/test_data.h"
#include "base/test_directory.h"
#include "base/test_http_server.h"
#include "llm/error.h"
#include "llm/eval_embedding_cache.h"
#include "llm/local_embeddings.h"

namespace orvane::llm {
namespace {

using Side = Embedder::Side;

const auto small_models = test_data("models");

// What comes of the settings: "provider model dimension", or why nothing does.
std::string outcome(const Config& config, const ProcessEnv& env) {
  try {
    const auto chosen = embedder_config(config, env);
    if (!chosen) return "none";
    return std::string(record::name(chosen->kind)) + " " + chosen->model + " " +
           std::to_string(chosen->dimension);
  } catch (const LlmError& error) {
    return error.detail();
  }
}

TEST(EmbeddersTest, FollowTheSettings) {
  struct Case {
    const char *provider, *model, *url;
    std::optional<std::uint32_t> dimension;
    ProcessEnv env;
    const char* outcome;
  };
  // LLM_API_KEY alone is refused for openai at its usual address, but accepted once a base URL is
  // set; two of the cases differ in just that.
  const ProcessEnv openai{{"OPENAI_API_KEY", "k"}}, llm{{"LLM_API_KEY", "k"}};
  // text-embedding-3-small comes up both without a provider and with "local": the first falls back
  // to the default local model, the second is an error because the user has asked for local.
  const Case cases[] = {
      {"", "", "", {}, {}, "local all-MiniLM-L6-v2 384"},
      {" off ", "", "", {}, {}, "none"},
      {"", "text-embedding-3-small", "", {}, {}, "local all-MiniLM-L6-v2 384"},
      {"local", "multilingual-e5-small", "", {}, {}, "local intfloat/multilingual-e5-small 384"},
      {"local", "text-embedding-3-small", "", {}, {}, "unknown local embedding model"},
      {"OpenAI", "", "", {}, openai, "ORVANE_EMBEDDING_PROVIDER=OpenAI not one of"},
      {"openai", "text-embedding-3-large", "", {}, openai, "openai text-embedding-3-large 3072"},
      {"openai", "", "", 0, openai, "ORVANE_EMBEDDING_DIM must be greater than zero"},
      {"openai", "", "", {}, llm, "EMBEDDING_API_KEY or OPENAI_API_KEY"},
      {"openai", "", "http://here", {}, llm, "openai text-embedding-3-small 1536"},
      {"gemini", "", "", {}, {{"GOOGLE_API_KEY", "k"}}, "google gemini-embedding-001 768"},
      {"openai_compat", "m", "", 4, {}, "ORVANE_EMBEDDING_BASE_URL required"},
      {"openai_compat", "m", "http://here", 4, {}, "openai-compat m 4"},
  };
  for (const Case& setting : cases) {
    Config config;
    config.embedding_provider = setting.provider;
    config.embedding_model = setting.model;
    config.embedding_base_url = setting.url;
    config.embedding_dim = setting.dimension;
    // Compares as many characters as the case gives, so that a case can hold just the beginning of
    // a long message.
    EXPECT_EQ(outcome(config, setting.env).substr(0, std::string(setting.outcome).size()),
              setting.outcome);
  }
}

// The dimension of 2 has to agree with the vectors in the scripted answers, because a vector of
// another length is an error.
EmbedderConfig service(EmbedderKind kind, const TestHttpServer& server) {
  return {.kind = kind,
          .model = "m",
          .dimension = 2,
          .base_url = "http://" + server.address(),
          .key = "k",
          .query_prefix = "q: "};
}

TEST(EmbeddersTest, AskServicesInTheirOwnWay) {
  struct Case {
    EmbedderKind kind;
    const char *answer, *path, *body;
  };
  // One number is whole and the other has a fraction, so that both forms have to be read.
  const char* usual = R"({"data":[{"embedding":[3,4.0]}]})";
  // The same text goes out in three shapes: as a string, as a list of one, and nested in parts
  // with a task type. All carry the query prefix, as the test embeds with Side::query.
  const Case cases[] = {
      {EmbedderKind::openai, usual, "/v1/embeddings", R"({"input":"q: hi","model":"m"})"},
      {EmbedderKind::voyage, usual, "/v1/embeddings", R"({"input":["q: hi"],"model":"m"})"},
      {EmbedderKind::google, R"({"embedding":{"values":[3,4]}})", "/v1beta/models/m:embedContent",
       R"({"content":{"parts":[{"text":"q: hi"}]},"taskType":"RETRIEVAL_QUERY","outputDimensionality":2})"},
  };
  for (const auto& [kind, answer, path, body] : cases) {
    TestHttpServer server({http_answer("200 OK", answer)});
    const auto vector = build_embedder(service(kind, server))->embed("hi", Side::query, {});
    // (3, 4) has a length of 5, so the vector of length 1 is (0.6, 0.8).
    EXPECT_EQ(vector, (std::vector<float>{0.6f, 0.8f}));
    const std::string request = server.requests().at(0);
    EXPECT_EQ(request.substr(0, request.find(" HTTP")), std::string("POST ") + path);
    EXPECT_EQ(request.substr(request.find("\r\n\r\n") + 4), body);
  }
}

TEST(EmbeddersTest, AskForVectorsOfTheWantedLengthWhereTheModelCanShortenThem) {
  TestHttpServer server({http_answer("200 OK", R"({"data":[{"embedding":[3,4]}]})")});
  EmbedderConfig config = service(EmbedderKind::openai, server);
  config.model = "text-embedding-3-small";
  build_embedder(config)->embed("hi", Side::document, {});
  // The 2 is the config's dimension, not the model's usual 1536. The model "m" in the test before
  // gets no such field.
  EXPECT_NE(server.requests().at(0).find(R"("dimensions":2)"), std::string::npos);
}

TEST(EmbeddersTest, AskBusyServicesAgainWhenNobodyWaits) {
  // A Retry-After of 0 keeps the repeated attempts from slowing the test down.
  const std::string busy = "HTTP/1.1 429 Busy\r\nRetry-After: 0\r\nContent-Length: 0\r\n\r\n";
  // The first embed uses up three answers: two refusals and the vector. The calls of failure take
  // one each, as somebody waits for them: a 429, a vector that is one number short, and an error
  // under a success status.
  const TestHttpServer server({busy, busy,
                               http_answer("200 OK", R"({"data":[{"embedding":[1,0]}]})"), busy,
                               http_answer("200 OK", R"({"data":[{"embedding":[1]}]})"),
                               http_answer("200 OK", R"({"error":{"message":"no such model"}})")});
  const auto embedder = build_embedder(service(EmbedderKind::openai_compat, server));
  EXPECT_EQ(embedder->embed("hi", Side::document, {}).size(), 2u);
  const auto failure = [&] {
    try {
      embedder->embed("hi", Side::query, {.is_awaited = true});
    } catch (const LlmError& error) {
      return std::string(record::name(error.kind())) + " " + error.detail();
    }
    // Reached when nothing was thrown; the empty string then fails the expectations below.
    return std::string();
  };
  EXPECT_TRUE(failure().starts_with("provider"));
  EXPECT_NE(failure().find("expected dim 2, got 1"), std::string::npos);
  EXPECT_NE(failure().find("no such model"), std::string::npos);
}

TEST(EmbeddersTest, KeepVectorsApartThatOtherPrefixesMade) {
  const auto model = [](const char* prefix) {
    return build_embedder({.kind = EmbedderKind::openai, .model = "m", .document_prefix = prefix})
        ->space()
        .model;
  };
  EXPECT_EQ(model(""), "m");
  // A prefix adds "+dp1-" and 16 characters that depend on it to the model's name, while an empty
  // one leaves the name as it is. Vectors from different prefixes thus land in different spaces.
  EXPECT_EQ(model("a").size(), std::string("m+dp1-").size() + 16);
  EXPECT_NE(model("a"), model("b"));
}

TEST(EmbeddersTest, KeepAPlaceForSearches) {
  Places places(2);
  // The results stay in variables because a place is taken for as long as its holder lives.
  const auto page = places.take(Side::document, {});
  std::stop_source stop;
  stop.request_stop();
  // The second of the two places is kept for queries, so another document would have to wait. The
  // stop is requested beforehand, which turns that wait into Stopped and keeps the test from
  // hanging.
  EXPECT_THROW(places.take(Side::document, stop.get_token()), Stopped);
  const auto query = places.take(Side::query, {});
  // With both places taken, a query fails at once instead of waiting.
  EXPECT_THROW(places.take(Side::query, {}), LlmError);
}

TEST(EmbeddersTest, RunModelsHere) {
  const LocalModel model{.id = "small",
                         .directory = "bert-wordpiece",
                         .files = {{"model.safetensors", ""}, {"config.json", ""}},
                         .dimension = 32};
  LocalEmbeddings embedder(small_models, model);
  // The space carries the model's id, not the name of its directory.
  EXPECT_EQ(embedder.space(), (VectorSpace{"local", "small", 32}));
  EXPECT_EQ(embedder.embed("How do we log people in?", Side::query, {}).size(), 32u);
  // Missing files show when the embedder is built, not at the first text.
  EXPECT_THROW(LocalEmbeddings(small_models / "missing", model), LlmError);
}

TEST(EmbeddersTest, ABenchmarkPaysOnceForEachDocument) {
  // Its vector is the number of the call, so a number that comes back a second time shows that the
  // cache has answered.
  struct Counting : Embedder {
    Counting() : Embedder({"test", "m", 1}) {}
    std::vector<float> embed(std::string_view, Side, const EmbeddingCall&) override {
      return {static_cast<float>(++calls)};
    }
    int calls = 0;
  };
  const TestDirectory root;
  const auto embed = [&](Embedder& cache, std::string_view text, Side side = Side::document) {
    return cache.embed(text, side, {}).front();
  };
  const auto inner = std::make_shared<Counting>();
  // Both caches share a directory, so what the second one finds was stored there by the first.
  EvalEmbeddingCache first(inner, root.path()), later(inner, root.path());
  EXPECT_EQ(embed(first, "at 2026-01-02T03:04:05.6Z"), 1);
  // Another year and no fraction of a second, yet the same vector: times like these don't count
  // when documents are compared. The bare date in the next line does count, and costs a call.
  EXPECT_EQ(embed(later, "at 2027-01-02T03:04:05Z"), 1);
  EXPECT_EQ(embed(later, "at 2027-01-02"), 2);
  // A query isn't answered with the vector of a document, even for the same text.
  EXPECT_EQ(embed(later, "at 2027-01-02", Side::query), 3);
}

}  // namespace
}  // namespace orvane::llm
