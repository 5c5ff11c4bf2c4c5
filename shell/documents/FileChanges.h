// What has happened to a document's file since it was read or written.
#pragma once

#include <cstdint>
#include <string_view>

class TDoc;
struct TFileInfo;

bool IsAsLeft(const TFileInfo& file, const TFileInfo& left);
bool IsChangedByOther(const TDoc& doc);  // whether another program has written it
// The folder that a file's disk was mounted on may stay without it, or show another one.
bool IsDiskGone(std::u16string_view fileName, uint64_t device);
inline constexpr const char* DiskGoneText = "\r\rSon disque n'est pas là : remettez-le en place avant de réessayer.";
