// The addresses of a page's headings, made of their texts.
#pragma once

#include <map>
#include <set>
#include <string>
#include <string_view>

namespace orvane::web {

class HeadingIds {
 public:
  // Of those with one text, the second ends with "-1".
  std::string make(std::string_view heading);

 private:
  std::set<std::string> used_;
  std::map<std::string, int> last_;  // number, by what stands before it
};

}  // namespace orvane::web
