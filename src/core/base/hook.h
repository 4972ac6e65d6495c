#pragma once

#include <memory>
#include <mutex>
#include <vector>

// A hook is how a floor asks those above it. It is a small abstract class for one subject, owned by the floor
// that asks, whose functions give the honest answers of a program in which nobody knows better:
//
//     class Sounds : public Hook<Sounds> { public: virtual void playShortSound() {} ... };
//     ask<Sounds>()->playShortSound();     // below
//     Installed<DesktopSounds> m_sounds;   // above, for a subclass of Sounds
template <typename Asked>
class Hook {
public:
    using Subject = Asked;

    Hook(const Hook &) = delete;
    virtual ~Hook() = default;

protected:
    Hook() = default;
};

// Who answers for a subject, the newest last. For ask() and Installed alone.
template <typename Subject>
class Answerers {
public:
    static Answerers &all()
    {
        static auto *answerers = new Answerers; // threads may still ask while the program ends
        return *answerers;
    }
    std::shared_ptr<Subject> newest() const
    {
        const std::lock_guard lock(m_mutex);
        return m_list.back();
    }
    void add(std::shared_ptr<Subject> answerer)
    {
        const std::lock_guard lock(m_mutex);
        m_list.push_back(std::move(answerer));
    }
    void remove(const std::shared_ptr<Subject> &answerer)
    {
        const std::lock_guard lock(m_mutex);
        std::erase(m_list, answerer);
    }

private:
    struct Nobody : Subject { };

    mutable std::mutex m_mutex; // never held while somebody answers
    std::vector<std::shared_ptr<Subject>> m_list = {std::make_shared<Nobody>()};
};

// Never null. Any thread; the subject says on which its functions may be called.
template <typename Subject>
std::shared_ptr<Subject> ask()
{
    return Answerers<Subject>::all().newest();
}

// Makes an Answerer, a subclass of a hook, and lets it answer while this lives and no newer one does. Scopes
// may end in any order. An answerer that is just being asked lives until it has answered.
template <typename Answerer>
class Installed {
public:
    template <typename... Arguments>
    Installed(Arguments &&...arguments)
        : m_answerer(std::make_shared<Answerer>(std::forward<Arguments>(arguments)...))
    {
        Answerers<typename Answerer::Subject>::all().add(m_answerer);
    }
    Installed(const Installed &) = delete;
    ~Installed() { Answerers<typename Answerer::Subject>::all().remove(m_answerer); }

    Answerer *operator->() const { return m_answerer.get(); }

private:
    const std::shared_ptr<Answerer> m_answerer;
};
