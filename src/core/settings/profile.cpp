/*
 * Describes the [profile] section and decides from its values who shares a profile. The table ties
 * keys to members; for enabled it also names switch_text, which turns booleans, 0, 1 and loose
 * spellings into the texts that the name list of ProfileEnabled holds. On the loaded values,
 * shared_by weighs enabled first and share second, together with whether users are told apart.
 */
#include "core/settings/profile.h"

#include <fmt/format.h>

#include "base/text.h"

namespace orvane {
namespace {

// true, 1, "On" or " yes " for "true", and the like for "false".
json::Value switch_text(const json::Value& value, record::Source) {
  // Booleans become text because the names of ProfileEnabled are texts, "true" and "false" among
  // them.
  if (value.is_bool()) return value.get_bool() ? "true" : "false";
  // Of the integers only 0 and 1 count as a switch: 2 or -1 throws instead of passing as true.
  if (value.is_int64()) {
    if (value.get_int64() == 0) return "false";
    if (value.get_int64() == 1) return "true";
    throw record::Error("expected \"auto\", true or false");
  }
  // Other kinds of value, such as a list, go back unchanged and raise no error here.
  if (!value.is_string()) return value;
  // Trimming and lowering come first, so that one spelling for each word is enough below: " OFF "
  // becomes "off" and ends as "false".
  const std::string word = text::ascii_lower(text::trim(value.get_string()));
  if (word == "auto") return "auto";
  if (text::is_truthy(word)) return "true";
  if (word == "false" || word == "off" || word == "no" || word == "0") return "false";
  // The message quotes the text as it was written, not the trimmed word.
  throw record::Error(
      fmt::format("unknown [profile] enabled value {}", text::quoted(value.get_string())));
}

}  // namespace

const record::Names& names_of(ProfileEnabled) {
  using enum ProfileEnabled;
  // These spellings have to stay in step with the texts that switch_text returns.
  static const record::Names names("ProfileEnabled", {
      {automatic, "auto"}, {on, "true"}, {off, "false"}});
  return names;
}

const record::Names& names_of(ProfileShare) {
  using enum ProfileShare;
  static const record::Names names("ProfileShare", {
      {automatic, "auto"},
      {global, "global"},
      {workspace, "workspace"},
      {user, "user"},
      {off, "off"},
  });
  return names;
}

const record::Names& names_of(HarvestPrompts) {
  using enum HarvestPrompts;
  static const record::Names names("HarvestPrompts", {{all, "all"}, {interactive, "interactive"}});
  return names;
}

const record::Table& ProfileSettings::table() {
  using record::defaulted;
  using S = ProfileSettings;
  static const auto table = record::Table::of<S>("ProfileSettings", {
      defaulted<&S::enabled>("enabled").also_as(switch_text)
          .says("Whether there is a profile. auto: as long as the server has a single user."),
      defaulted<&S::share>("share")
          .says("Who shares a profile: global, workspace, user or off. auto: global for a single "
                "user, user otherwise."),
      defaulted<&S::min_projects>("min_projects")
          .says("In how many projects a choice must be seen before it joins the profile."),
      defaulted<&S::min_sessions>("min_sessions")
          .says("In how many sessions a habit must be seen before it counts as one. At least 1."),
      defaulted<&S::do_not_record>("do_not_record").also_as(record::comma_text)
          .says("Topics and phrases that never enter the profile."),
      defaulted<&S::inject_on_session_start>("inject_on_session_start")
          .says("Tells agents of the profile when a session starts."),
      defaulted<&S::digest_max_bytes>("digest_max_bytes")
          .says("Longest text that they are told, from 1500 to 12000 bytes."),
      defaulted<&S::baseline_max_bytes>("baseline_max_bytes")
          .says("The same in a project without pages, from 2000 to 20000 bytes."),
      defaulted<&S::apply_max_lines>("apply_max_lines")
          .says("Most lines that `profile apply` writes into a rules file."),
      defaulted<&S::max_output_tokens>("max_output_tokens")
          .says("How many tokens the language model may answer with. At least 1."),
      defaulted<&S::llm>("llm")
          .says("Uses the language model, when there is one, to sort and merge."),
      defaulted<&S::harvest_prompts>("harvest_prompts")
          .says("Learns from the prompts of all sessions, or of interactive ones alone."),
  });
  return table;
}

ProfileShare ProfileSettings::shared_by(bool operators_are_distinguished) const {
  // An automatic profile exists only while users are not told apart. Once they are, the answer is
  // off even if share says global; only enabled set to true gets past this point.
  if (enabled == ProfileEnabled::off ||
      (enabled == ProfileEnabled::automatic && operators_are_distinguished))
    return ProfileShare::off;
  // An explicit global, workspace or off stands as it is. The value user goes on, because it needs
  // users who can be told apart.
  if (share != ProfileShare::automatic && share != ProfileShare::user) return share;
  // With enabled on, share as automatic or user gives the same: user when users are told apart,
  // global when they are not.
  return operators_are_distinguished ? ProfileShare::user : ProfileShare::global;
}

}  // namespace orvane
