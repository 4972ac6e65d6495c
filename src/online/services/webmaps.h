#pragma once

#include "catalog/records/exifrecord.h"

#include <QStringList>

// Maps that open in the browser, each a numbered pair of texts: "a1" is a title, "b1" the address with
// placeholders for latitude and longitude. Positions are in degrees.
QStringList webMapTitles(); // counted from 1 in webMapAddress()
QString webMapAddress(int number, const ExifPosition &position); // null: there is none

// People are told when no program opens them.
void openWebMap(int number, const ExifPosition &position);
// In Google Earth or whatever takes KML files.
void gpsFlyGoogleEarthToLocation(
    const ExifPosition &position, double azimuth = 360, double tilt = 0.1, double distance = 0);
