#pragma once

#include "catalog/samplelibrary.h"
#include "inspector/sections/inspectorrows.h"

#include <gtest/gtest.h>

// A catalogue "Disk" with one item of each kind that the inspector tells apart.
class InspectedLibrary : public testing::Test {
protected:
    InspectedLibrary();
    ~InspectedLibrary() override;

    ItemRef at(const QString &path) const { return itemAt(disk, path); }
    void prefer(const QString &key, const QVariant &value); // until the test ends

    SampleLibrary library;
    ItemRef disk;

private:
    QStringList m_preferences;
};
