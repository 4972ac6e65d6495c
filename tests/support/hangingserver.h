#pragma once

#include "platform/filelayer.h"

#include <chrono>
#include <list>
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
