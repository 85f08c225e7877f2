/*
 * Collects the messages that the embedded templates and scripts name and looks each up in English,
 * with the arguments they pass, so that a missing message fails here and not on a page.
 */
#include <gtest/gtest.h>

#include "base/embedded.h"
#include "base/html_template.h"
#include "core/i18n.h"

namespace orvane::web {
namespace {

TEST(TemplatesTest, AreSoundAndShowOnlyMessagesThatThereAre) {
  const Localizer english(Language::english);
  std::vector<std::string_view> paths = embedded::paths("web/templates/");
  for (const std::string_view script : embedded::paths("web/scripts/")) paths.push_back(script);
  // With no paths, the loop would pass without testing anything.
  ASSERT_FALSE(paths.empty());
  for (const std::string_view path : paths) {
    for (const auto& [id, names] : html::Template::at(path).messages()) {
      fluent::Arguments arguments;
      for (const std::string& name : names) arguments.emplace_back(name, 1);
      EXPECT_TRUE(english.find(id, arguments)) << path << " shows " << id;
    }
  }
}

}  // namespace
}  // namespace orvane::web
