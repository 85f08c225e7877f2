// What sentences are about, whatever their wording: "Always use pnpm!" and "não use pnpm" have the
// topic "pnpm".
#pragma once

#include <cstddef>
#include <string>
#include <string_view>

#include "core/spoken_text.h"
#include "core/word_set.h"

namespace orvane {

WordSet topic_words(std::string_view text);
// The same on one line, as rows keep it, and back.
std::string topic_key(std::string_view text);
WordSet words_of_key(std::string_view key);

// How much of what two topics have is in both: 0 to 1. Topics without a word are like no other.
double similarity(const WordSet& a, const WordSet& b);
constexpr double same_topic = 0.5;  // from here on they are one
// The same, but 0 where each has a word of its own: tests before a commit are another thing than
// lint before a commit. Whatever the forms of their words: "functions", "each function".
double likeness(const WordSet& a, const WordSet& b);

// Those words of a topic that another has too, in whatever form: "commit" and "commits".
WordSet words_in_both(const WordSet& topic, const WordSet& other);
// "Never use tabs", "evite tabs".
bool is_negative(std::string_view text);
// Their words are the same, in the same order, but for little ones.
bool say_the_same(std::string_view a, std::string_view b);
// Of titles: "Use pnpm" and "Always use pnpm" are for one page.
bool name_the_same(std::string_view a, std::string_view b);

}  // namespace orvane
