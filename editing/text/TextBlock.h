// Text on its way into a document: typed, pasted or generated, with its formats and the paragraphs that it brings.
#pragma once

#include <optional>
#include <vector>

#include "document/model/Content.h"

class TTextBlock {
 public:
  struct TBlockPar {
    TContent Content;                  // with the mark at its end
    std::optional<TParFormat> Format;  // none: that of the paragraph before it
  };
  std::vector<TBlockPar> Pars;  // whole paragraphs
  TContent Tail;                // the rest, which joins the text behind the place of insertion

  int ParCount() const { return static_cast<int>(Pars.size()); }
  bool IsEmpty() const { return Pars.empty() && Tail.Length() == 0; }
  // Ends the paragraph that was being written in Tail with one of the marks that can end one.
  void EndPar(int kind = tkChar, uint32_t value = scParEnd, std::optional<TParFormat> format = {}) {
    Tail.AddTag(kind, value);
    Pars.push_back({std::move(Tail), std::move(format)});
    Tail.Clear();
  }
};
