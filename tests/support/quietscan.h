#pragma once

#include "metadata/readers/readercontext.h"

// A cataloguing run that shows nothing and that nobody stops.
struct QuietScan : ReaderContext {
    bool userDidCancel() const override { return false; }
    void showFileName(const QString &) override { }
    void showPicture(const QByteArray &) override { }
    const ItemData *previousVersion() const override { return previous; }

    const ItemData *previous = nullptr;
};
