// For commands that delete as a part of something else.
#pragma once

class TDoc;

void DeleteSelection(TDoc& doc, bool withShapes);
