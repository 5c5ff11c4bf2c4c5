/*
 * Loads a document for viewing only and draws its first page on a bitmap. Load builds a new TDoc
 * under a TSilence, which replaces the program's two ways of asking and telling with mute ones,
 * and stores it in Doc when everything has succeeded. RenderFirstPage needs that document, so it
 * may be called only after a Load that returned true; it changes the document's zoom.
 */
#include "ui/docwindow/DocPreviewer.h"

#include "document/model/StateFlags.h"
#include "editing/fields/FieldUpdate.h"
#include "formats/FileFormats.h"
#include "foundation/core/DocFormats.h"
#include "foundation/core/Host.h"
#include "foundation/core/Progress.h"
#include "foundation/files/Files.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/graphics/Canvas.h"
#include "foundation/managers/Colors.h"
#include "foundation/text/Text.h"
#include "platform/User.h"

namespace {

constexpr int PageMargin = 10, TextMargin = 20;  // pixels

// While it lives, nobody is there to be asked or told.
class TSilence : TFileQuestions, THost {
 public:
  TSilence() {
    SetHost(this);
    SetFileQuestions(this);
  }
  ~TSilence() override {
    // Puts back what was installed before, also when an exception leaves Load.
    SetFileQuestions(&questions_);
    SetHost(&host_);
  }

 private:
  bool LoadDefaultTemplate(TDocFiles& into, int format) override {
    return questions_.LoadDefaultTemplate(into, format);
  }
  // These two are initialised before the constructor's body installs the silent object, so they
  // still refer to the earlier ones.
  THost& host_ = Host();
  TFileQuestions& questions_ = FileQuestions();
};

}  // namespace

bool TDocPreviewer::Load(std::u16string_view fileName, int format, bool propertiesOnly) {
  Unload();
  const TFileInfo file = GetFileInfo(fileName);
  if (file.Folder || file.Size <= 0) return false;  // pipes and devices have no size
  auto doc = std::make_unique<TDoc>();
  for (const TDocStateFlag flag : {sfQuietLoad, sfStrictFormat, sfOffscreen, sfEndWithParMark}) {
    doc->StateFlags.set(flag);
  }
  doc->StateFlags[sfSkipContent] = propertiesOnly;
  TDocOpeningOptions options{.FileName = std::u16string(fileName), .Format = format, .Flags = ofReadOnly};
  const TSilence silence;
  try {
    if (!doc->Load(options)) return false;
  } catch (const EStopped&) {
    return false;
  }
  if (format == AnyFormat && !IsReadable(*doc, fileName)) return false;
  UpdatePreviewFields(*doc);
  Doc = std::move(doc);
  return true;
}

void TDocPreviewer::RenderFirstPage(TBitmap& bitmap, bool fit) {
  const TPageSetup& setup = Doc->GetPageSetupSection(0)->PageSetup;
  Doc->ZoomMode = zmPercent;
  Doc->SetZoom(100);
  if (fit) {
    // The zoom was set to 100 first because this width is measured at the current zoom. A bitmap
    // 440 wide leaves 400 for the text; text of 500 pixels then gives 80 %.
    Doc->SetZoom(100 * (bitmap.GetWidth() - 2 * TextMargin) / std::max(1, Doc->TwipsToPixelsX(setup.TextWidth())));
  }
  RECT page = Doc->TwipsRectToPixels({0, 0, setup.Width, setup.Height});
  if (!fit) {
    bitmap.SetSize(std::max<int>(GetSystemMetrics(SM_CXSCREEN), page.right + 2 * PageMargin),
                   std::max<int>(GetSystemMetrics(SM_CYSCREEN), page.bottom + 2 * PageMargin));
  }
  // With fit the page's own left margin is pushed out, so that the text begins at TextMargin;
  // otherwise the page is centred.
  OffsetRect(&page, fit ? TextMargin - Doc->TwipsToPixelsX(setup.Left) : (bitmap.GetWidth() - page.right) / 2,
             PageMargin);
  TCanvas& canvas = bitmap.GetCanvas();
  canvas.FillRectWithColor(ColorManager->ActivePalette()[crPaper], {0, 0, bitmap.GetWidth(), bitmap.GetHeight()});
  Doc->PaintPage(0, canvas.GetHandle(), page.left, page.top);
}
