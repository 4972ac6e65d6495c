#pragma once

#include "catalog/changes/itemchange.h"
#include "catalog/fixtures/samplevolume.h"
#include "catalog/fixtures/standins.h"
#include "catalog/records/exifrecord.h"

#include <gtest/gtest.h>

// Two photos with a position, and one without.
class PhotosWithPositions : public testing::Test {
protected:
    PhotosWithPositions()
    {
        place("south.jpg", {.latitude = -33.5, .longitude = -70.25, .altitude = 120, .azimuth = 90});
        place("north.jpg", {.latitude = 52, .longitude = 13});
        tool->writes.clear();
    }
    void place(const QString &name, const ExifPosition &position)
    {
        ItemChange change;
        change.position = position;
        EXPECT_EQ(changeItem(*disk.at(name), change), 0);
    }
    ExifPosition positionOf(const QString &name) const
    {
        // Without a geotag, this is a default position; hasGeotag() tells the difference.
        return disk.at(name)->geotag().value_or(ExifPosition());
    }

    SampleLibrary library;
    SampleVolume disk{library, {{"north.jpg"}, {"nowhere.jpg"}, {"south.jpg"}}};
    const Installed<NotedWrites> tool;
    const AnsweredAlerts people;
};
