// A document's picture as a file of its own.
#pragma once

#include <string>
#include <string_view>

class TDocGraphic;
class TShape;

enum TPictureFileType : int { pfBmp, pfEmf, pfWmf, pfJpeg, pfGif, pfPng, PictureFileTypeCount };
inline constexpr std::u16string_view PictureFileExtensions[PictureFileTypeCount] = {u".bmp", u".emf", u".wmf",
                                                                                    u".jpg", u".gif", u".png"};

TPictureFileType OwnFileType(const TDocGraphic& picture);  // of which nothing is lost, nor its size on paper
// A picture that is stored as that type keeps its bytes. EAbort when it can't be converted.
std::string PictureFileBytes(TShape& shape, TPictureFileType type);
// False when it failed; the user has been told.
bool SavePicture(TShape& shape, std::u16string_view fileName, TPictureFileType type);
