#pragma once

#include "core/text/textid.h"

#include <QStringList>

// What went wrong with many catalogues, for one message.
class FailureList {
public:
    void add(const QString &name, int error);
    bool isEmpty() const { return m_lines.isEmpty(); }
    QString text(TextID heading) const;

private:
    QStringList m_lines; // the first few
    quint64 m_further = 0;
};
