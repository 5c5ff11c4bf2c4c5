// Makes and frees the managers that the whole program shares.
#include "foundation/core/StartStop.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Styles.h"
#include "foundation/managers/Tabs.h"

void InitGuiManagers() {
  if (FontManager) return;
  FontManager = new TFontManager;
  if (PortableMode) FontManager->AddFontFiles(ProgramFolder);
  ColorManager = new TColorManager;
  StyleManager = new TStyleManager;
  TabManager = new TTabManager;
}

void DoneGuiManagers() {
  delete std::exchange(TabManager, nullptr);
  delete std::exchange(StyleManager, nullptr);
  delete std::exchange(ColorManager, nullptr);
  delete std::exchange(FontManager, nullptr);
}
