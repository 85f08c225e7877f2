// Records that cross a boundary (JSON, configuration, query strings, tool arguments) are declared once:
//
//   struct ReadPage {
//     std::string path;
//     std::optional<std::string> project;
//     std::uint64_t limit = 20;
//     static const record::Table& table();
//   };
//
//   const record::Table& ReadPage::table() {
//     static const auto table = record::Table::of<ReadPage>("ReadPage", {
//         record::required<&ReadPage::path>("path").says("Relative wiki path to read."),
//         record::optional<&ReadPage::project>("project").alias("repo"),
//         record::defaulted<&ReadPage::limit>("limit"),
//     });
//     return table;
//   }
//
// From the table follow reading and writing, defaults, checks with their exact texts, and the JSON
// Schema. Enumerations have a table of their names (see Names).
//
// One interpreter works from these tables through Type, the description of one C++ type. Reading and
// writing code made for each record by templates was the other choice; with hundreds of records it
// costs minutes of compile time and megabytes of code, and no caller is bound by the speed of either.
#pragma once

#include <concepts>
#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <limits>
#include <map>
#include <optional>
#include <stdexcept>
#include <string>
#include <string_view>
#include <type_traits>
#include <utility>
#include <variant>
#include <vector>

#include "base/json.h"
#include "base/uuid.h"

namespace orvane::record {

// A value that does not fit its declaration. The text is the whole message ("missing field `path`");
// `where` leads to the value ("llm_fallbacks[0].model") and is empty at the top.
class Error : public std::runtime_error {
 public:
  explicit Error(const std::string& message) : std::runtime_error(message) {}
  const std::string& where() const { return where_; }
  // Called on the way out, innermost first.
  void within(std::string_view step);

 private:
  std::string where_;
};

// How values are taken.
enum class Source {
  json,         // every value has its type
  texts,        // every value is a text: "20" is a number, "true" a boolean (query strings)
  environment,  // the same; lists and tables are texts too, see base/inline_value.h, and a blank text
                // unsets what is optional
};

// JSON Schema definitions of the named types that a document refers to, in the order of first use.
using Definitions = json::Object;

// --- One C++ type --------------------------------------------------------------------------------

class Type {
 public:
  virtual ~Type() = default;
  virtual void read(const json::Value& value, void* target, Source source) const = 0;
  virtual json::Value write(const void* value) const = 0;
  virtual json::Object schema(Definitions& definitions) const = 0;
  // The names that a value can have, where it is one of a list.
  virtual const class Names* names() const { return nullptr; }
  // The range of a type for whole numbers.
  struct Bounds {
    std::int64_t least;
    std::uint64_t greatest;
  };
  virtual std::optional<Bounds> bounds() const { return std::nullopt; }
  // Whether a field that is left out when empty is left out.
  virtual bool is_empty(const void*) const { return false; }
};

template <class T>
const Type& type_of();

// "null", "integer `5`", "string \"abc\"", "map": how messages name a value that did not fit.
std::string found(const json::Value& value);
[[noreturn]] void refuse_type(const json::Value& value, std::string_view expected);
// ", expected one of `a`, `b`"
std::string expected_names(const std::vector<std::string_view>& names, std::string_view none);

// --- Enumerations --------------------------------------------------------------------------------

// One value of an enumeration: its name, and other names under which it is read.
struct Name {
  int value;
  std::string_view name;
  std::vector<std::string_view> aliases;
  std::string_view says;

  template <class E>
  Name(E enumerator, std::string_view written, std::vector<std::string_view> also = {},
       std::string_view description = {})
      : value(static_cast<int>(enumerator)), name(written), aliases(std::move(also)),
        says(description) {}
};

// The names of an enumeration E, found by a function `const record::Names& names_of(E)` beside it.
class Names : public Type {
 public:
  Names(std::string_view type_name, std::vector<Name> names, std::string_view says = {})
      : type_name_(type_name), names_(std::move(names)), description_(says) {}

  const std::vector<Name>& all() const { return names_; }
  std::string_view name(int value) const;
  // Names and aliases, exactly as written.
  std::optional<int> find(std::string_view name) const;
  // Like `find`; fails with "unknown variant `x`, expected one of ...".
  int parse(std::string_view name) const;

  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions& definitions) const override;
  const Names* names() const override { return this; }

 private:
  std::string_view type_name_;
  std::vector<Name> names_;
  std::string_view description_;
};

template <class E>
concept Named = std::is_enum_v<E> && sizeof(E) == sizeof(int) && requires(E value) {
  { names_of(value) } -> std::convertible_to<const Names&>;
};

template <Named E>
std::string_view name(E value) {
  return names_of(value).name(static_cast<int>(value));
}
template <Named E>
std::optional<E> find(std::string_view name) {
  const auto value = names_of(E{}).find(name);
  return value ? std::optional(static_cast<E>(*value)) : std::nullopt;
}
template <Named E>
E parse(std::string_view name) {
  return static_cast<E>(names_of(E{}).parse(name));
}

// --- Records -------------------------------------------------------------------------------------

enum class Presence {
  required,   // "missing field `x`" without it; null must fit the type
  defaulted,  // without it, the value that a new record holds; null is refused
  optional,   // absent and null mean the same
};

// Turns another form of a value into the declared one.
using Form = json::Value (*)(const json::Value& value, Source source);

// "a, b" for a list of texts.
json::Value comma_text(const json::Value& value, Source source);

struct Field {
  std::string_view name;
  Presence presence;
  const Type& (*type)();
  void* (*at)(void* record);
  std::string_view aliases{};
  std::string_view description{};
  Form other_form = nullptr;
  std::size_t limit = 0;
  bool omitted = false;
  bool counts = false;
  bool secret = false;

  // Another name under which the field is read, or several with blanks between them. Two at once are a
  // repeated field.
  Field&& alias(std::string_view names) && { aliases = names; return std::move(*this); }
  // What the JSON Schema says of the field.
  Field&& says(std::string_view text) && { description = text; return std::move(*this); }
  // Written only when it holds something; otherwise absence is written as null.
  Field&& left_out() && { omitted = true; return std::move(*this); }
  // The schema names the most characters of a text, or items of a list. Reading takes more: whoever
  // needs the limit has a message of their own for it.
  Field&& at_most(std::size_t most) && { limit = most; return std::move(*this); }
  // A number of things: messages and schema name the machine's own size.
  Field&& count() && { counts = true; return std::move(*this); }
  // Another form in which the value may be given.
  Field&& also_as(Form form) && { other_form = form; return std::move(*this); }
  // Holds secrets, itself or somewhere within: no message shows its value.
  Field&& holds_secrets() && { secret = true; return std::move(*this); }

  bool is_named(std::string_view wanted) const;
};

class Table : public Type {
 public:
  template <class T>
  static Table of(std::string_view name, std::vector<Field> fields) {
    // Made when somebody asks: only schemas do.
    return Table(name, std::move(fields), []() -> void* {
      static T defaults{};
      return &defaults;
    });
  }

  // Unknown members are skipped unless this is said.
  Table&& refuses_unknown() &&;
  Table&& says(std::string_view description) &&;

  std::string_view name() const { return name_; }
  const std::vector<Field>& fields() const { return fields_; }

  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions& definitions) const override;
  // The object itself, where `schema` gives a reference to it.
  json::Object object_schema(Definitions& definitions) const;

 private:
  Table(std::string_view name, std::vector<Field> fields, void* (*defaults)())
      : name_(name), fields_(std::move(fields)), defaults_(defaults) {}

  std::string_view name_;
  std::string_view description_;
  std::vector<Field> fields_;
  void* (*defaults_)();
  bool refuses_unknown_ = false;
};

template <class T>
concept Record = requires {
  { T::table() } -> std::convertible_to<const Table&>;
};

// --- One of several records ----------------------------------------------------------------------

// A std::variant of records, told apart by a member: {"op": "append", "content": "..."}. The name of
// each record's table is what that member says. Found by a function `variants_of(const V&)` beside it:
//
//   using Edit = std::variant<Append, Replace>;
//   const record::Variants& variants_of(const Edit&) {
//     static const auto variants = record::Variants::of<Append, Replace>("Edit", "op");
//     return variants;
//   }
class Variants : public Type {
 public:
  template <Record... Records>
  static Variants of(std::string_view type_name, std::string_view tag) {
    using Variant = std::variant<Records...>;
    Variants result(type_name, tag);
    result.all_ = {{&Records::table, [](void* target) -> void* {
                      return &static_cast<Variant*>(target)->template emplace<Records>();
                    }}...};
    result.held_ = [](const void* value) {
      return std::visit([](const auto& record) { return Held{record.table(), &record}; },
                        *static_cast<const Variant*>(value));
    };
    return result;
  }

  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions& definitions) const override;

 private:
  struct Variant {
    const Table& (*table)();
    void* (*make)(void* target);
  };
  struct Held {
    const Table& table;
    const void* record;
  };

  Variants(std::string_view type_name, std::string_view tag) : type_name_(type_name), tag_(tag) {}

  std::string_view type_name_;
  std::string_view tag_;
  std::vector<Variant> all_;
  Held (*held_)(const void* value) = nullptr;
};

namespace detail {

template <class T>
constexpr bool is_variant = false;
template <class... Records>
constexpr bool is_variant<std::variant<Records...>> = true;

template <auto Member>
struct MemberOf;
template <class R, class T, T R::* Member>
struct MemberOf<Member> {
  using Record = R;
  using type = T;
};

// What is made for a member has its record as a parameter too. GCC takes members by themselves for the same
// when only their unnamed namespaces differ: one file would then read the records of another.
template <auto Member>
using RecordOf = typename MemberOf<Member>::Record;

template <auto Member, class R = RecordOf<Member>>
void* at(void* record) {
  return &(static_cast<R*>(record)->*Member);
}

template <class T>
constexpr bool is_optional = false;
template <class T>
constexpr bool is_optional<std::optional<T>> = true;

template <auto Member, class = RecordOf<Member>>
Field field(std::string_view name, Presence presence) {
  return {name, presence, &type_of<typename MemberOf<Member>::type>, &at<Member>};
}

}  // namespace detail

template <auto Member, class = detail::RecordOf<Member>>
Field required(std::string_view name) {
  return detail::field<Member>(name, Presence::required);
}
template <auto Member, class = detail::RecordOf<Member>>
Field defaulted(std::string_view name) {
  return detail::field<Member>(name, Presence::defaulted);
}
template <auto Member, class = detail::RecordOf<Member>>
Field optional(std::string_view name) {
  static_assert(detail::is_optional<typename detail::MemberOf<Member>::type>,
                "an optional field is a std::optional");
  return detail::field<Member>(name, Presence::optional);
}

// --- Using them ----------------------------------------------------------------------------------

template <class T>
T from_json(const json::Value& value, Source source = Source::json) {
  T result{};
  type_of<T>().read(value, &result, source);
  return result;
}

// From the query of a URL. Repeated names are refused where the record knows them.
json::Value members_of_query(const Table& table, std::string_view query);
template <Record T>
T from_query(std::string_view query) {
  return from_json<T>(members_of_query(T::table(), query), Source::texts);
}

// Puts the values over those that the record holds: tables key by key, everything else whole. So are
// layers of a configuration laid.
template <class T>
void lay_over(T& record, const json::Value& value, Source source) {
  type_of<T>().read(value, &record, source);
}

template <class T>
json::Value to_json(const T& value) {
  return type_of<T>().write(&value);
}

// A whole JSON Schema document (draft 2020-12).
json::Value schema_document(const Table& table);

template <Record T>
json::Value schema_of() {
  return schema_document(T::table());
}

// --- The types -----------------------------------------------------------------------------------

namespace detail {

struct Boolean : Type {
  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions&) const override;
  bool is_empty(const void* value) const override { return !*static_cast<const bool*>(value); }
};

struct Text : Type {
  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions&) const override;
  bool is_empty(const void* value) const override {
    return static_cast<const std::string*>(value)->empty();
  }
};

struct Path : Type {
  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions&) const override;
};

struct Identifier : Type {
  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions&) const override;
};

// Any JSON value, as it is.
struct Anything : Type {
  void read(const json::Value& value, void* target, Source source) const override;
  json::Value write(const void* value) const override;
  json::Object schema(Definitions&) const override;
};

// The whole numbers that fit between the two bounds.
std::int64_t read_signed(const json::Value&, Source, std::int64_t low, std::int64_t high, int bits);
std::uint64_t read_unsigned(const json::Value&, Source, std::uint64_t high, int bits);
double read_real(const json::Value&, Source, int bits);
// The double that reads like the float: 0.1, not 0.10000000149011612.
double widened(float number);
json::Object integer_schema(bool is_signed, int bits);
json::Object real_schema(int bits);

template <class T>
struct Number : Type {
  static constexpr int bits = sizeof(T) * 8;
  using Limits = std::numeric_limits<T>;

  void read(const json::Value& value, void* target, Source source) const override {
    T& number = *static_cast<T*>(target);
    if constexpr (std::floating_point<T>) {
      number = static_cast<T>(read_real(value, source, bits));
    } else if constexpr (std::signed_integral<T>) {
      number = static_cast<T>(read_signed(value, source, Limits::min(), Limits::max(), bits));
    } else {
      number = static_cast<T>(read_unsigned(value, source, Limits::max(), bits));
    }
  }
  json::Value write(const void* value) const override {
    const T number = *static_cast<const T*>(value);
    if constexpr (std::same_as<T, float>) return widened(number);
    else return number;
  }
  json::Object schema(Definitions&) const override {
    if constexpr (std::floating_point<T>) return real_schema(bits);
    else return integer_schema(std::signed_integral<T>, bits);
  }
  std::optional<Bounds> bounds() const override {
    if constexpr (std::floating_point<T>) return std::nullopt;
    else return Bounds{static_cast<std::int64_t>(Limits::min()), static_cast<std::uint64_t>(Limits::max())};
  }
};

const json::Array& sequence_of(const json::Value& value);
const json::Object& map_of(const json::Value& value);
// The list or table that a text of the environment stands for.
std::optional<json::Value> unpacked(const json::Value& value, Source source);
bool is_unset(const json::Value& value, Source source);
json::Object admit_null(json::Object schema);
json::Object schema_of_members(const Names& names, const json::Object& member);

template <class T>
struct List : Type {
  using Items = std::vector<T>;

  void read(const json::Value& value, void* target, Source source) const override {
    if (const auto list = unpacked(value, source)) return read(*list, target, source);
    Items items;
    std::size_t index = 0;
    for (const json::Value& element : sequence_of(value)) {
      try {
        T item{};
        type_of<T>().read(element, &item, source);
        items.push_back(std::move(item));
      } catch (Error& error) {
        error.within("[" + std::to_string(index) + "]");
        throw;
      }
      ++index;
    }
    *static_cast<Items*>(target) = std::move(items);
  }
  json::Value write(const void* value) const override {
    json::Array array;
    for (const T& item : *static_cast<const Items*>(value))
      array.push_back(type_of<T>().write(&item));
    return array;
  }
  json::Object schema(Definitions& definitions) const override {
    return {{"type", "array"}, {"items", type_of<T>().schema(definitions)}};
  }
  bool is_empty(const void* value) const override {
    return static_cast<const Items*>(value)->empty();
  }
};

// Keys are texts, or names of an enumeration.
template <class K, class T>
struct Map : Type {
  using Items = std::map<K, T>;

  static K key_of(std::string_view name) {
    if constexpr (std::is_enum_v<K>) return parse<K>(name);
    else return K(name);
  }
  static std::string_view name_of(const K& key) {
    if constexpr (std::is_enum_v<K>) return record::name(key);
    else return key;
  }

  void read(const json::Value& value, void* target, Source source) const override {
    if (const auto map = unpacked(value, source)) return read(*map, target, source);
    Items& items = *static_cast<Items*>(target);
    for (const auto& member : map_of(value)) {
      try {
        type_of<T>().read(member.value(), &items[key_of(member.key())], source);
      } catch (Error& error) {
        error.within(member.key());
        throw;
      }
    }
  }
  json::Value write(const void* value) const override {
    json::Object object;
    for (const auto& [key, item] : *static_cast<const Items*>(value))
      object.emplace(name_of(key), type_of<T>().write(&item));
    return object;
  }
  json::Object schema(Definitions& definitions) const override {
    json::Object member = type_of<T>().schema(definitions);
    if constexpr (std::is_enum_v<K>) return schema_of_members(names_of(K{}), member);
    else return {{"type", "object"}, {"additionalProperties", std::move(member)}};
  }
  bool is_empty(const void* value) const override {
    return static_cast<const Items*>(value)->empty();
  }
};

template <class T>
struct Optional : Type {
  using Item = std::optional<T>;

  void read(const json::Value& value, void* target, Source source) const override {
    Item item;
    if (!is_unset(value, source)) type_of<T>().read(value, &item.emplace(), source);
    *static_cast<Item*>(target) = std::move(item);
  }
  json::Value write(const void* value) const override {
    const Item& item = *static_cast<const Item*>(value);
    return item ? type_of<T>().write(&*item) : json::Value();
  }
  json::Object schema(Definitions& definitions) const override {
    return admit_null(type_of<T>().schema(definitions));
  }
  const Names* names() const override { return type_of<T>().names(); }
  std::optional<Bounds> bounds() const override { return type_of<T>().bounds(); }
  bool is_empty(const void* value) const override { return !*static_cast<const Item*>(value); }
};

template <class T>
struct Choose {
  static_assert(std::is_arithmetic_v<T>, "this type has no description in base/record.h");
  using type = Number<T>;
};
template <> struct Choose<bool> { using type = Boolean; };
template <> struct Choose<std::string> { using type = Text; };
template <> struct Choose<std::filesystem::path> { using type = Path; };
template <> struct Choose<Uuid> { using type = Identifier; };
template <> struct Choose<json::Value> { using type = Anything; };
template <class T> struct Choose<std::vector<T>> { using type = List<T>; };
template <class K, class T> struct Choose<std::map<K, T>> { using type = Map<K, T>; };
template <class T> struct Choose<std::optional<T>> { using type = Optional<T>; };

}  // namespace detail

template <class T>
const Type& type_of() {
  if constexpr (Record<T>) {
    return T::table();
  } else if constexpr (std::is_enum_v<T>) {
    static_assert(Named<T>, "the enumeration has no names_of() beside it");
    return names_of(T{});
  } else if constexpr (detail::is_variant<T>) {
    return variants_of(T{});
  } else {
    static const typename detail::Choose<T>::type type;
    return type;
  }
}

}  // namespace orvane::record
