// Shows what a file holds, beside the list of a file dialog: a picture; or a document's text, pages or properties.
#pragma once

#include "ui/docwindow/DocPreviewer.h"
#include "ui/framework/core/CustomControl.h"

class TComboBox;
class THyperBox;
class TLabel;
class TPreviewView;
class TSpeedButton;

enum TPreviewMode : uint8_t { pvNone, pvContents, pvPages, pvProperties };

class TFilePreviewPanel : public TCustomControl {
 public:
  TFilePreviewPanel(TComponent* owner, uint8_t* mode);  // where its TPreviewMode is kept; null for pictures

  void ShowFile(const std::u16string& fileName, int format);
  bool IsValid() const { return picture_ || previewer_.Doc; }

  TComboBox* const ModeBox;
  TPreviewView* const View;
  THyperBox* const Properties;

 protected:
  void Paint() override;
  void Dispatch(TWndMessage& message) override;

 private:
  void Arrange();
  void Load();
  void ShowLoaded();
  void AskPassword();
  void Zoom();

  uint8_t* const mode_;
  TLabel* const caption_;
  TSpeedButton* const zoom_;
  std::u16string fileName_;
  int format_ = AnyFormat;
  bool locked_ = false;  // the file is encrypted, and its password unknown
  TDocPreviewer previewer_;
  std::shared_ptr<TGraphic> picture_;
};

// All its pages at their own size, over the whole screen; modal.
void ShowDocPreview(TDoc& doc);
