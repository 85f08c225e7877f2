// A command is declared once, in its own file below cli/commands/:
//
//   struct HealthcheckArgs { std::optional<std::string> url; std::uint64_t timeout_ms = 3000; };
//   int run(const HealthcheckArgs& args, Invocation& invocation);
//
//   Command healthcheck_command() {
//     return Command::of<HealthcheckArgs>("healthcheck", run, {
//         option<&HealthcheckArgs::url>("url"),
//         option<&HealthcheckArgs::timeout_ms>("timeout_ms").from("ORVANE_HEALTHCHECK_TIMEOUT_MS"),
//     });
//   }
//
// From it follow parsing with its errors, the fallback to the environment, help in both languages and
// shell completion. Values are read by the field's own type (base/record.h), so an enumeration brings
// its names along. What people read stands in the catalogs core/locales/*/cli-help.ftl, under ids made
// from the names: cli-help-root-healthcheck-about, cli-help-root-healthcheck-timeout-ms-help.
//
// The usual parser libraries were tried on paper and dropped: building the whole tree of commands at
// every start costs more than `orvane hook` may take, and their errors can't be had in two languages.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <vector>

#include "base/record.h"

namespace orvane::cli {

struct Invocation;

struct Argument {
  enum class Kind { flag, option, positional };

  std::string_view id;  // "timeout_ms" is written --timeout-ms
  Kind kind;
  const record::Type& (*type)();
  void* (*at)(void* arguments);
  void (*add)(void* member, const json::Value& text) = nullptr;  // of an argument that may be repeated
  void (*read)(void* member, std::string_view text) = nullptr;  // in place of the type's own reading
  char short_name = 0;
  std::string_view value_name{};
  std::string_view other_flag{};
  std::string_view environment{};
  std::vector<std::string_view> excluded{};  // arguments that can't stand beside this one
  std::string_view companion{};              // without which this one means nothing
  std::string_view substitute{};             // with which this one is not needed
  std::string_view alternative{};            // one of the two is given, never both
  std::optional<std::int64_t> least{};
  std::optional<std::uint64_t> greatest{};
  bool needed = false;
  bool hides = false;
  bool takes_rest = false;
  bool shows_other_flag = false;
  bool splits = false;
  bool is_value_optional = false;
  bool is_secret = false;

  Argument&& shortly(char name) && { short_name = name; return std::move(*this); }
  Argument&& read_by(void (*reader)(void*, std::string_view)) && { read = reader; return std::move(*this); }
  // Another flag, such as "--tool-profile", that is taken but never shown, and one that help names too.
  Argument&& alias(std::string_view flag) && { other_flag = flag; return std::move(*this); }
  Argument&& shown_alias(std::string_view flag) && {
    shows_other_flag = true;
    return std::move(*this).alias(flag);
  }
  // What help calls the value; by default the id in capitals.
  Argument&& value(std::string_view name) && { value_name = name; return std::move(*this); }
  // The variable that counts when the argument is not given. Blank is the same as unset.
  Argument&& from(std::string_view variable) && { environment = variable; return std::move(*this); }
  // Whole numbers outside are refused with "501 is not in 1..=500"; the bounds of the member's type hold anyway.
  Argument&& at_least(std::int64_t low) && { least = low; return std::move(*this); }
  Argument&& between(std::int64_t low, std::uint64_t high) && {
    greatest = high;
    return std::move(*this).at_least(low);
  }

  // What else must be given, or must not. Only what the user has typed excludes anything: a default never does,
  // and a variable gives way.
  Argument&& required() && { needed = true; return std::move(*this); }
  Argument&& required_unless(std::string_view id) && { substitute = id; return std::move(*this); }
  // Exactly one of this argument and that one; said of one of them.
  Argument&& or_else(std::string_view id) && { alternative = id; return std::move(*this); }
  Argument&& only_with(std::string_view id) && { companion = id; return std::move(*this); }
  Argument&& excludes(std::vector<std::string_view> ids) && { excluded = std::move(ids); return std::move(*this); }

  Argument&& hidden() && { hides = true; return std::move(*this); }
  // Everything from here on belongs to this argument, whatever it looks like. It begins with the first word that
  // is neither an option of ours nor a value for an earlier place.
  Argument&& rest() && { takes_rest = true; return std::move(*this); }
  // Each value is a list: "a,b" are two items. Other lists take one item each time.
  Argument&& split_at_commas() && { splits = true; return std::move(*this); }
  // `--jail` or `--jail=LIST`; the next word is no value. Without one the text is empty.
  Argument&& optional_value() && { is_value_optional = true; return std::move(*this); }
  // No message repeats the value: none of ours, and none that a reader of its own throws.
  Argument&& secret() && { is_secret = true; return std::move(*this); }

  std::string flag() const;        // "--timeout-ms"
  std::string value_text() const;  // "<TIMEOUT_MS>"
  std::string usage() const;       // "--timeout-ms <TIMEOUT_MS>"
};

// How much of the program a command needs before it runs.
enum class Preparation {
  none,           // not even the configuration: it must work with a broken one
  configuration,  // the configuration, without logs
  everything,
};

class Command {
 public:
  template <class Arguments>
  static Command of(std::string_view name, int (*run)(const Arguments&, Invocation&),
                    std::vector<Argument> arguments = {}) {
    Command command(name);
    command.arguments = std::move(arguments);
    command.make_ = [] { return std::static_pointer_cast<void>(std::make_shared<Arguments>()); };
    command.run_ = [run](const void* values, Invocation& invocation) {
      return run(*static_cast<const Arguments*>(values), invocation);
    };
    return command;
  }
  // A command that only holds others: `orvane server add`.
  static Command group(std::string_view name, std::vector<Command> members) {
    Command command(name);
    command.members = std::move(members);
    return command;
  }

  Command&& hidden() && { hides = true; return std::move(*this); }
  Command&& needs(Preparation preparation) && { needed = preparation; return std::move(*this); }

  // The same command in a group, under a shorter name: `orvane project move` is `orvane move-project`.
  Command&& as(std::string_view shorter) && {
    original = name;
    name = shorter;
    return std::move(*this);
  }

  std::string_view name;
  std::string_view original{};  // whose texts help shows
  std::vector<Argument> arguments;
  std::vector<Command> members;
  bool hides = false;
  Preparation needed = Preparation::everything;

  std::shared_ptr<void> new_arguments() const { return make_(); }
  // Returns the exit status.
  int run(const void* values, Invocation& invocation) const { return run_(values, invocation); }

 private:
  explicit Command(std::string_view command_name) : name(command_name) {}

  std::function<std::shared_ptr<void>()> make_;
  std::function<int(const void*, Invocation&)> run_;
};

namespace detail {

template <class T>
struct Repeated {
  using type = T;
  static constexpr auto add = nullptr;
};
template <class T>
struct Repeated<std::vector<T>> {
  using type = T;
  static void add(void* member, const json::Value& text) {
    static_cast<std::vector<T>*>(member)->push_back(record::from_json<T>(text, record::Source::texts));
  }
};

template <auto Member, class = record::detail::RecordOf<Member>>
Argument argument(std::string_view id, Argument::Kind kind) {
  using Type = typename record::detail::MemberOf<Member>::type;
  return {id, kind, &record::type_of<typename Repeated<Type>::type>,
          &record::detail::at<Member>, Repeated<Type>::add};
}

}  // namespace detail

// `--name value`; a std::vector takes one value each time it is given. A std::optional without a default tells
// "not given" from every value; an empty text is one.
template <auto Member, class = record::detail::RecordOf<Member>>
Argument option(std::string_view id) {
  return detail::argument<Member>(id, Argument::Kind::option);
}
// `--name`, for a bool.
template <auto Member, class = record::detail::RecordOf<Member>>
Argument flag(std::string_view id) {
  static_assert(std::is_same_v<typename record::detail::MemberOf<Member>::type, bool>);
  return detail::argument<Member>(id, Argument::Kind::flag);
}
// A value known by its place.
template <auto Member, class = record::detail::RecordOf<Member>>
Argument positional(std::string_view id) {
  return detail::argument<Member>(id, Argument::Kind::positional);
}

}  // namespace orvane::cli
