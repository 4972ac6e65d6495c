#pragma once

#include "core/text/common.texts.h"

#include <atomic>

class QImage;

// What people read of long work when it begins.
struct ProgressLook {
    QString title;
    TextID caption = {}; // what is being done
    quint64 total = 0; // 0: unknown
    TextID stopButton = Text::Stop; // none: the work cannot be stopped
};

// Where long work tells how far it is, and hears that it is to stop. The work takes a `Progress &`, and its
// caller chooses who sees it: PanelProgress, ListedProgress or UnseenProgress. Any thread may report.
class Progress {
public:
    enum class Shown { WhenThereIsTime, AtOnce }; // names can follow each other too quickly to be read

    Progress() = default;
    Progress(const Progress &) = delete;
    virtual ~Progress() = default;

    virtual bool isCancelled() const = 0; // ask between steps
    virtual void cancel() = 0; // as the button does

    // On the main thread it handles pending events, so that people can stop the work. On any other it waits
    // while they have paused it.
    virtual void setDone(quint64) { }
    virtual void setTotal(quint64) { }
    virtual void setIndeterminate(bool) { } // the bar only tells that the work goes on
    virtual void setCaption(const QString &) { }
    void setItemName(const QString &name, Shown shown = Shown::WhenThereIsTime) { showItemName(name, shown); }
    virtual void setPicture(const QImage &) { }
    virtual void setPictureData(const QByteArray &) { } // encoded

private:
    virtual void showItemName(const QString &, Shown) { }
};

// For scripts and tests, and for work that must not take the keys away.
class UnseenProgress : public Progress {
public:
    bool isCancelled() const override { return m_isCancelled; }
    void cancel() override { m_isCancelled = true; }

private:
    std::atomic<bool> m_isCancelled = false;
};
