#pragma once

#include <functional>

#include <QTimer>
#include <QWidget>

#include "panel/controls/ShortcutRecorder.h"

class LinkButton;

// Help for a user whose key does nothing: after a while a link appears, and the link opens this row, in which another key
// is recorded.
class TroubleHelp : public QWidget {
public:
    explicit TroubleHelp(ShortcutRecorder::Mode mode, QWidget* parent = nullptr);

    LinkButton* link() const { return m_link; }     // for the page to place
    ShortcutRecorder& recorder() const { return *m_recorder; }

    // The time runs while the user tries; once that ends, link and row go.
    void setTrying(bool trying);
    bool isOffered() const;

    std::function<void()> onChange;     // the link or the row has appeared

private:
    LinkButton* m_link;
    ShortcutRecorder* m_recorder;
    QTimer m_patience;
};
