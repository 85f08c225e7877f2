/*
 * Turns a text into tokens in nested passes. Names looked for in the text as written cut it first;
 * each stretch between them is normalized and cut again at the names in normal form; what remains
 * is split into words for the token model. The public calls then shorten the result, so that the
 * tokens of the post_processor's template still fit, and fill that template. The constructor
 * builds all these parts from the description, and later calls just read them.
 */
#include "llm/local/tokenizer.h"

#include <algorithm>
#include <fmt/format.h>
#include <stdexcept>
#include <string>

#include "base/text.h"

namespace orvane::local {
namespace {

std::unique_ptr<TokenModel> token_model(const json::Value& model) {
  const std::string_view type = json::text_of(model, "type");
  if (type == "WordPiece") return word_piece_model(model);
  if (type == "Unigram") return unigram_model(model);
  if (type == "BPE") return byte_pair_model(model);
  throw std::runtime_error(fmt::format("unknown model {}", text::quoted(type)));
}

}  // namespace

Tokenizer::Tokenizer(const json::Value& description)
    : normalize_(normalizer(description.at("normalizer"))),
      split_(word_splitter(description.at("pre_tokenizer"))),
      model_(token_model(description.at("model"))),
      single_(frame(description.at("post_processor"), "single")),
      pair_(frame(description.at("post_processor"), "pair")) {
  for (const json::Value& token : description.at("added_tokens").as_array()) {
    const std::string_view name = token.at("content").as_string();
    // A name sought in normalized text has to be normalized too, or it would be missed wherever
    // the normalizer changes it.
    if (token.at("normalized").as_bool())
      normalized_names_.add(token, normalize_(name));
    else
      written_names_.add(token, std::string(name));
  }
}

Tokenizer::Frame Tokenizer::frame(const json::Value& post_processor, std::string_view name) {
  if (json::text_of(post_processor, "type") != "TemplateProcessing")
    throw std::runtime_error("the post_processor is no TemplateProcessing");
  Frame frame;
  for (const json::Value& part : post_processor.at(name).as_array()) {
    if (const json::Value* sequence = json::find(part, "Sequence")) {
      frame.push_back(
          {json::text_of(*sequence, "id") == "A" ? Part::first_text : Part::second_text});
      continue;
    }
    const std::string_view special = part.at("SpecialToken").at("id").as_string();
    // One special token may stand for several ids; each becomes a part of its own, so that the
    // frame's size counts tokens correctly.
    for (const json::Value& token :
         post_processor.at("special_tokens").at(special).at("ids").as_array())
      frame.push_back({Part::token, token.to_number<Token>()});
  }
  return frame;
}

std::vector<Token> Tokenizer::fill(const Frame& frame, const std::vector<Token>& first,
                                   const std::vector<Token>& second) {
  std::vector<Token> tokens;
  for (const Part& part : frame) {
    if (part.kind == Part::token) {
      tokens.push_back(part.value);
    } else {
      const auto& text = part.kind == Part::first_text ? first : second;
      tokens.insert(tokens.end(), text.begin(), text.end());
    }
  }
  return tokens;
}

std::vector<Token> Tokenizer::tokens_of(std::string_view text) const {
  std::vector<Token> tokens;
  std::vector<std::string> words;
  written_names_.append(text, tokens, [&](std::string_view written, bool is_start) {
    const std::string normal = normalize_(written);
    normalized_names_.append(normal, tokens, [&](std::string_view rest, bool is_start_of_normal) {
      words.clear();
      // A stretch is a start when it opens both the written text and its normal form; after a name
      // of either sort it is not.
      split_(rest, is_start && is_start_of_normal, words);
      for (const std::string& word : words) model_->append(word, tokens);
    });
  });
  return tokens;
}

std::vector<Token> Tokenizer::operator()(std::string_view text, std::size_t most) const {
  std::vector<Token> tokens = tokens_of(text);
  // The frame is taken to hold the text's place once, so the other parts are the tokens around it.
  // With two of them and a limit of 512, 510 tokens of text stay. The inner min keeps the
  // subtraction from wrapping: a limit of 1 leaves no text, yet both tokens around it are still
  // put in.
  const std::size_t around = single_.size() - 1;
  tokens.resize(std::min(tokens.size(), most - std::min(most, around)));
  return fill(single_, tokens, {});
}

std::vector<Token> Tokenizer::operator()(std::string_view first, std::string_view second,
                                         std::size_t most) const {
  std::vector<Token> a = tokens_of(first), b = tokens_of(second);
  const std::size_t around = pair_.size() - 2;
  const std::size_t room = most - std::min(most, around);
  // With room for 509, lengths 20 and 600 become 20 and 489, while 300 and 600 become 254 and 255.
  // The shorter text has to be cut first, as the longer one gets what it leaves; neither can grow
  // here.
  if (a.size() + b.size() > room) {
    auto& shorter = a.size() <= b.size() ? a : b;
    auto& longer = a.size() <= b.size() ? b : a;
    shorter.resize(std::min(shorter.size(), room / 2));
    longer.resize(room - shorter.size());
  }
  return fill(pair_, a, b);
}

}  // namespace orvane::local
