// A list on the terminal from which somebody chooses with the keys.
#pragma once

#include <functional>
#include <optional>
#include <string>
#include <vector>

#include "cli/line/invocation.h"

namespace orvane::cli {

struct PickerRow {
  std::string label;
  std::string detail{};  // left out where the line is too short for it
};

struct PickerList {
  std::string title;
  std::vector<PickerRow> rows;
  // With one, people type what the labels hold that they look for. It may begin with something.
  std::optional<std::string> search{};
  // Left and Right change a row, by -1 and 1.
  std::function<PickerRow(std::size_t row, int step)> turn{};
};

// Whether somebody is there to choose, and will see what they have chosen.
bool can_pick();

// The number of the row, from 0 on; nothing when somebody wants none. Where the terminal can't draw, people type it.
std::optional<std::size_t> pick(PickerList list, const Invocation& invocation);

}  // namespace orvane::cli
