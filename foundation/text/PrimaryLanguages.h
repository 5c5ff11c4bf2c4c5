// The languages that have rules of their own, as PRIMARYLANGID gives them.
#pragma once

enum TPrimaryLanguage : int { plGerman = 7, plEnglish = 9, plSpanish = 10, plFrench = 12, plItalian = 16 };

constexpr int LastPrimaryLanguage = 0x3FF;

constexpr int PrimaryLanguageOf(int language) { return language & LastPrimaryLanguage; }
