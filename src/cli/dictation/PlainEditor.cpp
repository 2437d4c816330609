/*
 * Starts this same executable a second time with a flag that opens a bare text window, and finds
 * that window by its process id. The child's standard input serves as its quit signal, so the
 * destructor here and the mode below belong together.
 */
#include "cli/dictation/PlainEditor.h"

#include <unistd.h>

#include <QApplication>
#include <QPlainTextEdit>
#include <QSocketNotifier>

#include "cli/Modes.h"
#include "cli/RunningProgram.h"
#include "platform/tasks/MainLoop.h"

PlainEditor::PlainEditor()
{
    m_process.start(QCoreApplication::applicationFilePath(), { kFlag });
}

PlainEditor::~PlainEditor()
{
    // Closing the pipe is what makes the child exit; waiting first would block until the wait
    // times out.
    m_process.closeWriteChannel();
    m_process.waitForFinished();
}

std::optional<platform::FrontWindow> PlainEditor::window() const
{
    std::optional<platform::FrontWindow> window;
    platform::turnUntil(
        [&] { return (window = RunningProgram::find(QString::number(m_process.processId()))).has_value(); }, 20);
    return window;
}

int Modes::plainEditor(const Arguments&)
{
    QPlainTextEdit editor;
    editor.setWindowTitle("Quorvane live typing test");
    editor.show();
    // End of file counts as readable, so the window also goes when the parent dies and its end of
    // the pipe closes.
    const QSocketNotifier input(STDIN_FILENO, QSocketNotifier::Read);
    QObject::connect(&input, &QSocketNotifier::activated, [] { QCoreApplication::exit(); });
    return QApplication::exec();
}
