// The messages that the user may switch off. The settings keep the answers under these numbers.
#pragma once

enum TOptionalMessage : int {
  NotOptional = -1,
  omFileInUse = 0,
  omRevertToSaved = 1,
  omFormattingLost = 2,
  omChangedByOther = 3,
  omTwoSidedPaper = 5,
  omMissingFont = 6,
  omSecretOnClipboard = 8,
  omOpenLinkedFile = 11,
  omTocBookmarks = 12,
  omPrintEnvelopes = 13,
  omLinkToPrevious = 15,
  omDeleteInsert = 17,
  omPageMargins = 19,
  omSheetMargins = 20,
  omWhereInClipNotes = 27,
  omFindExpression = 28,
  omBrokenHyperlinks = 31,
  omCompletionNeedsSpelling = 32,
  omCompletionGoesOff = 33,
  omCompletionComesBack = 34,
  omDuplicateParagraphs = 36,
  omUpdateLinks = 38,
  omWrongLanguage = 41,
  omOpenSeveralLinks = 42,
  omCommandDisabled = 43,
  omMobiConverter = 44,
  omAccessBlocked = 45,
  OptionalMessageCount = 46
};
