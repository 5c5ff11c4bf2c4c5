// Fields that number their paragraph (AUTONUM, AUTONUMLGL, AUTONUMOUT). Other programs count them whenever they show
// them, and store no number.
#include <array>
#include <map>

#include "document/layout/FieldResults.h"
#include "document/model/FieldCodes.h"
#include "document/model/StateFlags.h"
#include "formats/files/AfterLoad.h"
#include "foundation/text/Encoding.h"

namespace {

class TParCounter {
 public:
  // "2.1" for the first text below the second heading; without headings, all text counts as one level.
  std::u16string NextLegal(int outlineLevel) {
    const int level = outlineLevel < BodyText ? outlineLevel : heading_ + 1;
    if (outlineLevel < BodyText) heading_ = outlineLevel;
    counts_[static_cast<size_t>(level)]++;
    std::fill(counts_.begin() + level + 1, counts_.end(), 0);
    std::string text;
    for (int above = 0; above <= level; above++) {
      const int count = counts_[static_cast<size_t>(above)];
      if (count > 0) text += (text.empty() ? "" : ".") + std::to_string(count);
    }
    return Utf8ToWide(text);
  }

  std::u16string Next(const TField& field) {
    return NumberToText(++counts_[0], GetFieldNumberFormat(field.Code, pnArabic));
  }

 private:
  std::array<int, BodyText + 1> counts_{};
  int heading_ = -1;  // the level of the last one with a number
};

}  // namespace

void CountNumberFields(TLoadContext& context) {
  if (context.UncountedFields.empty()) return;
  TDocFiles& doc = context.Doc;
  for (int story = 0; story < StoryCount; story++) {
    std::map<std::string, TParCounter> counters;  // by keyword
    for (int i = doc.GetStoryStart(TStory(story)); i <= doc.GetStoryEnd(TStory(story)); i++) {
      TPar& par = *doc.Pars[i];
      std::map<std::string, std::u16string> numbers;  // of the paragraph
      for (const auto& [kind, handle] : par.Content.FieldTags()) {
        const TField& field = *TField::FromHandle(handle);
        const std::string name(field.GetTypeName());
        if (kind != tkFieldBegin || field.Kind != fkField || !name.starts_with("AUTONUM")) continue;
        std::u16string& number = numbers[name];
        if (number.empty()) {
          TParCounter& counter = counters[name];
          number = name == "AUTONUMLGL" ? counter.NextLegal(par.Format[ppOutlineLevel]) : counter.Next(field);
        }
        if (!context.UncountedFields.contains(handle)) continue;
        ReplaceFieldResult(par.Content, field, {number, {}});
        par.ContentChanged();
      }
    }
  }
  doc.StateFlags.set(sfFieldIndexStale);
}
