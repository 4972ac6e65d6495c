#pragma once

class VextalItem;

// Whoever reads from a sleeping disk has to wait up to 15 seconds. Call this as soon as people select an item
// or begin to edit it, so that its disk is awake when they open or save it. Returns at once.
void wakeDiskOf(const VextalItem &item);
