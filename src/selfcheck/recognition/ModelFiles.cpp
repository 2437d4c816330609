/*
 * Checks two things: that a downloaded model is converted as it should be, and that a file derived
 * from another is kept only while it is whole and up to date. The models are put together in
 * memory, converted from one buffer into another and compared with what went in. The derived file
 * lives in a temporary folder and is made, cut short, made again and outdated. Each of those steps
 * starts from what the one before left on disk, so their order matters.
 */
#include <QBuffer>
#include <QFile>
#include <QFileInfo>
#include <QTemporaryDir>

#include "platform/system/Folders.h"
#include "recognition/DerivedFile.h"
#include "recognition/ModelConversion.h"
#include "selfcheck/Suites.h"
#include "selfcheck/support/UnitTests.h"

using UnitTests::check;

namespace {

constexpr int32_t kF32 = 0, kQ8 = 8, kQ4K = 12;     // kinds of values
constexpr qsizetype kWeightsBefore = 34 * 256 / 32, kWeightsAfter = 144;     // bytes of 256

QByteArray numbers(const std::vector<int32_t>& values)
{
    // The length is passed along because small numbers are full of zero bytes, and a plain C
    // string would end at the first of them.
    return { reinterpret_cast<const char*>(values.data()), qsizetype(values.size() * sizeof(int32_t)) };
}

// A model as it is downloaded, with one filter, one word, a bias and a matrix of two rows.
QByteArray model(int32_t rowLength)
{
    constexpr int32_t kFile = 2007;
    // Multiplied before it is divided, so that a row of 128 values gets 272 * 128 / 256 = 136
    // bytes.
    const QByteArray weights = QByteArray(kWeightsBefore * rowLength / 256, '\x11');
    return numbers({ 0x67676d6c, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, kFile, 1, 1, 42, 1, 2 }) + "ab"
        + numbers({ 1, 4, kF32, 1 }) + "bias" + numbers({ 7 }) + numbers({ 2, 6, kQ8, rowLength, 2 }) + "matrix"
        + weights + weights;
}

void convertsModels()
{
    const auto isOfUse = [](const QByteArray& content) {
        QBuffer file;
        file.setData(content);
        return file.open(QIODevice::ReadOnly) && ModelConversion::isOfUse(file);
    };
    check("a model with long rows is worth a conversion", isOfUse(model(256)));
    check("one with short rows is not, nor what is no model", !isOfUse(model(128)) && !isOfUse("none"));

    QBuffer from, to;
    const QByteArray before = model(256);
    from.setData(before);
    from.open(QIODevice::ReadOnly);
    to.open(QIODevice::WriteOnly);
    const bool isConverted = ModelConversion::convert(from, to);
    const QByteArray& after = to.data();
    const qsizetype matrix = before.indexOf("matrix");
    // Two rows of 256 values lose 272 - 144 = 128 bytes each. The kind is the third of the five
    // numbers before the name, so it begins 12 bytes ahead of "matrix". The first 48 bytes, twelve
    // numbers ending in kFile, are left out of the comparison. The size is compared first because
    // sliced() needs its range to lie within the array.
    check("its matrices change, and nothing else",
        isConverted && !isOfUse(after) && after.size() == before.size() - 2 * (kWeightsBefore - kWeightsAfter)
            && after.sliced(48, matrix - 60) == before.sliced(48, matrix - 60)
            && after.sliced(matrix - 12, 4) == numbers({ kQ4K }));

    // QBuffer ignores setData() while it is open.
    from.close();
    from.setData(before.chopped(1));
    from.open(QIODevice::ReadOnly);
    check("half a model gives none", !ModelConversion::convert(from, to));
}

void keepsDerivedFiles()
{
    const QTemporaryDir folder(platform::temporaryFolder() + "/models");
    const QString source = folder.filePath("source"), path = folder.filePath("made");
    const auto write = [](const QString& name, const QByteArray& content) {
        QFile file(name);
        return file.open(QIODevice::WriteOnly) && file.write(content) == content.size();
    };
    const auto make = [](QIODevice& file) { return file.write("content") == 7; };
    const DerivedFile made(path, source);
    write(source, "one");
    check("a file that was never made is missing", !made.size());
    check("once made it is there", made.write(make) && made.size() == 7);
    check("a failure leaves the one before", !made.write([](QIODevice&) { return false; }) && made.size() == 7);
    QFile::resize(path, QFileInfo(path).size() - 1);
    // Making the file again matters for the next check: with the cut one still there, size() would
    // be empty for the wrong reason.
    check("cut short it does not count", !made.size() && made.write(make) && made.size());
    write(source, "another");
    check("nor when its source has changed", !made.size());
    // The folder "none" is not created, so there is nowhere to put the file.
    check("it may be impossible to keep", !DerivedFile(folder.filePath("none/made"), source).write(make));
}

}

void Suites::modelFiles()
{
    convertsModels();
    keepsDerivedFiles();
}
