#include "support/storage/FullDisk.h"

#include <sqlite3.h>

#include <cerrno>
#include <sys/types.h>

namespace {

template<class... Offset>
ssize_t refuseToWrite(int, const void*, size_t, Offset...)
{
    errno = ENOSPC;
    return -1;
}

template<class Function>
void replaceSystemCall(const char* name, Function* function)
{
    sqlite3_vfs* vfs = sqlite3_vfs_find(nullptr);
    vfs->xSetSystemCall(vfs, name, reinterpret_cast<sqlite3_syscall_ptr>(function));
}

} // namespace

// Which of the three SQLite uses depends on how it was built.
FullDisk::FullDisk()
{
    replaceSystemCall<ssize_t(int, const void*, size_t)>("write", refuseToWrite);
    replaceSystemCall<ssize_t(int, const void*, size_t, off_t)>("pwrite", refuseToWrite);
    replaceSystemCall<ssize_t(int, const void*, size_t, off64_t)>("pwrite64", refuseToWrite);
}

FullDisk::~FullDisk()
{
    replaceSystemCall<void()>(nullptr, nullptr); // puts all of them back
}
