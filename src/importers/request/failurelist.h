#pragma once

#include "core/text/textid.h"

#include <QStringList>

// Collects the errors of many catalogs for a single message.
class FailureList {
public:
    void add(const QString &name, int error);
    bool isEmpty() const { return m_lines.isEmpty(); }
    QString text(TextID heading) const;

private:
    QStringList m_lines; // only the first few
    quint64 m_further = 0;
};
