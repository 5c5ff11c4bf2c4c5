// The library of the desktop's printing system. Where it is missing there are no printers.
#pragma once

#include <cups/cups.h>

#include "platform/system/Library.h"

// Binds the CUPS and IPP functions through which the program lists destinations, reads their paper
// sizes and options, sends requests to the server and prints files, all out of the one shared
// library the constructor names; callers reach them through Cups().
struct TCups : TLibrary {
  TCups() : TLibrary("libcups.so.2") {}
  LIBRARY_FUNCTION(cupsAddOption);
  LIBRARY_FUNCTION(cupsCheckDestSupported);
  LIBRARY_FUNCTION(cupsCopyDest);
  LIBRARY_FUNCTION(cupsCopyDestInfo);
  LIBRARY_FUNCTION(cupsDoRequest);
  LIBRARY_FUNCTION(cupsFreeDestInfo);
  LIBRARY_FUNCTION(cupsFreeDests);
  LIBRARY_FUNCTION(cupsFreeOptions);
  LIBRARY_FUNCTION(cupsGetDestMediaByIndex);
  LIBRARY_FUNCTION(cupsGetDestMediaBySize);
  LIBRARY_FUNCTION(cupsGetDestMediaCount);
  LIBRARY_FUNCTION(cupsGetDestMediaDefault);
  LIBRARY_FUNCTION(cupsGetDests);
  LIBRARY_FUNCTION(cupsGetOption);
  LIBRARY_FUNCTION(cupsPrintFile);
  LIBRARY_FUNCTION(ippDelete);
  LIBRARY_FUNCTION(ippNewRequest);
};

const TCups& Cups();
