#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QTimer>
#include <functional>

// What people do in the dialog that opens next.
inline void inNextDialog(std::function<void(QWidget &)> act)
{
    QTimer::singleShot(0, [act] {
        if (QWidget *dialog = QApplication::activeModalWidget())
            act(*dialog);
        else
            inNextDialog(act);
    });
}

// The control that is not hidden and has this name or, as a button, this title. Null when there is none.
template <typename Control = QAbstractButton>
Control *findControl(const QWidget &window, const QString &name)
{
    for (Control *control : window.findChildren<Control *>()) {
        const auto *button = qobject_cast<QAbstractButton *>(control);
        const bool hasName =
            control->accessibleName() == name || (button && button->text().remove('&') == name);
        if (hasName && control->isVisibleTo(&window))
            return control;
    }
    return nullptr;
}

template <typename Control = QAbstractButton>
Control &control(const QWidget &window, const QString &name)
{
    Control *found = findControl<Control>(window, name);
    if (!found)
        qFatal("no control %s", qPrintable(name));
    return *found;
}
