/*
 * Runs work in a forked child and ends that child with SIGKILL, so that none of its destructors,
 * exit handlers or buffer flushes run and its files stay as the kill found them. One function lets
 * the child report its steps through a pipe and kills it by progress and time. The other traces
 * the child with ptrace and picks the exact system call. A child that isn't killed leaves by
 * _exit, so it never returns into the test.
 */
#include "tests/support/KilledProcess.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/ptrace.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

namespace {

bool ChangesFiles(const __ptrace_syscall_info& call) {
    if (call.op != PTRACE_SYSCALL_INFO_ENTRY) return false;
    switch (call.entry.nr) {
        case SYS_write:
        case SYS_writev:
        case SYS_pwrite64:
        case SYS_ftruncate:
        case SYS_unlinkat:
        case SYS_renameat:
        case SYS_renameat2:
#ifdef SYS_unlink  // newer processors have only those above
        case SYS_unlink:
        case SYS_rename:
#endif
            return true;
        case SYS_openat:
            // The third argument of openat holds the flags. Opening for reading or plain writing
            // changes nothing yet and doesn't count, while O_CREAT counts even if the file exists.
            return (call.entry.args[2] & (O_CREAT | O_TRUNC)) != 0;
        default:
            return false;
    }
}

}  // namespace

void RepeatAndKill(int round, const std::function<bool()>& step) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
        while (step()) [[maybe_unused]] const ssize_t told = write(ready[1], "", 1);
        _exit(1);
    }
    // With the parent's copy closed, read returns 0 once the child is gone instead of blocking.
    close(ready[1]);
    char byte;
    // Round 4 waits for 1 + 4 % 3 = 2 steps and then sleeps for 200 microseconds.
    for (int done = 0; done < 1 + round % 3; ++done) EXPECT_EQ(read(ready[0], &byte, 1), 1) << "the step has failed";
    std::this_thread::sleep_for(std::chrono::microseconds(50 * round));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(ready[0]);
}

bool KillBeforeWrite(int number, const std::function<bool()>& work) {
    const pid_t child = fork();
    if (child == 0) {
        if (ptrace(PTRACE_TRACEME, 0, nullptr, nullptr) != 0) _exit(1);
        raise(SIGSTOP);
        _exit(work() ? 0 : 1);
    }
    int status = 0;
    waitpid(child, &status, 0);
    ptrace(PTRACE_SETOPTIONS, child, nullptr, PTRACE_O_TRACESYSGOOD | PTRACE_O_EXITKILL);
    while (WIFSTOPPED(status)) {
        __ptrace_syscall_info call{};
        ptrace(PTRACE_GET_SYSCALL_INFO, child, sizeof call, &call);
        // The child stands at the entry of the call, so the kill comes before the kernel carries
        // it out. With number 2 the first such call leaves 1 and the second is never done.
        if (ChangesFiles(call) && --number == 0) kill(child, SIGKILL);
        // The signal of a crash has to arrive, or the crash would repeat itself for ever.
        const int signal = WSTOPSIG(status);
        const bool isOurs = signal == SIGSTOP || signal == (SIGTRAP | 0x80);
        ptrace(PTRACE_SYSCALL, child, nullptr, isOurs ? 0L : long{signal});
        waitpid(child, &status, 0);
    }
    const bool isKilled = WIFSIGNALED(status) && WTERMSIG(status) == SIGKILL;
    EXPECT_TRUE(isKilled || (WIFEXITED(status) && WEXITSTATUS(status) == 0)) << "the work has failed";
    return isKilled;
}
