// Pictures and horizontal rules, from DrawingML and from VML, the older language of shapes. Null stands for what
// gives none.
#pragma once

#include <memory>

#include "formats/interchange/docx/Parts.h"

namespace docx {

// Twips; 0 for what is not said.
SIZE ReadExtent(const TXML* extent);
SIZE ReadVmlSize(const TXML* shape);

// How the picture of a wp:inline or wp:anchor stands on the page.
void ReadPlacement(TShape& shape, const TXML* placement);

// Aligned with the left of its text: here that is the paragraph's indent, in these files the edge of the column.
bool StandsAtIndent(const TShapeProps& props);

std::unique_ptr<TShape> ReadHorizontalRule(TDocModel& doc, const TXML* shape);
std::unique_ptr<TShape> ReadPictureBullet(TParts& parts, const TPart& numbering, const TXML* bullet);

}  // namespace docx
