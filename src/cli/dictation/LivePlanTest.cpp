/*
 * Tests two parts of live typing without typing anything: that the plans LiveTyper makes turn one
 * text into another, and that the live typing preference is read and migrated as expected from
 * JSON. plansHold() plans random edits and replays them with simulate(); settingHolds() decodes
 * small JSON samples, including the old settings in oldSettingsMigrate(). Both run each time, and
 * the exit code is 0 only if both pass.
 */
#include <QJsonDocument>
#include <QJsonObject>
#include <QRandomGenerator>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/Quoted.h"
#include "dictation/live/LiveTyper.h"
#include "foundation/settings/Prefs.h"
#include "foundation/text/Numbers.h"

namespace Modes {

namespace {

// The limit must be at least 1, or there is no number to draw. So edited() passes size + 1 for an
// insert and skips the replace on empty text.
int below(qsizetype limit)
{
    return QRandomGenerator::global()->bounded(int(limit));
}

QChar anyCharacter()
{
    static const QString alphabet = "ab c,.한국어 세입자차";
    return alphabet[below(alphabet.size())];
}

// Makes zero to four changes: kind 0 inserts, 1 replaces, 2 removes, so "abc" with kind 2 at index
// 1 becomes "ac". With zero changes the plan is tested on two equal texts.
QString edited(QString text)
{
    for (int edits = below(5); edits > 0; --edits) {
        const int kind = below(3);
        if (kind == 0)
            text.insert(below(text.size() + 1), anyCharacter());
        else if (!text.isEmpty())
            text.replace(below(text.size()), 1, kind == 1 ? QString(anyCharacter()) : QString());
    }
    return text;
}

QString listed(const LiveTyper::Ops& ops)
{
    QStringList names;
    for (const LiveTyper::Op& op : ops) {
        const auto* removal = std::get_if<LiveTyper::Delete>(&op);
        names += removal ? QString("Quorvane.LiveTyper.Op.delete(%1)").arg(removal->count)
                         : "Quorvane.LiveTyper.Op.insert(" + quoted(std::get<LiveTyper::Insert>(op).text) + ')';
    }
    return '[' + names.join(", ") + ']';
}

bool plansHold()
{
    constexpr int kTrials = 20000;
    int failures = 0;
    for (int trial = 0; trial < kTrials; ++trial) {
        QString typed(below(31), ' ');
        std::ranges::generate(typed, anyCharacter);
        const QString wanted = edited(typed);
        const LiveTyper::Ops ops = LiveTyper::plan(typed, wanted);
        // The count goes up only on a mismatch, and the first five are printed: eight failures
        // give five lines but still count as eight.
        if (LiveTyper::simulate(ops, typed) != wanted && ++failures <= 5)
            print(QString("FAIL #%1: ").arg(trial) + quoted(typed) + " → " + quoted(wanted) + ": " + listed(ops));
    }
    print("sample: "
        + listed(LiveTyper::plan("내일 오전에 세입차랑 통화해서 보일러 수리 일정 잡고 견적서 받으면 바로 보내주세요.",
            "내일 오전에 세입자랑 통화해서 보일러 수리 일정 잡고, 견적서 받으면 바로 보내주세요.")));
    print(QString("%1 random edits: %2 failures").arg(kTrials).arg(failures));
    return failures == 0;
}

Prefs decoded(const QByteArray& json)
{
    return Prefs::fromJson(QJsonDocument::fromJson(json).object());
}

QString verdict(bool passed)
{
    return passed ? " → ok" : " → FAIL";
}

bool oldSettingsMigrate()
{
    const QByteArray ko = R"({"code":"ko-KR","provider":"supertonic","voice":"F1"})",
                     us = R"({"code":"en-US","provider":"kokoro","voice":"bf_emma"})",
                     gb = R"({"code":"en-GB","provider":"kokoro","voice":"bf_emma"})",
                     on = R"({"liveTyping":true,"languages":[)",
                     migrated = R"({"liveTyping":true,"liveTypingMigrated":true,"languages":[)";
    // Migration is expected to switch live typing off here, and the next line turns it on again.
    // The saved form must keep that choice, or a reload would migrate it away a second time.
    Prefs chosenAgain = decoded(on + ko + ',' + us + "]}");
    chosenAgain.liveTyping = true;
    // An old setting stays on with one language, even in two regions, and goes off with two
    // languages. The migrated mark keeps it on.
    const std::tuple<QString, QByteArray, bool> cases[] = {
        { "old multi on", on + ko + ',' + us + "]}", false },
        { "old single on", on + ko + "]}", true },
        { "old en-US + en-GB on", on + us + ',' + gb + "]}", true },
        { "new multi on", migrated + ko + ',' + us + "]}", true },
        { "migrated, saved, reloaded", chosenAgain.toJson(), true },
    };
    bool passed = true;
    for (const auto& [name, json, want] : cases) {
        if (decoded(json).liveTyping != want) {
            print("migration: " + name + " → " + truth(!want) + ", want " + truth(want) + " FAIL");
            passed = false;
        }
    }
    print(QString("migration: %1 cases").arg(std::size(cases)) + verdict(passed));
    return passed;
}

bool settingHolds()
{
    const bool isNew = Prefs().liveTyping, old = decoded(R"({"voice":"bf_emma","halo":true})").liveTyping,
               off = decoded(R"({"liveTyping":false})").liveTyping, on = decoded(R"({"liveTyping":true})").liveTyping,
               saved = decoded(Prefs().toJson()).liveTyping;
    // oldSettingsMigrate() stands first, so its report is printed whatever the other values are.
    const bool passed = oldSettingsMigrate() && !isNew && !old && !off && on && !saved;
    print("toggle: new install " + truth(isNew) + ", old config " + truth(old) + ", turned off stays " + truth(!off)
        + ", round trip " + truth(saved) + verdict(passed));
    return passed;
}

}

int livePlanTest(const Arguments&)
{
    const bool planned = plansHold();
    return settingHolds() && planned ? 0 : 1;
}

}
