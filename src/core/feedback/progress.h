#pragma once

#include "core/text/common.texts.h"

#include <atomic>

class QImage;

// What people see when long work begins.
struct ProgressLook {
    QString title;
    TextID caption = {}; // what is being done
    quint64 total = 0; // 0: unknown
    TextID stopButton = Text::Stop; // none: the work can't be stopped
};

// Long work reports its progress here and asks whether it was canceled. Write the work with a `Progress &`
// parameter. The caller decides who sees it by passing a PanelProgress, a ListedProgress or an
// UnseenProgress. Any thread can report.
class Progress {
public:
    enum class Shown { WhenThereIsTime, AtOnce }; // names can change too quickly to be read

    Progress() = default;
    Progress(const Progress &) = delete;
    virtual ~Progress() = default;

    virtual bool isCancelled() const = 0; // ask between steps
    virtual void cancel() = 0; // same as pressing the Stop button

    // On the main thread, this handles pending events, so that people can stop the work. On other threads, it
    // waits while the work is paused.
    virtual void setDone(quint64) { }
    virtual void setTotal(quint64) { }
    virtual void setIndeterminate(bool) { } // the bar only shows that work is going on
    virtual void setCaption(const QString &) { }
    void setItemName(const QString &name, Shown shown = Shown::WhenThereIsTime) { showItemName(name, shown); }
    virtual void setPicture(const QImage &) { }
    virtual void setPictureData(const QByteArray &) { } // encoded, such as JPEG data

private:
    virtual void showItemName(const QString &, Shown) { }
};

// For scripts and tests, and for work that must not take the keyboard focus.
class UnseenProgress : public Progress {
public:
    bool isCancelled() const override { return m_isCancelled; }
    void cancel() override { m_isCancelled = true; }

private:
    std::atomic<bool> m_isCancelled = false;
};
