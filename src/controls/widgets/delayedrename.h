#pragma once

#include <QObject>
#include <functional>
#include <memory>

class QWidget;

// Lets people rename an item by clicking it again after they have selected it. If the program selected the
// item, or something else had the focus meanwhile, the first click only selects. Otherwise the next key, such
// as one that sets a rating, would replace the name. Every view with names that people can edit uses one of
// these.
//
// Renaming starts only after the time for a double-click has passed. Anything else that people do until then
// cancels it: another click, a key or a command, in any window.
class DelayedRename : public QObject {
public:
    explicit DelayedRename(QWidget *view);

    void selectedByPeople(); // call this after each click or key that selects
    void selectionChanged(); // call this for all changes, before the function above
    void start(std::function<void()> rename); // call this when people click the only selected item
    void cancel();

protected:
    bool eventFilter(QObject *watched, QEvent *event) override; // while waiting, of the whole application

private:
    bool m_isSelectedByPeople = false; // since the view got the focus
    std::unique_ptr<QObject> m_waiting;
};
