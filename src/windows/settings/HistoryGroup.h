#pragma once

#include <functional>
#include <optional>
#include <vector>

#include <QWidget>

#include "foundation/History.h"
#include "platform/tasks/Notifications.h"

class QPushButton;

// One of the histories in full, under a heading that opens and closes it. It follows its store.
class HistoryGroup : public QWidget {
public:
    explicit HistoryGroup(HistoryKind kind, QWidget* parent = nullptr);

    std::function<void(const QString& text)> onReplay;

    std::vector<HistoryItem> items() const;

    // Shown in place of the store's, for pictures.
    void setSample(const std::vector<HistoryItem>& items);

    void refresh();

    bool isExpanded() const;
    void expand();

private:
    QWidget* row(const HistoryItem& item);
    void setExpanded(bool expanded);
    void reveal();

    const HistoryKind m_kind;
    std::optional<std::vector<HistoryItem>> m_sample;
    QPushButton* m_disclosure;
    QPushButton* m_clear;
    QWidget* m_list;
    QWidget* m_body;
    platform::Observation m_store;
};
