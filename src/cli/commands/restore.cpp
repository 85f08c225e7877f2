/*
 * Puts a backup in the place of the present memory. The archive is unpacked beside the live data,
 * and its database is checked, updated and cleared of what has ended since. Only when all of this
 * has succeeded is it swapped in, so a failed check leaves the live data as it was. The choice
 * between the backup's settings and the present ones is made early, because the check of the API
 * keys depends on it. At the end the user is told what was restored and what needs attention.
 */
#include "cli/commands/restore.h"

#include <algorithm>
#include <fmt/format.h>
#include <fmt/ranges.h>

#include "auth/secret_hash.h"
#include "base/error.h"
#include "base/files.h"
#include "base/log.h"
#include "base/text.h"
#include "base/toml.h"
#include "cli/commands/console.h"
#include "cli/commands/memory_lock.h"
#include "cli/line/progress.h"
#include "cli/settings/config.h"
#include "core/data_directory.h"
#include "store/care/endings.h"
#include "store/clock.h"
#include "store/people/accounts.h"
#include "store/people/api_credentials.h"
#include "store/statistics.h"
#include "wiki/restoring.h"

namespace orvane::cli {
namespace {

namespace fs = std::filesystem;

constexpr log::Target log_restore{"orvane_cli::commands::restore"};

// Here force allows overwriting a memory that is not empty, and pre_migration_package says that
// the archive holds a whole data directory, not a usual backup.
struct RestoreArgs {
  fs::path from;
  bool force = false;
  bool with_config = false;
  bool accept_legacy_api_key_pepper = false;
  bool pre_migration_package = false;
};

// True when the wiki has no entries but the disk's own folder, and there is no database file. With
// the error code, a missing wiki directory gives an empty range instead of an exception.
bool holds_nothing(const fs::path& data_dir) {
  std::error_code missing;
  const auto is_of_disk = [](const auto& entry) {
    return entry.path().filename() == data_directory::disks_own_folder;
  };
  return std::ranges::all_of(fs::directory_iterator(data_dir / data_directory::wiki, missing),
                             is_of_disk) &&
         !fs::is_regular_file(
             fs::symlink_status(data_dir / data_directory::database / "memory.sqlite", missing));
}

// One restore from unpacking to the final report. It keeps references to the arguments and the
// invocation, so it must not outlive them. The order of steps in run matters, since later ones use
// members set by earlier ones.
class Restore {
 public:
  Restore(const RestoreArgs& args, const Invocation& invocation)
      : args_(args),
        invocation_(invocation),
        data_dir_(invocation.config.data_dir),
        own_config_(data_dir_ / data_directory::config),
        has_other_config_(!files::is_same_file(invocation.config.file, own_config_)),
        restoring_(data_dir_) {}

  // The backup's settings take over only if it has any, and then either on request or when neither
  // the data directory nor the invocation has a config file of its own. With --with-config and a
  // backup without settings, replaces_config_ stays false.
  void run() {
    unpack();
    // Without a file of its own, the memory comes with the settings that it had.
    if (restoring_.config())
      replaces_config_ = args_.with_config || (!has_other_config_ && !fs::exists(own_config_));
    if (replaces_config_) check_config();
    // Has to come after replaces_config_ is settled, which decides whose pepper is compared, and
    // before the swap, since it throws on a backup that will not do.
    check_database();
    // The store opened for the check is closed by now, as it was local to check_database.
    restoring_.put_in_place(replaces_config_);
    log_restore.info("restored data swapped into place", {{"into", display_path(data_dir_)}});
    // The backup's settings are laid beside the present ones under another name, for the user to
    // compare.
    if (has_news_in_config())
      files::replace(data_dir_ / data_directory::config_of_backup, *restoring_.config());
    tell();
  }

 private:
  // Somebody has to look at the backup's settings: they are not the present ones, and did not take
  // their place.
  bool has_news_in_config() const {
    // A missing config file also differs from the backup's, so its settings count as news then.
    return restoring_.config() && !replaces_config_ &&
           files::read_if_exists(own_config_) != restoring_.config();
  }

  void unpack() {
    Progress progress;
    const std::string from = display_path(args_.from);
    const auto origin =
        args_.pre_migration_package ? backup::Origin::whole_directory : backup::Origin::backup;
    const auto unpacked = in_context(fmt::format("extracting {}", from), [&] {
      return restoring_.unpack(args_.from, origin, [&](std::uint64_t files) {
        if (progress.is_due())
          progress.show(invocation_.localizer.text("cli-restore-unpacking", {{"files", files}}));
      });
    });
    // Takes the progress line away before any notes are written.
    progress.clear();
    if (unpacked.skipped > 0)
      invocation_.note("cli-restore-skipped", {{"count", unpacked.skipped}});
    if (unpacked.left_out.empty()) return;
    constexpr std::size_t most = 5;
    const std::size_t count = unpacked.left_out.size();
    std::vector<std::string> named = unpacked.left_out;
    // The smaller of the two, so that a short list is not filled up with empty names. Of 8 files
    // left out, five are named and " ... +3" follows.
    named.resize(std::min(count, most));
    std::string list = fmt::to_string(fmt::join(named, ", "));
    if (count > most) list += fmt::format(" ... +{}", count - most);
    invocation_.note("cli-restore-left-out", {{"count", count}, {"files", list}});
  }

  // Parsed only to see that it can be, and the result is dropped. May be called only when the
  // backup has a config, which replaces_config_ implies.
  void check_config() const {
    try {
      toml::parse(*restoring_.config());
    } catch (const std::exception&) {
      std::throw_with_nested(
          Context(invocation_.localizer.text("cli-restore-backup-config-invalid-toml")));
    }
  }

  // Brings the unpacked database up to date, and takes out of it what must not come back.
  void check_database() {
    // Looks at the unpacked copy, and before the store opens it and writes to it.
    if (const auto damage = find_damage(restoring_.data_dir()))
      throw std::runtime_error(fmt::format(
          "the database in the backup is damaged: {} (the live data was not changed)", *damage));
    Store store = in_context("opening restored store from its snapshot",
                             [&] { return Store::open_snapshot(restoring_.data_dir()); });
    store.write("restore", [&](db::Connection& db) {
      // Asked before the endings are carried over, as it is about what the backup itself would let
      // in again.
      has_accounts_ = api_credentials::any_valid(db, now_micros()) || accounts::people_sign_in(db);
      carry_endings(db);
      endings::end_web_sessions(db);
      clock::skip_absence(db);
      // Comes after the endings, so only keys that are still valid then call for the right pepper.
      check_pepper(db);
    });
    // Read after the changes above, so the report tells what is really put in place.
    store.read([&](db::Connection& db) {
      counts_ = statistics::all_counts(db);
      // MAX over no rows is NULL, so a backup without observations falls back to the newest page,
      // and latest_ stays empty when there are no pages either.
      latest_ = db.value<std::optional<Micros>>("SELECT MAX(created_at) FROM observations");
      if (!latest_) latest_ = db.value<std::optional<Micros>>("SELECT MAX(updated_at) FROM pages");
    });
  }

  // Asks the present data what has been ended since the backup and ends it in the restored
  // database too, so that an old backup does not bring it back.
  void carry_endings(db::Connection& db) {
    // A damaged database is the reason why many restore, and it may have begun anew since the backup. So the copy
    // beside it is asked first.
    for (const fs::path& present : {data_dir_ / data_directory::kept_tables,
                                    data_dir_ / data_directory::database / "memory.sqlite"}) {
      // Either file may be missing. If both are, ended_ stays empty, which tell takes to mean that
      // nothing could be compared.
      if (!fs::exists(present)) continue;
      try {
        db::Connection now(present, db::Connection::Mode::read_only);
        db.nested([&] {
          const endings::Counts ended = endings::carry(now, db, now_micros());
          // Set even when nothing had ended, so that a comparison without findings differs from
          // none at all. A file that fails before this point adds nothing to the counts.
          ended_ = ended_.value_or(endings::Counts()) + ended;
        });
      } catch (const db::Error& error) {
        // A database error here only leaves out this file's endings, and the restore goes on.
        // Other exceptions stop it.
        log_restore.warn("the present database could not be compared with the backup",
                         {{"file", present.string()}, {"error", error.what()}});
      }
    }
  }

  // Under another pepper no key fits, and the server would refuse to start.
  void check_pepper(db::Connection& db) const {
    // Without valid keys the pepper does not matter, and a backup without one can be restored.
    if (!api_credentials::any_valid(db, now_micros())) return;
    const std::optional<std::string> pepper = pepper_from_now_on();
    const auto verifier = api_credentials::pepper_verifier(db);
    // Nothing in such a backup can prove the pepper right, so the user has to vouch for it with
    // the flag.
    if (!verifier) {
      if (!args_.accept_legacy_api_key_pepper)
        throw std::runtime_error(
            "the backup contains API keys but predates token-pepper verification; restore the original "
            "[auth].token_pepper and rerun with --accept-legacy-api-key-pepper to confirm it (the live data was not "
            "changed)");
      if (!pepper)
        throw std::runtime_error(
            "--accept-legacy-api-key-pepper requires the original non-blank [auth].token_pepper");
      // From now on the database has a verifier, so a later restore of its backup can compare the
      // pepper by itself.
      return api_credentials::set_pepper_verifier(db, hash_secret(*pepper), now_micros());
    }
    // All that follows is failure, and the cases only choose the advice that fits where the pepper
    // came from.
    if (pepper && verify_secret(*pepper, *verifier)) return;
    // A config file outside of the data directory stays in force whatever the backup holds, so
    // this is asked first and names that file.
    if (has_other_config_)
      throw std::runtime_error(
          invocation_.localizer.text("cli-restore-explicit-config-pepper-mismatch",
                                     {{"value0", display_path(invocation_.config.file)}}));
    if (!restoring_.config())
      throw std::runtime_error(
          "the backup does not contain config.toml and the configured [auth].token_pepper is missing or does not match "
          "its API keys; restore the original config or token_pepper before retrying (the live data was not changed)");
    if (replaces_config_)
      throw std::runtime_error(
          "the backup's config.toml does not supply the [auth].token_pepper its API keys were hashed with, so the "
          "restored server would refuse to start; set the original pepper (ORVANE_AUTH__TOKEN_PEPPER, or token_pepper "
          "in that config) before retrying (the live data was not changed)");
    // What remains is a backup with settings that are not going to be used, so --with-config is a
    // way out here.
    throw std::runtime_error(
        "the backup's API keys were hashed with a different [auth].token_pepper than the live config's; rerun with "
        "--with-config to restore the backup's config.toml, or set the live config's token_pepper to the original (the "
        "live data was not changed)");
  }

  // The pepper that will be in force after the swap, which is not always that of the present
  // settings.
  std::optional<std::string> pepper_from_now_on() const {
    if (!replaces_config_ || has_other_config_) return invocation_.config.auth.token_pepper;
    const fs::path file = restoring_.data_dir() / data_directory::config;
    // load_config reads from a file, so the text is written into the unpacked directory; the live
    // config is not touched.
    files::replace(file, *restoring_.config());
    return in_context("loading the backup's config.toml (the live data was not changed)", [&] {
      // The environment is passed along, so a pepper set there counts as well as one in the file.
      return load_config(file, data_dir_, invocation_.env).auth.token_pepper;
    });
  }

  void tell() const {
    invocation_.say("cli-restore-restored",
                    {{"value0", display_path(args_.from)}, {"value1", display_path(data_dir_)}});
    invocation_.say("cli-restore-holds", {{"pages", counts_.pages_latest},
                                          {"sessions", counts_.sessions},
                                          {"date", latest_ ? utc_date(*latest_) : "-"}});
    if (replaces_config_ || has_news_in_config()) {
      // Where the backup's settings lie after the restore: in the config's own place, or beside it
      // under the other name.
      const fs::path kept =
          replaces_config_ ? own_config_ : data_dir_ / data_directory::config_of_backup;
      // Comes first because the explicit file stays in force even when the backup's config was put
      // in place.
      if (has_other_config_)
        invocation_.say(
            "cli-restore-kept-explicit-config",
            {{"value0", display_path(invocation_.config.file)}, {"value1", display_path(kept)}});
      else if (replaces_config_)
        invocation_.say("cli-restore-restored-the-backup-s-config-toml");
      else
        invocation_.say("cli-restore-kept-config", {{"value0", display_path(kept)}});
    }
    // With a comparison made, the user hears only of what was ended, and nothing if the sum is 0.
    // Without one, a backup with accounts brings a notice that what was valid at its time is valid
    // again.
    if (ended_) {
      const int count =
          ended_->keys + ended_->people + ended_->rights + ended_->projects + ended_->sessions;
      if (count > 0)
        invocation_.say("cli-restore-ended", {{"keys", ended_->keys},
                                              {"people", ended_->people},
                                              {"rights", ended_->rights},
                                              {"projects", ended_->projects},
                                              {"sessions", ended_->sessions}});
    } else if (has_accounts_) {
      invocation_.say("cli-restore-valid-again", {{"date", latest_ ? utc_date(*latest_) : "-"}});
    }
  }

  const RestoreArgs& args_;
  const Invocation& invocation_;
  // The order of these members matters: own_config_ is made from data_dir_, has_other_config_ from
  // own_config_, and restoring_ takes data_dir_ too.
  const fs::path data_dir_;
  const fs::path own_config_;
  const bool has_other_config_;
  backup::Restoring restoring_;
  bool replaces_config_ = false;
  bool has_accounts_ = false;
  std::optional<endings::Counts> ended_{};  // nothing where there was no database to ask
  statistics::Counts counts_{};
  std::optional<Micros> latest_{};
};

int run(const RestoreArgs& args, Invocation& invocation) {
  const fs::path& data_dir = invocation.config.data_dir;
  const FileLock lock = lock_memory(invocation, "restore");
  std::error_code missing;
  // Checked before anything is changed, so a mistyped path has no effect on the data directory.
  if (!fs::is_regular_file(args.from, missing))
    throw std::runtime_error(invocation.localizer.text("cli-restore-source-tarball-not-found",
                                                       {{"value0", display_path(args.from)}}));
  // Comes before the question whether the directory is empty, which is then answered for the state
  // this leaves.
  backup::finish_restoring(data_dir);
  if (!args.force && !holds_nothing(data_dir))
    throw std::runtime_error(
        fmt::format("refusing to restore: data dir at {} is non-empty (pass --force to overwrite)",
                    display_path(data_dir)));
  // Lives only for this statement, while the lock taken above is still held.
  Restore(args, invocation).run();
  log_restore.info("restore complete");
  return 0;
}

}  // namespace

Command restore_command() {
  using Args = RestoreArgs;
  return Command::of<Args>(
      "restore", run,
      {positional<&Args::from>("from").required(), flag<&Args::force>("force"),
       flag<&Args::with_config>("with_config"),
       flag<&Args::accept_legacy_api_key_pepper>("accept_legacy_api_key_pepper"),
       flag<&Args::pre_migration_package>("pre_migration_package")});
}

}  // namespace orvane::cli
