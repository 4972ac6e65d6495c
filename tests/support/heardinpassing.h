#pragma once

#include "core/feedback/passingnotes.h"

#include <QStringList>

// Collects what people are told in passing while it is installed.
struct HeardInPassing : PassingNotes {
    void tell(const QString &text) override { texts << text; }

    QStringList texts;
};
