/*
 * Turns the arguments of page tools into checked values, and answers bad ones with an Error that
 * says what is wrong. Project arguments become a PageProject: their combination is checked first,
 * then the store resolves them, and a guess or a write from a sandbox may be refused. The resolved
 * scope serves to find the stored path, to suggest a similar page and to judge whose page it is. A
 * draft becomes a PageWrite, which goes to the wiki together with what the caller saw, so that a
 * page changed since is reported as a conflict.
 */
#include "mcp/page_tools.h"

#include <algorithm>
#include <fmt/format.h>

#include "base/text.h"
#include "core/clip.h"
#include "core/page_metadata.h"
#include "core/page_path.h"
#include "core/project_names.h"
#include "store/learning/profile.h"
#include "store/pages/listing.h"
#include "store/sessions/sessions.h"

namespace orvane::mcp {
namespace {

constexpr std::string_view profile_directory = "profile/";

// The shared scope that the arguments ask for; nothing when they mean a project.
std::optional<scope::FullName> shared_scope(const ProjectArgs& args, const ToolContext& context,
                                            std::string_view only_scope) {
  const auto name = given(args.scope);
  if (!name) return std::nullopt;
  // A tool with an `only_scope` takes that value alone: where it is "profile", even "global" is
  // unknown.
  const bool is_known =
      only_scope.empty() ? name == "global" || name == "profile" : name == only_scope;
  if (!is_known) {
    throw Error(Error::invalid_params,
                fmt::format("unknown scope '{}': {}", *name,
                            only_scope.empty()
                                ? R"(the supported values are "global" and "profile")"
                                : fmt::format("the only supported value is \"{}\"", only_scope)));
  }
  if (given(args.workspace) || given(args.project) || given(args.project_id)) {
    throw Error(Error::invalid_params,
                fmt::format("scope: \"{}\" cannot be combined with workspace/project{}", *name,
                            only_scope.empty() ? "/project_id" : ""));
  }
  if (name == "global") return scope::global();

  // The profile is looked up by the workspace of the caller's active project, since the arguments
  // can't name a workspace beside a scope.
  const auto profile = context.store.read([&](db::Connection& db) {
    return profile_scope(db, context.config, context.viewer,
                         projects::require(db, context.active.scope).workspace_name);
  });
  if (profile) return profile;
  throw Error(Error::invalid_params,
              "the cross-project profile is off on this server: set [profile] enabled (and share) "
              "in the server config — see docs/cross-project-profile.md");
}

bool is_profile(const ProjectArgs& args) {
  return given(args.scope) == "profile";
}

// Never creates anything: a shared scope that isn't there yet is reported as a project that was
// not found.
PageProject existing(db::Connection& db, const scope::FullName& name, const ProjectArgs& args,
                     const ToolContext& context, Access access) {
  auto found = scope::find(db, name, context.viewer, access);
  if (!found)
    throw ScopeError(ScopeError::Kind::project_not_found, name.project, name.workspace, "");
  return {*std::move(found), is_profile(args)};
}

// Who hears only that the workspace is missing takes one that sounds likely, and founds a project there.
void refuse_half_name(db::Connection& db, const ProjectArgs& args, const ToolContext& context) {
  // Resolves the lone project name as a read would, only to put the full pair into the message, so
  // that the caller can repeat the call with both names.
  ResolvedScope meant;
  try {
    meant = scope_to_read(db, args, context);
  } catch (const ScopeError&) {
    // Nothing goes by that name, so there is no pair to offer. The caller goes on to
    // scope::for_writing, which decides.
    return;
  }
  throw Error(Error::invalid_params, fmt::format("{}; there is workspace \"{}\", project \"{}\"",
                                                 text_of(ScopeErrorKind::pair_required), meant.workspace, meant.project));
}

// A project's id is looked up together with the name of its workspace, so neither is enough alone.
struct ProjectId {
  std::string workspace;
  Uuid project;
};
std::optional<ProjectId> project_id(const ProjectArgs& args) {
  const auto id = given(args.project_id);
  if (!id) return std::nullopt;
  // An id without a workspace is refused, and so is one beside a project name, as the two could
  // mean different projects. Without an id, the other arguments are not looked at here.
  if (given(args.project))
    throw Error(Error::invalid_params, "project and project_id are mutually exclusive");
  const auto workspace = given(args.workspace);
  if (!workspace) throw Error(Error::invalid_params, "workspace is required with project_id");
  const auto uuid = Uuid::parse(*id);
  if (!uuid) throw Error(Error::invalid_params, "invalid project_id: invalid uuid: " + *id);
  return ProjectId{*workspace, *uuid};
}

// But for a letter or two: "paymnets".
bool reads_alike(std::string_view a, std::string_view b) {
  // Cuts off what both names share at the start and at the end, and compares only the lengths of
  // what is left. "paymnets" and "payments" share "paym" and "ts"; "ne" and "en" remain, two
  // letters each, so they are alike. Two slips far apart leave a long middle and don't count.
  // Names shorter than five letters must be equal, or "api" would be taken for "app".
  constexpr std::size_t most_different = 2, shortest = 5;
  const auto same = static_cast<std::size_t>(std::ranges::mismatch(a, b).in1 - a.begin());
  // Has to be measured before the names are cut down, as `shortest` is meant for the whole name.
  const std::size_t length = std::min(a.size(), b.size());
  a.remove_prefix(same);
  b.remove_prefix(same);
  while (!a.empty() && !b.empty() && a.back() == b.back()) {
    a.remove_suffix(1);
    b.remove_suffix(1);
  }
  return (a.empty() && b.empty()) || (length >= shortest && a.size() <= most_different && b.size() <= most_different);
}

// Can only be asked once the scope is resolved, for its source tells how it was found. Without
// `wanted`, a guess is good enough.
void refuse_guess(const ResolvedScope& scope, const std::optional<Certainty>& wanted) {
  if (!wanted || !is_guessed(scope)) return;
  throw Error(Error::invalid_params,
              fmt::format("refusing to {} {}: it was resolved by {}, not named, so it may not be the project you are working "
                          "in. {}",
                          wanted->verb, scope.label(), record::name(scope.source), wanted->advice));
}

std::string id_or_no_page(const std::optional<Uuid>& page) {
  return page ? page->text() : "no page";
}

}  // namespace

std::string PageProject::path_of(std::string_view path, const ToolContext& context) const {
  // A caller may leave out the directory or write it: in a profile, "notes/a.md" and
  // "profile/notes/a.md" both come to the latter. The form is checked on the full path, before the
  // store is asked.
  const bool is_outside = is_profile && !path.starts_with(profile_directory);
  const std::string full = fmt::format("{}{}", is_outside ? profile_directory : "", path);
  if (const auto fault = page_path::form_fault(full))
    throw Error(Error::invalid_params, "invalid path: " + *fault);
  return context.store.read(
      [&](db::Connection& db) { return pages::known_path(db, scope.ids, full); });
}

std::string similar_name(std::string_view path, const PageProject& project, const ToolContext& context) {
  // Directories, case and the ending don't count: "decisions/Payments.md" becomes "payments". So a
  // page with the right name in another directory is found as well.
  const auto name_of = [](std::string_view of) {
    of = of.substr(of.rfind('/') + 1);  // npos + 1 is 0
    return text::ascii_lower(of.ends_with(".md") ? of.substr(0, of.size() - 3) : of);
  };
  const std::string wanted = name_of(path);
  const auto paths =
      context.store.read([&](db::Connection& db) { return pages::paths(db, project.scope.ids, context.reader()); });
  // The first match in the listing is taken, not the closest one. The path itself is passed over,
  // as it would be no help to the caller.
  for (const std::string& each : paths)
    if (each != path && reads_alike(wanted, name_of(each))) return fmt::format("; `{}` is there", each);
  return !project.is_profile && path.starts_with(profile_directory)
             ? R"(; pages of the cross-project profile need scope: "profile")" : "";
}

bool is_guessed(const ResolvedScope& scope) {
  return scope.source != ScopeSource::named && scope.source != ScopeSource::session;
}

PageProject project_to_read(const ProjectArgs& args, const ToolContext& context, const std::optional<Certainty>& wanted) {
  // The scope is checked before project_id, and refuses to stand beside one. So at most one of
  // `shared` and `id` is set below, and the order of their branches doesn't matter.
  const auto shared = shared_scope(args, context, {});
  const auto id = project_id(args);
  PageProject found = context.store.read([&](db::Connection& db) -> PageProject {
    if (shared) return existing(db, *shared, args, context, Access::read);
    if (id) return {scope::by_id(db, id->workspace, id->project, context.viewer, Access::read)};
    return {scope_to_read(db, args, context)};
  });
  refuse_guess(found.scope, wanted);
  return found;
}

PageProject project_to_write(const ProjectArgs& args, const ToolContext& context,
                             const WriteOptions& options) {
  // For a profile this does a read of its own, so it comes before the write begins and not within
  // it.
  const auto shared = shared_scope(args, context, options.only_scope);
  const auto id = project_id(args);
  const Viewer& viewer = context.viewer;
  PageProject found = context.store.write("resolve_scope", [&](db::Connection& db) -> PageProject {
    // Only a tool that creates may found a shared scope by writing to it; for others it has to
    // exist.
    if (shared && options.creates)
      return {scope::get_or_create(db, *shared, viewer), is_profile(args)};
    if (shared) return existing(db, *shared, args, context, Access::write);
    if (id) return {scope::by_id(db, id->workspace, id->project, viewer, Access::write)};
    // Comes before for_writing, so that a project name that can be resolved is answered with its
    // workspace and not just with the lack of one.
    if (given(args.project) && !given(args.workspace)) refuse_half_name(db, args, context);
    return {scope::for_writing(
        db, {args.workspace, args.project, context.beginning}, viewer, context.active,
        options.creates ? std::optional(context.store.new_projects()) : std::nullopt)};
  });
  // Looks at the resolved project too, not only at the scope argument: a reserved project could
  // also be reached by its name or id.
  if (context.caller.is_confined && (shared || project_names::is_reserved(found.scope.project)))
    throw Error(Error::invalid_request, "an agent in a sandbox can't say what holds for agents outside: write it into the project, "
                                        "or ask your user to type it to an agent outside");
  refuse_guess(found.scope, options.wanted);
  // Comes after the refusals, so that a refused call doesn't set off a refresh of the wiki. What
  // the refresh has to say goes to the caller as a warning.
  if (found.scope.earlier_name) found.warning = context.wiki.refresh_renamed_scope(found.scope.ids);
  return found;
}

TrustClass trust_in(const ToolContext& context) {
  return context.caller.is_confined ? TrustClass::model_generated : TrustClass::operator_authored;
}

bool belongs_to_others(const Scope& project, std::string_view path, const ToolContext& context,
                       const json::Value& frontmatter) {
  return context.store.read(
      [&](db::Connection& db) { return pages::belongs_to_others(db, project, path, context.reader(), frontmatter); });
}

std::string changeable_path(const Scope& project, std::string path, std::string_view verb, const ToolContext& context) {
  // What nobody has written yet is the caller's.
  const json::Value written{{"last_modified_by", {{"username", context.caller.actor.user.value_or("")}}}};
  // Private slots are left out here; where people have slots of their own, the namespace step
  // below deals with them.
  if (!page_path::private_slot(path) && belongs_to_others(project, path, context, written)) {
    throw Error(
        Error::invalid_request,
        fmt::format("path '{}' sums up another operator's session; {} a page of your own instead",
                    path, verb));
  }
  // The path is kept as it is unless both hold: slots are per user, and the caller is refused as
  // an operator. Only then is it mapped to the caller's own namespace, or refused where that can't
  // be done.
  if (!context.config.slots.per_user || !context.auth.refuses_as_operator(context.caller))
    return path;
  auto own = page_path::for_writing(path, context.caller.actor.slot_namespace());
  if (own) return *std::move(own);
  throw Error(
      Error::invalid_request,
      fmt::format("path '{}' belongs to another operator's slot namespace; {} your own slot "
                  "instead",
                  path, verb));
}

// `where` is put straight before the messages made here, so it has to bring its own space or colon
// at the end. Nothing is stored yet: the result still has to go through write.
PageWrite page_from(const PageDraft& draft, Tier tier, std::string_view where) {
  if (has_clip_note(draft.body, "body"))
    throw Error(Error::invalid_params,
                fmt::format("{}body has the line \"[body truncated; ...]\": there memory_read_page has left out the rest "
                            "of the page, and writing this would delete it. Change the page with memory_patch_page, "
                            "or read it again with a larger max_chars; nothing was written",
                            where));
  // A time equal to the present counts as passed.
  if (const auto expiry = parse_expiry(draft.expires_at.value_or("")); expiry && *expiry <= now_micros())
    throw Error(Error::invalid_params, fmt::format("{}expires_at {} has passed: it is {} now; nothing was written", where,
                                                   *draft.expires_at, rfc3339(now_micros())));
  // Both kinds of failure are the caller's to mend. Let through as they are, they would count as
  // internal errors in receive_one, which logs them as failures of the server.
  try {
    return page_of(draft, tier, where);
  } catch (const InvalidDraft& error) {
    throw Error(Error::invalid_params, error.what());
  } catch (const PageMetadataError& error) {
    throw Error(Error::invalid_params, error.what());
  }
}

void check_profile_fields(const PageWrite& page, const PageProject& project) {
  try {
    // Needs the project that was resolved, which page_from doesn't know; that is why this is a
    // step of its own.
    check_profile_only_fields(page.frontmatter.as_object(), page.path,
                              project_names::is_reserved(project.scope.project));
  } catch (const PageMetadataError& error) {
    throw Error(Error::invalid_params, error.what());
  }
}

Uuid write(PageWrite page, const std::optional<pages::Seen>& seen, const ToolContext& context) {
  // Copied first, since the page is moved away below and a conflict still has to name its path.
  const std::string path = page.path;
  const auto outcome = context.wiki.write_all({{std::move(page), seen}}, context.caller);
  // Reading *seen relies on write_all reporting a conflict only where the caller gave something to
  // compare with.
  if (const auto* conflict = std::get_if<pages::Conflict>(&outcome))
    throw precondition_failed(path, *seen, conflict->latest);
  // One page went in, so the first id is that of its new version.
  return std::get<std::vector<Uuid>>(outcome).front();
}

std::optional<json::Value> redactions(std::string_view body, const ToolContext& context) {
  constexpr std::string_view placeholder = "[REDACTED:";
  const std::string cleaned = context.sanitizer.clean(body);
  if (cleaned == body) return std::nullopt;
  const auto written = text::split(body, '\n');
  // A line that the writer sent with a placeholder already in it, such as one copied from a stored
  // page, is found here unchanged and isn't reported.
  const std::set<std::string_view> own(written.begin(), written.end());
  json::Array lines;
  std::uint64_t count = 0, number = 0;
  // Lines are counted from 1 in the cleaned text. If only the second of three lines got a
  // placeholder, the result is {"count": 1, "lines": [2]}; two in that line make the count 2 but
  // list the line once.
  for (const std::string_view line : text::split(cleaned, '\n')) {
    ++number;
    if (line.find(placeholder) == line.npos || own.contains(line)) continue;
    lines.push_back(number);
    for (std::size_t at = line.find(placeholder); at != line.npos; at = line.find(placeholder, at + 1)) ++count;
  }
  // The cleaned text can differ without any new placeholder, and then there is nothing to report.
  if (lines.empty()) return std::nullopt;
  return json::Object{{"count", count}, {"lines", std::move(lines)}};
}

json::Value checkpoint(const std::string& message, const ToolContext& context) {
  const auto commit = context.wiki.history().checkpoint(message);
  return commit ? json::Value(*commit) : json::Value();
}

json::Value id_or_null(const std::optional<Uuid>& page) {
  return page ? json::Value(page->text()) : json::Value();
}

std::optional<pages::Seen> seen_page(const std::optional<std::string>& expected_page_id,
                                     bool create_only) {
  // An empty Seen and no Seen at all are different things: the first demands that there is no page
  // yet, the second lets the write go ahead whatever is there.
  if (!expected_page_id) return create_only ? std::optional(pages::Seen{}) : std::nullopt;
  const std::string_view id = text::trim(*expected_page_id);
  // Unlike the project arguments, a blank id is not taken as missing: that would quietly turn a
  // guarded change into an unconditional one.
  if (id.empty()) {
    throw Error(Error::invalid_params,
                "expected_page_id is blank; pass the page_id you read, or omit it to change the "
                "page unconditionally");
  }
  if (create_only)
    throw Error(Error::invalid_params, "expected_page_id and create_only cannot be combined");
  const auto page = Uuid::parse(id);
  if (!page) {
    throw Error(Error::invalid_params,
                fmt::format("expected_page_id {} is not a page id", text::quoted(id)));
  }
  return pages::Seen{page};
}

Error precondition_failed(std::string_view path, const pages::Seen& seen,
                          const std::optional<Uuid>& latest, std::string_view advice) {
  // The data repeats the facts of the message for programs, with null where the text says "no
  // page". After a failed create_only, the expected id is null and the current one is that of the
  // page in the way.
  return Error(Error::invalid_request,
               fmt::format("precondition failed for {}: expected {}, latest is {}; nothing was "
                           "changed{}",
                           path, id_or_no_page(seen.latest), id_or_no_page(latest), advice),
               {{"reason", "precondition_failed"},
                {"path", path},
                {"expected_page_id", id_or_null(seen.latest)},
                {"current_page_id", id_or_null(latest)}});
}

}  // namespace orvane::mcp
