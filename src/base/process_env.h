// The environment of this process, read once: every part of a run sees the same values.
#pragma once

#include <filesystem>
#include <initializer_list>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace orvane {

class ProcessEnv {
 public:
  using Variable = std::pair<std::string, std::string>;

  static ProcessEnv capture();
  // An environment that is made up.
  ProcessEnv(std::initializer_list<Variable> variables) : variables_(variables) {}

  const std::vector<Variable>& variables() const { return variables_; }

  // The value as it stands: perhaps empty, perhaps no UTF-8. The letter case of a name matters only
  // where two variables differ in nothing else: `http_proxy` is found under HTTP_PROXY unless both
  // are set.
  std::optional<std::string> var(std::string_view name) const;

  // How a variable is read unless its user says otherwise: without the white space at both ends,
  // and as if it were not set when nothing is left or the value is no UTF-8.
  std::optional<std::string> text(std::string_view name) const;
  std::optional<std::string> first_text(std::initializer_list<std::string_view> names) const;
  std::optional<std::filesystem::path> path(std::string_view name) const { return text(name); }
  bool flag(std::string_view name) const;

  // The user's home: ORVANE_HOME, else HOME, else what the system's account says.
  std::optional<std::filesystem::path> home() const;

 private:
  std::vector<Variable> variables_;
};

}  // namespace orvane
