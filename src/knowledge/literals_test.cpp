/*
 * Checks which literals are found in session text and which come on top in pages, accents
 * included.
 */
#include "knowledge/literals.h"

#include <gmock/gmock.h>

namespace orvane::knowledge {
namespace {

using testing::ElementsAre;

TEST(LiteralsTest, PagesKeepWhatIsWrittenLetterForLetter) {
  constexpr std::string_view text =
      "See docs/configuração/guia.md, run `make check` with max_retries and retryCount, as in guía.md.";
  // "guia.md" appears by itself as well, because the pattern for files also matches inside the
  // path.
  EXPECT_THAT(literals_in(text, 99),
              ElementsAre("docs/configuração/guia.md", "guia.md", "guía.md"));
  // The additions follow the others, inline code before identifiers.
  EXPECT_THAT(literals_in(text, 99, LiteralsOf::page),
              ElementsAre("docs/configuração/guia.md", "guia.md", "guía.md", "make check",
                          "max_retries", "retryCount"));
}

}  // namespace
}  // namespace orvane::knowledge
