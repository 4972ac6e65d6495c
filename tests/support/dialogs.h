#pragma once

#include <QAbstractButton>
#include <QApplication>
#include <QTimer>
#include <functional>

// Calls `act` with the dialog that opens next.
inline void inNextDialog(std::function<void(QWidget &)> act)
{
    QTimer::singleShot(0, [act] {
        if (QWidget *dialog = QApplication::activeModalWidget())
            act(*dialog);
        else
            inNextDialog(act);
    });
}

// Finds a visible control by its accessible name or, for a button, by its title. Returns null if there is
// none.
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
