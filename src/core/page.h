// The vocabulary of pages: what the wiki, the database, tools and models say of them.
#pragma once

#include <map>
#include <optional>
#include <string>
#include <vector>

#include "base/record.h"

namespace orvane {

// How long a page is meant to live.
enum class Tier { working, episodic, semantic, procedural };
const record::Names& names_of(Tier);

// What a page says of another one in its frontmatter. In this order they are written.
enum class Relation { causes, fixes, contradicts };
const record::Names& names_of(Relation);

// An explicit judgement on how useful a page was.
enum class FeedbackKind { helpful, not_helpful, stale, wrong };
const record::Names& names_of(FeedbackKind);

// How far a text may be trusted as an instruction. What is made from several texts is trusted like
// the lowest of them.
enum class TrustClass { tool_result, model_generated, operator_authored };
const record::Names& names_of(TrustClass);

// One page names another. The page there may come later, or never.
struct PageLink {
  std::string path;
  std::optional<std::string> workspace{};  // without it, that of the page that links
  std::optional<std::string> project{};    // the same
  std::optional<Relation> relation{};      // of links in the text there is none

  auto operator<=>(const PageLink&) const = default;
};

// A file of the repository that a page describes.
struct PageSource {
  std::string path;
  std::string commit;

  static const record::Table& table();
};

// What a writer may say of a page beside its title and text. It replaces what was said before: a
// field that is left out is gone. See core/page_metadata.h for what becomes of it.
//
// In requests these fields stand beside the others. A record that takes them begins with them as
// its base and has their rows of the table among its own.
struct PageWriteMetadata {
  std::optional<std::string> kind;
  std::vector<std::string> entities;
  std::optional<std::string> abstract;
  std::map<Relation, std::vector<std::string>> relations;
  std::vector<std::string> applies_to;
  std::optional<std::string> enforced_by;
  std::vector<PageSource> source_files;

  static const record::Table& table();
};

}  // namespace orvane
