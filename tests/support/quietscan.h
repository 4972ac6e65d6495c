#pragma once

#include "metadata/readers/readercontext.h"

// A cataloging run that shows nothing and is never canceled.
struct QuietScan : ReaderContext {
    bool userDidCancel() const override { return false; }
    void showFileName(const QString &) override { }
    void showPicture(const QByteArray &) override { }
    const ItemData *previousVersion() const override { return previous; }

    const ItemData *previous = nullptr;
};
