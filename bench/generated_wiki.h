// A wiki of any size that looks like the notes of real projects: a few words are everywhere and
// most are rare, some pages are long, they link to each other, and one in five is in Portuguese.
#pragma once

#include <random>
#include <string>
#include <vector>

#include "store/pages/pages.h"

namespace orvane {

class GeneratedWiki {
 public:
  // The pages of tests/wiki lend their sentences.
  explicit GeneratedWiki(const Scope& scope);

  pages::NewPage next_page();
  // As somebody would ask who remembers a sentence of some page.
  std::string question();

 private:
  std::string rare_word();
  std::string sentence(const std::vector<std::string>& sentences);
  int pick(int count) { return std::uniform_int_distribution(0, count - 1)(random_); }

  const Scope scope_;
  std::mt19937 random_{1};
  std::vector<std::string> english_;
  std::vector<std::string> portuguese_;
  std::vector<std::string> paths_;
  std::vector<std::string> remembered_;  // sentences of pages that were made
};

}  // namespace orvane
