#pragma once

#include <QObject>
#include <functional>

class QKeyEvent;
class QListWidget;

// The list of suggestions below a text field. None is selected at first, so Return and Tab accept what was
// typed unless people have moved into the list. The field keeps the focus, and unlike a menu, the open list
// takes no keys and clicks from the window behind it.
class SuggestionList : public QObject {
public:
    explicit SuggestionList(QWidget *field);

    std::function<void(const QString &suggestion)> chosen;

    void offer(const QStringList &suggestions); // an empty list closes it
    bool chooseHighlighted(); // false if people haven't moved into the list

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void place();
    bool takeKey(const QKeyEvent &key);

    QWidget *m_field;
    QListWidget *m_list;
};
