// What an input method is composing (an accent that waits for its letter, a code point, Chinese) is shown at the caret,
// over the window's image, until the text itself arrives.
#pragma once

#include <QRegion>
#include <QString>

class QPainter;
struct Window;

void ShowTextUnderWay(const QString& text, int caret);
QRect TextUnderWayOn(const Window& root);  // in the root's image; empty while there is none
void DrawTextUnderWay(QPainter& painter, const QRect& area);
void EndTextUnderWay();  // the user turns to something else: what there is of it is typed
