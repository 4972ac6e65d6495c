#pragma once

#include "core/feedback/progress.h"

// A row in the list of background work. The row disappears when this object is destroyed.
class ListedProgress final : public Progress {
public:
    enum class Pause { Impossible, Possible }; // work on the main thread can't be paused

    ListedProgress(const ProgressLook &look, Pause pause);
    ~ListedProgress() override { remove(); }
    void remove(); // removes the row early; a thread that still reports sees its work as canceled

    bool isCancelled() const override;
    void cancel() override;
    void setDone(quint64 done) override;
    void setTotal(quint64 total) override;
    void setIndeterminate(bool indeterminate) override;
    void setCaption(const QString &caption) override;
    void setPicture(const QImage &picture) override;
    void setPictureData(const QByteArray &data) override;

    // For work whose bar and number count different things, such as bytes and files.
    void hidePictureAndNumber();
    void setBar(quint64 done, quint64 total);
    void setNumber(quint64 number);

    quint32 id() const { return m_id; } // the ID of its row

private:
    void showItemName(const QString &name, Shown shown) override;

    const quint32 m_id;
};
