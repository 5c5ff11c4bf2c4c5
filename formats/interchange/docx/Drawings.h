// Pictures and horizontal rules, from DrawingML and from VML, the older language of shapes. Null stands for what
// gives none.
#pragma once

#include <memory>

#include "formats/interchange/docx/Parts.h"

namespace docx {

// Twips; 0 for what is not said.
SIZE ReadExtent(const TXML* extent);
SIZE ReadVmlSize(const TXML* shape);

// In units of the group that it says so in, or for whole, of its own.
RECT ReadPlace(const TXML* transform, bool whole = false);
RECT ReadVmlPlace(const TXML* shape);
RECT ReadVmlUnits(const TXML* group);

// How the picture of a wp:inline or wp:anchor stands on the page. place: in the drawing, as it was before it was
// turned.
void ReadPlacement(TShape& shape, const TXML* placement, const RECT& place);

// Aligned with the left of its text: here that is the paragraph's indent, in these files the edge of the column.
bool StandsAtIndent(const TShapeProps& props);

std::unique_ptr<TShape> ReadHorizontalRule(TDocModel& doc, const TXML* shape);
std::unique_ptr<TShape> ReadPictureBullet(TParts& parts, const TPart& numbering, const TXML* bullet);

}  // namespace docx
