#pragma once

#include <string>
#include <string_view>

namespace orvane {

// The condition of `pages::visible`, for rooms that come before that of the pages.
std::string visible_page(std::string_view page, int first_parameter);

}  // namespace orvane
