// How old things are on a machine whose clock is wrong at times: set to another year by an empty
// battery, hours ahead after another system ran, until the network sets it right. Stored times are
// what the clock showed, right or wrong. Whoever forgets by age asks here, and no jump of the clock
// makes anything older.
//
// While the server runs, the machine's uptime tells a jump from time that went by. Across a restart
// nobody can tell a long pause from a clock that is ahead: a pause of many days counts only after
// the clock has gone on for half a day.
#pragma once

#include <string>
#include <string_view>

#include "base/sqlite.h"
#include "base/time.h"
#include "store/store.h"

namespace orvane::clock {

struct Reading {
  Micros now;
  Micros uptime;
  Uuid run;  // of this program
};
Reading read();

// Notes what the clock shows. To be called when a server starts, every minute or so, and before
// anything is forgotten. Marks that an earlier clock has set in the future are taken back to now:
// what is said later would not be learned until then.
//
// Returns whether the calendar can be relied on: it has not jumped for half a day. Dates that people
// set ("expires on") have to wait for that.
bool look(Store& store, const Reading& reading = read());

// For a database that was brought back after a while: nothing in it has grown older since it was last looked after.
void skip_absence(db::Connection& db, const Reading& reading = read());

// For statements, from the time that is stored of something.
// What sorts events in the order in which they happened:
std::string order(std::string_view time);
// When it happened by the present clock, and no earlier than it says itself:
std::string by_present_clock(std::string_view time);

// Clocks of the machines that report events may differ by this much. What lies farther ahead was
// dated by a wrong clock, and is not the latest of anything.
constexpr Micros longest_skew = 300 * micros_per_second;

}  // namespace orvane::clock
