#include "wiki/object_pack.h"

#include <git2/sys/mempack.h>
#include <git2/sys/odb_backend.h>

namespace orvane::wiki {
namespace {

constexpr std::size_t enough_for_a_pack = 64 << 20;

}  // namespace

ObjectPack::ObjectPack(git_repository* repository)
    : repository_(repository), builder_(git::make<Builder>(git_packbuilder_new, repository)) {
  constexpr int before_all_others = 999;
  git::check(git_mempack_new(&memory_));
  git_odb* storage = nullptr;
  git::check(git_repository_odb(&storage, repository));
  const int result = git_odb_add_backend(storage, memory_, before_all_others);
  git_odb_free(storage);
  git::check(result);
}

void ObjectPack::add(const git_oid& id, const std::string& name, std::size_t size) {
  if (!memory_->exists(memory_, &id)) return;  // the storage had it already
  git::check(git_packbuilder_insert(builder_.get(), &id, name.c_str()));
  gathered_ += size;
  if (gathered_ >= enough_for_a_pack) write();
}

void ObjectPack::write() {
  if (git_packbuilder_object_count(builder_.get()) == 0) return;
  git::check(git_packbuilder_write(builder_.get(), nullptr, 0, nullptr, nullptr));
  builder_ = git::make<Builder>(git_packbuilder_new, repository_);
  git_mempack_reset(memory_);
  gathered_ = 0;
}

}  // namespace orvane::wiki
