// Brings the tags of a paragraph into their one canonical order, so that equal texts have equal contents, and notes
// what the paragraph holds.
#include "document/model/DocModel.h"
#include "document/model/FieldTypes.h"
#include "document/model/SymbolText.h"
#include "foundation/managers/Fonts.h"

namespace {

bool HoldsStory(const TField& field) { return field.Kind == fkNote || field.Kind == fkHeaderFooter; }

// A field tag stands in front of property tags. Among field tags that meet at one place, notes and headers come
// outermost: their beginnings in front of the others', their ends behind. What holds a whole story has even those
// inside that both begin and end at its beginning. The end of an index entry follows its text at once.
bool StandsInFront(const TContentItem& tag, const TContentItem& previous) {
  if (previous.IsText()) return false;
  if (previous.IsProp()) return true;
  const TField* field = TField::FromHandle(tag.Value);
  const TField* other = previous.IsField() ? TField::FromHandle(previous.Value) : nullptr;
  if (!field) return false;
  if (tag.Kind == tkFieldEnd && field->IsField(ftXE)) return !(previous.Kind == tkFieldBegin && other == field);
  if (!other) return false;
  const auto isOutermost = [](const TField& each) { return each.IsNotePart() || HoldsStory(each); };
  if (tag.Kind == tkFieldEnd) return previous.Kind == tkFieldEnd && !isOutermost(*field) && isOutermost(*other);
  if (!isOutermost(*field) || isOutermost(*other)) return false;
  return previous.Kind == tkFieldBegin || HoldsStory(*field);
}

// The content as a sequence of items, built up in canonical form.
class TCanonical {
 public:
  void Add(const TContentItem& item) {
    if (item.IsField()) {
      size_t place = items_.size();
      while (place > 0 && StandsInFront(item, items_[place - 1])) place--;
      items_.insert(items_.begin() + static_cast<ptrdiff_t>(place), item);
      if (place < gap_) gap_++;
    } else if (item.IsProp()) {
      AddProp(item);
    } else {
      items_.push_back(item);
      before_ = running_;
      gap_ = items_.size();
    }
  }

  // Properties behind the last character format nothing; a content of tags alone keeps one.
  const std::vector<TContentItem>& Finish() {
    while (items_.size() > 1 && items_.back().IsProp()) items_.pop_back();
    return items_;
  }

 private:
  // Between two characters only the last tag of a property counts, and none that changes nothing.
  void AddProp(const TContentItem& tag) {
    const auto prop = TCharProp(tag.Kind);
    const auto value = static_cast<int32_t>(tag.Value);
    if (value == running_[prop]) return;
    running_[prop] = value;
    for (size_t i = items_.size(); i > gap_ && items_[i - 1].IsProp(); i--) {
      if (items_[i - 1].Kind != tag.Kind) continue;
      items_[i - 1].Value = tag.Value;
      if (value == before_[prop]) items_.erase(items_.begin() + static_cast<ptrdiff_t>(i) - 1);
      return;
    }
    items_.push_back(tag);
  }

  std::vector<TContentItem> items_;
  TCharFormat running_ = DefaultCharFormat();
  TCharFormat before_ = running_;  // at the last character
  size_t gap_ = 0;                 // what stands behind it
};

bool IsTagOfBreak(const TContentItem& item) {
  return item.IsTag(tkChar) && (item.Value == scPageBreak || item.Value == scColumnBreak);
}

// Where the last part ends in which tags may have to move or go, which is behind a character; 0 when there is none.
// Most contents are in order: no fields, and no property tag that changes nothing, or one that has just been changed.
int32_t FindEndOfDisorder(const TContent& content) {
  TCharFormat format = DefaultCharFormat();
  uint32_t changed = 0;  // the properties, since the last character
  bool disorder = false;
  int32_t end = 0;
  for (const TContentItem& item : content) {
    if (item.IsProp()) {
      const auto value = static_cast<int32_t>(item.Value);
      if (std::exchange(format[TCharProp(item.Kind)], value) == value || changed >> item.Kind & 1) disorder = true;
      changed |= 1u << item.Kind;
    } else if (item.IsField()) {
      disorder = true;
    } else {
      if (std::exchange(disorder, false)) end = item.EndUnit();
      changed = 0;
    }
  }
  return disorder || (changed != 0 && content.UnitCount() > TContent::TagUnits) ? content.UnitCount() : end;
}

// Whether the items are all up to a unit, one behind the other. What changes a value or a place leaves a gap.
bool StandAsTheyAre(const std::vector<TContentItem>& items, int32_t end) {
  int32_t unit = 0;
  for (const TContentItem& item : items) {
    if (item.Unit != unit) return false;
    unit = item.EndUnit();
  }
  return unit == end;
}

void PutInOrder(TContent& content) {
  const int32_t end = FindEndOfDisorder(content);
  if (end == 0) return;
  TCanonical canonical;
  for (const TContentItem& item : content) {
    if (item.Unit == end) break;
    canonical.Add(item);
  }
  const std::vector<TContentItem>& items = canonical.Finish();
  if (StandAsTheyAre(items, end)) return;
  TContent ordered;
  ordered.Reserve(content.UnitCount());
  for (const TContentItem& item : items) {
    if (item.IsText()) {
      ordered.AddText(item.Text);
    } else {
      ordered.AddTag(item.Kind, item.Value);
    }
  }
  ordered.Add(content, end, content.UnitCount() - end);
  content = std::move(ordered);
}

}  // namespace

void TPar::Normalize() {
  if (Has(pfNormalized)) return;
  Flags = (Flags & ~uint32_t{pfContentFlags}) | pfNormalized;
  CharStyles = 0;
  anchoredShapes_.Clear();

  PutInOrder(Content);
  int32_t behind = 0;
  leadingBreaks_ = 0;
  bool onlyBreaks = true;
  for (const TContentItem& item : Content) {
    const int32_t offset = behind;
    behind += item.Length();
    onlyBreaks = onlyBreaks && (item.Length() == 0 || IsTagOfBreak(item));
    if (onlyBreaks) leadingBreaks_ = behind;
    if (item.IsText()) continue;
    if (item.Kind == cpFont) {
      const TRegFont* font = TRegFont::FromHandle(item.Value);
      if (font && IsSymbolFont(*font)) Flags |= pfSymbolText;
    } else if (item.Kind == cpCharStyle) {
      if (static_cast<int32_t>(item.Value) >= 0) CharStyles |= 1u << item.Value % 32;
    } else if (item.Kind == cpOffset) {
      if (item.Value != 0) Flags |= pfRaisedText;
    } else if (item.Kind == tkShape) {
      if (TShape* shape = TShape::FromHandle(item.Value)) {
        Flags |= shape->IsHorizontalRule() ? pfHorizontalRule : pfInlineShapes;
        shape->AnchorPar = this;
        shape->AnchorChar = offset;
      }
    } else if (item.IsField()) {
      Flags |= pfFields;
      TField* field = item.Kind == tkFieldBegin ? TField::FromHandle(item.Value) : nullptr;
      if (!field) continue;
      if (field->IsField(ftSymbol)) Flags |= pfSymbolText;
      if (field->Kind == fkDropCap && offset == 0) Flags |= pfDropCap;
      if (field->Kind == fkShapeAnchor && field->Shape) {
        Flags |= pfAnchoredShapes;
        anchoredShapes_.Add(field->Shape);
        field->Shape->AnchorPar = this;
        field->Shape->AnchorChar = offset;
        field->Shape->AnchorField = field;
      }
    }
  }

  // A copy has no room to spare. A long paragraph keeps its room: it is written in, and copying takes time.
  constexpr size_t longText = 1 << 14;
  const std::u16string& units = Content.Units();
  if (units.size() < longText && units.capacity() > units.size()) Content = TContent(Content);
}
