#include "store/words/stopwords.h"

#include "base/text.h"

namespace orvane {

Stopwords stopwords(const std::optional<std::vector<std::string>>& configured) {
  if (!configured) {
    return {"a",    "an",    "and",  "are",  "as",     "at",   "be",   "been", "but",   "by",
            "can",  "could", "did",  "do",   "does",   "for",  "from", "had",  "has",   "have",
            "how",  "i",     "if",   "in",   "is",     "it",   "its",  "me",   "my",    "of",
            "on",   "or",    "our",  "she",  "should", "so",   "that", "the",  "their", "them",
            "they", "this",  "to",   "was",  "we",     "were", "what", "when", "where", "which",
            "who",  "why",   "will", "with", "would",  "you",  "your"};
  }
  Stopwords words;
  for (const std::string& word : *configured) words.insert(text::lower(word));
  return words;
}

}  // namespace orvane
