// What saving asks and tells the user. Whatever he gives up raises EAbort, which ends in Attempt.
#pragma once

#include <optional>
#include <string>
#include <string_view>

#include "document/model/Fragments.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Errors.h"
#include "foundation/core/Host.h"

class TDoc;
struct TDocSavingOptions;

template <class TWork>
bool Attempt(TWork work) {
  try {
    work();
    return true;
  } catch (const EAbort&) {
    return false;
  }
}
void Require(bool agreed);

void Tell(const std::string& text, TMessageKind kind);
void TellInUse(const TDoc& doc);
void TellReadOnly(const TDoc& doc);
void TellNotSavable(std::string_view format, std::string_view advice = {});

bool IsYes(int answer);  // true for Oui, false for Non
void AskDocProps(TDoc& doc, bool forced);
void AskTextEncoding(TDoc& doc, TDocSavingOptions& options);
void AskAboutMissingChars(TDoc& doc, TDocSavingOptions& options);
std::string AskNewPassword(std::u16string_view fileName);

// False when the user must choose another format.
bool ConfirmSaveFormat(TDoc& doc, const std::optional<TCompoundFragment>& range, TDocFormat format);
// That what the original holds, and the document doesn't, will not be in the file. Under another name the original
// keeps all, unless it is moved there: only what can be named is worth a question then.
void ConfirmLoss(const TDoc& doc, std::u16string_view fileName, bool moves = false);
bool MayDropChangesOfOther(const TDoc& doc);  // false when the document is to have another file
