#pragma once

#include <QCheckBox>

// A small on/off switch. It carries the title of its setting for those who cannot see it, and draws none.
class SettingsSwitch : public QCheckBox {
public:
    explicit SettingsSwitch(const QString& title, QWidget* parent = nullptr);

    QString title() const { return accessibleName(); }

    QSize sizeHint() const override { return { 32, 18 }; }
    QSize minimumSizeHint() const override { return sizeHint(); }

protected:
    bool hitButton(const QPoint& point) const override { return rect().contains(point); }
    void paintEvent(QPaintEvent*) override;
};
