#pragma once

#include "platform/files/filelayer.h"

#include <chrono>
#include <list>
#include <optional>
#include <semaphore>
#include <thread>

// While this exists, no server answers, and all threads wait that look at a file. Only the test's own thread
// gets an answer, as if it were cached.
class HangingServer {
public:
    HangingServer()
        : m_layer(newLayer())
    {
        platform::setFileLayer(&m_layer);
    }
    ~HangingServer()
    {
        answerAgain();
        platform::setFileLayer(nullptr);
    }
    HangingServer(const HangingServer &) = delete;

    void answerAgain() { m_layer.answers.release(1000); }
    void answerAfter(std::chrono::milliseconds time)
    {
        std::thread([&layer = m_layer, time] {
            std::this_thread::sleep_for(time);
            layer.answers.release(1000);
        }).detach();
    }

private:
    struct Layer : platform::FileLayer {
        int look(int folder, const char *path, int flags, unsigned wanted, struct statx *found) override
        {
            if (std::this_thread::get_id() != own)
                answers.acquire();
            return FileLayer::look(folder, path, flags, wanted, found);
        }
        const std::thread::id own = std::this_thread::get_id();
        std::counting_semaphore<> answers{0};
    };

    // Never deleted, because abandoned threads may still be in it.
    static Layer &newLayer()
    {
        static auto *const layers = new std::list<Layer>;
        return layers->emplace_back();
    }

    Layer &m_layer;
};

// A server that begins to hang when the test's thread has opened or renamed a file.
class ServerThatBeginsToHang : private platform::FileLayer {
public:
    enum class After { Opening, Renaming };
    explicit ServerThatBeginsToHang(After after)
        : m_after(after)
    {
        platform::setFileLayer(this);
    }
    ~ServerThatBeginsToHang() { platform::setFileLayer(nullptr); }

private:
    int open(const char *path, int flags, mode_t mode) override
    {
        return passOn(FileLayer::open(path, flags, mode), After::Opening);
    }
    int rename(const char *from, const char *to, unsigned flags) override
    {
        return passOn(FileLayer::rename(from, to, flags), After::Renaming);
    }
    int passOn(int result, After call)
    {
        constexpr auto longestTrust = std::chrono::milliseconds(60); // in the server's last answer
        if (result >= 0 && call == m_after) {
            m_hanging.emplace();
            std::this_thread::sleep_for(longestTrust);
        }
        return result;
    }

    const After m_after;
    std::optional<HangingServer> m_hanging;
};
