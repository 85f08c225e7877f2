// A file that comes piece by piece, from far away. It lies beside its place until it is whole, and
// goes unless it gets there. What a killed program has left of it is written anew.
#pragma once

#include <cstdint>
#include <filesystem>
#include <fstream>
#include <string_view>

namespace orvane::files {

class UnfinishedFile {
 public:
  // Private, from the first byte on. By default it is called like its place, with ".part" behind.
  explicit UnfinishedFile(std::filesystem::path place, std::filesystem::path beside = {});
  ~UnfinishedFile();
  UnfinishedFile(const UnfinishedFile&) = delete;
  UnfinishedFile& operator=(const UnfinishedFile&) = delete;

  // Each throws std::system_error where the disk is full.
  void write(std::string_view piece);
  void close();
  // What was there is replaced. On the disk when this returns.
  void put_in_place();

  const std::filesystem::path& path() const { return path_; }
  std::uint64_t size() const { return size_; }

 private:
  void check() const;

  const std::filesystem::path place_;
  const std::filesystem::path path_;
  std::ofstream file_;
  std::uint64_t size_ = 0;
};

}  // namespace orvane::files
