// The parts of a package that is being read: found by their content type, or by the relationship of another part.
#pragma once

#include <map>
#include <string>
#include <unordered_map>

#include "formats/interchange/office/Package.h"

namespace docx {

struct TRelationship {
  std::u16string Target;  // an entry of the package, unless it is external
  bool External = false;
};

struct TPart {
  const TXML* Root = XMLNullNode;
  std::unordered_map<std::u16string_view, TRelationship> Relationships;

  const TRelationship& Related(std::u16string_view id) const;  // without a target for an unknown one
};

class TParts : public office::TPackage {
 public:
  explicit TParts(TLoadContext& context);

  // A part that isn't there has the null node as its root.
  const TPart& Main() const { return *main_; }
  const TPart& ByName(const std::u16string& name, bool trimText = true);
  const TPart& ByType(std::string_view contentType, bool trimText = true);
  const TPart& ByKind(std::string_view kind);  // "styles", "numbering" ...

 private:
  const TXML* types_;
  std::map<std::u16string, TPart> parts_;
  const TPart* main_;
};

}  // namespace docx
