// "Effets sonores": the scheme, the user's own sounds, and which events are heard. Changes can be heard at once.
#pragma once

void AddSoundCommands();
