// The help topics of the framework's own dialogs. All others are in ui/HelpTopics.h.
#pragma once

inline constexpr int FileDialogTopic = 700100, ColorDialogTopic = 700810;
