#pragma once

#include <QString>

// Call this for a catalog that can't be listed yet because another computer is saving it. It's listed as soon
// as that's done, even if synchronization is off. If it takes long, people are told. Main thread.
void awaitUnlistedCatalog(const QString &path, quint32 folder);
