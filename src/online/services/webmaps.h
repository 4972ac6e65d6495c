#pragma once

#include "catalog/records/exifrecord.h"

#include <QStringList>

// Maps that open in the browser. Each has two numbered texts: "a1" is a title, "b1" its address with
// placeholders for latitude and longitude. Positions are in degrees.
QStringList webMapTitles(); // the first one has number 1 in webMapAddress()
QString webMapAddress(int number, const ExifPosition &position); // null if there is no such map

// Shows a message if no program can open the map.
void openWebMap(int number, const ExifPosition &position);
// Opens Google Earth, or another program for KML files.
void gpsFlyGoogleEarthToLocation(
    const ExifPosition &position, double azimuth = 360, double tilt = 0.1, double distance = 0);
