// Spelling is checked as one writes. What is about to be painted is checked at once, the rest of a document by a pass
// in small steps; both leave their marks in the paragraphs (TPar::Spelling). Neither ever waits for a dictionary.
#pragma once

#include <functional>
#include <optional>
#include <set>

#include "document/view/SpellWatcher.h"

enum TSpellingState { spsOff, spsNoChecker, spsRunning, spsNoErrors, spsErrors, spsPartlyChecked };

class TBackgroundSpelling : public TSpellWatcher {
 public:
  enum TProgress { More, Loading, Done };  // Loading: there is nothing to do until a dictionary has been read
  TProgress Step(TDocView& doc);

  TSpellingState GetState(TDocView& doc) const;
  int CountErrors() const { return pass_.Errors; }        // that the pass has found
  int CountUnchecked() const { return pass_.Unchecked; }  // stretches of text in a language without a checker
  int CountCheckedPars() const { return pass_.Par; }
  // One that the document's text was found in, that has no checker, and of which the user was never told; 0 for none.
  int32_t FindUntoldLanguage(const TDocView& doc) const;

  // The word that is being typed shows its mark when it is ended or left, or after a pause: then call this.
  bool HasPendingWord(const TDocView& doc) const;
  void CheckPendingWord(TDocView& doc);

  std::function<void()> OnCaretOrTextChanged;

  void CheckSpellingToPaint(TDocView& doc, const TFragment& range) override;
  bool IsPending(const TDocView& doc, int par, const TSpellMark& mark) override;
  void EditedText(TDocView& doc) override;
  void CaretMoved(TDocView& doc) override;

 private:
  bool IsPassFor(const TDocView& doc) const;
  class TSpellchecker* MarkRange(TDocView& doc, int par, int32_t from, int32_t to);  // the one that it lacks, if any

  struct TPass {
    int32_t Doc = 0, Generation = 0;  // the document's serial number
    int Par = 0, Errors = 0, Unchecked = 0;
    bool Done = false;
  } pass_;
  // The serial numbers of documents, with the languages in them that have no checker.
  std::set<std::pair<int32_t, int32_t>> unchecked_;
  bool paintedUnchecked_ = false;  // for want of a dictionary
  struct TPendingWord {
    int32_t Doc;
    TFragment Range;
  };
  std::optional<TPendingWord> pending_;
};

TBackgroundSpelling& BackgroundSpelling();
