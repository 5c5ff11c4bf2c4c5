// The text: paragraphs with their runs of equal format, tables, fields, notes, sections. Only what changes is written,
// and a change for a few words stands in a group of its own.
#include <algorithm>

#include "formats/native/RtfWriter.h"
#include "foundation/managers/Fonts.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"

// Writes a range of the document's text as RTF, paragraph by paragraph. WriteRange hands each
// paragraph to WritePar, which cuts it into runs of equal format and calls the methods for rows,
// fields, notes and sections where their marks stand. char_ and par_ mirror what a reader has at
// this place, and the Take methods write the difference to them. As a closing brace takes a reader
// back to the formats before the group, code that closes one must bring both back too.
// ResetFormats gives notes, headers and footers a known start, whatever stood before.
void TRtfWriter::ResetFormats() {
  out_.Word(rw_pard);
  out_.Word(rw_plain);
  char_ = DefaultCharFormat();
  par_ = RtfDefaultParFormat();
  WriteCharProp(cpFont, char_[cpFont]);
  WriteCharProp(cpSize, char_[cpSize]);
}

void TRtfWriter::TakeCharFormat(const TCharFormat& format) {
  for (int prop = 0; prop < CharPropCount; prop++) {
    const auto p = TCharProp(prop);
    // An Unset property writes no word, but char_ still takes it over, so that a later run of the
    // same format compares as equal.
    if (format[p] != char_[p] && format[p] != Unset) WriteCharProp(p, format[p]);
  }
  char_ = format;
}

// Some properties have no word that takes them back: then the paragraph begins anew.
void TRtfWriter::TakeParFormat(const TParFormat& format) {
  if (format == par_) return;
  const TParFormat plain = RtfDefaultParFormat();
  // A property that goes back to its default counts as dropped. If ppKeepWithNext is set anew, its
  // word is enough; if it goes back, the paragraph needs "\pard", and then what differs from the
  // defaults is written again. Borders and shading begin anew with each change, tabs just when
  // there were some before.
  const auto dropped = [&](TParProp prop) { return format[prop] != par_[prop] && format[prop] == plain[prop]; };
  bool anew = format[ppBorders] != par_[ppBorders] || format[ppShading] != par_[ppShading] ||
              (format[ppTabs] != par_[ppTabs] && par_[ppTabs] != 0);
  for (const TParProp prop : {ppList, ppKeepWithNext, ppKeepTogether, ppPageBreakBefore, ppContextualSpacing, ppInTable,
                              ppSuppressLineNumbers, ppOutlineLevel, ppCollapsed, ppStyle, ppWidowControl}) {
    anew |= dropped(prop);
  }
  if (anew) out_.Word(rw_pard);
  // An outline level that comes from the heading style isn't written. So par_ has to keep the
  // level that the reader really has: the default after "\pard", else the one from before. With
  // the level of format, a later paragraph would be compared with something the file never said.
  const int32_t outline = anew ? plain[ppOutlineLevel] : par_[ppOutlineLevel];
  WriteParFormat(format, anew ? plain : par_);
  par_ = format;
  if (HasImpliedOutline(format)) par_.Set(ppOutlineLevel, outline);
}

void TRtfWriter::WriteRange(const TFragment& range) {
  const int last = std::min(range.End.Par, doc_.Pars.Count() - 1);
  for (int par = range.Start.Par; par <= last; par++) {
    const int32_t from = par == range.Start.Par ? range.Start.Offset : 0;
    const int32_t to =
        par == range.End.Par ? std::min(range.End.Offset, doc_.GetParLength(par)) : doc_.GetParLength(par);
    // A range that ends at offset 0 of a paragraph takes nothing of it, not even its definition of
    // a row. A paragraph that has no length at all is still passed on, for the tags it may hold.
    if (from < to || doc_.GetParLength(par) == 0) WritePar(par, from, to);
  }
  while (!open_.empty()) {  // the range ends inside of a field
    // Two braces for each open field: one for its result, one for the field itself.
    out_.Raw("}}");
    char_ = open_.back().Char;
    par_ = open_.back().Par;
    open_.pop_back();
  }
}

void TRtfWriter::WritePar(int index, int32_t from, int32_t to) {
  TPar& par = *doc_.Pars[index];
  par.Normalize();
  const bool inTable = doc_.IsInTable(index);
  // The definition stands before the row's first paragraph. A range that begins further inside of
  // the row goes without it.
  if (inTable && from == 0 && index == doc_.GetRowRange(index).Start.Par) WriteRowDefinition(index);

  const TField* dropCap = from == 0 ? par.GetDropCap() : nullptr;
  if (dropCap) {  // the letter stands in a frame, which is a paragraph of its own
    out_.Word(rw_pard);
    out_.Raw("\\pvpara");
    if (par.Format[ppKeepWithNext]) out_.Word(rw_keepn);
    out_.Word(rw_dropcapli, dropCap->DropCap.Lines);
    out_.Word(rw_dropcapt, dropCap->DropCap.Position);
    if (dropCap->DropCap.Distance > 0) {
      out_.Word(rw_dxfrtext, dropCap->DropCap.Distance);
      out_.Raw("\\dfrmtxtx" + std::to_string(dropCap->DropCap.Distance) + "\\dfrmtxty0");
    }
    par_ = RtfDefaultParFormat();
  } else {
    // The number also goes out as plain text, for readers that don't number lists themselves. The
    // group leaves the character format as it was, so char_ is put back.
    if (from == 0 && par.HasVisibleListNumber() && par.NumberPar) {
      const TCharFormat before = char_;
      out_.Group(rw_listtext);
      out_.Text(par.NumberPar->GetText());
      out_.Word(rw_tab);
      out_.Close();
      char_ = before;
    }
    TakeParFormat(par.Format);
  }

  // Text, objects and marks, each with its format.
  struct TRun {
    TContentItem Item;
    TCharFormat Format;
  };
  std::vector<TRun> runs;
  TCharFormat format = DefaultCharFormat();
  int32_t offset = 0;
  for (const TContentItem& item : par.Content) {
    // Formats are followed from the paragraph's start, even before from, so that a range that
    // begins in the middle gets the right one.
    if (item.IsProp()) {
      format[TCharProp(item.Kind)] = static_cast<int32_t>(item.Value);
      continue;
    }
    const int32_t length = item.Length(), start = offset;
    offset += length;
    // Items without length count at both edges of the range. The exception is a field that begins
    // exactly at its end: it belongs to the text behind, unless the paragraph ends there too.
    // Items with length must overlap the range.
    if (length == 0 ? start < from || start > to || (start == to && item.Kind == tkFieldBegin && to < par.Length())
                    : offset <= from || start >= to) {
      continue;
    }
    TRun run{item, format};
    if (item.IsText()) {
      // With from 3 and to 8, a text of 10 units at offset 0 skips 3 and keeps 5.
      const auto skipped = static_cast<size_t>(std::max(0, from - start));
      run.Item.Text = item.Text.substr(skipped, static_cast<size_t>(std::min(to, offset) - start) - skipped);
    }
    runs.push_back(run);
  }

  bool group = false;  // one for the runs of a format that is left again at once
  TCharFormat outside;
  const auto closeGroup = [&] {
    if (group) {
      out_.Close();
      char_ = outside;
    }
    group = false;
  };
  int32_t at = from;
  for (size_t i = 0; i < runs.size(); i++) {
    const TContentItem& item = runs[i].Item;
    if (item.IsField()) {
      // The braces of a field must not cross those of a run's group, so the group closes first.
      closeGroup();
      TField* field = TField::FromHandle(item.Value);
      if (!field) continue;
      if (field == dropCap && item.Kind == tkFieldEnd) {
        // The frame's paragraph ends here. The rest of the text then gets its format from the
        // defaults, as "\pard" has taken back the words of the frame.
        out_.Word(rw_par);
        out_.Word(rw_pard);
        par_ = RtfDefaultParFormat();
        TParFormat rest = par.Format;
        rest.Set(ppPageBreakBefore, 0);
        TakeParFormat(rest);
      } else if (field != dropCap) {
        item.Kind == tkFieldBegin ? WriteFieldBegin(*field, index, at) : WriteFieldEnd(*field, par.Format);
      }
      continue;
    }
    if (!(runs[i].Format == char_)) {
      if (group && runs[i].Format == outside) {
        closeGroup();
      } else {
        closeGroup();
        // Looks ahead to see whether a group pays. For plain, bold, plain the bold run goes into
        // braces, and the closing one brings the plain format back without further words. If a
        // field, the end or a third format follows, the change is written openly. The old group
        // has to be closed before, as the comparison needs char_ to be the format outside.
        size_t next = i + 1;
        while (next < runs.size() && runs[next].Format == runs[i].Format && !runs[next].Item.IsField()) next++;
        const bool returns = next < runs.size() && !runs[next].Item.IsField() && runs[next].Format == char_;
        if (returns) {
          outside = char_;
          group = true;
          out_.Open();
        }
        TakeCharFormat(runs[i].Format);
      }
    }
    at += item.Length();
    if (item.IsText()) {
      // The result of a symbol field stays empty: the field's code already names the character.
      if (inSymbol_) continue;
      const TRegFont* face = TRegFont::FromHandle(static_cast<uint32_t>(char_[cpFont]));
      for (size_t c = 0; c < item.Text.size(); c++) {
        const char16_t code = item.Text[c];
        // In a symbol font these codes are places in the font and not Unicode characters, so they
        // go out as bytes.
        if (face && face->Symbol && code >= 128 && code < 256) {
          out_.Hex(static_cast<uint8_t>(code));
        } else {
          out_.Char(code);
        }
        // A note follows the first character of its reference. pendingNote_ is cleared before the
        // call, because WriteNote comes back to this method for the note's text and would
        // otherwise write the same note again and again.
        if (pendingNote_) WriteNote(*std::exchange(pendingNote_, nullptr));
      }
      continue;
    }
    switch (item.PlainText()) {
      case scParEnd:
        closeGroup();
        out_.Word(rw_par);
        break;
      case scSectionBreak: {
        // The words of the next section must not stand in a run's group, where the closing brace
        // would end their effect.
        closeGroup();
        const TSection* ended = TSection::FromHandle(item.Value);
        out_.Word(rw_sect);
        out_.Word(rw_sectd);
        if (index + 1 < doc_.Pars.Count()) WriteSection(*doc_.GetSection(index + 1), false);
        // The document keeps the kind of break with the section that ends, RTF with the one that
        // begins. So it is written here, after "\sectd" and among the words of the next section.
        if (ended && ended->Format.BreakKind == sbContinuous) out_.Word(rw_sbknone);
        if (ended && ended->Format.BreakKind == sbEvenPage) out_.Word(rw_sbkeven);
        if (ended && ended->Format.BreakKind == sbOddPage) out_.Word(rw_sbkodd);
        break;
      }
      case scCellEnd:
        closeGroup();
        out_.Word(rw_cell);
        break;
      case scRowEnd:
        closeGroup();
        out_.Word(rw_row);
        break;
      case scColumnBreak:
        out_.Word(rw_column);
        break;
      case scLineBreak:
        out_.Word(rw_line);
        break;
      case scPageBreak:
        out_.Word(rw_page);
        break;
      case scTab:
        out_.Word(rw_tab);
        break;
      case scShape:
        if (TShape* shape = TShape::FromHandle(item.Value)) {
          out_.Destination(rw_shppict);
          WritePicture(*shape);
          out_.Close();
        }
        break;
      case scNoBreakSpace:
        out_.Raw("\\~");
        break;
      case scNoBreakHyphen:
        out_.Raw("\\_");
        break;
      case scOptionalHyphen:
        out_.Raw("\\-");
        break;
      case scNoteMark:
        out_.Word(rw_chftn);
        break;
      default:
        break;
    }
    if (pendingNote_) WriteNote(*std::exchange(pendingNote_, nullptr));
  }
  closeGroup();
  out_.Raw("\r\n");
}

// --- Tables

void TRtfWriter::WriteRowDefinition(int par) {
  const TTableRow* found = doc_.GetTableRow(par);
  if (!found) return;
  // Cells that were never laid out share the page's width; the document itself stays as it is.
  TTableRow row(*found);
  // One cell without an edge is enough to have the whole row fitted.
  if (std::any_of(row.Cells.begin(), row.Cells.end(), [](const TTableCell& cell) { return cell.RightEdge == Unset; })) {
    TList<TTableRow*> rows;
    rows.Add(&row);
    FitTableRowsToWidth(rows, doc_.GetPageSetupSection(par)->PageSetup.TextWidth());
  }
  out_.Word(rw_trowd);
  if (row.HeaderRow) out_.Word(rw_trhdr);
  if (row.KeepTogether) out_.Word(rw_trkeep);
  if (row.Alignment == 1) out_.Word(rw_trqc);
  if (row.Alignment == 2) out_.Word(rw_trqr);
  // When read, this sets the padding on the left and on the right. So the four paddings have to
  // come after it, or a different one on the right would be lost.
  out_.Word(rw_trgaph, row.CellPadding[sideLeft]);
  out_.Word(rw_trleft, row.LeftEdge);
  if (row.Height != 0) out_.Word(rw_trrh, row.Height);
  if (row.PreferredWidth > 0) out_.Raw("\\trftsWidth2\\trwWidth" + std::to_string(row.PreferredWidth));
  if (row.TableShading != AutoColor) out_.Word(rw_trcbpat, ColorIndex(row.TableShading));
  static constexpr std::tuple<TRtfWord, TRtfWord, TBorderSide> paddings[] = {{rw_trpaddfb, rw_trpaddb, sideBottom},
                                                                             {rw_trpaddfl, rw_trpaddl, sideLeft},
                                                                             {rw_trpaddfr, rw_trpaddr, sideRight},
                                                                             {rw_trpaddft, rw_trpaddt, sideTop}};
  for (const auto& [unit, word, side] : paddings) {
    out_.Word(unit, 3);
    out_.Word(word, row.CellPadding[side]);
  }
  // "\cellx" ends the definition of a cell, so it comes last; a word behind it would count for the
  // next cell.
  for (const TTableCell& cell : row.Cells) {
    if (cell.VMerged) out_.Word(cell.VMergeFirst ? rw_clvmgf : rw_clvmrg);
    if (cell.RelativeWidth) out_.Word(rw_clrltvwdth);
    WriteBorder(rw_clbrdrt, cell.Borders[sideTop], false);
    WriteBorder(rw_clbrdrl, cell.Borders[sideLeft], false);
    WriteBorder(rw_clbrdrb, cell.Borders[sideBottom], false);
    WriteBorder(rw_clbrdrr, cell.Borders[sideRight], false);
    // Files have the words for left and top exchanged.
    static constexpr std::tuple<TRtfWord, TRtfWord, TBorderSide> own[] = {{rw_clpadl, rw_clpadfl, sideTop},
                                                                          {rw_clpadt, rw_clpadft, sideLeft},
                                                                          {rw_clpadb, rw_clpadfb, sideBottom},
                                                                          {rw_clpadr, rw_clpadfr, sideRight}};
    for (const auto& [word, unit, side] : own) {
      if (cell.Padding[side] == Unset) continue;
      out_.Word(word, cell.Padding[side]);
      out_.Word(unit, 3);
    }
    if (cell.VertAlign == 1) out_.Word(rw_clvertalc);
    if (cell.VertAlign == 2) out_.Word(rw_clvertalb);
    if (cell.Shading != AutoColor) out_.Word(rw_clcbpat, ColorIndex(cell.Shading));
    if (cell.PatternColor != AutoColor) out_.Word(rw_clcfpat, ColorIndex(cell.PatternColor));
    if (cell.ShadingPercent >= 0) out_.Word(rw_clshdng, cell.ShadingPercent);
    out_.Word(rw_cellx, cell.RightEdge);
  }
}

// --- Fields and notes

void TRtfWriter::WriteFieldBegin(TField& field, int par, int32_t offset) {
  switch (field.Kind) {
    case fkField:
      // The formats are kept as they are before the first brace, since that is what comes back at
      // the last. The group of the code is closed below, while those of the field and its result
      // stay open until WriteFieldEnd or the end of the range.
      open_.push_back({&field, char_, par_});
      out_.Group(rw_field);
      out_.Destination(rw_fldinst);
      out_.Raw(" ");
      out_.Text(field.Code);
      out_.Raw(" }");
      out_.Group(rw_fldrslt);
      inSymbol_ = field.IsField(ftSymbol);
      break;
    case fkBookmark:
      if (!(field.Flags & ffHidden)) out_.Info(rw_bkmkstart, field.Code, true);
      break;
    case fkNoteRef:
      pendingNote_ = &field;
      break;
    case fkShapeAnchor:
      if (field.Shape) WriteShape(*field.Shape);
      break;
    default:
      break;
  }
}

void TRtfWriter::WriteFieldEnd(TField& field, const TParFormat& parFormat) {
  if (field.Kind == fkBookmark && !(field.Flags & ffHidden)) out_.Info(rw_bkmkend, field.Code, true);
  // No character came between the reference's begin and its end, so the note is written now and
  // isn't lost.
  if (field.Kind == fkNoteRef && pendingNote_) WriteNote(*std::exchange(pendingNote_, nullptr));
  const auto found =
      std::find_if(open_.begin(), open_.end(), [&](const TOpenField& open) { return open.Field == &field; });
  // A field that began before the range, or was closed together with another, has no open group
  // here.
  if (field.Kind != fkField || found == open_.end()) return;
  inSymbol_ = false;
  // Fields that overlap can't be written so: those that begin later end here too.
  while (true) {
    // If A and then B began and A ends first, both are closed here, and B's own end later finds
    // nothing to close. The search above makes sure that the loop meets its field before open_ is
    // empty.
    const TOpenField open = open_.back();
    open_.pop_back();
    out_.Raw("}}");
    char_ = open.Char;
    par_ = open.Par;
    if (open.Field == &field) break;
  }
  // The field may have begun in an earlier paragraph, whose format the braces have just brought
  // back. The format of this paragraph has to be written again.
  TakeParFormat(parFormat);
}

void TRtfWriter::WriteNote(const TField& reference) {
  const TField* note = reference.Related;
  if (!note) return;
  const TCharFormat charBefore = char_;
  const TParFormat parBefore = par_;
  std::vector<TOpenField> openBefore;
  // WriteRange closes what is left in open_ at its end. With the outer fields still there, it
  // would close them in the middle of the note.
  openBefore.swap(open_);
  out_.Group(rw_footnote);
  if (note->Endnote) out_.Word(rw_ftnalt);
  ResetFormats();
  TFragment body = doc_.GetFieldRange(*note);
  if (body.End.Offset == 0 && body.End.Par > body.Start.Par) body.End = doc_.GetParEndPos(body.End.Par - 1);
  // Leaves out the last paragraph's mark, as the end of the group ends that paragraph: with a
  // length of 13 the text stops at 12. The format of this mark is still written below, so that it
  // isn't lost with it.
  body.End.Offset = std::min(body.End.Offset, doc_.GetParLength(body.End.Par) - 1);
  WriteRange(body);
  TakeCharFormat(doc_.Pars[body.End.Par]->GetPlainFormat(doc_.GetParLength(body.End.Par)));  // that of the last mark
  out_.Close();
  open_.swap(openBefore);
  char_ = charBefore;
  par_ = parBefore;
}

// --- Sections

void TRtfWriter::WriteStory(const TField& field) {
  ResetFormats();
  TFragment body = doc_.GetFieldRange(field);
  if (body.End.Offset == 0 && body.End.Par > body.Start.Par) body.End = doc_.GetParEndPos(body.End.Par - 1);
  WriteRange(body);
}

void TRtfWriter::WriteNoteOptions(const TSection& section) {
  struct TWords {
    // Numbers is indexed by NumberStyle, so the order of its words must fit the values 0 to 4. A
    // style without a word here writes nothing.
    TRtfWord Numbers[5], Chinese, Start, Restart, EachPage;
  };
  static constexpr TWords foot = {{rw_sftnnar, rw_sftnnruc, rw_sftnnrlc, rw_sftnnauc, rw_sftnnalc},
                                  rw_sftnnchi,
                                  rw_sftnstart,
                                  rw_sftnrestart,
                                  rw_sftnrstpg};
  static constexpr TWords end = {{rw_saftnnar, rw_saftnnruc, rw_saftnnrlc, rw_saftnnauc, rw_saftnnalc},
                                 rw_saftnnchi,
                                 rw_saftnstart,
                                 rw_saftnrestart,
                                 rwUnknown};
  const auto write = [&](const TNoteOptions& options, const TWords& words) {
    if (options.StartAt != 1) out_.Word(words.Start, options.StartAt);
    if (options.Restart == nrEachSection) out_.Word(words.Restart);
    if (options.Restart == nrEachPage && words.EachPage != rwUnknown) out_.Word(words.EachPage);
    if (options.NumberStyle >= 0 && options.NumberStyle < 5) out_.Word(words.Numbers[options.NumberStyle]);
    if (options.NumberStyle == 9) out_.Word(words.Chinese);
  };
  out_.Word(section.FootnoteOptions.Position == npBeneathText ? rw_sftntj : rw_sftnbj);
  write(section.FootnoteOptions, foot);
  write(section.EndnoteOptions, end);
}

void TRtfWriter::WriteSection(const TSection& section, bool first) {
  // The first section's measures are written with the words for the whole document, which later
  // sections inherit. So a later one is compared with the first and not with the one before it:
  // after widths of 11906 and 15840, a third section with 11906 writes none. firstSection_ must be
  // set before a later section is written.
  const TPageSetup reference = first ? TPageSetup() : firstSection_->PageSetup;
  const TPageSetup& page = section.PageSetup;
  const auto measure = [&](int32_t TPageSetup::*member, TRtfWord docWord, TRtfWord sectionWord) {
    if (page.*member != reference.*member) out_.Word(first ? docWord : sectionWord, page.*member);
  };
  measure(&TPageSetup::Width, rw_paperw, rw_pgwsxn);
  measure(&TPageSetup::Height, rw_paperh, rw_pghsxn);
  measure(&TPageSetup::Left, rw_margl, rw_marglsxn);
  measure(&TPageSetup::Right, rw_margr, rw_margrsxn);
  measure(&TPageSetup::Top, rw_margt, rw_margtsxn);
  measure(&TPageSetup::Bottom, rw_margb, rw_margbsxn);
  if (page.Landscape) out_.Word(rw_lndscpsxn);
  if (first && page.MirrorMargins) out_.Word(rw_margmirror);
  if (page.HeaderDistance != 720) out_.Word(rw_headery, page.HeaderDistance);
  if (page.FooterDistance != 720) out_.Word(rw_footery, page.FooterDistance);
  if (first && page.EvenOddHeaders) out_.Word(rw_facingp);
  if (page.TitlePage) out_.Word(rw_titlepg);
  if (!page.NoEndnotes) out_.Word(rw_endnhere);
  static constexpr TRtfWord pageNumbers[] = {rw_pgndec, rw_pgnlcltr, rw_pgnucltr, rw_pgnlcrm, rw_pgnucrm};
  out_.Word(pageNumbers[std::clamp(section.PageNumberFormat, 0, 4)]);
  // A negative start means that the numbers go on from the section before; 0 is a real start.
  if (section.PageNumberStart >= 0) {
    out_.Word(rw_pgnrestart);
    out_.Word(rw_pgnstarts, section.PageNumberStart);
  } else {
    out_.Word(rw_pgncont);
  }
  const TSectionFormat& format = section.Format;
  if (format.ColumnCount > 1) {
    out_.Word(rw_cols, format.ColumnCount);
    if (format.ColumnSpacing != 720) out_.Word(rw_colsx, format.ColumnSpacing);
    for (int i = 0; !format.EqualWidth && i < format.ColumnCount; i++) {
      const TColumn& column = format.Columns[static_cast<size_t>(i)];
      out_.Word(rw_colno, i + 1);
      out_.Word(rw_colw, column.Width);
      if (i + 1 < format.ColumnCount) out_.Word(rw_colsr, column.Spacing);
    }
    if (format.SeparatorLine) out_.Word(rw_linebetcol);
  }
  static constexpr std::pair<THeaderSlot, TRtfWord> slots[] = {
      {hsHeader, rw_header}, {hsEvenHeader, rw_headerl}, {hsFirstHeader, rw_headerf},
      {hsFooter, rw_footer}, {hsEvenFooter, rw_footerl}, {hsFirstFooter, rw_footerf}};
  std::vector<std::pair<THeaderSlot, TRtfWord>> areas;  // in the order in which their texts stand
  for (const auto& slot : slots) {
    if (section.HeaderFooters[slot.first]) areas.push_back(slot);
  }
  std::sort(areas.begin(), areas.end(), [&](const auto& a, const auto& b) {
    return doc_.GetFieldRange(*section.HeaderFooters[a.first]).Start <
           doc_.GetFieldRange(*section.HeaderFooters[b.first]).Start;
  });
  for (const auto& [slot, word] : areas) {
    const TField* area = section.HeaderFooters[slot];
    // If there is a text of its own for even pages, the ordinary one holds just for the odd pages
    // and needs another word.
    const bool odd = (slot == hsHeader && section.HeaderFooters[hsEvenHeader]) ||
                     (slot == hsFooter && section.HeaderFooters[hsEvenFooter]);
    out_.Group(!odd ? word : slot == hsHeader ? rw_headerr : rw_footerr);
    const TCharFormat chars = char_;
    const TParFormat pars = par_;
    WriteStory(*area);
    out_.Close();
    // WriteStory has changed both formats, but for the reader this ended with the group.
    char_ = chars;
    par_ = pars;
  }
  WriteNoteOptions(section);
  if (page.LineNumberInterval > 0) {
    out_.Word(rw_linemod, page.LineNumberInterval);
    if (page.LineNumberDistance != 0) out_.Word(rw_linex, page.LineNumberDistance);
    if (page.LineNumberStart > 1) out_.Word(rw_linestarts, page.LineNumberStart);
    if (page.LineNumberRestart == lnEachSection) out_.Word(rw_linerestart);
    if (page.LineNumberRestart == lnContinuous) out_.Word(rw_linecont);
  }
}
