// What the kernel refuses to external programs beside the user's files (seccomp): whatever reaches other
// processes and their sockets, changes files without writing to them, or would let the program outlive its
// run.
#pragma once

// Called in the child process; irreversible, and valid for all that it starts. Makes only system calls. A
// kernel or processor without such a filter does not count as a failure.
bool tvkRefuseSystemCalls();
