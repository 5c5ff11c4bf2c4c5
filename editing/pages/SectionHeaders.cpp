// Which headers and footers a section has: its own, or those of the one before. And page numbers put into all of them.
#include <algorithm>
#include <map>
#include <ranges>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/PageMeasures.h"
#include "document/model/Pictures.h"
#include "document/model/UnusedHeaders.h"
#include "document/view/SelectedSections.h"
#include "editing/ActionKinds.h"
#include "editing/Actions.h"
#include "editing/DocEditing.h"
#include "editing/formatting/FormatRequests.h"
#include "editing/pages/SectionHeaders.h"
#include "editing/places/ChapterPages.h"
#include "editing/text/CaretScope.h"
#include "editing/text/Deletion.h"
#include "editing/undo/UndoKinds.h"
#include "editing/undo/ValueStep.h"
#include "foundation/core/Host.h"

namespace {

// What a section inherits depends on which ones stand before it, so the ranges are refreshed
// first. The result is null if neither the section nor one it inherits from fills the slot.
TField* FindShownHeader(TDocModel& doc, const TSection* section, size_t slot) {
  doc.UpdateSectionRanges();
  return section->GetShownHeader(slot);
}

// HeaderSlotCount when the page shows none that is being edited.
size_t FindEditedSlot(TDocLayout& doc) {
  // Compares with what the page shows, not with what its section owns, so an inherited header is
  // found as well. With no edited field the search starts at the end and is skipped.
  size_t slot = doc.EditedField ? 0 : size_t{HeaderSlotCount};
  while (slot < HeaderSlotCount &&
         FindShownHeader(doc, doc.GetSectionOfHeaders(doc.EditedPage), slot) != doc.EditedField) {
    slot++;
  }
  return slot;
}

std::pair<int, int> ParsOf(TDocModel& doc, const TField& header) {
  // A field that ends at offset 0 takes nothing of that paragraph: a range from {4, 0} to {6, 0}
  // covers the paragraphs 4 and 5. Both numbers are inclusive.
  const TFragment range = doc.GetFieldRange(header);
  return {range.Start.Par, range.End.Offset == 0 ? range.End.Par - 1 : range.End.Par};
}

// Paragraphs with fields, shapes and rows of their own. Bookmarks stay behind: a name exists once.
class THeaderCopier {
 public:
  explicit THeaderCopier(TDocModel& doc) : doc_(doc) {}

  // Builds paragraphs that the caller still has to insert, with copy's begin and end tags around
  // the content. The tags of the old header drop out by themselves, since CopyOf answers null for
  // fkHeaderFooter. The copied formats are the paragraphs' own.
  TParList Copy(const TField& header, const TField& copy) {
    TParList pars;
    const auto [first, last] = ParsOf(doc_, header);
    within_ = {{first, 0}, doc_.GetParEndPos(last)};
    for (int index = first; index <= last; index++) {
      TPar* par = pars.Add(std::make_unique<TPar>(doc_));
      par->Format = doc_.Pars[index]->Format;
      if (index == first) par->Content.AddTag(tkFieldBegin, copy.Handle());
      for (const TContentItem& item : doc_.Pars[index]->Content) Add(par->Content, item);
      if (index == last) par->Content.AddTag(tkFieldEnd, copy.Handle());
    }
    return pars;
  }

 private:
  void Add(TContent& content, const TContentItem& item) {
    if (item.IsText()) {
      content.AddText(item.Text);
    } else if (item.IsField()) {
      if (const TField* field = CopyOf(*TField::FromHandle(item.Value))) content.AddTag(item.Kind, field->Handle());
    } else if (item.Kind == tkShape) {
      content.AddTag(tkShape, CopyOf(*TShape::FromHandle(item.Value))->Handle());
    } else if (item.Kind == tkRowEnd) {
      // Rows and shapes are copied as objects, not as handles, so a later change to the copy
      // doesn't reach the original.
      const TRowFormat& format = *TTableRow::FromHandle(item.Value);
      content.AddTag(tkRowEnd, doc_.TableRows.Add(std::make_unique<TTableRow>(format))->Handle());
    } else {
      content.AddTag(item.Kind, item.Value);
    }
  }
  TShape* CopyOf(const TShape& shape) { return doc_.Shapes.Add(CopyShape(shape, doc_)); }
  TField* CopyOf(const TField& field) {
    if (field.Kind == fkHeaderFooter || field.Kind == fkBookmark) return nullptr;
    const TFragment range = doc_.GetFieldRange(field);
    // A field that reaches beyond the header would leave a begin without its end in the copy, so
    // both its tags are dropped.
    if (range.Start < within_.Start || range.End > within_.End) return nullptr;
    // The begin and end tags of a field pass here one after the other and must get the same new
    // field. The first visit makes it and the map hands it out again on the second.
    TField*& copy = fields_[&field];
    if (copy) return copy;
    copy = doc_.NewField(field.Kind, field.Type, field.Code);
    copy->Flags = field.Flags;
    copy->MarkText = field.MarkText;
    if (field.Shape) copy->Shape = CopyOf(*field.Shape);
    return copy;
  }

  TDocModel& doc_;
  TFragment within_;
  std::map<const TField*, TField*> fields_;
};

// The headers, or the footers, with their slots.
std::vector<std::pair<TField*, int>> CollectHeaders(const TDocModel& doc, bool footers) {
  std::vector<std::pair<TField*, int>> headers;
  for (const auto& section : doc.Sections) {
    for (int slot = 0; slot < HeaderSlotCount; slot++) {
      // Looks at the slots themselves, so an inherited header appears once, with the section that
      // owns it.
      TField* field = section->HeaderFooters[static_cast<size_t>(slot)];
      if (field && IsFooterSlot(slot) == footers) headers.emplace_back(field, slot);
    }
  }
  return headers;
}

void CopyHeader(TDocEditing& doc, TSection& section, THeaderSlot from, THeaderSlot to) {
  const TField* source = FindShownHeader(doc, &section, from);
  if (!source) return;
  TDocEditing::THeaderFooters headers = section.HeaderFooters;
  // The source may be inherited, and the target slot may already be filled. The copy is inserted
  // and put into the section first; only then is the old field deleted, when no slot refers to it
  // any more. Replacing zero paragraphs at the start of the story means inserting there.
  TField* old = std::exchange(headers[to], doc.NewField(fkHeaderFooter, source->Type));
  doc.ReplacePars(doc.GetStoryStart(stHeadersFooters), 0, THeaderCopier(doc).Copy(*source, *headers[to]),
                  stHeadersFooters);
  doc.SetSectHeaders(section, headers);
  if (old) doc.DeleteHeaderFooter(*old);
}

}  // namespace

bool TDocEditing::IsHeaderInherited() {
  const size_t slot = FindEditedSlot(*this);
  // Something is being edited on this page, but the section's own slot is empty, so it comes from
  // an earlier section.
  return slot < HeaderSlotCount && !GetSectionOfHeaders(EditedPage)->HeaderFooters[slot];
}

bool TDocEditing::CanLinkHeader() {
  const size_t slot = FindEditedSlot(*this);
  UpdateSectionRanges();
  return slot < HeaderSlotCount && GetSectionOfHeaders(EditedPage)->GetInheritedHeader(slot);
}

// Doesn't touch the slots of the section, so the caller must have taken the field out of them. The
// caret is put back and corrected: with the paragraphs 3 and 4 gone, 7 becomes 5, and a caret that
// stood in the header itself goes to the start of the document.
void TDocEditing::DeleteHeaderFooter(TField& field) {
  const auto [first, last] = ParsOf(*this, field);
  const TDocPos caret = Caret;
  DeletePars(*this, first, last);
  Caret = caret;
  if (Caret.Par > last) {
    Caret.Par -= last - first + 1;
  } else if (Caret.Par >= first) {
    Caret = {};
  }
  if (EditedField == &field) EditedField = nullptr;
}

namespace {

// Or gives the section a copy of its own.
void LinkHeaderToPrevious(TDocEditing& doc) {
  if (!doc.CanLinkHeader()) return;
  const size_t slot = FindEditedSlot(doc);
  TSection& section = *doc.GetSectionOfHeaders(doc.EditedPage);
  TField& shown = *doc.EditedField;
  TDocEditing::THeaderFooters headers = section.HeaderFooters;
  const bool inherited = !headers[slot];
  doc.Selection.Reset();
  // Works as a switch: an inherited header becomes an own copy, and an own one gives way to that
  // of the section before. CanLinkHeader has made sure that there is one to fall back on.
  headers[slot] = inherited ? doc.NewField(fkHeaderFooter) : nullptr;
  if (inherited) {
    doc.ReplacePars(doc.GetStoryStart(stHeadersFooters), 0, THeaderCopier(doc).Copy(shown, *headers[slot]),
                    stHeadersFooters);
  }
  doc.SetSectHeaders(section, headers);
  // The slot is already empty, so the field can go. As it is the edited one, the deletion also
  // clears EditedField, and the line below looks up what the section shows now so that editing
  // goes on there.
  if (!inherited) doc.DeleteHeaderFooter(shown);
  doc.EditedField = FindShownHeader(doc, &section, slot);
  LeaveCaretAt(doc, doc.GetEditedFieldRange().Start);
}

}  // namespace

void TDocEditing::GiveSectionHeader(TSection& section, THeaderSlot slot) {
  const auto give = [&] {
    // A cleared request changes only what is set in it. The first and even slots are shown only
    // with TitlePage or EvenOddHeaders on, so the flag that belongs to the slot is turned on along
    // with the header.
    TPageSetup request;
    ClearPageSetup(request);
    if (slot == hsFirstHeader || slot == hsFirstFooter) request.TitlePage = 1;
    if (slot == hsEvenHeader || slot == hsEvenFooter) request.EvenOddHeaders = 1;
    UpdateSectionRanges();
    SetPageParams(request, GetRangeSections(*this, MakeCaretFragment(section.FirstPar, 0)));
    THeaderFooters headers = section.HeaderFooters;
    if (headers[slot]) return;
    headers[slot] = NewField(fkHeaderFooter);
    // The new field sits in the local array so far, not in the section, so FindShownHeader still
    // finds the inherited header to copy. AddMissingHeaders has run before this and gives the slot
    // something to show, which the dereference relies on.
    TParList copy = THeaderCopier(*this).Copy(*FindShownHeader(*this, &section, slot), *headers[slot]);
    ReplacePars(GetStoryStart(stHeadersFooters), 0, std::move(copy), stHeadersFooters);
    SetSectHeaders(section, headers);
  };
  // Taken before AddMissingHeaders, so that RunOrChain can tell whether that call did something
  // the new action has to be chained to.
  const int32_t before = GetLastOperationId();
  AddMissingHeaders();
  Do.RunOrChain(before, ukHeaderFooter, [&] { Do.Run(daLinkToPrevious, give, ukHeaderFooter); });
}

TParList EmptyHeader(TDocModel& doc, const TField& header, size_t slot) {
  TParList pars;
  TPar& par = *pars.Add(std::make_unique<TPar>(doc));
  TCharFormat format = DefaultCharFormat();
  const int style = doc.Styles.IndexOfId(IsFooterSlot(static_cast<int>(slot)) ? siFooter : siHeader);
  // Without the style the paragraph gets the default character format and no paragraph format of
  // its own. Callers that want the style call EnsureHeaderFooterStyles first. The result is one
  // empty paragraph between the field's tags, still to be inserted.
  if (style >= 0) {
    doc.Styles[style]->ResolveFormat(&format, &par.Format);
    par.Format.Set(ppStyle, style);
    FillUnsetParProps(par.Format, DefaultParFormat());
  }
  par.Content.AddTag(tkFieldBegin, header.Handle());
  par.Content.AddFirstFormat(format);
  par.Content.AddTag(tkChar, scParEnd);
  par.Content.AddTag(tkFieldEnd, header.Handle());
  return pars;
}

namespace {

TDocEditing::THeaderFooters ShownHeaders(TDocEditing& doc, const TSection& section) {
  TDocEditing::THeaderFooters shown;
  for (size_t slot = 0; slot < shown.size(); slot++) shown[slot] = FindShownHeader(doc, &section, slot);
  return shown;
}

}  // namespace

TShownHeaders GetShownHeaders(TDocEditing& doc) {
  // A snapshot to take before sections change and to hand to KeepShownHeaders afterwards. It is
  // keyed by section, so it holds when their order changes, but it points to the fields
  // themselves: none of these may be deleted while it is in use.
  TShownHeaders shown;
  for (const auto& section : doc.Sections) shown[section.get()] = ShownHeaders(doc, *section);
  return shown;
}

namespace {

// The first section gets an empty header or footer where it has none and an annex does: whatever is typed there reaches
// all pages but those of the annex.
void FillFirstSection(TDocEditing& doc, TShownHeaders& wanted) {
  TSection& first = *doc.Sections[0];
  TDocEditing::THeaderFooters headers = first.HeaderFooters;
  // A copy, because the loop below fills the empty slots of wanted, including those of the first
  // section.
  const TDocEditing::THeaderFooters shownByFirst = wanted[&first];
  TParList pars;
  for (size_t slot = 0; slot < headers.size(); slot++) {
    const auto isFilled = [&](const auto& other) { return other->IsAnnex && other->HeaderFooters[slot]; };
    if (headers[slot] || shownByFirst[slot] || std::ranges::none_of(doc.Sections, isFilled)) continue;
    doc.EnsureHeaderFooterStyles();
    headers[slot] = doc.NewField(fkHeaderFooter, AddedEmpty);
    pars.InsertList(pars.Count(), EmptyHeader(doc, *headers[slot], slot));
    // Sections that showed nothing will now show the new empty header. Noting it as wanted keeps
    // KeepShownHeaders from taking it for a difference and giving them empty ones of their own.
    for (auto& [section, shown] : wanted) {
      if (!shown[slot]) shown[slot] = headers[slot];
    }
  }
  if (pars.Count() == 0) return;
  const TDocPos caret = doc.Caret;
  doc.ReplacePars(doc.GetStoryStart(stHeadersFooters), 0, std::move(pars), stHeadersFooters);
  doc.SetSectHeaders(first, headers);
  doc.Caret = caret;
}

// Sections that came between others with the same headers keep theirs for themselves.
void PartAnnexes(TDocEditing& doc, TShownHeaders& wanted) {
  // It takes a host, something between and a section behind, so the third section is the first
  // that can matter. It counts if it has no headers of its own and no longer shows what it should.
  for (size_t behind = 2; behind < doc.Sections.size(); behind++) {
    const TSection& section = *doc.Sections[behind];
    const auto shown = wanted.find(&section);
    if (shown == wanted.end() || section.HeaderFooters != TDocEditing::THeaderFooters{}) continue;
    if (ShownHeaders(doc, section) == shown->second) continue;
    const auto isHost = [&](const auto& other) {
      const auto its = wanted.find(other.get());
      return its != wanted.end() && its->second == shown->second && !other->IsAnnex;
    };
    // Walks back to the nearest section that is no annex and shows the same headers. If 0 is the
    // host and 3 is looked at, next ends at 1, and 1 and 2 become annexes. With no host (0), or
    // the host right in front (behind), there is nothing to part.
    size_t next = behind;  // to the host
    while (next > 0 && !isHost(doc.Sections[next - 1])) next--;
    if (next == 0 || next == behind) continue;
    for (size_t annex = next; annex < behind; annex++)
      CommitValue(doc, doc.Sections[annex]->IsAnnex, true, [&doc] { doc.InvalidateFromPar(0); });
    FillFirstSection(doc, wanted);
  }
}

// Headers stay with the first section that shows them, and the later ones go on with it. It may have come in front of
// the one whose they were.
void HandHeadersForward(TDocEditing& doc, const TShownHeaders& wanted, const auto& mayShare) {
  for (const auto& owner : doc.Sections) {
    for (size_t slot = 0; slot < HeaderSlotCount; slot++) {
      TField* header = owner->HeaderFooters[slot];
      const auto shows = [&](const auto& section) {
        const auto shown = wanted.find(section.get());
        return shown != wanted.end() && shown->second[slot] == header;
      };
      if (!header || !shows(owner)) continue;
      // The owner matches too, so the search ends there at the latest and looks only at sections
      // in front of it. If section 1 owns a header that the new section 0 should show as well, it
      // moves to 0 and 1 inherits it.
      const auto heir = std::ranges::find_if(doc.Sections, [&](const auto& section) {
        return section == owner ||
               (shows(section) && !section->HeaderFooters[slot] && section->IsAnnex == owner->IsAnnex &&
                section->FirstPar <= section->LastPar && mayShare(*section, header, slot));
      });
      if (*heir == owner) continue;
      // Owner first, then heir, so that the header is never in two slots.
      for (TSection* section : {owner.get(), heir->get()}) {
        TDocEditing::THeaderFooters headers = section->HeaderFooters;
        headers[slot] = section == owner.get() ? nullptr : header;
        doc.SetSectHeaders(*section, headers);
      }
    }
  }
}

}  // namespace

bool IsCommonHeader(TDocEditing& doc, const TField* header, size_t slot, const TShownHeaders& shown) {
  // Answers whether a newcomer may show this header as a matter of course. That is so if no
  // section in shown has another visible one, or if several sections at the highest level share
  // it, which makes it a header of the document and not of one chapter.
  const THeaderLook look = GetHeaderLook(doc, header);
  bool isOnly = true;
  std::vector<const TSection*> sections;
  std::map<const TField*, const TField*> copied;  // behind a sheet, text goes on with a copy
  const auto originalOf = [&](const TField* copy) { return copied.contains(copy) ? copied[copy] : copy; };
  for (const auto& section : doc.Sections) {
    const auto found = shown.find(section.get());
    if (found == shown.end() || section->FirstPar > section->LastPar) continue;
    const TField* own = found->second[slot];
    const THeaderLook ownLook = GetHeaderLook(doc, own);
    isOnly &= ownLook == look || ownLook.IsEmpty();  // many programs store a copy for each section
    // Finds the nearest earlier section with the same page measures. If upright text A is followed
    // by a wide sheet B and upright text C whose header looks like A's, C's field is noted as a
    // copy of A's. originalOf resolves before storing, so one lookup is enough even after several
    // sheets.
    const auto text = std::ranges::find_if(sections | std::views::reverse, [&](const TSection* other) {
      return !HaveOtherMeasures(other->PageSetup, section->PageSetup);
    });
    const bool isBehindSheet = text != sections.rbegin() && text != sections.rend();
    const TField* before = isBehindSheet ? shown.at(*text)[slot] : own;
    if (own != before && GetHeaderLook(doc, before) == ownLook) copied[own] = originalOf(before);
    sections.push_back(section.get());
  }
  std::map<int32_t, int> chapters;  // by level: sections within a chapter are not others
  for (const TSection* section : sections) {
    if (originalOf(shown.at(section)[slot]) == originalOf(header)) chapters[GetHighestLevel(doc, *section)]++;
  }
  // The map is sorted, so begin() is the highest level found. Counts of 2 at level 0 and 5 at
  // level 1 make the header common; 1 and 5 do not, as those five belong to one chapter.
  return isOnly || (!chapters.empty() && chapters.begin()->second > 1);
}

void KeepShownHeaders(TDocEditing& doc, TShownHeaders before, const std::set<const TSection*>& newcomers) {
  doc.UpdateSectionRanges();
  // Newcomers are left out here, so that they don't count as proof that a header is common. In
  // before they stay, since they have headers to show as well.
  TShownHeaders old = before;
  std::erase_if(old, [&](const auto& shown) { return newcomers.contains(shown.first); });
  const auto mayShare = [&](const TSection& section, const TField* header, size_t slot) {
    return !newcomers.contains(&section) || IsCommonHeader(doc, header, slot, old);
  };
  // The cheap remedies come first: moving a header to an earlier section, then marking annexes.
  // Only where a section still shows something else does the loop below make copies.
  HandHeadersForward(doc, before, mayShare);
  PartAnnexes(doc, before);
  std::map<const TField*, const TField*> copies;  // whose they are: later sections can show them too
  for (const auto& section : doc.Sections) {
    const auto shown = before.find(section.get());
    if (shown == before.end() || section->LastPar < section->FirstPar) continue;
    TDocEditing::THeaderFooters headers = section->HeaderFooters;
    TParList pars;
    for (size_t slot = 0; slot < headers.size(); slot++) {
      const TField* wanted = shown->second[slot];
      const TField* now = FindShownHeader(doc, section.get(), slot);
      const auto copy = copies.find(now);
      // Nothing is needed if the slot has its own header, shows the right one, or inherits a copy
      // of it made just before: when section 2 got copy c of h, section 3 now shows c and is
      // content.
      if (headers[slot] || now == wanted || (copy != copies.end() && copy->second == wanted)) continue;
      const bool looksSame = now && wanted && GetHeaderLook(doc, now) == GetHeaderLook(doc, wanted);
      if (looksSame && mayShare(*section, wanted, slot)) continue;
      if (!wanted) doc.EnsureHeaderFooterStyles();
      headers[slot] = doc.NewField(fkHeaderFooter);
      copies[headers[slot]] = wanted;
      // If nothing was wanted but something would be inherited, an empty header of its own hides
      // that. The section gets its headers before the next one is looked at, because that one may
      // inherit them.
      pars.InsertList(pars.Count(), wanted ? THeaderCopier(doc).Copy(*wanted, *headers[slot])
                                           : EmptyHeader(doc, *headers[slot], slot));
    }
    if (pars.Count() == 0) continue;
    const TDocPos caret = doc.Caret;
    doc.ReplacePars(doc.GetStoryStart(stHeadersFooters), 0, std::move(pars), stHeadersFooters);
    doc.SetSectHeaders(*section, headers);
    doc.Caret = caret;
  }
}

bool HasFacingHeaders(TDocEditing& doc) {
  // The first section stands for the whole document here. Facing then means that somewhere the
  // even page looks different, not merely that the setting is on.
  if (!doc.Sections[0]->PageSetup.EvenOddHeaders) return false;
  const auto look = [&](const auto& section, size_t slot) {
    return GetHeaderLook(doc, FindShownHeader(doc, section.get(), slot));
  };
  return std::ranges::any_of(doc.Sections, [&](const auto& section) {
    return look(section, hsHeader) != look(section, hsEvenHeader) ||
           look(section, hsFooter) != look(section, hsEvenFooter);
  });
}

void FaceHeaders(TDocEditing& doc) {
  const TDocPos caret = doc.Caret;
  const TCompoundFragment selection = doc.Selection;
  for (const auto& section : doc.Sections) {
    // Only own headers are copied. Sections that inherit the odd one will inherit the even one
    // from the same section. The copies are made before EvenOddHeaders is turned on for the whole
    // main text.
    if (section->HeaderFooters[hsHeader]) CopyHeader(doc, *section, hsHeader, hsEvenHeader);
    if (section->HeaderFooters[hsFooter]) CopyHeader(doc, *section, hsFooter, hsEvenFooter);
  }
  TPageSetup request;
  ClearPageSetup(request);
  request.EvenOddHeaders = 1;
  doc.SetPageParams(request, GetRangeSections(doc, doc.GetMainTextRange()));
  doc.GetPostActions().Caret = doc.Caret = caret;
  doc.GetPostActions().Selection = doc.Selection = selection;
}

TAnnexWithoutHost::TAnnexWithoutHost(TDocEditing& doc, TSection& annex, bool losesHost) : doc_(doc), annex_(annex) {
  if (!losesHost || !annex.IsAnnex) return;
  doc.UpdateSectionRanges();
  for (const auto& section : doc.Sections) {
    // Sections behind that are no annexes get their headers from the host, not from the annex.
    // behind_ stays empty if the host doesn't go or the section is no annex, and that tells
    // KeepHeaders to do nothing.
    if (section->Index > annex.Index && !section->IsAnnex) behind_[section.get()] = ShownHeaders(doc, *section);
  }
}

void TAnnexWithoutHost::KeepHeaders() {
  if (behind_.empty()) return;
  // The annex becomes an ordinary section first. From then on the ones behind would go on with its
  // headers, and KeepShownHeaders gives back to them what they showed before.
  CommitValue(doc_, annex_.IsAnnex, false, [&doc = doc_] { doc.InvalidateFromPar(0); });
  KeepShownHeaders(doc_, behind_);
}

bool StandAtEdge(const TSection& section, bool footers) {
  return (footers ? section.PageSetup.FooterDistance : section.PageSetup.HeaderDistance) <= 0;
}

void MoveFromEdge(TDocEditing& doc, TSection& section, bool footers) {
  constexpr int32_t usual = 720;
  TPageSetup request;
  ClearPageSetup(request);
  const int32_t margin = footers ? section.PageSetup.Bottom : section.PageSetup.Top;
  (footers ? request.FooterDistance : request.HeaderDistance) = std::clamp(margin / 2, 0, usual);
  doc.SetPageParams(request, TList<TSection*>{&section});
}

bool ShowsNone(TDocEditing& doc, const TSection& section, bool footers) {
  const TDocEditing::THeaderFooters shown = ShownHeaders(doc, section);
  for (int slot = 0; slot < HeaderSlotCount; slot++) {
    if (IsFooterSlot(slot) == footers && !GetHeaderLook(doc, shown[static_cast<size_t>(slot)]).IsEmpty()) return false;
  }
  return true;
}

bool THeaderLook::operator==(const THeaderLook& other) const {
  // Pictures are compared by their data, not by shape, so a header and its copy made by
  // THeaderCopier are equal. Formatting plays no part.
  return Text == other.Text && std::ranges::equal(Pictures, other.Pictures, [](const TShape* a, const TShape* b) {
           return a->Graphic->SameData(*b->Graphic);
         });
}

// Other programs call the style of a running head by its level, or in their own language.
static std::u16string GetShownCode(TDocEditing& doc, const TField& field) {
  // Codes of this type are parsed and written anew in one fixed form, so two spellings that name
  // the same style compare as equal.
  if (!field.IsField(ftStyleRef)) return field.Code;
  const TStyleRefField shown = ParseStyleRefField(doc.Styles, field.Code);
  return u"STYLEREF " + shown.StyleName + (shown.FromBottom ? u" \\l" : u"") + (shown.InsertNumber ? u" \\n" : u"");
}

THeaderLook GetHeaderLook(TDocEditing& doc, const TField* header) {
  if (!header) return {};
  THeaderLook look;
  const auto [first, last] = ParsOf(doc, *header);
  for (int par = first; par <= last; par++) {
    // Computed fields count by their code and not by their result, which may differ from section
    // to section. The depth keeps nested fields from adding theirs to that of the outer one. A
    // hyperlink counts as the text it shows.
    int inField = 0;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      const TField* field = item.IsField() ? TField::FromHandle(item.Value) : nullptr;
      const bool computed = field && field->Kind == fkField && !field->IsField(ftHyperlink);
      if (computed && item.Kind == tkFieldBegin && inField++ == 0) look.Text += GetShownCode(doc, *field);
      if (computed && item.Kind == tkFieldEnd) inField--;
      if (item.IsText() && inField == 0) look.Text += item.Text;
      const TShape* shape = item.IsTag(tkShape) ? TShape::FromHandle(item.Value) : field ? field->Shape : nullptr;
      // A field's shape is met at both of its tags and is counted at the first only.
      if (shape && item.Kind != tkFieldEnd) look.Pictures.push_back(shape);
    }
    // Paragraph ends are noted between paragraphs, not after the last, so a header of one empty
    // paragraph has the same look as none at all.
    if (par < last) look.Text += scParEnd;
  }
  return look;
}

bool DifferOnlyInHeaders(const TSection& a, const TSection& b) {
  // Copies a and takes over from b whatever may differ, so that the comparison covers everything
  // else. The order matters: with a title page in a but not in b they still match, while one in b
  // alone makes them differ.
  TSectionSettings settings = a;
  settings.Format.BreakKind = b.Format.BreakKind;
  settings.PageNumberStart = b.PageNumberStart;
  settings.PageSetup.TitlePage &= b.PageSetup.TitlePage;  // the title stays in front
  settings.PageSetup.HeaderDistance = b.PageSetup.HeaderDistance;
  settings.PageSetup.FooterDistance = b.PageSetup.FooterDistance;
  return settings == b;
}

bool LookAlike(TDocEditing& doc, const TSection& a, const TSection& b) {
  if (!DifferOnlyInHeaders(a, b)) return false;
  // How far from the edge they stand means nothing where there are none: programs write anything there.
  for (const bool footers : {false, true}) {
    const auto distance = footers ? &TPageSetup::FooterDistance : &TPageSetup::HeaderDistance;
    // Asking a alone is enough. If b showed something where a shows nothing, the comparison of the
    // looks below would fail.
    if (a.PageSetup.*distance != b.PageSetup.*distance && !ShowsNone(doc, a, footers)) return false;
  }
  return std::ranges::equal(ShownHeaders(doc, a), ShownHeaders(doc, b), [&](const TField* one, const TField* other) {
    return one == other || GetHeaderLook(doc, one) == GetHeaderLook(doc, other);
  });
}

// --- Page numbers

namespace {

// All headers, or all footers.
bool HoldOnlyPageNumbers(TDocEditing& doc, bool footers) {
  for (const auto& [header, slot] : CollectHeaders(doc, footers)) {
    const auto [first, last] = ParsOf(doc, *header);
    for (int par = first; par <= last; par++) {
      if (doc.IsInTable(par)) return false;
      // An empty paragraph holds only its mark and does no harm. In others the page field must
      // fill the paragraph up to the mark; a word beside it, or a table, gives false.
      if (doc.GetParLength(par) == 1) continue;
      const TField* number = doc.FindFieldOfType({par, 0}, ftPage);
      if (!number || doc.GetFieldRange(*number) != MakeParFragment(par, 0, doc.GetParLength(par) - 1)) return false;
    }
  }
  return true;
}

// In the place of what the headers or footers hold.
void PutPageNumbers(TDocEditing& doc, const TPageNumberPlace& place) {
  const bool facing = place.Alignment >= pgInside;
  doc.UpdateSectionRanges();
  // Pages that get headers and footers of their own lose nothing of those that take no numbers.
  const THeaderSlot other = place.InFooter ? hsHeader : hsFooter;
  for (const auto& section : doc.Sections) {
    if (facing && !section->PageSetup.EvenOddHeaders && section->HeaderFooters[other])
      CopyHeader(doc, *section, other, place.InFooter ? hsEvenHeader : hsEvenFooter);
  }
  for (TSection* section : GetRangeSections(doc, {})) {
    if (!place.OnFirstPage && !section->PageSetup.TitlePage)
      CopyHeader(doc, *section, other, place.InFooter ? hsFirstHeader : hsFirstFooter);
  }
  TPageSetup request;
  ClearPageSetup(request);
  if (facing) request.EvenOddHeaders = 1;
  doc.SetPageParams(request, GetRangeSections(doc, doc.GetMainTextRange()));
  // The request is used twice: even and odd pages hold for all sections of the text, the title
  // page only for those at its start, which the empty range stands for.
  if (!place.OnFirstPage) request.TitlePage = 1;
  doc.SetPageParams(request, GetRangeSections(doc, {}));
  for (TSection* section : GetRangeSections(doc, doc.GetMainTextRange())) {
    if (StandAtEdge(*section, place.InFooter)) MoveFromEdge(doc, *section, place.InFooter);
  }

  for (const auto& [header, slot] : CollectHeaders(doc, place.InFooter)) {
    const auto [first, last] = ParsOf(doc, *header);
    for (int par = first; par <= last; par++) {
      if (doc.GetParLength(par) == 1) continue;
      // The field goes first, then what text is left in front of the mark. Headers of the first
      // page are emptied as well, even if the next check leaves them without a number.
      if (TField* number = doc.FindFieldOfType({par, 0}, ftPage)) doc.DeleteField(*number);
      doc.DeleteText(MakeParFragment(par, 0, doc.GetParLength(par) - 1));
    }
    if (!place.OnFirstPage && (slot == hsFirstHeader || slot == hsFirstFooter)) continue;
    const bool even = slot == hsEvenHeader || slot == hsEvenFooter;
    // With pgInside, even pages have their number on the right and odd ones on the left. Otherwise
    // it is the other way round: even on the left, odd on the right.
    const int32_t alignment = !facing                                 ? int32_t{place.Alignment}
                              : even == (place.Alignment == pgInside) ? paRight
                                                                      : paLeft;
    const TField* number = doc.NewField(fkField, ftPage, u"PAGE");
    TTextBlock block;
    block.Tail.AddTag(tkFieldBegin, number->Handle());
    block.Tail.AddFirstFormat(doc.Pars[first]->GetPlainFormat(0));
    // A result for the field to hold until its real value is computed.
    block.Tail.AddText(u"1");
    block.Tail.AddTag(tkFieldEnd, number->Handle());
    doc.InsertBlock(std::move(block), {first, 0});
    doc.FormatParagraphs(doc.GetParRange(first), {{ppAlignment, alignment}});
  }
  doc.InvalidateFromPar(0);
}

}  // namespace

// --- The actions

void TDocActions::LinkToPrevious() {
  Run(daLinkToPrevious, [&] { LinkHeaderToPrevious(doc_); });
}

void TDocActions::InsertPageNumbers(const TPageNumberPlace& place) {
  // Checked before anything is changed, since PutPageNumbers deletes what the headers or footers
  // hold. Refusing here leaves the document as it is.
  if (!HoldOnlyPageNumbers(doc_, place.InFooter)) {
    Host().ShowMessageBox(
        "Le présent document contient un ou plusieurs en-têtes ou pieds de page non vides. Aucun numéro de page ne "
        "peut "
        "y être inséré automatiquement car cela pourrait affecter ces en-têtes ou pieds de page de manière "
        "imprévisible.\r\rPour insérer un numéro de page, veuillez, s'il vous plaît,\r\r a) activer le mode "
        "\"Affichage "
        "| En-tête et pied de page\",\r b) placer la barre d'insertion à l'intérieur de l'en-tête ou du pied de page "
        "voulu,\r c) utiliser le bouton \"Insérer le numéro de page\" situé sur la barre d'outils \"En-tête/Pied de "
        "page\".",
        bkInformation, bbOk);
    return;
  }
  doc_.LeaveHeaderFooter();
  const TDocPos caret = doc_.Caret;
  const int32_t before = doc_.GetLastOperationId();
  // Numbers are written only into headers that exist, so missing ones are made first. The
  // operation id from before lets RunOrChain join the two, so that they belong together.
  doc_.AddMissingHeaders();
  RunOrChain(before, ukPageNumbers, [&] {
    Run(daPageNumbers, [&] {
      const TCompoundFragment selection = doc_.Selection;
      PutPageNumbers(doc_, place);
      doc_.GetPostActions().Caret = doc_.Caret = caret;
      doc_.GetPostActions().Selection = selection;
    });
  });

  // The user sees the result, and can go on there.
  doc_.ToggleHeaderFooterEditing();
  // Editing starts in a header, so for footers it moves to the footer of the same page.
  if (doc_.EditedField && place.InFooter) {
    doc_.EnterHeaderFooterEditing(doc_.Pages[static_cast<size_t>(doc_.EditedPage)]->FooterField, doc_.EditedPage);
  }
}
