// What collapsed headings hide is lost only together with them, and no edit hides anything else. Texts that are to
// find that out hold "zq1", "zq2" … and tell what became of these numbers.
#pragma once

#include <map>
#include <string>

#include "commands/clipboard/ClipboardManager.h"
#include "document/model/DocModel.h"
#include "foundation/text/Text.h"

class THiddenText {
 public:
  // Of numbers that lie on the clipboard nobody can say whether it is they that are in the text later.
  explicit THiddenText(TDocModel& doc) {
    for (int par = 0; par <= doc.GetStoryEnd(stMainText); par++) {
      int first = 0, last = 0;
      const bool hidden = doc.FindCollapsedRange(par, first, last);
      for (const char number : NumbersIn(doc.Pars[par]->GetText())) {
        const std::string heading = hidden ? NumbersIn(doc.Pars[first - 1]->GetText()) : "";
        const bool isNew = places_.emplace(number, !hidden ? Shown : heading.empty() ? '?' : heading[0]).second;
        if (!isNew) places_[number] = Twice;
      }
    }
    const std::optional<TPasteData> copied = GetClipboardManager().Read(clText);
    copied_ = NumbersIn(copied ? copied->Text : u"");
  }

  // Of a later state; empty when all is well.
  std::string FindFault(const THiddenText& before, bool collapses) const {
    const auto isClear = [&](char number) {
      const auto place = before.places_.find(number);
      return place != before.places_.end() && place->second != Twice &&
             before.copied_.find(number) == std::string::npos;
    };
    for (const auto& [number, heading] : before.places_) {
      if (!isClear(number)) continue;
      const auto found = places_.find(number);
      if (found == places_.end() && places_.contains(heading) && isClear(heading))
        return std::string("lost: ") + number;
      const bool hidden = found != places_.end() && found->second != Shown && found->second != Twice;
      if (hidden && heading == Shown && !collapses) return std::string("hidden: ") + number;
    }
    return {};
  }

 private:
  static constexpr char Shown = ' ', Twice = '+';

  static std::string NumbersIn(std::u16string text) {
    text = LowerCaseW(text);
    std::string numbers;
    for (size_t at = text.find(u"zq"); at != text.npos; at = text.find(u"zq", at + 1)) {
      if (const char16_t c = text[at + 2]; c >= u'1' && c <= u'9') numbers += static_cast<char>(c);
    }
    return numbers;
  }

  std::string copied_;
  std::map<char, char> places_;  // of each number: which one's heading hides it
};
