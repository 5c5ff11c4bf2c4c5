// Makes and frees the managers that the whole program shares.
#include "foundation/core/StartStop.h"
#include "foundation/files/Environment.h"
#include "foundation/managers/Colors.h"
#include "foundation/managers/Fonts.h"
#include "foundation/managers/Styles.h"
#include "foundation/managers/Tabs.h"

void InitGuiManagers() {
  // The font manager stands for all four: once it exists, a further call does nothing.
  if (FontManager) return;
  FontManager = std::make_unique<TFontManager>();
  if (PortableMode) FontManager->AddFontFiles(ProgramFolder);
  ColorManager = std::make_unique<TColorManager>();
  // Its constructor takes the label font for the normal style, so the font manager must have been
  // made before.
  StyleManager = std::make_unique<TStyleManager>();
  TabManager = std::make_unique<TTabManager>();
}

// Frees them in the reverse order of their making.
void DoneGuiManagers() {
  TabManager.reset();
  StyleManager.reset();
  ColorManager.reset();
  FontManager.reset();
}
