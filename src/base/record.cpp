/*
 * Reads, writes and describes C++ values by walking tables of fields and names. A read checks the
 * kind of a JSON value and stores the result through an untyped pointer, which must already point
 * to an object of the matching type; tables and variants hand their members on to the types of
 * their fields. A failure travels up as an Error, and each table it passes puts the field's name
 * in front of the path. Schemas take the same route: named types are collected once in the shared
 * Definitions and referred to from everywhere else.
 */
#include "base/record.h"

#include <fmt/format.h>
#include <fmt/ranges.h>

#include <algorithm>
#include <charconv>
#include <cmath>

#include "base/exact_source.h"
#include "base/inline_value.h"
#include "base/text.h"
#include "base/url.h"

namespace orvane::record {
namespace {

// As much of what somebody wrote as tells them which it was. The reason stands behind it, and agents' clients cut off
// the end of long answers.
std::string named(std::string_view written) { return text::shortened_to_characters(written, 60); }

// For a value of an acceptable kind that still does not fit; refuse_type is for the wrong kind.
// The number 300 read as i8 gives "invalid value: integer `300`, expected i8".
[[noreturn]] void refuse_value(const json::Value& value, std::string_view expected) {
  throw Error(fmt::format("invalid value: {}, expected {}", found(value), expected));
}

std::string type_name(bool is_signed, int bits) { return fmt::format("{}{}", is_signed ? 'i' : 'u', bits); }

// A number written as a text, where every value is one.
template <class T>
T number_from(std::string_view digits) {
  T number{};
  // from_chars takes no plus sign, so one is removed: "+5" is read as 5. In "+-5" the plus stays
  // and makes the text fail, where removing it would let -5 through.
  if (digits.size() > 1 && digits[0] == '+' && digits[1] != '-') digits.remove_prefix(1);
  const char* end = digits.data() + digits.size();
  const auto [stop, failed] = std::from_chars(digits.data(), end, number);
  if constexpr (std::floating_point<T>) {
    if (digits.empty()) throw Error("cannot parse float from empty string");
    // "nan" and "inf" are no numbers for JSON, and would go on as null.
    if (failed != std::errc() || stop != end || !std::isfinite(number)) throw Error("invalid float literal");
  } else {
    if (digits.empty()) throw Error("cannot parse integer from empty string");
    // Asked before the check for leftover characters, because a number that is too long is a
    // number all the same and gets the clearer message. A minus sign before an unsigned number is
    // no overflow: "-5" ends as an invalid digit.
    if (failed == std::errc::result_out_of_range)
      throw Error(fmt::format("number too {} to fit in target type", digits[0] == '-' ? "small" : "large"));
    if (failed != std::errc() || stop != end) throw Error("invalid digit found in string");
  }
  return number;
}

// Decides whether a string may stand for a number or boolean. Under the two text sources values
// with a type of their own are still taken as such, which the items of an unpacked list can need.
bool is_text(const json::Value& value, Source source) {
  return (source == Source::texts || source == Source::environment) && value.is_string();
}

// The message without the value that it quotes.
std::string without_value(std::string_view message) {
  // Searched from the end, since the quoted value may contain the same words. "invalid type:
  // string "x", expected u64" becomes "invalid value, expected u64"; a message without an
  // expectation shrinks to "invalid value".
  const std::size_t expected = message.rfind(", expected ");
  return "invalid value" + std::string(expected == std::string_view::npos ? "" : message.substr(expected));
}

// An object with the one member `type`.
json::Object simple(std::string_view type) { return {{"type", type}}; }

// The name must be the key under which the type stands in Definitions, which schema_document puts
// at "$defs".
json::Object reference(std::string_view name) {
  return {{"$ref", fmt::format("#/$defs/{}", name)}};
}

}  // namespace

void Error::within(std::string_view step) {
  // An index follows its list without a dot. For a path built from the inside, "model" becomes
  // "[0].model" with the step "[0]", and then "llm_fallbacks[0].model" with the step
  // "llm_fallbacks".
  const bool joined = where_.empty() || where_.front() == '[';
  where_ = fmt::format("{}{}{}", step, joined ? "" : ".", where_);
}

std::string found(const json::Value& value) {
  switch (value.kind()) {
    case boost::json::kind::null: return "null";
    case boost::json::kind::bool_: return fmt::format("boolean `{}`", value.get_bool());
    case boost::json::kind::int64:
    case boost::json::kind::uint64: return fmt::format("integer `{}`", json::write(value));
    case boost::json::kind::double_: return fmt::format("floating point `{}`", json::write(value));
    case boost::json::kind::string: return fmt::format("string {}", json::write(json::Value(named(value.get_string()))));
    case boost::json::kind::array: return "sequence";
    case boost::json::kind::object: return "map";
  }
  return {};
}

void refuse_type(const json::Value& value, std::string_view expected) {
  throw Error(fmt::format("invalid type: {}, expected {}", found(value), expected));
}

// The end of a message about an unknown name. One name gives ", expected `a`", two give ",
// expected `a` or `b`", three give ", expected one of `a`, `b`, `c`"; for an empty list `none`
// says what there is none of.
std::string expected_names(const std::vector<std::string_view>& names, std::string_view none) {
  if (names.empty()) return fmt::format(", there are no {}", none);
  if (names.size() == 2) return fmt::format(", expected `{}` or `{}`", names[0], names[1]);
  return fmt::format(", expected {}`{}`", names.size() > 1 ? "one of " : "", fmt::join(names, "`, `"));
}

// --- Enumerations --------------------------------------------------------------------------------

std::string_view Names::name(int value) const {
  for (const Name& entry : names_)
    if (entry.value == value) return entry.name;
  // A value outside the table is a mistake in the program and not in the input, so it is no
  // record::Error and passes the handlers that add a path.
  throw std::logic_error(fmt::format("{} has no name for {}", type_name_, value));
}

std::optional<int> Names::find(std::string_view name) const {
  for (const Name& entry : names_)
    if (entry.name == name || std::ranges::count(entry.aliases, name)) return entry.value;
  return std::nullopt;
}

int Names::parse(std::string_view name) const {
  if (const auto value = find(name)) return *value;
  std::vector<std::string_view> accepted;
  for (const Name& entry : names_) {
    // Kept as an index, because the insertions below can move the vector's storage and would leave
    // an iterator dangling. The sort covers one entry's name and aliases together, while the
    // entries keep their declared order.
    const auto first = static_cast<std::ptrdiff_t>(accepted.size());
    accepted.push_back(entry.name);
    accepted.insert(accepted.end(), entry.aliases.begin(), entry.aliases.end());
    std::sort(accepted.begin() + first, accepted.end());
  }
  throw Error(fmt::format("unknown variant `{}`{}", named(name), expected_names(accepted, "variants")));
}

void Names::read(const json::Value& value, void* target, Source) const {
  std::string_view name;
  if (value.is_string()) {
    name = value.get_string();
  } else if (const json::Object* object = value.if_object()) {
    // {"stale": null} is the long form of "stale".
    if (object->size() != 1) refuse_value(value, "map with a single key");
    name = object->begin()->key();
    if (!object->begin()->value().is_null()) {
      // Called only for its failure: an unknown name is reported before the complaint about the
      // value beside it.
      parse(name);
      refuse_type(object->begin()->value(), "unit");
    }
  } else {
    refuse_type(value, "string or map");
  }
  *static_cast<int*>(target) = parse(name);
}

json::Value Names::write(const void* value) const {
  return json::Value(name(*static_cast<const int*>(value)));
}

json::Object Names::schema(Definitions& definitions) const {
  if (!definitions.contains(type_name_)) {
    json::Object definition;
    // Without descriptions a plain enum is enough. As soon as one name has something to say, each
    // becomes a choice of its own, since an enum has no place for texts on its values. Aliases are
    // read but not listed in either form.
    if (std::ranges::all_of(names_, [](const Name& entry) { return entry.says.empty(); })) {
      json::Array names;
      for (const Name& entry : names_) names.push_back(json::Value(entry.name));
      definition = {{"type", "string"}, {"enum", std::move(names)}};
    } else {
      json::Array choices;
      for (const Name& entry : names_)
        choices.push_back({{"description", entry.says}, {"type", "string"}, {"const", entry.name}});
      definition = {{"type", "string"}, {"oneOf", std::move(choices)}};
    }
    if (!description_.empty()) definition["description"] = description_;
    definitions.emplace(type_name_, std::move(definition));
  }
  return reference(type_name_);
}

// --- Records -------------------------------------------------------------------------------------

bool Field::is_named(std::string_view wanted) const {
  return name == wanted || (!aliases.empty() && std::ranges::count(text::split(aliases, ' '), wanted));
}

json::Value comma_text(const json::Value& value, Source source) {
  // A list written out in a text of the environment is tried first; splitting it at commas would
  // leave the brackets in the items.
  if (const auto list = detail::unpacked(value, source)) return *list;
  if (value.is_string()) {
    json::Array items;
    // Blank pieces vanish and the others are trimmed: "a, ,b" gives two items, "a" and "b", and a
    // blank text gives an empty list.
    for (const std::string_view piece : text::split(value.get_string(), ','))
      if (!text::is_blank(piece)) items.push_back(json::Value(text::trim(piece)));
    return items;
  }
  const json::Array* items = value.if_array();
  if (!items || !std::ranges::all_of(*items, &json::Value::is_string))
    throw Error("data did not match any variant of untagged enum Either");
  return value;
}

Table&& Table::refuses_unknown() && {
  refuses_unknown_ = true;
  return std::move(*this);
}
Table&& Table::says(std::string_view description) && {
  description_ = description;
  return std::move(*this);
}

void Table::read(const json::Value& value, void* target, Source source) const {
  // The unpacked value is no longer a string, so this calls itself once at most. The source stays
  // the same, because texts inside the table still follow the rules of the environment.
  if (const auto table = detail::unpacked(value, source)) return read(*table, target, source);
  const json::Object* object = value.if_object();
  if (!object) refuse_type(value, fmt::format("struct {}", name_));

  // Remembers which fields were given, even as null. The others are not touched in `target`: a new
  // record keeps its defaults that way, and lay_over keeps what the lower layer had set. A failure
  // can leave the fields before it already written.
  std::vector<bool> given(fields_.size());
  for (const auto& member : *object) {
    const std::string_view key = member.key();
    const auto field =
        std::ranges::find_if(fields_, [&](const Field& candidate) { return candidate.is_named(key); });
    if (field == fields_.end()) {
      // An unknown member is skipped unless the table refuses it or the caller reads with `exact`;
      // either is enough.
      if (!refuses_unknown_ && source != exact) continue;
      std::vector<std::string_view> names;
      for (const Field& known : fields_) names.push_back(known.name);
      throw Error(fmt::format("unknown field `{}`{}", named(key), expected_names(names, "fields")));
    }
    const auto index = static_cast<std::size_t>(field - fields_.begin());
    // Found by position and not by key, so a name and its alias in one object count as the same
    // field given twice.
    if (given[index]) throw Error(fmt::format("duplicate field `{}`", field->name));
    given[index] = true;
    try {
      const Form form = field->other_form;
      field->type().read(form ? form(member.value(), source) : member.value(), field->at(target), source);
    } catch (const Error& error) {
      std::string message = error.what();
      // The interpreter sees 64 bits; people are told of a count.
      if (field->counts) message = text::replace_all(message, "expected u64", "expected usize");
      if (field->secret) message = without_value(message);
      // The text of a runtime_error cannot be changed, so a new Error carries the edited message.
      // It takes over the inner path first and then puts this field's name before it; the other
      // order would turn the path around.
      Error told(message);
      told.within(error.where());
      told.within(field->name);
      throw told;
    }
  }
  // Runs after all members, so a wrong value is reported before a missing field. A required field
  // given as null is not missing: its type has already accepted or refused it.
  for (std::size_t i = 0; i < fields_.size(); ++i)
    if (!given[i] && fields_[i].presence == Presence::required)
      throw Error(fmt::format("missing field `{}`", fields_[i].name));
}

json::Value Table::write(const void* value) const {
  json::Object object;
  for (const Field& field : fields_) {
    // The accessor takes a mutable pointer because reading uses it too; here the member is only
    // looked at.
    const void* member = field.at(const_cast<void*>(value));
    const Type& type = field.type();
    // The type for any JSON value does not override is_empty, so its null has to be recognised
    // here for left_out to work on it.
    const bool is_any_value = &type == &type_of<json::Value>();
    if (field.omitted && (type.is_empty(member) || (is_any_value && static_cast<const json::Value*>(member)->is_null())))
      continue;
    object.emplace(field.name, type.write(member));
  }
  return object;
}

json::Object Table::schema(Definitions& definitions) const {
  if (!definitions.contains(name_)) {
    definitions.emplace(name_, nullptr);  // a type that refers to itself finds its name here
    // The right side is evaluated before the left since C++17, so the entry is looked up only
    // after nested types have added theirs to the same object.
    definitions[name_] = object_schema(definitions);
  }
  return reference(name_);
}

json::Object Table::object_schema(Definitions& definitions) const {
  json::Object properties;
  json::Array required;
  for (const Field& field : fields_) {
    json::Object property = field.type().schema(definitions);
    if (field.limit) property[property["type"] == "array" ? "maxItems" : "maxLength"] = field.limit;
    if (field.counts) property["format"] = "uint";
    if (!field.description.empty()) property["description"] = field.description;
    // A required field has no default to name. For the others it is taken from a
    // default-constructed record and written like any value, so a member declared as `limit = 20`
    // shows 20.
    if (field.presence == Presence::required) required.push_back(json::Value(field.name));
    else property["default"] = field.type().write(field.at(defaults_()));
    properties.emplace(field.name, std::move(property));
  }
  json::Object schema;
  if (!description_.empty()) schema["description"] = description_;
  schema["type"] = "object";
  schema["properties"] = std::move(properties);
  if (!required.empty()) schema["required"] = std::move(required);
  if (refuses_unknown_) schema["additionalProperties"] = false;
  return schema;
}

json::Value members_of_query(const Table& table, std::string_view query) {
  json::Object members;
  for (const auto& [name, value] : form_decode(query)) {
    const auto is_known = [&](const Field& field) { return field.is_named(name); };
    // Names are compared as they were sent, so this catches the same name twice. A name together
    // with its alias passes here and is refused by Table::read. Of a repeated unknown name the
    // first value stays, since emplace does not overwrite.
    if (members.contains(name) && std::ranges::any_of(table.fields(), is_known))
      throw Error(fmt::format("duplicate field `{}`", name));
    members.emplace(name, value);
  }
  return members;
}

json::Value schema_document(const Table& table) {
  Definitions definitions;
  // Must come before "$defs" is filled, because this call collects the definitions. The root is
  // written out in place; it appears among the definitions as well only when some type refers back
  // to it.
  json::Object document = table.object_schema(definitions);
  document["title"] = table.name();
  document["$schema"] = "https://json-schema.org/draft/2020-12/schema";
  if (!definitions.empty()) document["$defs"] = std::move(definitions);
  return document;
}

// --- One of several records ----------------------------------------------------------------------

void Variants::read(const json::Value& value, void* target, Source source) const {
  if (!value.is_object())
    refuse_type(value, fmt::format("internally tagged enum {}", type_name_));
  const json::Value* tag = json::find(value, tag_);
  if (!tag) throw Error(fmt::format("missing field `{}`", tag_));
  if (!tag->is_string()) refuse_type(*tag, "variant identifier");

  const std::string_view name = tag->get_string();
  std::vector<std::string_view> names;
  for (const Variant& variant : all_) {
    const Table& table = variant.table();
    if (table.name() == name) {
      json::Object members = value.get_object();
      // The tag is no field of the record, so a table that refuses unknown members would reject
      // it. The work is done on a copy, and the stable form of erasing keeps the other members in
      // order, which decides which error comes first.
      members.stable_erase(tag_);
      // `make` puts a new record into the variant before reading, so nothing of the earlier one
      // survives, even if it was of the same kind. A failed read leaves that new record behind.
      return table.read(members, variant.make(target), source);
    }
    names.push_back(table.name());
  }
  throw Error(fmt::format("unknown variant `{}`{}", named(name), expected_names(names, "variants")));
}

json::Value Variants::write(const void* value) const {
  const Held held = held_(value);
  const json::Value record = held.table.write(held.record);
  // The tag goes in first and therefore leads the output; insert does not replace it should a
  // record have a member of that name.
  json::Object object = {{tag_, held.table.name()}};
  for (const auto& member : record.get_object()) object.insert(member);
  return object;
}

json::Object Variants::schema(Definitions& definitions) const {
  if (!definitions.contains(type_name_)) {
    // Holds the place of the name, so that a record containing this same variant gets a reference
    // instead of an endless descent.
    definitions.emplace(type_name_, nullptr);
    json::Array choices;
    for (const Variant& variant : all_) {
      const Table& table = variant.table();
      json::Object choice = table.object_schema(definitions);
      choice["properties"].get_object()[tag_] = {{"type", "string"}, {"const", table.name()}};
      // Creates the member as null when the record has no required fields; the tag itself is
      // required in any case.
      json::Value& required = choice["required"];
      if (required.is_null()) required = json::Array();
      required.get_array().push_back(json::Value(tag_));
      choices.push_back(std::move(choice));
    }
    definitions[type_name_] = json::Object{{"oneOf", std::move(choices)}};
  }
  return reference(type_name_);
}

// --- The types -----------------------------------------------------------------------------------

namespace detail {

void Boolean::read(const json::Value& value, void* target, Source source) const {
  bool& flag = *static_cast<bool*>(target);
  if (is_text(value, source)) {
    const std::string_view word = value.get_string();
    // Only these two exact words count: "True", "1" and " true" are refused.
    if (word != "true" && word != "false") throw Error("provided string was not `true` or `false`");
    flag = word == "true";
  } else {
    if (!value.is_bool()) refuse_type(value, "a boolean");
    flag = value.get_bool();
  }
}
json::Value Boolean::write(const void* value) const { return *static_cast<const bool*>(value); }
json::Object Boolean::schema(Definitions&) const { return simple("boolean"); }

void Text::read(const json::Value& value, void* target, Source) const {
  if (!value.is_string()) refuse_type(value, "a string");
  *static_cast<std::string*>(target) = value.get_string();
}
json::Value Text::write(const void* value) const {
  return json::Value(*static_cast<const std::string*>(value));
}
json::Object Text::schema(Definitions&) const { return simple("string"); }

void Path::read(const json::Value& value, void* target, Source) const {
  if (!value.is_string()) refuse_type(value, "path string");
  *static_cast<std::filesystem::path*>(target) = std::string_view(value.get_string());
}
json::Value Path::write(const void* value) const {
  return json::Value(static_cast<const std::filesystem::path*>(value)->string());
}
json::Object Path::schema(Definitions&) const { return simple("string"); }

void Identifier::read(const json::Value& value, void* target, Source) const {
  if (!value.is_string()) refuse_type(value, "a UUID string");
  const auto id = Uuid::parse(value.get_string());
  if (!id) throw Error("invalid uuid: expected 32 hexadecimal digits, with or without hyphens");
  *static_cast<Uuid*>(target) = *id;
}
json::Value Identifier::write(const void* value) const {
  return json::Value(static_cast<const Uuid*>(value)->text());
}
json::Object Identifier::schema(Definitions&) const { return {{"type", "string"}, {"format", "uuid"}}; }

// Takes the value under any source without converting it, so a "20" from a query string stays a
// text.
void Anything::read(const json::Value& value, void* target, Source) const {
  *static_cast<json::Value*>(target) = value;
}
json::Value Anything::write(const void* value) const {
  return *static_cast<const json::Value*>(value);
}
json::Object Anything::schema(Definitions&) const { return {}; }

std::int64_t read_signed(const json::Value& value, Source source, std::int64_t low,
                         std::int64_t high, int bits) {
  std::int64_t number = 0;
  // Boost.JSON's parser uses int64 for whatever fits and uint64 only above that range, so a uint64
  // is refused without a look at its size. Doubles are refused as the wrong type, even 2.0.
  if (is_text(value, source)) number = number_from<std::int64_t>(value.get_string());
  else if (value.is_int64()) number = value.get_int64();
  else if (value.is_uint64()) refuse_value(value, type_name(true, bits));
  else refuse_type(value, type_name(true, bits));
  // Narrower types are checked here, after reading 64 bits; the caller's cast relies on it. For i8
  // the range is -128 to 127.
  if (number < low || number > high) refuse_value(value, type_name(true, bits));
  return number;
}

std::uint64_t read_unsigned(const json::Value& value, Source source, std::uint64_t high, int bits) {
  std::uint64_t number = 0;
  // Small numbers usually arrive as int64 from the parser, so both kinds are taken. The sign has
  // to be checked before the cast, which would turn -1 into 18446744073709551615.
  if (is_text(value, source)) number = number_from<std::uint64_t>(value.get_string());
  else if (value.is_uint64()) number = value.get_uint64();
  else if (!value.is_int64()) refuse_type(value, type_name(false, bits));
  else if (value.get_int64() < 0) refuse_value(value, type_name(false, bits));
  else number = static_cast<std::uint64_t>(value.get_int64());
  if (number > high) refuse_value(value, type_name(false, bits));
  return number;
}

double read_real(const json::Value& value, Source source, int bits) {
  if (is_text(value, source)) return number_from<double>(value.get_string());
  if (!value.is_number()) refuse_type(value, fmt::format("f{}", bits));
  return value.to_number<double>();
}

// Goes through the shortest text that gives the same float back, then reads that as a double.
// Infinity and NaN skip this, because number_from would throw on them.
double widened(float number) { return std::isfinite(number) ? number_from<double>(fmt::to_string(number)) : number; }

json::Object integer_schema(bool is_signed, int bits) {
  json::Object schema = simple("integer");
  schema["format"] = fmt::format("{}int{}", is_signed ? "" : "u", bits);
  if (!is_signed) schema["minimum"] = 0;
  // For 8 bits this is 255, for 16 bits 65535. The shift is done in int, so wider types must stay
  // outside; their range is told by "format" alone.
  if (!is_signed && bits < 32) schema["maximum"] = (1 << bits) - 1;
  return schema;
}

json::Object real_schema(int bits) {
  return {{"type", "number"}, {"format", bits == 32 ? "float" : "double"}};
}

// The result points into `value`, which must outlive it; the same holds for map_of.
const json::Array& sequence_of(const json::Value& value) {
  const json::Array* array = value.if_array();
  if (!array) refuse_type(value, "a sequence");
  return *array;
}

const json::Object& map_of(const json::Value& value) {
  const json::Object* object = value.if_object();
  if (!object) refuse_type(value, "a map");
  return *object;
}

std::optional<json::Value> unpacked(const json::Value& value, Source source) {
  if (source != Source::environment || !value.is_string()) return std::nullopt;
  auto inner = parse_inline_value(value.get_string());
  // A text that stands for a single value is left to the caller as it was, so "20" reaches
  // number_from as a text and a string field keeps its exact characters.
  return inner && inner->is_structured() ? inner : std::nullopt;
}

// A blank text unsets only in the environment. In a query string `project=` gives an optional text
// that is present and empty.
bool is_unset(const json::Value& value, Source source) {
  return value.is_null() ||
         (source == Source::environment && value.is_string() && text::is_blank(value.get_string()));
}

json::Object admit_null(json::Object schema) {
  // A reference or a choice has no single "type" to extend, so null becomes an alternative beside
  // it.
  if (schema.contains("$ref") || schema.contains("oneOf") || schema.contains("anyOf"))
    return {{"anyOf", json::Array{std::move(schema), simple("null")}}};
  // {"type": "string"} becomes {"type": ["string", "null"]}. An enum needs null in its list as
  // well, since a value must satisfy both. A schema without either, as for any JSON value, already
  // admits null and stays unchanged.
  if (json::Value* type = schema.if_contains("type")) *type = json::Array{*type, "null"};
  if (json::Value* names = schema.if_contains("enum")) names->get_array().push_back(nullptr);
  return schema;
}

// For maps whose keys are names of an enumeration: each name becomes a property with its own copy
// of the member's schema, where the name's description replaces the one of the type. Other keys
// are ruled out, as reading fails on them too.
json::Object schema_of_members(const Names& names, const json::Object& member) {
  json::Object properties;
  for (const Name& name : names.all()) {
    json::Object property = member;
    if (!name.says.empty()) property["description"] = name.says;
    properties.emplace(name.name, std::move(property));
  }
  return {{"type", "object"}, {"properties", std::move(properties)}, {"additionalProperties", false}};
}

}  // namespace detail
}  // namespace orvane::record
