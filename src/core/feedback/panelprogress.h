#pragma once

#include "core/feedback/progress.h"

#include <QObject>
#include <functional>
#include <mutex>
#include <optional>

// Work that people wait for, with the progress panel. If one is created inside another, the outer one keeps
// its title, bar and caption, and the inner one only shows the names of its items. Stop cancels both. Create
// and destroy these on the main thread.
class PanelProgress final : public Progress {
public:
    static constexpr double usualDelay = 0.5; // in seconds; quick work shows no panel

    explicit PanelProgress(const ProgressLook &look, double secondsUntilOpen = usualDelay);
    ~PanelProgress() override;
    void openNow(); // main thread
    // For setDone() on the main thread; see JobWaiting. With `givesItBack`, keys and clicks also wait while
    // the panel is open, and clicks reach what was under the pointer. Otherwise the panel drops them.
    void holdInput(bool givesItBack);

    bool isCancelled() const override;
    void cancel() override;
    void setDone(quint64 done) override;
    void setPartOfNext(double part); // 0 to 1, for an item that takes long; moves only the bar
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
    bool m_holdsInput = false;
    std::mutex m_mutex;
    News m_news; // reported by other threads, shown by the main thread soon after
    QObject m_context;
};

// For work that usually ends in a moment, while the program just waits. If it takes longer, such as with
// gigabytes of thumbnails, a panel without a Stop button opens and windows are redrawn. People can't do
// anything else meanwhile, but other threads can still change things through RunLoop::onMain(). Main thread.
[[nodiscard]] int runBehindPanel(TextID what, const std::function<int()> &work);
