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
// lint before a commit.
double likeness(const WordSet& a, const WordSet& b);

// Those words of a topic that another has too, in whatever form: "commit" and "commits".
WordSet words_in_both(const WordSet& topic, const WordSet& other);
// Whether a model that was to put words better still speaks of the same, and does not deny it.
bool restates(std::string_view statement, std::string_view said);

// "Never use tabs", "evite tabs".
bool is_negative(std::string_view text);
// One says of something what the other denies: "use tabs" and "do not use tabs".
bool contradict(std::string_view a, std::string_view b);
// Whoever says the one is against the other, and for no part of it: "use yarn, no longer pnpm"
// denies "use pnpm for installs".
bool denies(std::string_view said, std::string_view statement);
// Their words are the same, in the same order, but for little ones.
bool say_the_same(std::string_view a, std::string_view b);
// Of titles: "Use pnpm" and "Always use pnpm" are for one page.
bool name_the_same(std::string_view a, std::string_view b);

}  // namespace orvane
