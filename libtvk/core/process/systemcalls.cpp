#include "libtvk/core/process/systemcalls.h"

#include <fcntl.h>
#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <cstdint>
#include <iterator>

namespace {

#if defined __x86_64__
const uint32_t nativeCalls = AUDIT_ARCH_X86_64;
#elif defined __aarch64__
const uint32_t nativeCalls = AUDIT_ARCH_AARCH64;
#else
const uint32_t nativeCalls = 0;
#endif

// What the program is told. Many give up when they cannot set the mode or date of an output that they have
// open, which matters to nobody; and for a call that the kernel does not know they have another way.
enum Answer : uint32_t {
    allowed = SECCOMP_RET_ALLOW,
    asIfDone = SECCOMP_RET_ERRNO,
    notPermitted = SECCOMP_RET_ERRNO | EPERM,
    notKnown = SECCOMP_RET_ERRNO | ENOSYS,
};

// The numbers of a system call: the processor's, and that of i386, whose programs run on x86-64 too.
const uint32_t none = UINT32_MAX;

const struct {
    uint32_t number, number32;
    Answer answer;
} refusedCalls[] = {
    {SYS_socket, 359, notPermitted},
    {SYS_socketpair, 360, notPermitted},  // of datagrams: it sends to any address
    {none, 102, notPermitted},            // socketcall
    {425, 425, notKnown},                 // io_uring_setup: it makes sockets

    {SYS_setsid, 66, notPermitted},
    {SYS_setpgid, 57, notPermitted},

    {SYS_rt_sigqueueinfo, 178, notPermitted},
    {SYS_rt_tgsigqueueinfo, 335, notPermitted},
    {424, 424, notKnown},  // pidfd_send_signal
    {434, 434, notKnown},  // pidfd_open
    {438, 438, notKnown},  // pidfd_getfd
    {440, 440, notKnown},  // process_madvise
    {SYS_setpriority, 97, asIfDone},
    {SYS_ioprio_set, 289, asIfDone},
    {SYS_ptrace, 26, notPermitted},
    {SYS_process_vm_readv, 347, notPermitted},
    {SYS_process_vm_writev, 348, notPermitted},
    {SYS_shmat, 397, notPermitted},  // windows share their pictures by it
    {none, 117, notPermitted},       // ipc
    {SYS_add_key, 286, notKnown},
    {SYS_request_key, 287, notKnown},
    {SYS_keyctl, 288, notKnown},

    {SYS_fchmod, 94, asIfDone},
    {SYS_fchmodat, 306, notPermitted},
    {452, 452, notPermitted},  // fchmodat2
    {SYS_fchown, 95, asIfDone},
    {SYS_fchownat, 298, notPermitted},
    {SYS_setxattr, 226, notPermitted},
    {SYS_lsetxattr, 227, notPermitted},
    {SYS_fsetxattr, 228, asIfDone},
    {463, 463, notPermitted},  // setxattrat
    {SYS_removexattr, 235, notPermitted},
    {SYS_lremovexattr, 236, notPermitted},
    {SYS_fremovexattr, 237, asIfDone},
    {466, 466, notPermitted},  // removexattrat
    {SYS_truncate, 92, notPermitted},
    {437, 437, notKnown},  // openat2
#ifdef __x86_64__
    {none, 193, notPermitted},  // truncate64
    {SYS_chmod, 15, notPermitted},
    {SYS_chown, 182, notPermitted},
    {SYS_lchown, 16, notPermitted},
    {SYS_utime, 30, notPermitted},
    {SYS_utimes, 271, notPermitted},
    {SYS_futimesat, 299, notPermitted},
    {none, 198, notPermitted},  // lchown32
    {none, 207, asIfDone},      // fchown32
    {none, 212, notPermitted},  // chown32
#endif
};

const uint32_t all = UINT32_MAX, itself = UINT32_MAX;  // stands for the program's own number
// Before Linux 6.2 Landlock lets programs truncate what they cannot write to. Opening for neither reading nor
// writing has both bits of the mode.
const uint32_t opening = O_TRUNC | O_ACCMODE, emptying = O_TRUNC | O_RDONLY;
const uint32_t ownerByKind = 15;  // F_SETOWN_EX

// The answer depends on whether an argument has one of two values.
const struct {
    uint32_t number, number32;
    size_t argument;
    uint32_t bits, values[2];
    Answer ifEqual, otherwise;
} judgedCalls[] = {
    {SYS_kill, 37, 0, all, {itself, 0}, allowed, notPermitted},
    {SYS_tkill, 238, 0, all, {itself, 0}, allowed, notPermitted},
    {SYS_tgkill, 270, 0, all, {itself, 0}, allowed, notPermitted},
    {SYS_prlimit64, 340, 0, all, {itself, 0}, allowed, notPermitted},
    {SYS_sched_setaffinity, 241, 0, all, {itself, 0}, allowed, asIfDone},
    {SYS_sched_setscheduler, 156, 0, all, {itself, 0}, allowed, asIfDone},
    {SYS_sched_setparam, 154, 0, all, {itself, 0}, allowed, asIfDone},
    {SYS_sched_setattr, 351, 0, all, {itself, 0}, allowed, asIfDone},
    // The owner of a file gets any signal that is chosen for it, even one that kills.
    {SYS_fcntl, 221, 1, all, {F_SETOWN, ownerByKind}, notPermitted, allowed},
    {SYS_prctl, 172, 0, all, {PR_SET_PDEATHSIG, PR_SET_PDEATHSIG}, notPermitted, allowed},
    {SYS_openat, 295, 2, opening, {emptying, opening}, notPermitted, allowed},
    {SYS_utimensat, 320, 1, all, {0, 0}, asIfDone, notPermitted},  // without a path, for an open file
#ifdef __x86_64__
    {none, 55, 1, all, {F_SETOWN, ownerByKind}, notPermitted, allowed},  // fcntl
    {SYS_open, 5, 1, opening, {emptying, opening}, notPermitted, allowed},
    {none, 412, 1, all, {0, 0}, asIfDone, notPermitted},  // utimensat_time64
#endif
};

class Filter {
public:
    // The rules for the calls of one architecture. The others jump over them.
    void add(uint32_t architecture, bool is32)
    {
        load(offsetof(seccomp_data, arch));
        step(BPF_JMP | BPF_JEQ, architecture, 1, 0);
        const int jump = m_size;
        step(BPF_JMP | BPF_JA, 0);

        load(offsetof(seccomp_data, nr));
        const uint32_t firstOfX32 = 0x40000000;
        step(BPF_JMP | BPF_JGE, firstOfX32, 0, 1);
        answer(notKnown);
        for (const auto& call : refusedCalls) {
            step(BPF_JMP | BPF_JEQ, is32 ? call.number32 : call.number, 0, 1);
            answer(call.answer);
        }
        for (const auto& call : judgedCalls) {
            step(BPF_JMP | BPF_JEQ, is32 ? call.number32 : call.number, 0, 6);
            load(offsetof(seccomp_data, args) + call.argument * sizeof(uint64_t));
            step(BPF_ALU | BPF_AND, call.bits);
            step(BPF_JMP | BPF_JEQ, call.values[0] == itself ? uint32_t(getpid()) : call.values[0], 1, 0);
            step(BPF_JMP | BPF_JEQ, call.values[1], 0, 1);
            answer(call.ifEqual);
            answer(call.otherwise);
        }
        answer(allowed);
        m_steps[jump].k = uint32_t(m_size - jump - 1);
    }
    void answer(Answer answer) { step(BPF_RET, answer); }

    bool enter()
    {
        const sock_fprog program = {m_size, m_steps};
        return !prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program);
    }

private:
    void step(int code, uint32_t value, int ifTrue = 0, int ifFalse = 0)
    {
        m_steps[m_size++] = {uint16_t(code | BPF_K), uint8_t(ifTrue), uint8_t(ifFalse), value};
    }
    void load(size_t place) { step(BPF_LD | BPF_W | BPF_ABS, uint32_t(place)); }

    // For two architectures.
    sock_filter m_steps[2 * (8 + 2 * std::size(refusedCalls) + 7 * std::size(judgedCalls))];
    uint16_t m_size = 0;
};

}  // namespace

bool tvkRefuseSystemCalls()
{
    if (!nativeCalls || prctl(PR_GET_SECCOMP) < 0)
        return true;
    Filter filter;
    filter.add(nativeCalls, false);
    if (nativeCalls == AUDIT_ARCH_X86_64)
        filter.add(AUDIT_ARCH_I386, true);
    filter.answer(notKnown);
    return !prctl(PR_SET_NO_NEW_PRIVS, 1, 0, 0, 0) && filter.enter();
}
