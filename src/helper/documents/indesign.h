#pragma once

#include "metadata/client/helperprotocol.h"

// What the XMP of an InDesign document says, and the picture in it; empty without XMP.
std::optional<cgSimpleResult> inDesignRecords(const QString &path);
