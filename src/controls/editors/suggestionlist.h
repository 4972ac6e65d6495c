#pragma once

#include <QObject>
#include <functional>

class QCompleter;
class QStringListModel;
class QWidget;

// The list below a field in which people type. Nothing is chosen beforehand, so Return and Tab take what was
// typed unless people went into the list.
class SuggestionList : public QObject {
public:
    explicit SuggestionList(QWidget *field);

    std::function<void(const QString &suggestion)> chosen;

    void offer(const QStringList &suggestions); // none closes it

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void choose(const QString &suggestion);

    QWidget *m_field;
    QStringListModel *m_suggested;
    QCompleter *m_list;
};
