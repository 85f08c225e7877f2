// What people say, in whatever language: core/languages/ has a file for each. A line there is a meaning, and how people put it.
// Whoever listens for words asks here, so that a new language is a new file, and no code.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "core/spoken_text.h"
#include "core/word_set.h"

namespace orvane::language {

// In the order of the files, each of which has all of them.
enum class Meaning {
  little,      // words that say nothing of the matter
  faint,       // nor do these, beside the thing that somebody is for or against
  no,          // turns round what it stands beside
  instead,     // what follows is not wanted
  always,
  never,
  lasting,     // tells that something holds, or does no longer
  rather,      // of two things one is better
  everywhere,  // in all projects
  here,        // in this one alone
  once,        // and then no more
  joins,       // two clauses
  reason,      // follows, and no order
  in_case,     // begins what an order is for: "before each commit"
  as,          // the role of a thing: only one has it
  for_what,    // what it is good for: several may be
  anew,        // otherwise than before
  deed,        // what agents are told to do
  asks,        // at the beginning of a question
  doubts,      // what follows is not the speaker's opinion
  weighs,      // in a question: it is about what somebody else says
  hearsay,     // somebody else's
  says,        // what follows is somebody else's words
  i,           // who then is the speaker himself
  rewrite,     // and here it is a text that the agent is to work on
  text,        // such a text, or where it stands
  these,
  opener,      // of a sentence of one's own, before a colon
  farewell,    // at the end of a letter
  tool,        // of agents
  off,
  exactly,     // a program asks for a certain answer
  must,
  agreed,      // answers to a question of ours
  refused,
  numbers,     // pairs of endings: one thing and several
};

// In any language.
bool says(const SpokenText& text, Meaning meaning);
// As they sound: see SpokenText.
const std::vector<std::string>& phrases(Meaning meaning);
// As alternatives within an RE2 that ignores letter case.
const std::string& any_of(Meaning meaning);

// The language of a text, by whose little words it has most: "pt". Empty if there are none.
std::string_view of(const SpokenText& text);
// The single words of a meaning in one language, or in all of them if it is empty: "no" says something else in Portuguese.
const WordSet& words(Meaning meaning, std::string_view language = {});

}  // namespace orvane::language
