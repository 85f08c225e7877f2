/*
 * Walks the tree of declared commands, once in English and once in Portuguese, and fails where the
 * help would show an id for want of a text.
 */
#include "cli/line/commands.h"

#include <gtest/gtest.h>

#include "cli/line/help.h"

namespace orvane::cli {
namespace {

// Calls itself for what lies below `path`, so the empty path covers the whole program; having no
// command at its back, that one takes the global arguments.
void expect_texts(const CommandPath& path, const Localizer& localizer) {
  // A missing text shows as its id.
  const auto expect_text = [](const std::string& text) {
    EXPECT_FALSE(text.starts_with("cli-help-")) << text;
  };
  expect_text(about(path, localizer));
  const auto& arguments = path.empty() ? global_arguments() : path.back()->arguments;
  for (const Argument& argument : arguments) {
    expect_text(about(path, argument, localizer));
    // A text that comes back unchanged counts as untranslated, which would prove nothing in
    // English.
    if (const record::Names* names = argument.type().names(); names && localizer.language() != Language::english) {
      for (const record::Name& name : names->all())
        EXPECT_TRUE(name.says.empty() || localizer.diagnostic(name.says) != name.says) << name.says;
    }
  }
  for (const CommandPath& command : commands_below(path)) expect_texts(command, localizer);
}

TEST(CommandsTest, HelpHasTextsForEverythingThatIsDeclared) {
  for (const Language language : {Language::english, Language::portuguese})
    expect_texts({}, Localizer(language));
}

}  // namespace
}  // namespace orvane::cli
