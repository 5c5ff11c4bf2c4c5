// The heads and tails of arrows in SVG drawings. Qt draws lines without them.
#pragma once

#include <QByteArray>

// Each becomes a drawing of its own, behind the line that has it.
QByteArray DrawMarkers(const QByteArray& svg);
