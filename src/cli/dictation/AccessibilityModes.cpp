#include <algorithm>

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <QFile>
#include <QJsonArray>
#include <QJsonDocument>
#include <QJsonObject>

#include "cli/Modes.h"
#include "cli/Print.h"
#include "cli/RunningProgram.h"
#include "dictation/field/AXField.h"
#include "foundation/text/Numbers.h"
#include "platform/desktop/AccessibilityTree.h"
#include "platform/keys/Trust.h"
#include "platform/tasks/MainLoop.h"
#include "platform/text/Unicode.h"

namespace accessibility = platform::accessibility;
using accessibility::Description;
using accessibility::Element;
using platform::unicode::characterCount;

namespace Modes {

namespace {

struct Target {
    pid_t pid = 0;
    std::optional<Element> root;     // none for a program that is not on the bus

    QString name() const
    {
        const QString name = root ? accessibility::describe(*root).name : QString();
        return name.isEmpty() ? "?" : name;
    }
};

std::optional<Target> findTarget(const QString& name)
{
    const auto window = RunningProgram::find(name);
    Target target { window ? window->process : name.toInt(), {} };
    if (target.pid < 1)
        return std::nullopt;
    platform::turnUntil([&] { return (target.root = accessibility::application(target.pid)).has_value(); }, 2);
    return target;
}

struct Node {
    Element element;
    Description told;
    int parent = -1;
    int depth = 0;

    QString role() const { return told.role.isEmpty() ? "?" : told.role; }
    bool hasText() const { return told.interfaces.contains("Text"); }
    QString text() const { return told.text.value_or("").isEmpty() ? told.name : *told.text; }
};

// Depth first, each element before its children.
std::vector<Node> walk(const Target& target, size_t most, int deepest)
{
    std::vector<Node> nodes, waiting;
    if (target.root)
        waiting.push_back({ *target.root, {} });
    while (!waiting.empty() && nodes.size() <= most) {
        Node& node = nodes.emplace_back(waiting.back());
        waiting.pop_back();
        node.told = accessibility::describe(node.element);
        const std::vector<Element> children =
            node.depth < deepest ? accessibility::children(node.element) : std::vector<Element>();
        for (auto child = children.rbegin(); child != children.rend(); ++child)
            waiting.push_back({ *child, {}, int(nodes.size() - 1), node.depth + 1 });
    }
    return nodes;
}

QJsonArray numbers(const std::optional<QRect>& frame)
{
    return frame ? QJsonArray { frame->x(), frame->y(), frame->width(), frame->height() } : QJsonArray();
}

QJsonObject dumped(const Node& node, qsizetype index)
{
    const QStringList text = platform::unicode::characters(node.text().isEmpty() ? node.told.description : node.text());
    QJsonObject object { { "i", index }, { "parent", node.parent }, { "depth", node.depth }, { "role", node.role() },
        { "subrole", AXField::subrole(node.element).value_or("") },
        { "attrs", QJsonArray::fromStringList(node.told.interfaces) },
        { "params", node.hasText() ? QJsonArray { "GetRangeExtents" } : QJsonArray() },
        { "valueLen", characterCount(node.told.text.value_or("")) }, { "text", text.mid(0, 120).join("") },
        { "hasSelectedTextRange", node.hasText() } };
    if (node.told.frame)
        object["frame"] = numbers(node.told.frame);
    const auto probe = [&](const QString& key, qsizetype length) {
        constexpr int kNoRectangle = -998;
        const std::optional<QRect> bounds = accessibility::bounds(node.element, int(length));
        object[key] = numbers(bounds);
        object[key + "_err"] = bounds ? 0 : kNoRectangle;
    };
    if (node.hasText())
        probe("bounds_0_1", 1);
    if (node.hasText() && text.size() >= 2)
        probe("bounds_0_n", std::min<qsizetype>(text.size(), 8));
    return object;
}

// The file holds what other programs show: it is the user's alone, and a link in its place is not followed.
bool written(const QString& path, const QByteArray& content)
{
    const int descriptor = open(QFile::encodeName(path), O_WRONLY | O_CREAT | O_TRUNC | O_NOFOLLOW | O_CLOEXEC, 0600);
    struct stat facts { };
    QFile file;
    const bool isWritten = descriptor >= 0 && file.open(descriptor, QFile::WriteOnly, QFile::AutoCloseHandle)
        && fstat(descriptor, &facts) == 0 && facts.st_uid == geteuid() && file.write(content) >= 0 && file.flush();
    if (!isWritten)
        std::fprintf(stderr, "cannot write %s\n", qUtf8Printable(path));
    return isWritten;
}

QString commonRoles(const std::vector<Node>& nodes)
{
    std::map<QString, int> counts;
    for (const Node& node : nodes)
        ++counts[node.role()];
    std::multimap<int, QString, std::greater<>> byCount;
    for (const auto& [role, count] : counts)
        byCount.emplace(count, role);
    QStringList roles;
    for (const auto& [count, role] : byCount)
        roles += role + '=' + QString::number(count);
    return roles.mid(0, 8).join(' ');
}

QStringList usableBounds(const std::vector<Node>& nodes)
{
    QStringList hits;
    for (const Node& node : nodes) {
        const int length = int(characterCount(node.text()));
        const auto box =
            node.hasText() && length ? accessibility::bounds(node.element, std::min(length, 4)) : std::nullopt;
        if (box && (box->width() > 0 || box->height() > 0))
            hits += QString::asprintf("  %-22s chars=%-6d rect=(%d, %d  %dx%d)  selectable=yes depth=%d",
                qUtf8Printable(node.role()), length, box->x(), box->y(), box->width(), box->height(), node.depth);
    }
    return hits;
}

QStringList probed(const QString& name)
{
    QStringList lines { "Accessibility trusted: " + truth(platform::isTrusted()) };
    if (const auto problem = platform::trustProblem())
        return lines << "→ " + *problem;
    const std::optional<Target> target = findTarget(name);
    if (!target)
        return lines << "No running app for '" + name + "'";
    lines << "Target: " + target->name() + QString(" (pid %1)\n").arg(target->pid);

    const std::vector<Node> nodes = walk(*target, 20000, 40);
    const QStringList hits = usableBounds(nodes);
    lines << QString("Accessibility bus: top-level children %1\n").arg(std::ranges::count(nodes, 1, &Node::depth))
          << QString("Visited %1 elements.").arg(nodes.size())
          << QString("  %1 expose GetRangeExtents; %2 of those returned a usable rect.")
                 .arg(std::ranges::count_if(nodes, &Node::hasText))
                 .arg(hits.size())
          << "  roles: " + commonRoles(nodes) + '\n';
    if (hits.isEmpty())
        return lines << "  → No text elements expose per-range bounds. In-place highlighting is not"
                     << "    possible in this app; it would need the overlay panel instead.";
    return lines << hits.mid(0, 12) << "\n  → In-place highlighting is feasible here: paint a click-through window"
                 << "    over the rects returned for each word range.";
}

}

int axDump(const Arguments& arguments)
{
    const QString path = arguments.value("--out").value_or("/tmp/axdump.json");
    const auto write = [&](const QJsonObject& document) {
        return written(path, QJsonDocument(document).toJson(QJsonDocument::Compact)) ? 0 : 1;
    };
    if (!platform::isTrusted())
        return write({ { "error", "not trusted" } });
    const std::optional<Target> target = findTarget(arguments.value("--ax-dump").value_or(""));
    if (!target)
        return write({ { "error", "no such app" } });

    QJsonArray nodes;
    for (const Node& node : walk(*target, 6000, 60))
        nodes += dumped(node, nodes.size());
    if (write({ { "app", target->name() }, { "pid", target->pid }, { "count", nodes.size() }, { "nodes", nodes } })
        != 0)
        return 1;
    print(QString("dumped %1 nodes to ").arg(nodes.size()) + path);
    return 0;
}

int axProbe(const Arguments& arguments)
{
    const QString report = probed(arguments.value("--ax-probe").value_or("")).join('\n');
    print(report);
    const std::optional<QString> path = arguments.value("--out");
    return !path || written(*path, report.toUtf8()) ? 0 : 1;
}

}
