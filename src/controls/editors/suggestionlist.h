#pragma once

#include <QObject>
#include <functional>

class QCompleter;
class QMouseEvent;
class QStringListModel;
class QWidget;

// The list of suggestions below a text field. None is selected at first, so Return and Tab accept what was
// typed unless people have moved into the list.
class SuggestionList : public QObject {
public:
    explicit SuggestionList(QWidget *field);

    std::function<void(const QString &suggestion)> chosen;

    void offer(const QStringList &suggestions); // an empty list closes it

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void choose(const QString &suggestion);
    bool passOn(const QMouseEvent &click);

    QWidget *m_field;
    QStringListModel *m_suggested;
    QCompleter *m_list;
};
