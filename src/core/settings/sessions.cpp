/*
 * Describes the settings for launching agents, ending sessions, handing work over and finding the
 * project that a call or event belongs to. Each struct has a table of keys, members and help
 * texts, and the two enums have lists of the spellings used for them. All are built on the first
 * call and shared afterwards. The tables of RunProfile and RunSettings ask for unknown keys to be
 * refused; the others here do not.
 */
#include "core/settings/sessions.h"

namespace orvane {

using record::defaulted;

const record::Table& RunProfile::table() {
  using S = RunProfile;
  // Environment variables often carry keys and passwords, which is why the whole map is marked as
  // holding secrets. A new member with such content needs the same mark.
  static const auto table = record::Table::of<S>("RunProfile", {
      defaulted<&S::env>("env").holds_secrets().says("Variables that the agent is started with."),
  }).refuses_unknown();
  return table;
}

const record::Table& RunSettings::table() {
  using S = RunSettings;
  // The keys of profiles are names chosen by the user, so they are not listed here; each value is
  // a RunProfile.
  static const auto table = record::Table::of<S>("RunSettings", {
      defaulted<&S::exit_prompt>("exit_prompt")
          .says("Offers to go on with another agent when one has ended."),
      defaulted<&S::profiles>("profiles").says("Named environments for `run --profile`."),
      defaulted<&S::require_server>("require_server")
          .says("Starts no agent while the server can't be reached."),
  }).refuses_unknown();
  return table;
}

const record::Table& SessionsSettings::table() {
  using S = SessionsSettings;
  // The upper bound of 8760 hours is 365 days of 24 hours. The default in the header is 0, so idle
  // sessions are not ended unless this is set.
  static const auto table = record::Table::of<S>("SessionsSettings", {
      defaulted<&S::idle_end_after_hours>("idle_end_after_hours")
          .says("Ends sessions that have been idle for so many hours, at most 8760. 0 is off."),
  });
  return table;
}

const record::Table& HandoffSettings::table() {
  using S = HandoffSettings;
  // Claiming and telling are separate switches: with claiming off and telling on, a new session
  // hears of the handoff but leaves it waiting. All three start as true.
  static const auto table = record::Table::of<S>("HandoffSettings", {
      defaulted<&S::claim_on_session_start>("claim_on_session_start")
          .says("A new session takes the waiting handoff. Otherwise it is only told that there is "
                "one."),
      defaulted<&S::deliver_on_session_start>("deliver_on_session_start")
          .says("Tells new sessions of handoffs at all."),
      defaulted<&S::create_on_session_end>("create_on_session_end")
          .says("A session that ends leaves a handoff for the next one."),
  });
  return table;
}

const record::Table& RecoverySettings::table() {
  using S = RecoverySettings;
  // The key has the same name as one in HandoffSettings but belongs to another section, so each is
  // set on its own.
  static const auto table = record::Table::of<S>("RecoverySettings", {
      defaulted<&S::deliver_on_session_start>("deliver_on_session_start")
          .says("Tells a new session where an unfinished one stood."),
  });
  return table;
}

const record::Table& SlotSettings::table() {
  using S = SlotSettings;
  static const auto table = record::Table::of<S>("SlotSettings", {
      defaulted<&S::per_user>("per_user")
          .says("Keeps the slots of each user apart, for servers that several people share."),
  });
  return table;
}

const record::Names& names_of(ActiveProjectMode) {
  using enum ActiveProjectMode;
  // The argument of the function only selects this list by type. A new mode needs a row here and a
  // word in the text of mode below.
  static const record::Names names("ActiveProjectMode", {
      {single, "single"}, {per_session, "per_session"}, {per_actor, "per_actor"}});
  return names;
}

const record::Table& AutoScopeSettings::table() {
  using S = AutoScopeSettings;
  // The default mode is per_actor, which keeps both users and sessions apart. The time limit, 3600
  // seconds by default, concerns calls that name neither project nor session.
  static const auto table = record::Table::of<S>("AutoScopeSettings", {
      defaulted<&S::mode>("mode")
          .says("Which calls share the project that is being worked on: single (all), per_session "
                "or per_actor (those of one user and session)."),
      defaulted<&S::session_ttl_secs>("session_ttl_secs")
          .says("Seconds for which a project counts as worked on after the last event, where a call says neither its "
                "project nor its session."),
      defaulted<&S::max_entries>("max_entries").says("For how many callers it is remembered."),
  });
  return table;
}

const record::Names& names_of(MidSessionRouting) {
  using enum MidSessionRouting;
  // The hyphen can't be part of a C++ name, so enumerator and spelling differ. The inner list adds
  // the form with an underscore.
  static const record::Names names("MidSessionRouting", {
      {follow_cwd, "follow-cwd", {"follow_cwd"}}, {sticky, "sticky"}});
  return names;
}

const record::Table& RoutingSettings::table() {
  using S = RoutingSettings;
  // The two keys are independent. By default events follow the directory, but the agent is not
  // briefed again after a move.
  static const auto table = record::Table::of<S>("RoutingSettings", {
      defaulted<&S::mid_session>("mid_session")
          .says("Where events go when an agent changes directory: follow-cwd (to the project "
                "there) or sticky (to that of the session)."),
      defaulted<&S::brief_on_project_change>("brief_on_project_change")
          .says("Briefs the agent again when it moves into another project."),
  });
  return table;
}

}  // namespace orvane
