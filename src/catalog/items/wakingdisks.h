#pragma once

class VextalItem;

// Whoever reads from a sleeping disk has to wait up to 15 seconds. Call this as soon as people begin to edit
// an item, so that its disk is awake when they save their text. Returns at once. People who only browse their
// catalogs shouldn't start any disk.
void wakeDiskOf(const VextalItem &item);
