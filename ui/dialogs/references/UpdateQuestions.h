// What is asked before a document is printed or exported, as nobody brings it up to date afterwards.
#pragma once

class TDoc;

// Offers to rebuild tables of contents and indexes that no longer suit the text, updates the fields unless the user has
// switched that off, and tells of those that lead nowhere. False when the user gives up.
bool BringUpToDate(TDoc& doc);

// Offers to open collapsed headings, whose text would be missing on the pages. False when the user gives up. Where
// nobody is asked, they are opened.
bool OfferHiddenText(TDoc& doc, bool asks = true);
