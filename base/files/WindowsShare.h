#pragma once
#include <filesystem>

// A folder on a Windows or Samba server, mounted by mount.cifs, is not like any other:
// - Whoever locks a file whole keeps everybody else from reading it. So locks lie on a byte far
//   behind the end.
// - A file that a program of this computer has open can't be replaced by a rename: the attempt
//   deletes it as soon as that program lets go of it.
bool IsOnWindowsShare(const std::filesystem::path& file); // which may be missing
// Asks the server, whose folders are remembered for a second. True, too, when it doesn't answer.
bool IsThere(const std::filesystem::path& file);

// Locks an open file for as long as its handle lives. False says why in errno. On a share a handle
// that can only read locks the file whole.
bool LockHandle(int handle, bool onShare);
bool IsHeldByOthers(int reason); // what errno said of a lock

// Lets one of all programs of this computer in to a file's lock, for as long as the handle lives;
// the others get -1. Those that have the same file open may share one handle on its server, and
// whoever closes it there lets go of the other's lock.
int EnterAlone(const std::filesystem::path& file);

// Renames a file that nobody else uses to the name of another, which may be open anywhere. Returns
// false, with the reason in errno, when it could not. On a share an open file first steps aside,
// under the renamed file's name with "~", where it goes once it is closed.
bool PutInPlace(const std::filesystem::path& file, const std::filesystem::path& target);
