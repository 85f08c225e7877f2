/*
 * Turns instants into UTC text and reads RFC 3339 text back into them. The writers split an
 * instant with floor, which rounds towards the past, into a day and the time since its midnight,
 * so instants before 1970 get the day they fall in. The parser keeps a view of the text that two
 * small helpers shorten from the front: each takes what it expects and tells whether it was there,
 * so a chain of || stops at the first mismatch.
 */
#include "base/time.h"

#include <fmt/format.h>

#include <chrono>

namespace orvane {
namespace {

using namespace std::chrono;

// Reads `count` digits off the front.
bool take_number(std::string_view& text, std::size_t count, int& number) {
  if (text.size() < count) return false;
  number = 0;
  for (std::size_t i = 0; i < count; ++i) {
    if (text[i] < '0' || text[i] > '9') return false;
    number = number * 10 + (text[i] - '0');
  }
  // Cut off last, so a failed call leaves the text whole, though number may hold some of the
  // digits.
  text.remove_prefix(count);
  return true;
}

bool take(std::string_view& text, std::string_view any_of) {
  if (text.empty() || any_of.find(text.front()) == std::string_view::npos) return false;
  text.remove_prefix(1);
  return true;
}

}  // namespace

Micros now_micros() {
  return duration_cast<microseconds>(system_clock::now().time_since_epoch()).count();
}

std::string utc_date(Micros instant) {
  // Instant -1 falls on 1969-12-31; rounding towards zero would put it on 1970-01-01.
  const year_month_day date(floor<days>(sys_time<microseconds>(microseconds(instant))));
  return fmt::format("{:04}-{:02}-{:02}", static_cast<int>(date.year()),
                     static_cast<unsigned>(date.month()), static_cast<unsigned>(date.day()));
}

std::string rfc3339(Micros instant) {
  const sys_time<microseconds> time{microseconds(instant)};
  const hh_mm_ss clock(time - floor<days>(time));
  std::string text = fmt::format("{}T{:02}:{:02}:{:02}", utc_date(instant), clock.hours().count(),
                                 clock.minutes().count(), clock.seconds().count());
  // A fraction of 250001 gives ".250001", 250000 gives ".250", and a whole second gives none.
  if (const auto fraction = clock.subseconds().count(); fraction % 1000 != 0) {
    text += fmt::format(".{:06}", fraction);
  } else if (fraction != 0) {
    text += fmt::format(".{:03}", fraction / 1000);
  }
  return text + "Z";
}

std::string http_date(Micros instant) {
  // c_encoding() counts from Sunday as 0, months from 1, hence this order and the - 1 below.
  constexpr const char* weekdays[] = {"Sun", "Mon", "Tue", "Wed", "Thu", "Fri", "Sat"};
  constexpr const char* months[] = {"Jan", "Feb", "Mar", "Apr", "May", "Jun",
                                    "Jul", "Aug", "Sep", "Oct", "Nov", "Dec"};
  const sys_time<microseconds> time{microseconds(instant)};
  const sys_days day = floor<days>(time);
  const year_month_day date(day);
  const hh_mm_ss clock(time - day);
  return fmt::format("{}, {:02} {} {:04} {:02}:{:02}:{:02} GMT", weekdays[weekday(day).c_encoding()],
                     static_cast<unsigned>(date.day()),
                     months[static_cast<unsigned>(date.month()) - 1], static_cast<int>(date.year()),
                     clock.hours().count(), clock.minutes().count(), clock.seconds().count());
}

std::optional<Micros> parse_rfc3339(std::string_view text) {
  int year_number = 0, month_number = 0, day_number = 0, hour = 0, minute = 0, second = 0;
  if (!take_number(text, 4, year_number) || !take(text, "-") || !take_number(text, 2, month_number) ||
      !take(text, "-") || !take_number(text, 2, day_number) || !take(text, "Tt ") ||
      !take_number(text, 2, hour) || !take(text, ":") || !take_number(text, 2, minute) ||
      !take(text, ":") || !take_number(text, 2, second))
    return std::nullopt;
  const year_month_day date{year(year_number), month(static_cast<unsigned>(month_number)),
                            day(static_cast<unsigned>(day_number))};
  // ok() refuses days that a month lacks, such as 02-30. Second 60 may pass as a leap second:
  // 23:59:60 becomes 00:00:00 of the next day.
  if (!date.ok() || hour > 23 || minute > 59 || second > 60) return std::nullopt;

  Micros fraction = 0;
  if (take(text, ".")) {
    Micros unit = 100'000;
    int digit = 0, digits = 0;
    // ".25" gives 200000 + 50000. From the seventh digit on unit is 0, so more digits are accepted
    // but add nothing.
    for (; take_number(text, 1, digit); ++digits, unit /= 10) fraction += digit * unit;
    if (digits == 0) return std::nullopt;
  }
  minutes offset{0};
  if (!take(text, "Zz")) {
    // Looked at before take() removes the sign.
    const bool west = text.starts_with('-');
    int offset_hours = 0, offset_minutes = 0;
    if (!take(text, "+-") || !take_number(text, 2, offset_hours) || !take(text, ":") ||
        !take_number(text, 2, offset_minutes) || offset_hours > 23 || offset_minutes > 59)
      return std::nullopt;
    offset = minutes((offset_hours * 60 + offset_minutes) * (west ? -1 : 1));
  }
  if (!text.empty()) return std::nullopt;
  // An offset tells how far local time is ahead of UTC, so it is subtracted: 12:00:00+02:00 is
  // 10:00 UTC, and 12:00:00-05:30 is 17:30.
  const auto time = sys_days(date) + hours(hour) + minutes(minute) + seconds(second) - offset;
  return duration_cast<microseconds>(time.time_since_epoch()).count() + fraction;
}

}  // namespace orvane
