// What a document remembers about itself while things happen to it: one flag each, off at first.
// To set or clear some for the length of a block: TFlagScope quiet(doc, {sfDeferWindowUpdate}, {sfCaretActive});
#pragma once

#include <initializer_list>

#include "document/model/DocModel.h"

enum TDocStateFlag : uint8_t {
  // Where the document comes from and what becomes of it
  sfOpenedAsCopy,
  sfReadOnly,
  sfUntitled,             // never saved: it has no file yet
  sfFreshDocument,        // new and pristine: typed text takes the keyboard's language
  sfAskPropertiesOnSave,  // the properties were not asked for yet
  sfRecovered,            // restored from a recovery copy
  sfRecoveryFileOpen,
  sfChangedSinceRecovery,  // differs from its last recovery copy
  sfClipNotesDoc,
  sfSpacesAddUp,        // those between two paragraphs, as its file says; else the larger one counts
  sfOffscreen,          // hidden, rendered for previews, printing and samples: nothing of a window
  sfDetached,           // no view yet: a zoom is only stored
  sfEndWithParMark,     // has a window, or is to be converted: loading leaves a paragraph mark at the end
  sfAllowFinalCellEnd,  // loaded for a paste, it may end in a cell

  // Loading
  sfLoading,
  sfLoadErrorShown,
  sfQuietLoad,          // no prompts on opening: a file in use is read through a copy, linked pictures stay links
  sfStrictFormat,       // a content that contradicts the file's name is refused without asking
  sfSkipContent,        // only the properties are read
  sfPasteIntoSubStory,  // what is loaded will be pasted there, and leaves out what can't stand there
  sfPasteIntoHeaderFooter,
  sfPasteIntoNote,
  sfPasteIntoTable,
  sfFlattenTables,  // no tables are built: their paragraphs are read as ordinary ones

  // Saving
  sfSaving,
  sfSavingClipNotes,
  sfWritingSelection,  // for the clipboard
  sfWritingRecoveryCopy,
  sfWritingBackup,
  sfFormatWarningGiven,

  // What is stale, and what is cached
  sfSectionRangesStale,
  sfSectionGeometryStale,
  sfFieldIndexStale,
  sfIndexEntriesValid,
  sfFieldContextValid,  // of the selection
  sfListsStale,
  sfCollapsedRangesStale,
  sfDocMapStale,      // the headings and the formats in use must be gathered again
  sfPageFieldsStale,  // fields that depend on pages
  sfHeaderFooterChanged,
  sfFloatingShapes,  // there are some: valid while sfFloatingShapesCached
  sfFloatingShapesCached,
  sfSpotStale,
  sfInactivePaneStale,

  // Pagination
  sfPaginated,         // down to the end of the document
  sfPaginationCapped,  // the background pagination met an error
  sfForcePlacement,    // a box that cannot grow takes what it is given
  sfBalancingColumns,
  sfNoHeadersFooters,   // new pages are laid out without them
  sfDraftMetricsValid,  // the text's extent in the draft views
  sfDraftWidthChanged,  // since then: the caret is located again at idle time
  sfNoInvalidate,       // changes ask for no pagination
  sfUseCachedCounts,    // fields take the counts of the pass before
  sfHyphenationQuery,   // the manual hyphenation looks for its next word

  // View and window
  sfTemporaryViewMode,
  sfDeferWindowUpdate,  // everything will be painted: scrolling only stores the origin
  sfKeepWindowLayout,
  sfRelayoutWindowAtIdle,
  sfResetScrollBarsAtIdle,
  sfRevealCaretAtIdle,
  sfKeepScrollOrigin,   // a change of zoom leaves the origin alone
  sfScrollCaretTop,     // entering a header from its footer
  sfScrollCaretBottom,  // and the other way round
  sfAnticipateScroll,   // navigation keys scroll ahead of the caret
  sfSpotScrollPending,
  sfSpotReduced,  // the spot is a single container of its page
  sfRenderingInactivePane,

  // Painting
  sfPaintLocked,
  sfRepaintScheduled,
  sfNoZoomRepaint,
  sfNoSelectionRepaint,
  sfNoRefreshPaint,  // the refresh after an edit leaves the painting to its caller
  sfPrinting,

  // Caret and selection
  sfCaretActive,    // the caret is shown, and follows its position
  sfCaretUnplaced,  // nobody will see where it is: no pages are made for it
  sfNoCaretScroll,
  sfNoBarRoom,     // scrolling keeps no room for a floating bar
  sfTypingScroll,  // the caret moved by a key: it is brought into view as typing does
  sfNoCaretFormatRefresh,
  sfKeepShapeSelection,
  sfKeepSelectionCaret,
  sfScrollWithContext,
  sfWholeRowSelection,
  sfListNumberSelection,  // the selection stands for the numbers of its paragraphs
  sfWholeParSelection,    // it was made of whole lines, and ends before a section break that isn't meant
  sfPreviewSelecting,
  sfPreviewShown,

  // Editing
  sfInEditAction,
  sfActionChanged,  // the last action changed something
  sfCaretLostInAction,
  sfInRefresh,
  sfPasteInReplace,
  sfFormatCaretWord,
  sfKeepLanguage,       // inserted text keeps its own language
  sfUseStoredLanguage,  // or takes the document's
  sfConvertingListToText,
  sfTableRestructuring,

  // Undo
  sfUndoing,
  sfUndoRedo,
  sfPartnerStep,

  // Fields
  sfNoFieldResultFormat,  // the format at a place ignores field results and drop caps
  sfClosedFieldTest,      // a place right behind a field counts as in it
  sfFieldUpdateBlocked,
  sfPreviewFields,
  sfFollowingLink,

  // Proofing
  sfInWord,  // a key adds a letter to a word, or takes one away: it isn't marked yet

  StateFlagCount
};

static_assert(StateFlagCount <= TStateFlags().size());

// Flags as they should be for a while; at its end each is again what it was before.
class TFlagScope {
 public:
  TFlagScope(TDocModel& doc, std::initializer_list<TDocStateFlag> on, std::initializer_list<TDocStateFlag> off = {})
      : flags_(doc.StateFlags) {
    for (TDocStateFlag flag : on) touched_.set(flag);
    for (TDocStateFlag flag : off) touched_.set(flag);
    before_ = flags_ & touched_;
    for (TDocStateFlag flag : on) flags_.set(flag);
    for (TDocStateFlag flag : off) flags_.reset(flag);
  }
  ~TFlagScope() { flags_ = (flags_ & ~touched_) | before_; }
  TFlagScope(const TFlagScope&) = delete;
  TFlagScope& operator=(const TFlagScope&) = delete;

 private:
  TStateFlags& flags_;
  TStateFlags touched_, before_;
};
