/*
 * Takes paths out of a git history by writing new commits without them and moving the references
 * there. `rewrite` does the bulk beforehand: it prunes the trees, builds the heirs of the commits
 * in memory and writes them as one pack, while the references stay as they are. `take_place` adds
 * what was committed since, moves or deletes the references and removes the other object files.
 * Both share one State, whose Pruning and Rewriting remember their results, so the second step
 * usually has little left to do. The caller must hold back its own commits during `take_place`.
 */
#include "wiki/history_forgetting.h"

#include <git2/sys/mempack.h>
#include <git2/sys/odb_backend.h>

#include <algorithm>
#include <map>
#include <optional>
#include <vector>

#include "base/files.h"
#include "base/text.h"
#include "wiki/errors.h"
#include "wiki/former_folders.h"
#include "wiki/git.h"

namespace orvane::wiki {
namespace {

namespace fs = std::filesystem;

using git::Reference;
using Tag = std::unique_ptr<git_tag, git::Free<git_tag_free>>;
using PackBuilder = std::unique_ptr<git_packbuilder, git::Free<git_packbuilder_free>>;

struct Before {
  bool operator()(const git_oid& one, const git_oid& other) const { return git_oid_cmp(&one, &other) < 0; }
};

// What is written goes into memory, until one pack holds all that is left.
void write_into_memory(git_repository* repository) {
  // The library writes to the storage with the highest priority, so this one must come before the
  // loose files and packs on disk.
  constexpr int before_all_others = 999;
  git_odb_backend* memory = nullptr;
  git::check(git_mempack_new(&memory));
  git_odb* storage = nullptr;
  git::check(git_repository_odb(&storage, repository));
  const int result = git_odb_add_backend(storage, memory, before_all_others);
  git_odb_free(storage);
  git::check(result);
}

// What is to go, by the names on the way there: thousands of paths cost no more than one.
struct Path {
  std::map<std::string, Path, std::less<>> below;  // "*" is any name
  bool goes = false;

  void add(std::string_view path) {
    Path* place = this;
    for (const std::string_view name : text::split(path, '/')) place = &place->below[std::string(name)];
    place->goes = true;
  }
};
// Those that lead to a folder: one that names it, and others for any.
using Ways = std::vector<const Path*>;

Ways next(const Ways& ways, std::string_view name) {
  Ways found;
  for (const Path* way : ways)
    for (const std::string_view key : {name, std::string_view("*")})
      if (const auto below = way->below.find(key); below != way->below.end()) found.push_back(&below->second);
  return found;
}
bool ends(const Ways& ways) {
  return std::ranges::any_of(ways, [](const Path* way) { return way->goes; });
}

// Trees without some of their files. Most commits share most of their folders, so each is looked at once.
class Pruning {
 public:
  Pruning(git_repository* repository, const std::set<std::string>& paths) : repository_(repository) {
    for (const std::string& path : paths) all_.add(path);
  }

  // Nothing when nothing is left of it.
  std::optional<git_oid> without(const git_oid& tree) { return without(tree, {&all_}); }

  // A folder that goes takes along what is in it: with "notes" to go, "notes/a.md" is taken at its
  // first name.
  bool takes(std::string_view path) const {
    Ways ways = {&all_};
    for (const std::string_view name : text::split(path, '/')) {
      ways = next(ways, name);
      if (ends(ways)) return true;
    }
    return false;
  }

 private:
  // Equal folders have the same id wherever they stand, but "a/x" takes something from "a" and
  // nothing from its copy "b". So the ways belong to the key. Their pointers stay valid because
  // `all_` is not changed after the constructor.
  struct Order {
    bool operator()(const std::pair<Ways, git_oid>& one, const std::pair<Ways, git_oid>& other) const {
      return one.first != other.first ? one.first < other.first : Before()(one.second, other.second);
    }
  };

  std::optional<git_oid> without(const git_oid& tree, const Ways& ways) {
    const auto known = done_.find({ways, tree});
    if (known != done_.end()) return known->second;
    return done_[{ways, tree}] = prune(tree, ways);
  }

  // Returns the same id when nothing goes, and nothing when no entry is left. Git keeps no empty
  // folders, so the folder above then drops its entry too: if "notes/old/a.md" was the only file,
  // "old" goes, then "notes", then the whole tree.
  std::optional<git_oid> prune(const git_oid& id, const Ways& ways) {
    const auto tree = git::make<git::Tree>(git_tree_lookup, repository_, &id);
    git::TreeBuilder changed;
    // The builder is made at the first change, so folders that stay are not written again. It
    // holds a copy of the entries, and the loop below can count through `tree` while names are
    // removed.
    const auto change = [&] {
      if (!changed) changed = git::make<git::TreeBuilder>(git_treebuilder_new, repository_, tree.get());
      return changed.get();
    };
    for (std::size_t i = 0; i < git_tree_entrycount(tree.get()); ++i) {
      const git_tree_entry* entry = git_tree_entry_byindex(tree.get(), i);
      const char* name = git_tree_entry_name(entry);
      const Ways below = next(ways, name);
      // No path leads on from here. The entry stays as it is, and a folder is not even read.
      if (below.empty()) continue;
      if (ends(below)) {
        git::check(git_treebuilder_remove(change(), name));
      } else if (git_tree_entry_type(entry) == GIT_OBJECT_TREE) {
        const auto rest = without(*git_tree_entry_id(entry), below);
        if (!rest)
          git::check(git_treebuilder_remove(change(), name));
        else if (!git_oid_equal(&*rest, git_tree_entry_id(entry)))
          git::check(git_treebuilder_insert(nullptr, change(), name, &*rest, git_tree_entry_filemode(entry)));
      }
    }
    if (!changed) return id;
    if (git_treebuilder_entrycount(changed.get()) == 0) return std::nullopt;
    git_oid written;
    git::check(git_treebuilder_write(&written, changed.get()));
    return written;
  }

  git_repository* const repository_;
  Path all_;
  std::map<std::pair<Ways, git_oid>, std::optional<git_oid>, Order> done_;
};

class Rewriting {
 public:
  Rewriting(git_repository* repository, Pruning& pruning) : repository_(repository), pruning_(pruning) {}

  // All commits that these lead to, but for those that `known` did.
  void run(const std::vector<git_oid>& heads, const std::vector<git_oid>& known) {
    const auto walk = git::make<git::Revwalk>(git_revwalk_new, repository_);
    // Parents must come before their children, for `rewrite` asks for the heirs of the parents.
    // Those of hidden commits must be here from an earlier run.
    git::check(git_revwalk_sorting(walk.get(), GIT_SORT_TOPOLOGICAL | GIT_SORT_REVERSE));
    for (const git_oid& commit : heads) git::check(git_revwalk_push(walk.get(), &commit));
    for (const git_oid& commit : known) git::check(git_revwalk_hide(walk.get(), &commit));
    for (git_oid id; git_revwalk_next(&id, walk.get()) == 0;) heirs_[id] = rewrite(id);
  }
  // The commit in its place; nothing when it and all before it are gone.
  std::optional<git_oid> heir(const git_oid& commit) const {
    // A reference has appeared since the walk, and its commit has no heir. Going on would lose it.
    const auto found = heirs_.find(commit);
    if (found == heirs_.end()) throw WikiError(WikiError::Kind::io, "another git client has just committed");
    return found->second;
  }

 private:
  // A commit keeps its id if its tree and parents do. Take A with a.md, B that adds b.md and C
  // that changes it. Without b.md, A stays, and A also stands in for B and C, whose trees have
  // become the same as A's. Without a.md, A is gone and B becomes a first commit.
  std::optional<git_oid> rewrite(const git_oid& id) {
    const auto commit = git::make<git::Commit>(git_commit_lookup, repository_, &id);
    std::vector<git::Commit> parents;
    bool is_same = true;
    for (unsigned i = 0; i < git_commit_parentcount(commit.get()); ++i) {
      const git_oid& former = *git_commit_parent_id(commit.get(), i);
      const auto now = heir(former);
      is_same &= now && git_oid_equal(&*now, &former);
      if (now) parents.push_back(git::make<git::Commit>(git_commit_lookup, repository_, &*now));
    }
    const git_oid& former_tree = *git_commit_tree_id(commit.get());
    auto tree = pruning_.without(former_tree);
    const bool has_lost = !tree || !git_oid_equal(&*tree, &former_tree);
    if (is_same && !has_lost) return id;
    if (!tree && parents.empty()) return std::nullopt;
    // Its message may tell of what is to be forgotten.
    if (parents.size() == 1 && tree && git_oid_equal(git_commit_tree_id(parents[0].get()), &*tree))
      return *git_commit_id(parents[0].get());
    // Everything is gone from it, but it has parents. It stays as a commit with an empty tree, so
    // that files deleted here do not seem to live on.
    if (!tree) {
      const auto empty = git::make<git::TreeBuilder>(git_treebuilder_new, repository_, nullptr);
      git::check(git_treebuilder_write(&tree.emplace(), empty.get()));
    }
    const auto files = git::make<git::Tree>(git_tree_lookup, repository_, &*tree);
    std::vector<const git_commit*> before;
    for (const git::Commit& parent : parents) before.push_back(parent.get());
    // "memory_write_page: notes/takeover.md"
    std::string message = git_commit_message_raw(commit.get());
    // Our own messages name the page after the colon: the one above becomes "memory_write_page". A
    // message without a colon stays whole, and so do those of other authors.
    if (has_lost && git_commit_author(commit.get())->email == std::string_view(git::email))
      message = message.substr(0, message.find(':'));
    git_oid written;
    git::check(git_commit_create(&written, repository_, nullptr, git_commit_author(commit.get()),
                                 git_commit_committer(commit.get()), git_commit_message_encoding(commit.get()),
                                 message.c_str(), files.get(), before.size(), before.data()));
    return written;
  }

  git_repository* const repository_;
  Pruning& pruning_;
  std::map<git_oid, std::optional<git_oid>, Before> heirs_;
};

struct Tip {
  Reference reference;
  std::optional<git_oid> heir;    // of the commit that it stands for
  std::optional<git_oid> target;  // the same, or a tag with an author and a text that stands between them
};

// Where the reference leads from now on. People may have signed a tag: that is kept where nothing changes.
git_oid target_of(git_repository* repository, const git_reference* reference, const git_oid& commit,
                  const git_oid& heir) {
  const git_oid& target = *git_reference_target(reference);
  // A branch or a light tag leads straight to the commit. Otherwise a tag object stands between:
  // it is kept if the commit is, and else written anew with the same name, tagger and message for
  // the heir.
  if (git_oid_equal(&target, &commit)) return heir;
  if (git_oid_equal(&commit, &heir)) return target;
  const auto tag = git::make<Tag>(git_tag_lookup, repository, &target);
  const auto object = git::make<git::Object>(git_object_lookup, repository, &heir, GIT_OBJECT_COMMIT);
  git_oid written;
  git::check(git_tag_annotation_create(&written, repository, git_tag_name(tag.get()), object.get(),
                                       git_tag_tagger(tag.get()), git_tag_message(tag.get())));
  return written;
}

// Branches and tags, with their commits.
std::vector<std::pair<Reference, git_oid>> references(git_repository* repository) {
  std::vector<std::pair<Reference, git_oid>> all;
  git_strarray names;
  git::check(git_reference_list(&names, repository));
  for (std::size_t i = 0; i < names.count; ++i) {
    git_reference* found = nullptr;
    git_object* commit = nullptr;
    // One that was deleted since the listing is passed over. So are symbolic ones, which follow
    // the reference they name, and those that lead to no commit.
    if (git_reference_lookup(&found, repository, names.strings[i]) != 0) continue;
    Reference reference(found);
    if (git_reference_type(found) != GIT_REFERENCE_DIRECT ||
        git_reference_peel(&commit, found, GIT_OBJECT_COMMIT) != 0)
      continue;
    const git::Object owner(commit);
    all.emplace_back(std::move(reference), *git_object_id(commit));
  }
  git_strarray_dispose(&names);
  return all;
}

std::vector<git_oid> heads(git_repository* repository) {
  std::vector<git_oid> commits;
  for (const auto& [reference, commit] : references(repository)) commits.push_back(commit);
  return commits;
}

std::vector<Tip> tips(git_repository* repository, const Rewriting& rewriting) {
  std::vector<Tip> tips;
  for (auto& [reference, commit] : references(repository)) {
    const auto heir = rewriting.heir(commit);
    const auto target = heir ? std::optional(target_of(repository, reference.get(), commit, *heir)) : std::nullopt;
    tips.push_back({std::move(reference), heir, target});
  }
  return tips;
}

// What is left, in a new pack, whose name is returned: all that the heads lead to, but for what `known` did.
std::string write_pack(git_repository* repository, const Rewriting& rewriting, const std::vector<git_oid>& heads,
                       const std::vector<git_oid>& known, const std::vector<git_oid>& more) {
  const auto pack = git::make<PackBuilder>(git_packbuilder_new, repository);
  const auto walk = git::make<git::Revwalk>(git_revwalk_new, repository);
  for (const git_oid& commit : heads)
    if (const auto heir = rewriting.heir(commit)) git::check(git_revwalk_push(walk.get(), &*heir));
  // What the earlier pack holds is left out. `more` are objects that no walk over commits meets,
  // such as tags and files that are staged.
  for (const git_oid& commit : known)
    if (const auto heir = rewriting.heir(commit)) git::check(git_revwalk_hide(walk.get(), &*heir));
  git::check(git_packbuilder_insert_walk(pack.get(), walk.get()));
  for (const git_oid& object : more) git_packbuilder_insert(pack.get(), &object, nullptr);
  if (git_packbuilder_object_count(pack.get()) == 0) return {};
  // Without a path the pack goes to the repository's own place; its name is known after writing.
  git::check(git_packbuilder_write(pack.get(), nullptr, 0, nullptr, nullptr));
  return fmt::format("pack-{}", git_packbuilder_name(pack.get()));
}

// What is to go may still stand in git's index, after a kill. Returns what people have added there and no commit has yet.
std::vector<git_oid> clean_index(git_repository* repository, const Pruning& pruning, const std::optional<git_oid>& head) {
  // Collected first, for removing an entry moves those behind it.
  std::vector<std::string> gone;
  const auto index = git::make<git::Index>(git_repository_index, repository);
  git::check(git_index_read(index.get(), 0));
  for (std::size_t i = 0; i < git_index_entrycount(index.get()); ++i) {
    const char* const path = git_index_get_byindex(index.get(), i)->path;
    if (pruning.takes(path)) gone.emplace_back(path);
  }
  for (const std::string& path : gone) git::check(git_index_remove_bypath(index.get(), path.c_str()));
  if (!gone.empty()) git::check(git_index_write(index.get()));

  // Without a head the tree is null, and each file in the index counts as added.
  git::Tree latest;
  if (head) {
    const auto commit = git::make<git::Commit>(git_commit_lookup, repository, &*head);
    latest = git::make<git::Tree>(git_commit_tree, commit.get());
  }
  const auto diff = git::make<git::Diff>(git_diff_tree_to_index, repository, latest.get(), index.get(), nullptr);
  std::vector<git_oid> added;
  for (std::size_t i = 0; i < git_diff_num_deltas(diff.get()); ++i)
    if (const git_oid& file = git_diff_get_delta(diff.get(), i)->new_file.id; !git_oid_is_zero(&file))
      added.push_back(file);
  return added;
}

std::set<fs::path> stored_objects(const fs::path& objects) {
  std::set<fs::path> files;
  for (const auto& entry : fs::recursive_directory_iterator(objects))
    if (!entry.is_directory()) files.insert(entry.path());
  return files;
}

}  // namespace

// The order of the members matters: `pruning` needs the open repository, and `rewriting` needs
// both.
struct HistoryForgetting::State {
  State(const fs::path& root, const std::set<std::string>& paths)
      : git_dir(root / ".git"), repository(git::open(root)), pruning(repository.get(), with_former_folders(paths)) {
    write_into_memory(repository.get());
  }

  std::set<std::string> with_former_folders(std::set<std::string> paths) const {
    paths.merge(former_folders(repository.get(), paths));
    return paths;
  }

  const fs::path git_dir;
  const git::Repository repository;
  Pruning pruning;
  Rewriting rewriting{repository.get(), pruning};
  std::vector<git_oid> written{};  // what leads to it is in the pack
  std::string pack{};
};

HistoryForgetting::HistoryForgetting(const fs::path& root, const std::set<std::string>& paths)
    : root_(root), state_(std::make_unique<State>(root, paths)) {}
HistoryForgetting::~HistoryForgetting() = default;

void HistoryForgetting::rewrite() {
  State& state = *state_;
  state.written = heads(state.repository.get());  // others come while this goes on
  state.rewriting.run(state.written, {});
  // No reference leads to this pack yet. If the work ends here, the old history is as it was.
  state.pack = write_pack(state.repository.get(), state.rewriting, state.written, {}, {});
}

void HistoryForgetting::take_place() {
  git::check_is_free(root_);
  State& state = *state_;
  git_repository* const repository = state.repository.get();
  // Another client may have tidied up, and found nobody who needs it.
  const bool is_there = fs::exists(state.git_dir / "objects" / "pack" / (state.pack + ".pack"));
  if (!is_there) state.written.clear();
  const std::vector<git_oid> now = heads(repository);
  state.rewriting.run(now, state.written);
  // Found for all references before the first one moves, so a missing heir throws while the old
  // history is whole.
  const std::vector<Tip> all = tips(repository, state.rewriting);
  const auto head = git::head(repository);
  std::vector<git_oid> more =
      clean_index(repository, state.pruning, head ? state.rewriting.heir(*head) : std::nullopt);
  for (const Tip& tip : all)
    if (tip.target && !git_oid_equal(&*tip.target, &*tip.heir)) more.push_back(*tip.target);
  const std::string rest = write_pack(repository, state.rewriting, now, state.written, more);
  // The new packs must be on the disk before references lead to them and the old objects are
  // removed.
  files::flush_tree(state.git_dir / "objects" / "pack");

  // A reference whose commits are all gone is deleted; one that leads to the right place already
  // is left alone.
  for (const auto& [reference, heir, target] : all) {
    git_reference* moved = nullptr;
    if (!target)
      git::check(git_reference_delete(reference.get()));
    else if (!git_oid_equal(git_reference_target(reference.get()), &*target))
      git::check(git_reference_set_target(&moved, reference.get(), &*target, nullptr));
    git_reference_free(moved);
  }
  // These name commits of the old history, whose objects are removed next.
  for (const char* memory : {"logs", "ORIG_HEAD", "FETCH_HEAD"}) fs::remove_all(state.git_dir / memory);
  // Runs last, since nothing brings the old objects back. A pack and its index share the stem, so
  // both files of each new pack stay; loose files and older packs go.
  for (const fs::path& file : stored_objects(state.git_dir / "objects"))
    if (file.stem() != rest && (!is_there || file.stem() != state.pack)) fs::remove(file);
}

}  // namespace orvane::wiki
