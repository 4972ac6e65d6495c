#pragma once

#include "core/feedback/progress.h"

#include <QObject>
#include <mutex>
#include <optional>

// Work that people wait for, behind the one panel. One that begins inside another leaves title, bar and
// caption to the outer one, only names its items, and shares the Stop: once pressed, it holds for all of
// them. Made and ended on the main thread.
class PanelProgress final : public Progress {
public:
    static constexpr double usualDelay = 0.5; // seconds; quick work ends before a panel has opened

    explicit PanelProgress(const ProgressLook &look, double secondsUntilOpen = usualDelay);
    ~PanelProgress() override;
    void openNow(); // main thread

    bool isCancelled() const override;
    void cancel() override;
    void setDone(quint64 done) override;
    void setPartOfNext(double part); // 0 to 1, while one item takes long; only the bar shows it
    void setTotal(quint64 total) override;
    void setIndeterminate(bool indeterminate) override;
    void setCaption(const QString &caption) override;

private:
    struct News {
        std::optional<quint64> done, total;
        std::optional<double> partOfNext;
        std::optional<bool> isIndeterminate;
        std::optional<QString> caption, itemName;
    };

    void showItemName(const QString &name, Shown shown) override;
    template <typename T>
    void report(std::optional<T> News::*what, const T &value);
    void showNews();

    const bool m_isOutermost;
    std::mutex m_mutex;
    News m_news; // of other threads, until the main thread comes by
    QObject m_context;
};
