#include "tests/support/KilledProcess.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <thread>

void RepeatAndKill(int round, const std::function<bool()>& step) {
    int ready[2];
    ASSERT_EQ(pipe(ready), 0);
    const pid_t child = fork();
    ASSERT_GE(child, 0);
    if (child == 0) {
        while (step()) [[maybe_unused]] const ssize_t told = write(ready[1], "", 1);
        _exit(1);
    }
    close(ready[1]);
    char byte;
    for (int done = 0; done < 1 + round % 3; ++done) EXPECT_EQ(read(ready[0], &byte, 1), 1) << "the step has failed";
    std::this_thread::sleep_for(std::chrono::microseconds(50 * round));
    kill(child, SIGKILL);
    waitpid(child, nullptr, 0);
    close(ready[0]);
}
