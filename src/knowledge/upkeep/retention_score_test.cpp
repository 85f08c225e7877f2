/*
 * Checks when `cold_page` gives a page up and what holds it back, with `now` fixed so that no
 * result depends on the clock. A table of cases covers age, reading, salience, tier and pinning
 * under the default settings, and a second test changes the half-life and the weight of several
 * readers.
 */
#include "knowledge/upkeep/retention_score.h"

#include <gtest/gtest.h>

namespace orvane::knowledge {
namespace {

constexpr Micros day = micros_per_day;
constexpr Micros now = 1'000 * day;

// A negative age puts the last change after `now`: -5 gives now + 5 days.
pages::Signals page_of(double age_days) {
  return {.tier = Tier::episodic, .updated_at = now - static_cast<Micros>(age_days * day)};
}

TEST(RetentionScoreTest, WhatNobodyChangesOrReadsTurnsCold) {
  const auto with = [](double age_days, auto change) {
    pages::Signals page = page_of(age_days);
    change(page);
    return page;
  };
  const auto read = [](std::int64_t times, int days_ago) {
    return [=](pages::Signals& page) {
      page.access_count = times;
      page.last_accessed_at = now - days_ago * day;
    };
  };
  // The first two rows close in on the age at which an unread page turns cold under the defaults:
  // 80.4 days is not enough, 80.6 is.
  const struct {
    std::string_view what;
    pages::Signals page;
    bool is_cold;
  } cases[] = {
      {"young enough", page_of(80.4), false},
      {"old", page_of(80.6), true},
      {"changed in the future", page_of(-5), false},
      {"read yesterday", with(200, read(3, 1)), false},
      {"read long ago", with(200, read(3, 100)), true},
      {"said to be wrong", with(12, [](auto& page) { page.salience = 0.25; }), true},
      {"knowledge", with(900, [](auto& page) { page.tier = Tier::semantic; }), false},
      {"pinned", with(900, [](auto& page) { page.pinned = true; }), false},
      {"pinned in its file",
       with(900,
            [](auto& page) {
              page.frontmatter = {{"pinned", "yes"}};
            }),
       false},
      {"not pinned",
       with(900,
            [](auto& page) {
              page.frontmatter = {{"pinned", "no"}};
            }),
       true},
  };
  for (const auto& [what, page, is_cold] : cases) {
    // `cold_page` takes a cold page out of its argument, and the cases are const.
    pages::Signals copy = page;
    EXPECT_EQ(cold_page(copy, {}, {}, now).has_value(), is_cold) << what;
  }
}

TEST(RetentionScoreTest, SettingsAndReadersSlowItDown) {
  DecaySettings slow;
  slow.half_life_days.episodic = 365;
  pages::Signals page = page_of(200);
  EXPECT_FALSE(cold_page(page, {}, slow, now));

  DecaySettings broad;
  broad.breadth_weight = 5;
  page.id = Uuid::generate();
  page.access_count = 1;
  page.last_accessed_at = now - 60 * day;
  EXPECT_FALSE(cold_page(page, {{page.id, 4}}, broad, now));
  // The call before found the page not cold and so left it whole, which lets it be judged again,
  // now with one reader instead of four.
  EXPECT_TRUE(cold_page(page, {{page.id, 1}}, broad, now));
}

}  // namespace
}  // namespace orvane::knowledge
