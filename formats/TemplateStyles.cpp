// The styles of the template that new documents of a format are made from.
#include "document/model/StateFlags.h"
#include "formats/Document.h"

TStyleList TDocFiles::LoadTemplateStyles() {
  TDoc source;
  source.StateFlags.set(sfOffscreen);
  return !IsTemplate() && FileQuestions().LoadDefaultTemplate(source, Format) ? source.Styles : TStyleList();
}
