// The styles of the template that new documents of a format are made from.
#include "formats/Document.h"

TStyleList TDocFiles::LoadTemplateStyles() {
  const std::u16string name = IsTemplate() ? u"" : FileQuestions().DefaultTemplate(Format);
  if (name.empty()) return {};
  TDoc source;
  source.StateFlags.set(sfOffscreen).set(sfQuietLoad);
  TDocOpeningOptions options{.FileName = name, .Flags = ofTemplate | ofReadOnly};
  return source.Load(options) ? source.Styles : TStyleList();
}
