#pragma once

#include <QtGlobal>

class Progress;

// If people have renamed or moved films or raw photos in the file manager, their sidecars follow them here.
// The update has noted in the items which ones (see LeftSidecars). Call this once the catalog is saved. What
// can't be moved now, such as on a write-protected disk, stays noted for the next update. Nothing is ever
// replaced. Main thread. During this, events are handled.
void moveLeftSidecars(quint32 catalog, Progress &progress);
