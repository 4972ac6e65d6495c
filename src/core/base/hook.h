#pragma once

#include <memory>
#include <mutex>
#include <vector>

// A hook lets a lower floor call a higher one. It is a small abstract class for one subject, owned by the
// floor that asks. Its default functions give honest answers for a program in which nothing is installed:
//
//     class Sounds : public Hook<Sounds> { public: virtual void playShortSound() {} ... };
//     ask<Sounds>()->playShortSound();     // on the lower floor
//     Installed<DesktopSounds> m_sounds;   // on the higher floor; a subclass of Sounds
template <typename Asked>
class Hook {
public:
    using Subject = Asked;

    Hook(const Hook &) = delete;
    virtual ~Hook() = default;

protected:
    Hook() = default;
};

// The installed answerers of a subject, newest last. Used only by ask() and Installed.
template <typename Subject>
class Answerers {
public:
    static Answerers &all()
    {
        static auto *answerers = new Answerers; // never freed: threads may ask during exit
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

    mutable std::mutex m_mutex; // never held during a call of an answerer
    std::vector<std::shared_ptr<Subject>> m_list = {std::make_shared<Nobody>()};
};

// Never null. Any thread can ask, but each subject says on which threads its functions may be called.
template <typename Subject>
std::shared_ptr<Subject> ask()
{
    return Answerers<Subject>::all().newest();
}

// Creates an Answerer, a subclass of a hook. It answers until this object is destroyed or a newer one is
// installed. These objects can be destroyed in any order. An answerer that is being called lives until the
// call returns.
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
