#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <utility>
#include <vector>

#include <sys/types.h>

#include <QByteArray>
#include <QObject>
#include <QString>

namespace platform {

// What a clipboard holds: the same content in every format that its program offers, the best one first.
struct ClipboardContent {
    std::vector<std::pair<QString, QByteArray>> formats;     // MIME type and data
    bool isWhole = true;     // false when its program did not hand over everything in time

    bool operator==(const ClipboardContent&) const = default;
};

// A clipboard. One made by hand is private: no other program sees it. Main thread only.
class Clipboard : public QObject {
public:
    // The user's; without any display a private one.
    static Clipboard& general();
    static Clipboard& selection();     // holds what was selected last

    // Other programs hand over what they copied, and are given this time for it.
    virtual std::optional<QString> text(double seconds = 0.2) const;
    virtual ClipboardContent content(double seconds = 0.2) const;
    virtual void setContent(const ClipboardContent& content);
    void setText(const QString& text);

    // Writes a text that the program `reader` (0: any) gets with the lead before it, and all others without. Runs the task
    // once that program has fetched it: maybe at once, maybe never.
    virtual void offer(const QString& text, const QString& lead, pid_t reader, std::function<void()> whenFetched);

    // Rises whenever anybody writes to the clipboard.
    virtual int64_t changeCount() const;

private:
    ClipboardContent m_content;
    int64_t m_changeCount = 0;
};

// The text selected last on this desktop, when a window of the process `owner` selected it.
std::optional<QString> selectedText(pid_t owner, double seconds);

// Whether something was copied to the user's clipboard after that text was selected.
bool copiedSinceSelecting(double seconds);

}
