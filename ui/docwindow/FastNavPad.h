// The pad of the fast navigation: its ten digits give the caret's place a number, or free one.
#pragma once

class TDoc;

void OpenFastNavPad(TDoc& doc);
