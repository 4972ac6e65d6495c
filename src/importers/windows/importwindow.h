#pragma once

class QWidget;

// File > Import: people choose a format, a catalog folder if they want one, and the files, which then wait in
// VXImportManager.
void runImportGUI(QWidget *parent);
