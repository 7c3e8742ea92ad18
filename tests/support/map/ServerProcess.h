// The program serve_map, which lies beside that of the tests, in a process of its own.
#pragma once

#include <sys/wait.h>
#include <unistd.h>

#include <array>
#include <filesystem>
#include <string>

class ServerProcess {
public:
    // A word for it, as the program takes them.
    explicit ServerProcess(const char* fault = nullptr) {
        const std::string program = std::filesystem::path(kOwnProgram).replace_filename("serve_map");
        std::array<int, 2> input{}, output{};
        if (pipe(input.data()) != 0 || pipe(output.data()) != 0) std::abort();
        m_child = fork();
        if (m_child == 0) {
            dup2(input[0], STDIN_FILENO);
            dup2(output[1], STDOUT_FILENO);
            for (const int end : {input[0], input[1], output[0], output[1]}) close(end);
            execl(program.c_str(), program.c_str(), fault, nullptr);
            _exit(1);
        }
        close(input[0]);
        close(output[1]);
        m_input = input[1];
        m_output = output[0];
        for (char letter = 0; read(m_output, &letter, 1) == 1 && letter != '\n';) m_address += letter;
    }
    ~ServerProcess() {
        close(m_input);  // which ends it
        waitpid(m_child, nullptr, 0);
        close(m_output);
    }
    ServerProcess(const ServerProcess&) = delete;
    ServerProcess& operator=(const ServerProcess&) = delete;

    const std::string& GetAddress() const { return m_address; }

private:
    // Asked for at the start: in a chroot, a test that has made mounts of its own would hear of a path outside.
    static inline const std::filesystem::path kOwnProgram = std::filesystem::read_symlink("/proc/self/exe");

    pid_t m_child = 0;
    int m_input = -1, m_output = -1;
    std::string m_address;
};
