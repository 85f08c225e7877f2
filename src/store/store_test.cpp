/*
 * Runs the store against real database files in a temporary directory and judges writes mostly by
 * the rows that a later read finds. The fixture opens a fresh store with one table of numbers, and
 * a derived one holds the writer thread busy so that several writes queue up and share a
 * transaction. Other tests move, overwrite or close the database beneath the store, then use it
 * again or open a second store on the same directory.
 */
#include "store/store.h"

#include <gtest/gtest.h>

#include <atomic>

#include "base/files.h"
#include "base/test_directory.h"

namespace orvane {
namespace {

using namespace std::chrono_literals;

// The directory is declared before the store, so it exists when the store opens in it and outlives
// the store's destructor, which still finishes the queue there.
struct StoreTest : testing::Test {
  TestDirectory directory;
  Store store{directory.path()};

  StoreTest() {
    store.write("create", [](db::Connection& db) { db.script("CREATE TABLE numbers (n INTEGER)"); });
  }
  std::int64_t count() {
    return store.read([](db::Connection& db) {
      return db.value<std::int64_t>("SELECT COUNT(*) FROM numbers");
    });
  }
  static void insert(db::Connection& db) { db.run("INSERT INTO numbers VALUES (?1)", 1); }
};

TEST_F(StoreTest, AWriteStandsOrFallsAsAWhole) {
  EXPECT_EQ(store.write("insert",
                        [](db::Connection& db) {
                          insert(db);
                          return db.last_row_id();
                        }),
            1);
  // The exception is thrown on the writer thread but must reach the caller with its type. Its row
  // is undone, so the count stays at the 1 of the first write.
  EXPECT_THROW(store.write("fail",
                           [](db::Connection& db) {
                             insert(db);
                             throw StoreError(StoreError::Kind::not_found, "page");
                           }),
               StoreError);
  EXPECT_EQ(count(), 1);
}

TEST_F(StoreTest, APreviewAnswersAndChangesNothing) {
  const auto preview = [](db::Connection& db) {
    insert(db);
    // This only marks the transaction: the SELECT after it still sees the inserted row and answers
    // 1, while a read afterwards counts 0.
    db.roll_back_at_end();
    return db.value<int>("SELECT COUNT(*) FROM numbers");
  };
  EXPECT_EQ(store.write("preview", preview), 1);
  EXPECT_EQ(count(), 0);
  store.write("insert", insert);
  EXPECT_EQ(count(), 1) << "the wish to roll back must not outlive its write";
}

TEST_F(StoreTest, RemembersThatTheDatabaseIsDamaged) {
  store.write("fill", [](db::Connection& db) {
    for (int i = 0; i < 10'000; ++i) insert(db);
  });
  store.look_for_damage();
  EXPECT_EQ(store.damage(), std::nullopt);
  // Closing empties the write-ahead log, so the bytes read next are the whole database, and nobody
  // serves it when `find_damage` looks.
  EXPECT_TRUE(store.close(10s));
  std::string bytes = files::read(store.path());
  EXPECT_EQ(find_damage(directory.path()), std::nullopt);
  // Overwrites the stretch from 40,000 to 10,000 bytes before the end. The length and the header
  // at the start stay as they were, so the store still opens and only the full check meets the
  // damage. The 10,000 rows make the file long enough for this.
  bytes.replace(bytes.size() - 40'000, 30'000, std::string(30'000, '\x7F'));
  files::replace(store.path(), bytes);
  EXPECT_TRUE(find_damage(directory.path()));
  {
    Store again(directory.path());
    again.look_for_damage();
    EXPECT_TRUE(again.damage());
  }
  // Here the header itself is wrong, so the constructor already fails.
  files::replace(store.path(), "no database at all, but long enough to be taken for one");
  try {
    Store again(directory.path());
    ADD_FAILURE();
  } catch (const StoreError& error) {
    EXPECT_EQ(error.kind(), StoreError::Kind::damaged);
  }
}

TEST_F(StoreTest, ReadersCannotWrite) {
  try {
    store.read(insert);
    FAIL();
  } catch (const StoreError& error) {
    EXPECT_STREQ(error.what(), "sqlite: attempt to write a readonly database");
  }
}

TEST_F(StoreTest, NestedUseIsRefusedBeforeItCanLockUp) {
  EXPECT_THROW(store.read([&](db::Connection&) { return count(); }), std::logic_error);
  // This body runs on the writer thread, so the refusal has to work there as well as on a thread
  // that reads.
  EXPECT_THROW(store.write("outer", [&](db::Connection&) { return count(); }), std::logic_error);
  EXPECT_EQ(count(), 0) << "the refusal must not stick to the thread";
}

TEST_F(StoreTest, ManyThreadsWriteAndReadAtOnce) {
  std::vector<std::jthread> threads;
  std::atomic<int> failures = 0;
  for (int i = 0; i < 16; ++i) {
    threads.emplace_back([&] {
      for (int n = 0; n < 100; ++n) {
        store.write("insert", insert);
        // A write returns after its commit and readers see the last commit, so a thread that has
        // just inserted must count at least one row.
        if (count() == 0) ++failures;
      }
    });
  }
  // Destroying the threads joins them, so all 16 times 100 inserts are done before the count.
  threads.clear();
  EXPECT_EQ(count(), 1600);
  EXPECT_EQ(failures, 0);
}

// Writes that wait at the same time share a transaction.
struct SharedCommitTest : StoreTest {
  using Body = std::function<void(db::Connection&)>;

  // Returns which of them failed.
  std::vector<bool> write_together(const std::vector<Body>& bodies) {
    // The flags are declared before the callers, so they outlive the threads that refer to them.
    std::atomic<bool> is_busy = false;
    std::atomic<bool> all_wait = false;
    std::deque<std::atomic<bool>> failed(bodies.size());
    std::vector<std::jthread> callers;
    // Returns only when the new write shows in the queue, so the bodies queue in the order given.
    // The count cannot fall meanwhile, because the write that keeps the writer busy also counts
    // and does not end before `all_wait`.
    const auto call = [&](Body body, std::atomic<bool>* fails) {
      const std::size_t queued = store.write_queue();
      callers.emplace_back([=, this] {
        try {
          store.write("test", body);
        } catch (const StoreError&) {
          *fails = true;
        }
      });
      while (store.write_queue() == queued) std::this_thread::yield();
    };
    const Body keep_busy = [&](db::Connection&) {
      is_busy = true;
      is_busy.notify_one();
      all_wait.wait(false);
    };
    call(keep_busy, nullptr);
    // Once this body runs, its batch has been chosen, so those queued from here on wait behind it
    // and can be taken together.
    is_busy.wait(false);
    for (std::size_t i = 0; i < bodies.size(); ++i) call(bodies[i], &failed[i]);
    all_wait = true;
    all_wait.notify_one();
    callers.clear();
    return {failed.begin(), failed.end()};
  }
  // `then` is kept as a view until the writer runs the body, so its text must live that long, as
  // literals do.
  static Body add(int n, std::string_view then = "") {
    return [=](db::Connection& db) {
      db.run("INSERT INTO numbers VALUES (?1)", n);
      db.script(then);
    };
  }
  std::vector<int> numbers() {
    return store.read(
        [](db::Connection& db) { return db.all<int>("SELECT n FROM numbers ORDER BY rowid"); });
  }
};

TEST_F(SharedCommitTest, OneThatFailsUndoesOnlyItsOwnChanges) {
  const auto preview = [](db::Connection& db) {
    insert(db);
    db.roll_back_at_end();
  };
  // The second has already inserted 3 when its script fails on the missing table, so there is a
  // row to undo. The preview loses its row too, but counts as answered, not failed.
  EXPECT_EQ(write_together({add(2), add(3, "INSERT INTO nowhere VALUES (1)"), preview, add(4)}),
            (std::vector{false, true, false, false}));
  EXPECT_EQ(numbers(), (std::vector{2, 4}));
}

TEST_F(SharedCommitTest, NoneIsAnsweredForWhenTheTransactionIsLost) {
  store.write("prepare", [](db::Connection& db) { db.script("CREATE UNIQUE INDEX once ON numbers (n)"); });
  // OR ROLLBACK makes SQLite undo the whole transaction on a conflict, here the second 2. That
  // takes the finished insert of 1 with it, so its caller must be told of a failure too.
  EXPECT_EQ(write_together({add(1), add(2, "INSERT OR ROLLBACK INTO numbers VALUES (2)"), add(3)}),
            (std::vector{true, true, true}));
  EXPECT_EQ(numbers(), std::vector<int>());
  store.write("insert", insert);
  EXPECT_EQ(numbers(), std::vector{1});
}

TEST_F(StoreTest, NobodyGoesOnInATransactionThatIsLost) {
  store.write("prepare", [](db::Connection& db) {
    db.script("CREATE UNIQUE INDEX once ON numbers (n)");
    insert(db);
  });
  const auto go_on_all_the_same = [](db::Connection& db) {
    try {
      // The row 1 from "prepare" makes this conflict. The body swallows the error and returns
      // normally, so the store itself has to notice that the transaction is gone.
      db.nested([&] { db.run("INSERT OR ROLLBACK INTO numbers VALUES (1)"); });
    } catch (const db::Error&) {
    }
  };
  try {
    store.write("test", go_on_all_the_same);
    ADD_FAILURE();
  } catch (const StoreError& error) {
    EXPECT_NE(std::string_view(error.what()).find("the whole transaction was undone"), std::string_view::npos) << error.what();
  }
}

TEST_F(StoreTest, TakesNothingForADatabaseThatIsGone) {
  const auto folder = store.path().parent_path(), elsewhere = directory.path() / "elsewhere";
  std::filesystem::rename(folder, elsewhere);
  EXPECT_THROW(store.write("insert", insert), StoreError);
  // The copy has the same content at the same path but is another file, and writes compare the
  // file's identity.
  std::filesystem::copy(elsewhere, folder);
  EXPECT_THROW(store.write("insert", insert), StoreError) << "a copy";

  std::filesystem::remove_all(folder);
  // Through the link the path leads to the original file again, so writes go on. The count of 1
  // shows that the refused ones left nothing.
  std::filesystem::create_directory_symlink(elsewhere, folder);
  store.write("insert", insert);
  EXPECT_EQ(count(), 1);
}

TEST_F(StoreTest, AfterClosingEveryCallFailsAndNothingQueuedIsLost) {
  store.write("insert", insert);
  EXPECT_TRUE(store.close(5s));
  EXPECT_THROW(store.write("late", insert), StoreError);
  EXPECT_THROW(count(), StoreError);

  Store again(directory.path());
  EXPECT_EQ(again.read([](db::Connection& db) {
    return db.value<int>("SELECT COUNT(*) FROM numbers");
  }), 1);
}

// Only a whole machine can show what a power cut takes. SQLite keeps what it promises at level 2.
TEST_F(StoreTest, WhatIsAnsweredForIsOnTheDisk) {
  const auto level = [](db::Connection& db) { return db.value<int>("PRAGMA synchronous"); };
  EXPECT_EQ(store.write("lasting", level), 2);
  EXPECT_EQ(store.write_note("note", level), 1);
  // The level is set for the kind of write: a note before must not leave a lasting one at 1.
  EXPECT_EQ(store.write("lasting", level), 2);
}

TEST_F(StoreTest, NothingIsAnsweredForOnceTheDatabaseIsElsewhere) {
  const std::filesystem::path moved = store.path().string() + ".old";
  std::filesystem::rename(store.path(), moved);
  EXPECT_THROW(store.write("insert", insert), StoreError);
  std::filesystem::rename(moved, store.path());
  store.write("insert", insert);
  EXPECT_EQ(count(), 1);
}

TEST(StoreSnapshotTest, OnlyADatabaseOfOursIsOpened) {
  const TestDirectory directory;
  const std::filesystem::path path = directory.path() / "db" / "memory.sqlite";
  const auto expect_refused = [&](const char* what) {
    EXPECT_FALSE(inspect_schema_version(directory.path())) << what;
    EXPECT_THROW(Store::open_snapshot(directory.path()), StoreError) << what;
  };
  expect_refused("missing");
  // Makes a directory where the file should be, and with it the parent folder that the later cases
  // need.
  std::filesystem::create_directories(path);
  expect_refused("a directory");
  std::filesystem::remove(path);
  files::create_private_file(path);
  expect_refused("empty");
  db::Connection(path, db::Connection::Mode::read_write).script("CREATE TABLE pages (id)");
  expect_refused("of another program");
  std::filesystem::remove(path);

  Store(directory.path()).close(5s);
  const auto version = inspect_schema_version(directory.path());
  ASSERT_TRUE(version);
  EXPECT_EQ(version->applied, version->supported);
  EXPECT_TRUE(Store::open_snapshot(directory.path()).close(5s));
}

}  // namespace
}  // namespace orvane
