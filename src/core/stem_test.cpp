/*
 * Checks that forms of one word share a stem, in English and Portuguese, and that words which only
 * look alike don't.
 */
#include "core/stem.h"

#include <gtest/gtest.h>

namespace orvane {
namespace {

// No stem is spelled out, so the rules may change as long as the pairs stay equal.
TEST(Stem, IsOneForAllFormsOfAWord) {
  for (const auto& [one, other] :
       {std::pair{"delete", "deleting"}, {"add", "adding"}, {"stop", "stopped"}, {"token", "tokens"}, {"library", "libraries"},
        {"class", "classes"}, {"função", "funções"}, {"canal", "canais"}, {"item", "itens"}, {"servidor", "servidores"}})
    EXPECT_EQ(stem_of(one), stem_of(other)) << other;
  for (const auto& [one, other] : {std::pair{"string", "str"}, {"test", "text"}, {"commit", "comment"}, {"npm", "pnpm"}})
    EXPECT_NE(stem_of(one), stem_of(other)) << other;
}

}  // namespace
}  // namespace orvane
