// What dialogs and buttons offer again: the last choices that were made there. Settings files keep them among the
// general options. See Options.h.
#pragma once

#include <array>
#include <cstdint>
#include <string>

#include "foundation/managers/Formats.h"
#include "platform/Types.h"

enum TDocFormat : uint8_t;  // DocFormats.h; the first one is RTF

struct TLastChoices {
  uint8_t FileDlgPreview = 1;                     // 0..3, how file dialogs show the chosen file
  uint8_t FileDlgPreviewAlt = 2;                  // the same for templates
  uint8_t FileDlgWidth = 75, FileDlgHeight = 75;  // percent of the screen
  std::u16string FavSubfolder;
  TDocFormat SaveSelAsFmt{};                                        // of saved selections
  uint8_t OpenDocFilter = 8, OpenPicFilter = 7, SavePicFilter = 1;  // last chosen in the file dialogs, from 1
  uint8_t PicNumberDigits = 3;                                      // at least, in the names made for pictures
  std::string SavePicTmplt = "Image%s%s";                           // number, extension
  std::u16string DocTemplate, ImportStylesFile;
  uint8_t CBCats[2] = {255, 255};  // the open groups of the control board's sections and formatting
  std::u16string InsSymbol_Font;
  int32_t InsSymbol_Char = 32;
  int32_t FntScale = 200;
  TDocColor HiliteCol = 0xFFFF, FontCol = 0xFF;  // of the toolbar's buttons
  std::u16string INDEX_Instr = u"INDEX";
  RECT HelpWindow{-1, -1, -1, -1};  // none yet
  bool HelpWindowMaximized = true;
  int32_t DefBulList = 0, DefNumList = 0, DefOutlList = 0;
  std::u16string LastBulPic;
  uint8_t NoteKind = 1;  // 1 footnotes, 2 endnotes
  std::u16string Ftn_CustomMarkFont = u"Wingdings";
  int32_t Ftn_CustMarkSymb = 0xF081;
  int32_t SideBySide_Zoom = 100;
  uint8_t SideBySide_ZoomKind = 2;
  uint8_t NavObjType = 4;  // what the browse buttons look for
  uint8_t InsTableCols = 5;
  int32_t InsTableRows = 5;
  uint8_t SplitCellCols = 2, SplitCellRows = 1;
  uint8_t TableToText_CellSep = 2;
  int32_t WritingTarget = 500;
  uint8_t WritingTargetType = 2;
  std::string HRProps = "{\\sp{\\sn fillColor}{\\sv 8421504}}{\\sp{\\sn alignHR}{\\sv 1}}";  // horizontal lines, in RTF
  std::array<uint8_t, 8> DropCapProps{1, 3};
  std::u16string DropCapFont;
  std::string SavedSearches;
  uint8_t InsPgNum[3] = {1, 2, 1};  // place, alignment, whether the first page has one
  // The field code of new tables of contents.
  std::string TocField = "TOC \\h \\o \"1-3\" \\u \\r2 \\e \"Table des matières\"";
  std::u16string TocTempl;
  std::array<uint8_t, 46> OptMsgAnswers{};  // by message: 0x80 not shown any more, and the button that answers it
};
extern TLastChoices& LastChoices;
