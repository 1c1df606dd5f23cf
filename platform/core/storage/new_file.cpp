#include "platform/core/storage/new_file.h"

#include <cerrno>
#include <fcntl.h>
#include <stdexcept>
#include <string>
#include <sys/file.h>
#include <sys/stat.h>
#include <system_error>
#include <unistd.h>
#include <utility>

namespace qor_ns::SCL {

namespace {

void Require(bool success)
{
    if (!success)
        throw std::system_error(errno, std::generic_category(), "can't be written");
}

// The new file can be read by everybody who could read the old one, and by nobody else. Where this fails, only its
// owner can read it.
void TakeOverRights(int file, const struct stat& old)
{
    mode_t mode = old.st_mode & 0777;
    if (::fchown(file, uid_t(-1), old.st_gid) != 0)
        mode &= ~S_IRWXG | (mode & S_IRWXO) << 3; // the members of another group were "others" before
    // Only a privileged caller can give a file away.
    [[maybe_unused]] const bool keptAll = ::fchmod(file, mode) == 0 && ::fchown(file, old.st_uid, gid_t(-1)) == 0;
}

// Another process may have removed the file, and made a new one.
bool IsAt(const char* path, int file)
{
    struct stat opened = {}, present = {};
    return ::fstat(file, &opened) == 0 && ::lstat(path, &present) == 0 && opened.st_dev == present.st_dev &&
           opened.st_ino == present.st_ino;
}

// An unfinished file is locked as long as its process writes it. One without a lock was left by a process that was
// killed.
void RemoveLeft(const char* path)
{
    const int file = ::open(path, O_WRONLY | O_NOFOLLOW | O_NONBLOCK | O_CLOEXEC);
    if (file < 0)
        return;
    if (::flock(file, LOCK_EX | LOCK_NB) == 0 && IsAt(path, file))
        ::unlink(path);
    ::close(file);
}

} // namespace

NewFile::NewFile(const std::filesystem::path& path) : m_path(path)
{
    struct stat old = {};
    const bool replaces = ::stat(path.c_str(), &old) == 0;
    if (replaces && !S_ISREG(old.st_mode))
        throw std::runtime_error("isn't an ordinary file");
    // Renaming asks only for the right to write to the folder.
    Require(!replaces || ::faccessat(AT_FDCWD, path.c_str(), W_OK, AT_EACCESS) == 0);
    for (int number = 1; m_file < 0; ++number) {
        m_unfinished = path;
        m_unfinished += ".unfinished" + std::to_string(number);
        RemoveLeft(m_unfinished.c_str());
        m_file = ::open(m_unfinished.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, replaces ? 0600 : 0666);
        Require(m_file >= 0 || errno == EEXIST);
        // Until it is locked, another process may take it for one that was left. Not every file system has locks.
        const bool isTaken = m_file >= 0 && ::flock(m_file, LOCK_EX | LOCK_NB) != 0 && errno == EWOULDBLOCK;
        if (m_file >= 0 && (isTaken || !IsAt(m_unfinished.c_str(), m_file)))
            ::close(std::exchange(m_file, -1));
    }
    if (replaces)
        TakeOverRights(m_file, old);
}

NewFile::~NewFile()
{
    if (m_file >= 0)
        ::close(m_file);
    if (!m_unfinished.empty())
        ::unlink(m_unfinished.c_str());
}

void NewFile::Write(std::string_view text)
{
    while (!text.empty()) {
        const ssize_t written = ::write(m_file, text.data(), text.size());
        Require(written >= 0 || errno == EINTR);
        text.remove_prefix(written > 0 ? std::size_t(written) : 0);
    }
}

void NewFile::ReplaceOld()
{
    Require(::fsync(m_file) == 0);
    Require(::rename(m_unfinished.c_str(), m_path.c_str()) == 0); // still locked
    m_unfinished.clear();
    // The new file is in its place, but a power failure could still bring the old one back.
    const int folder = ::open(m_path.parent_path().c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC);
    if (folder < 0)
        return;
    ::fsync(folder);
    ::close(folder);
}

} // namespace qor_ns::SCL
