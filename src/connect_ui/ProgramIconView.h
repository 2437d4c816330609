#pragma once

#include <optional>

#include <QIcon>
#include <QWidget>

// The icon of another program in a square, or a symbol in its place.
class ProgramIconView : public QWidget {
public:
    explicit ProgramIconView(int side, QWidget* parent = nullptr);

    // The program is named by the file of its desktop entry.
    void showProgram(const std::optional<QString>& file, const QString& symbol = "app");

    void setOpacity(double opacity);
    double opacity() const { return m_opacity; }

protected:
    void paintEvent(QPaintEvent*) override;

private:
    QIcon m_icon;
    QString m_symbol = "app";
    double m_opacity = 1;
};
