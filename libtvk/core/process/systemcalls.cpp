#include "libtvk/core/process/systemcalls.h"

#include <linux/audit.h>
#include <linux/filter.h>
#include <linux/seccomp.h>
#include <sys/prctl.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cerrno>
#include <cstddef>
#include <cstdint>

namespace {

#if defined __x86_64__
const uint32_t nativeCalls = AUDIT_ARCH_X86_64;
#elif defined __aarch64__
const uint32_t nativeCalls = AUDIT_ARCH_AARCH64;
#else
const uint32_t nativeCalls = 0;
#endif

// What the program is told. Many give up when they cannot set the mode or date of their own output, which
// matters to nobody; and for a call that the kernel does not know they have another way.
enum Answer : uint32_t { asIfDone = 0, notPermitted = EPERM, notKnown = ENOSYS };

const uint32_t none = UINT32_MAX;

const struct {
    uint32_t number, number32;  // of the processor, and of i386, whose programs run on x86-64 too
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
    {SYS_ptrace, 26, notPermitted},
    {SYS_process_vm_readv, 347, notPermitted},
    {SYS_process_vm_writev, 348, notPermitted},
    {SYS_shmat, 397, notPermitted},  // windows share their pictures by it
    {none, 117, notPermitted},       // ipc
    {SYS_add_key, 286, notKnown},
    {SYS_request_key, 287, notKnown},
    {SYS_keyctl, 288, notKnown},

    {SYS_fchmod, 94, asIfDone},
    {SYS_fchmodat, 306, asIfDone},
    {452, 452, asIfDone},  // fchmodat2
    {SYS_fchown, 95, asIfDone},
    {SYS_fchownat, 298, asIfDone},
    {SYS_setxattr, 226, asIfDone},
    {SYS_lsetxattr, 227, asIfDone},
    {SYS_fsetxattr, 228, asIfDone},
    {463, 463, asIfDone},  // setxattrat
    {SYS_removexattr, 235, asIfDone},
    {SYS_lremovexattr, 236, asIfDone},
    {SYS_fremovexattr, 237, asIfDone},
    {466, 466, asIfDone},  // removexattrat
    {SYS_utimensat, 320, asIfDone},
#ifdef __x86_64__
    {SYS_chmod, 15, asIfDone},
    {SYS_chown, 182, asIfDone},
    {SYS_lchown, 16, asIfDone},
    {SYS_utime, 30, asIfDone},
    {SYS_utimes, 271, asIfDone},
    {SYS_futimesat, 299, asIfDone},
    {none, 198, asIfDone},  // lchown32
    {none, 207, asIfDone},  // fchown32
    {none, 212, asIfDone},  // chown32
    {none, 412, asIfDone},  // utimensat_time64
#endif
};

// Allowed when their first argument is the program itself, or 0, which is it or its group.
const struct {
    uint32_t number, number32;
} callsOnItself[] = {{SYS_kill, 37}, {SYS_tkill, 238}, {SYS_tgkill, 270}, {SYS_prlimit64, 340}};

const struct {
    uint32_t number, number32;
} optionCall = {SYS_prctl, 172};

class Filter {
public:
    // The rules for the calls of one architecture. The others jump over them.
    void add(uint32_t architecture, bool is32)
    {
        load(offsetof(seccomp_data, arch));
        step(BPF_JMP | BPF_JEQ | BPF_K, architecture, 1, 0);
        const int jump = m_size;
        step(BPF_JMP | BPF_JA, 0);

        load(offsetof(seccomp_data, nr));
        const uint32_t firstOfX32 = 0x40000000;
        step(BPF_JMP | BPF_JGE | BPF_K, firstOfX32, 0, 1);
        answer(notKnown);
        for (const auto& call : refusedCalls) {
            step(BPF_JMP | BPF_JEQ | BPF_K, is32 ? call.number32 : call.number, 0, 1);
            answer(call.answer);
        }
        for (const auto& call : callsOnItself) {
            step(BPF_JMP | BPF_JEQ | BPF_K, is32 ? call.number32 : call.number, 0, 5);
            load(offsetof(seccomp_data, args));
            step(BPF_JMP | BPF_JEQ | BPF_K, 0, 1, 0);
            step(BPF_JMP | BPF_JEQ | BPF_K, uint32_t(getpid()), 0, 1);
            allow();
            answer(notPermitted);
        }
        step(BPF_JMP | BPF_JEQ | BPF_K, is32 ? optionCall.number32 : optionCall.number, 0, 3);
        load(offsetof(seccomp_data, args));
        step(BPF_JMP | BPF_JEQ | BPF_K, PR_SET_PDEATHSIG, 0, 1);
        answer(notPermitted);
        allow();
        m_steps[jump].k = uint32_t(m_size - jump - 1);
    }
    void answer(Answer answer) { step(BPF_RET | BPF_K, SECCOMP_RET_ERRNO | answer); }

    bool enter()
    {
        const sock_fprog program = {m_size, m_steps};
        return !prctl(PR_SET_SECCOMP, SECCOMP_MODE_FILTER, &program);
    }

private:
    void step(int code, uint32_t value, int ifTrue = 0, int ifFalse = 0)
    {
        m_steps[m_size++] = {uint16_t(code), uint8_t(ifTrue), uint8_t(ifFalse), value};
    }
    void load(size_t place) { step(BPF_LD | BPF_W | BPF_ABS, uint32_t(place)); }
    void allow() { step(BPF_RET | BPF_K, SECCOMP_RET_ALLOW); }

    sock_filter m_steps[300];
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
