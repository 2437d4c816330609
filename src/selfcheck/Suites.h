#pragma once

// Every suite; their order is in UnitTests.cpp.
namespace Suites {

void numberRouting();
void readHold();
void readAsEveryLanguage();
void sentenceEnds();
void spokenAndShown();
void voices();
void readerRenderStall();
void readerChanges();
void appleRespelling();
void voicePicker();
void homeWidth();
void homeHistory();
void readerBarButtons();
void updateIndicator();
void enginePid();
void engineProcess();
void engineServices();
void setupProgress();
void markdownCodeBlocks();
void markdownTableHeaderTint();
void markdownTableBorders();

}
