/*
 * Makes a short history in the language asked for, pairing each text with the age at the same
 * index. The dates count back from the moment of the call, so the items look equally old whenever
 * a picture is taken.
 */
#include "selfcheck/support/SampleHistory.h"

#include <array>

namespace {

constexpr size_t kCount = 3;
// Newest first: a minute and a half, three hours, and 26 hours, which falls on an earlier day
// whatever the time is now.
constexpr std::array<int, kCount> kAges { 90, 3 * 3600, 26 * 3600 };     // seconds
using Texts = std::array<const char*, kCount>;

constexpr Texts kEnglish {
    "Meeting notes: we agreed to share the draft by next Tuesday.",
    "The new option is off by default and can be turned on in Settings.",
    "Deploy starts at three this afternoon.",
};
constexpr Texts kJapanese {
    "議事録：来週の火曜日までに草案を共有することになりました。",
    "新しいオプションは初期状態でオフになっていて、設定でオンにできます。",
    "今日の午後3時にデプロイを始めます。",
};
constexpr Texts kKorean {
    "회의록 요약: 다음 주 화요일까지 초안을 공유하기로 했어요.",
    "새 기능은 기본적으로 꺼져 있고 설정에서 켤 수 있어요.",
    "오늘 오후 세 시에 배포를 시작합니다.",
};

const Texts& texts(AppLanguage language)
{
    switch (language) {
    case AppLanguage::Japanese:
        return kJapanese;
    case AppLanguage::Korean:
        return kKorean;
    // Any other language gets the English texts.
    default:
        return kEnglish;
    }
}

}

std::vector<HistoryItem> SampleHistory::items(AppLanguage language)
{
    const QDateTime now = QDateTime::currentDateTime();
    std::vector<HistoryItem> items;
    for (size_t i = 0; i < kCount; i++)
        items.push_back({ .text = texts(language)[i], .date = now.addSecs(-kAges[i]) });
    return items;
}
