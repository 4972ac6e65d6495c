#pragma once

#include "metadata/client/helperprotocol.h"

// Reads the XMP of an InDesign document and the picture in it. Empty if there is no XMP.
std::optional<cgSimpleResult> inDesignRecords(const QString &path);
