#pragma once

class QFileDialog;

// While people type a whole path into Qt's own file dialog, folders on the way can stay selected, and the
// dialog would choose one of those. After this call, it chooses what people typed.
void letTypedPathCount(const QFileDialog &dialog);
