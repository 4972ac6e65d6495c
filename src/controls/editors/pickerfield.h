#pragma once

#include <QLineEdit>
#include <functional>

class QCompleter;
class QStringListModel;

// A line that suggests keywords, people or places while people type. Nothing is chosen beforehand, so Return
// takes what was typed unless they went into the list.
class KVItemPickerTextField : public QLineEdit {
public:
    using Suggestions = std::function<QStringList(const QString &typed)>;

    explicit KVItemPickerTextField(Suggestions suggestions = {}, QWidget *parent = nullptr);

    Suggestions suggestions;
    std::function<void()> suggestionChosen; // it is the text by then

protected:
    bool eventFilter(QObject *watched, QEvent *event) override;

private:
    void suggest();
    void choose(const QString &suggestion);

    QStringListModel *m_suggested;
    QCompleter *m_list;
};
