// Pictures that a document names but does not hold: INCLUDEPICTURE fields. They come from files and addresses that
// somebody else wrote down, so the user is asked first, and shares of other machines are never touched.
#include <algorithm>
#include <map>
#include <set>

#include "document/model/FieldCodes.h"
#include "document/model/FieldTypes.h"
#include "document/model/InnerFields.h"
#include "document/model/Pictures.h"
#include "document/model/StateFlags.h"
#include "formats/builder/LoadBuilder.h"
#include "formats/files/AfterLoad.h"
#include "foundation/core/Host.h"
#include "foundation/files/Environment.h"
#include "foundation/files/Files.h"
#include "foundation/files/LinkedFile.h"
#include "foundation/graphics/Bitmap.h"
#include "foundation/settings/FileOptions.h"
#include "foundation/text/Encoding.h"
#include "foundation/text/Tables.h"
#include "platform/Shares.h"

namespace {

// Expects three bytes for each pixel.
bool IsWhite(const uint8_t* row, int width) {
  return std::all_of(row, row + width * 3, [](uint8_t byte) { return byte == 0xFF; });
}

// What programs store in place of a linked picture is white, but perhaps for something in the middle.
bool IsBlank(TShape& shape) {
  const std::unique_ptr<TBitmap> bitmap = shape.Graphic->GetBitmap();
  const int height = bitmap->GetHeight(), third = height / 3;
  for (int y = 0; y < height; y++) {
    // Of 9 rows, 3 to 5 aren't looked at. With fewer than 3 rows a third is 0, and all of them
    // have to be white.
    if (y >= third && y < height - third && third > 0) continue;
    if (!IsWhite(bitmap->GetScanLine(y), bitmap->GetWidth())) return false;
  }
  return true;
}

// The gap that a blank picture leaves for the real one, when somebody has made it to measure.
SIZE GetGap(const TLoadContext& context, const TShape* blank) {
  // A size that the document stated goes first. Otherwise a scaled blank picture tells it, unless
  // it has just the usual size of such blanks; an empty size means that the new picture keeps its
  // own. Null is allowed and gives an empty size.
  const auto stated = context.LinkedPictureSizes.find(blank);
  if (stated != context.LinkedPictureSizes.end()) return stated->second;
  const bool scaled = blank && (blank->Props.ScaleX != 100 || blank->Props.ScaleY != 100);
  const SIZE size = scaled ? blank->GetSize() : SIZE{};
  return size.cx == UsualBlankSize && size.cy == UsualBlankSize ? SIZE{} : size;
}

TShape* ShapeInResult(TDocFiles& doc, const TField& field) {
  for (int par = field.Start.Par; par <= field.End.Par && par < doc.Pars.Count(); par++) {
    // The field begins in its first paragraph, so in those after it the result goes on from the
    // first item.
    bool inside = par > field.Start.Par;
    for (const TContentItem& item : doc.Pars[par]->Content) {
      if (item.IsTag(tkFieldBegin) && item.Value == field.Handle()) inside = true;
      if (item.IsTag(tkFieldEnd) && item.Value == field.Handle()) return nullptr;
      if (inside && item.IsTag(tkShape)) return TShape::FromHandle(item.Value);
    }
  }
  return nullptr;
}

struct TLink {
  TField* Field;
  TShape* BlankPicture;  // null when the result is a text
  // As the field names it, not resolved: the pictures are found by it later.
  std::u16string Target;
};

// The picture takes the place of the blank one, or of the result's first character.
bool ShowPicture(TDocFiles& doc, const TLink& link, std::string_view bytes) {
  if (link.BlankPicture) return SetPicture(*link.BlankPicture, bytes, psAsStored);
  auto shape = std::make_unique<TShape>(doc);
  // Tried before the paragraph is touched, so that the text of the result stays if the bytes are
  // no picture.
  if (!SetPicture(*shape, bytes)) return false;
  TPar& par = *doc.Pars[link.Field->Start.Par];
  bool inside = false;
  for (const TContentItem& item : par.Content) {
    inside |= item.IsTag(tkFieldBegin) && item.Value == link.Field->Handle();
    // Items without length are passed over, but not the end of the field: if the result is empty,
    // the picture goes right before it.
    if (!inside || (item.Length() == 0 && !item.IsTag(tkFieldEnd))) continue;
    const int32_t unit = item.Unit;
    // A character beyond the first 65536 takes two units, and both have to go, or half a character
    // would be left.
    if (item.IsText()) par.Content.Delete(unit, (item.Text[0] & 0xFC00) == 0xD800 && item.Text.size() > 1 ? 2 : 1);
    par.Content.InsertTag(unit, tkShape, doc.Shapes.Add(std::move(shape))->Handle());
    par.ContentChanged();
    // The content has changed under the loop, which must not go on from here.
    return true;
  }
  return false;
}

// What somebody copied from a page that he sees, with its pictures.
bool IsCopiedPage(const TLoadContext& context) { return context.Options.Format == ClipboardHtml; }
bool MayDownload() { return LoadSaveOptions.Flags & lfDownloadPictures; }

// Where the picture lies; empty when it may not or cannot be loaded.
std::u16string FindSource(const TLoadContext& context, std::u16string target, bool& web) {
  // Refused before anything is looked up, for merely asking whether such a file exists would reach
  // for the other machine.
  if (target.starts_with(u"\\\\") || target.starts_with(u"//")) return {};
  if (!context.Options.Source.empty()) target = ResolveUrl(context.Options.Source, target);
  const TURLComponents url = ParseUrl(target);
  web = url.Scheme == u"http" || url.Scheme == u"https";
  if (web) return MayDownload() || IsCopiedPage(context) ? target : std::u16string();
  if (url.FileScheme) {
    target = UrlToFile(target);
  } else if (!target.empty()) {
    target = FindLinkedFile(target, context.Doc.FileName);
  }
  // Asked again now that the target is resolved, because a path that looks local can lead to a
  // share as well.
  if (target.empty() || IsOnNetworkShare(target)) return {};
  const TFileInfo info = GetFileInfo(target);
  return info.Exists && !info.Folder ? target : std::u16string();
}

}  // namespace

std::map<std::u16string, std::string> FetchLinkedPictures(const TLoadContext& context,
                                                          const std::vector<std::u16string>& targets) {
  struct TPlace {
    bool Web = false;
    std::set<std::u16string> Targets;
  };
  // Sorted by place: a picture that is named several times, perhaps in different ways, is asked
  // about and loaded once.
  std::map<std::u16string, TPlace> found;
  std::vector<std::u16string> doubtful;  // places that the user is asked about
  for (const std::u16string& target : targets) {
    bool web = false;
    const std::u16string place = target.empty() ? target : FindSource(context, target, web);
    if (place.empty()) continue;
    const auto [entry, fresh] = found.try_emplace(place, TPlace{web});
    // Pictures from the web on a copied page need no question if downloads are allowed in the
    // options. Files on this computer are asked about in any case.
    if (fresh && !(web && IsCopiedPage(context) && MayDownload())) doubtful.push_back(place);
    entry->second.Targets.insert(target);
  }
  std::map<std::u16string, std::string> pictures;
  if (found.empty()) return pictures;
  // Nobody can be asked during a quiet load, so nothing is loaded and the loss is noted instead.
  if (context.Doc.StateFlags[sfQuietLoad]) {
    context.Options.Losses.push_back("images liées non chargées");
    return pictures;
  }
  if (!doubtful.empty()) {
    context.Options.AskedForPictures = true;
    // A refusal takes away just the places that were in doubt; the others are still loaded.
    if (!FileQuestions().AskLoadLinkedPictures(doubtful, IsCopiedPage(context)))
      for (const std::u16string& place : doubtful) found.erase(place);
  }
  for (const auto& [place, of] : found) {
    const bool web = of.Web;
    // A download goes through a temporary file, which is deleted once it is read. A local file is
    // read where it lies.
    const std::u16string file = web ? MakeTempFileNameOfKind(0) : place;
    const std::string bytes = !web || FileQuestions().Download(place, file) ? LoadFileBytes(file) : "";
    if (web) DeleteFileW(file);
    // A failed download still gives its targets an entry, but one without bytes.
    for (const std::u16string& target : of.Targets) pictures[target] = bytes;
  }
  return pictures;
}

// First collects the links of all fields, then fetches their pictures together, so that the user
// is asked once, and puts them in at the end. A field whose picture is there loses its marks and
// leaves the plain picture; the others stay fields.
void LoadLinkedPictures(TLoadContext& context) {
  TDocFiles& doc = context.Doc;
  std::vector<TLink> links;
  std::vector<std::u16string> targets;
  std::vector<TField*> done;
  for (int i = 0; i < doc.FieldObjects.Count(); i++) {
    TField& field = *doc.FieldObjects[i];
    if (field.IsField(ftHyperlink) && !context.Options.Source.empty()) {
      THyperlink link = ParseHyperlinkField(field.Code);
      if (!link.Target.empty()) {
        link.Target = ResolveUrl(context.Options.Source, link.Target);
        field.Code = BuildHyperlinkField(link);
      }
    }
    if (!field.IsField(ftIncludePicture) || HoldsFields(field.Code)) continue;
    // ShapeInResult relies on where the field begins and ends.
    doc.UpdateFieldIndex();
    TShape* shape = ShapeInResult(doc, field);
    if (shape && !IsBlank(*shape)) {
      done.push_back(&field);
      continue;
    }
    const std::vector<std::u16string> arguments = SplitFieldCode(field.Code);
    const auto target = std::find_if(arguments.begin(), arguments.end(), [](const std::u16string& argument) {
      // Switches begin with one backslash. Two of them begin a path to a share, which is a target,
      // though FindSource refuses it.
      return !argument.starts_with(u'\\') || argument.starts_with(u"\\\\");
    });
    if (target == arguments.end()) continue;
    if (!context.Options.Source.empty()) {
      // The field gets the full address, since a relative one means nothing away from its source.
      // The link below keeps the target as it was written.
      field.Code = u"INCLUDEPICTURE \"" + EscapeFieldArg(ResolveUrl(context.Options.Source, *target)) + u"\"";
    }
    links.push_back({&field, shape, *target});
    targets.push_back(*target);
  }

  const std::map<std::u16string, std::string> pictures = FetchLinkedPictures(context, targets);
  for (const TLink& link : links) {
    const auto picture = pictures.find(link.Target);
    // Measured before ShowPicture puts the new picture into the same shape.
    const SIZE gap = GetGap(context, link.BlankPicture);
    if (picture == pictures.end() || !ShowPicture(doc, link, picture->second)) continue;
    if (link.BlankPicture) {
      // The scale was that of the blank picture and would distort the new one; the gap is given as
      // a size instead.
      link.BlankPicture->Props.ScaleX = link.BlankPicture->Props.ScaleY = 100;
      SetStatedSize(*link.BlankPicture, gap.cx, gap.cy);
    }
    done.push_back(link.Field);
  }
  // Comes last, since the links point to these fields until then.
  RemoveMarks(doc, done);
}
