// The occasions on which all fields of a text get new results. An update that changes nothing leaves no step to undo.
#pragma once

class TDocEditing;

// Before a document is printed or shown as it will be, unless the user has switched that off.
void UpdateFieldsForPrinting(TDocEditing& doc);

// Of a document that was loaded to be looked at, as a template is: its author is the user.
void UpdatePreviewFields(TDocEditing& doc);
