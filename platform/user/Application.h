// The one application object that the layer below needs for windows, printing and PDF.
// Only platform/ includes this.
#pragma once

class QGuiApplication;

// Made on the first call: pixels stay pixels (the program scales by itself), and without a display nothing is shown.
QGuiApplication& Application();
