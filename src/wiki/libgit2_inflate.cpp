// The library waits for ever for the rest of an object that a power cut or a full disk has cut
// short: it asks for more of the text, gets nothing, and asks again. These functions stand before
// its own ones (the linker's --wrap) and let nobody ask in vain twice. The object is a broken one
// then, and whoever wanted it hears so.
#include <cstddef>
#include <git2.h>

extern "C" {

int __real_git_zstream_get_output_chunk(void* out, std::size_t* size, void* stream);

int __wrap_git_zstream_get_output_chunk(void* out, std::size_t* size, void* stream) {
  constexpr int enough = 100;  // an honest stream may have nothing to say once or twice
  thread_local const void* latest = nullptr;
  thread_local int times_in_vain = 0;
  const int result = __real_git_zstream_get_output_chunk(out, size, stream);
  times_in_vain = result == 0 && *size == 0 ? (latest == stream ? times_in_vain + 1 : 1) : 0;
  latest = stream;
  if (times_in_vain < enough) return result;
  times_in_vain = 0;
  git_error_set_str(GIT_ERROR_ZLIB, "an object of the history is cut short");
  return -1;
}

int __wrap_git_zstream_get_output(void* out, std::size_t* size, void* stream) {
  std::size_t done = 0;
  while (done < *size) {
    std::size_t written = *size - done;
    if (__real_git_zstream_get_output_chunk(static_cast<char*>(out) + done, &written, stream) < 0)
      return -1;
    if (written == 0) break;
    done += written;
  }
  *size = done;
  return 0;
}

}  // extern "C"
