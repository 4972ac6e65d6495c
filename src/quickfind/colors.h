#pragma once

// Uses light or dark colors to match the desktop, and follows when the desktop changes.
void followDesktopColors();
