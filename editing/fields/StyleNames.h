#pragma once

class TDocEditing;
class TStyleList;
struct TStyleChange;

// Fields that name a style, those of headers and tables of contents, follow it to its new name.
void RenameStylesInFields(TDocEditing& doc, const TStyleList& old, const TStyleChange& change);
