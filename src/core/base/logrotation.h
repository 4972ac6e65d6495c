#pragma once

// Whether this program packs the log file away when it has grown too large. The main one does; its helpers
// only add lines, since one of them that is ended over it would leave the file half packed.
void tavLogSetRotates(bool rotates);
