#pragma once

#include <optional>

#include <QAbstractButton>

class Label;
class QGraphicsOpacityEffect;
class QProgressBar;

// A card that is clicked like a button: a title above a subtitle or a progress bar. It is dimmed while not enabled.
class ChoiceTile : public QAbstractButton {
public:
    ChoiceTile(const QString& title, const QString& subtitle, bool prominent, QWidget* parent = nullptr);

    void setTitle(const QString& title);
    void setSubtitle(const QString& subtitle);
    QString subtitle() const;
    void setSelected(bool selected);

    // With a fraction the bar takes the place of the subtitle.
    void setProgress(const std::optional<double>& fraction, const std::optional<QString>& eta = {});

protected:
    void paintEvent(QPaintEvent*) override;
    void changeEvent(QEvent* event) override;

private:
    void describe();

    const bool m_prominent;
    bool m_selected = false;
    Label* m_title;
    Label* m_subtitle;
    QWidget* m_barRow;
    QProgressBar* m_bar;
    Label* m_barDetail;
    QGraphicsOpacityEffect* m_dimmed;
};
