/*
 * Rewrites a model file with its matrices in another quantised kind, a row or a portion at a time,
 * so that the weights are never all in memory. `isOfUse` visits only the heads of the tensors and
 * skips their weights. `convert` does not check the row lengths again, so it relies on `isOfUse`
 * having agreed, and on the file being rewound in between. Both pass the filters and the
 * vocabulary with `skipToTensors`, then take tensors until `nextTensor` gives none.
 */
#include "recognition/ModelConversion.h"

#include <algorithm>
#include <array>
#include <functional>
#include <numeric>
#include <optional>
#include <vector>

#include <ggml.h>

#include <QIODevice>

namespace {

constexpr ggml_type kFast = GGML_TYPE_Q4_K;
constexpr int32_t kFastFile = GGML_FTYPE_MOSTLY_Q4_K + GGML_QNT_VERSION * GGML_QNT_VERSION_FACTOR;

// The file begins with a mark and eleven numbers, the last of which tells the kind of all matrices. Filters for the sound,
// the vocabulary and the tensors follow.
using Opening = std::array<int32_t, 12>;

struct Tensor {
    std::array<int32_t, 3> head {};     // the number of dimensions, the name's length, the kind
    std::vector<int32_t> dimensions;     // the first is a row's length
    QByteArray name;

    ggml_type kind() const { return ggml_type(head[2]); }
    // A tensor of one dimension has one row, as the product of nothing is 1.
    int64_t rows() const
    {
        return std::accumulate(dimensions.begin() + 1, dimensions.end(), int64_t(1), std::multiplies());
    }
    qint64 bytes() const { return qint64(ggml_row_size(kind(), dimensions[0])) * rows(); }
};

template <typename Value> bool read(QIODevice& file, Value* values, size_t count = 1)
{
    const auto size = qint64(count * sizeof(Value));
    return file.read(reinterpret_cast<char*>(values), size) == size;
}

template <typename Value> bool write(QIODevice& file, const Value* values, size_t count = 1)
{
    const auto size = qint64(count * sizeof(Value));
    return file.write(reinterpret_cast<const char*>(values), size) == size;
}

// A short read only makes for another round. Reading nothing while bytes are still due is a
// failure.
bool copy(QIODevice& from, QIODevice& to, qint64 bytes)
{
    constexpr qint64 kPortion = 1 << 20;
    for (qint64 portion = 0; bytes > 0; bytes -= portion) {
        const QByteArray read = from.read(std::min(bytes, kPortion));
        portion = read.size();
        if (portion == 0 || to.write(read) != portion)
            return false;
    }
    return true;
}

// Leaves the file at the first tensor's head. The filters are two counts and as many floats as
// their product; each word is a length and its bytes.
bool skipToTensors(QIODevice& file)
{
    std::array<int32_t, 2> filters {};
    int32_t words = 0, length = 0;
    bool isGood = read(file, filters.data(), 2)
        && file.seek(file.pos() + qint64(filters[0]) * filters[1] * qint64(sizeof(float))) && read(file, &words);
    for (; isGood && words > 0; --words)
        isGood = read(file, &length) && file.seek(file.pos() + length);
    return isGood;
}

// None at the end of the file, and where it is damaged.
std::optional<Tensor> nextTensor(QIODevice& file)
{
    Tensor tensor;
    // The first number becomes a vector's size and the third selects an entry in the library's
    // table of kinds, so both are checked before use.
    if (!read(file, tensor.head.data(), 3) || tensor.head[0] < 1 || tensor.head[0] > GGML_MAX_DIMS || tensor.head[2] < 0
        || tensor.head[2] >= GGML_TYPE_COUNT)
        return std::nullopt;
    tensor.dimensions.resize(size_t(tensor.head[0]));
    if (!read(file, tensor.dimensions.data(), tensor.dimensions.size()))
        return std::nullopt;
    tensor.name = file.read(tensor.head[1]);
    return tensor;
}

bool writeHead(QIODevice& file, const Tensor& tensor, ggml_type kind)
{
    const std::array<int32_t, 3> head { tensor.head[0], tensor.head[1], kind };
    return write(file, head.data(), head.size()) && write(file, tensor.dimensions.data(), tensor.dimensions.size())
        && file.write(tensor.name) == tensor.name.size();
}

// Each row goes through floats, as the library has no direct way between two quantised kinds.
// `from` must stand at the first row, and ends up behind the last.
bool convertRows(QIODevice& from, QIODevice& to, const Tensor& matrix)
{
    const auto length = matrix.dimensions[0];
    std::vector<char> row(ggml_row_size(matrix.kind(), length)), converted(ggml_row_size(kFast, length));
    std::vector<float> values(size_t(length), 0);
    const ggml_to_float_t toFloat = ggml_get_type_traits(matrix.kind())->to_float;
    for (int64_t left = matrix.rows(); left > 0; --left) {
        if (!read(from, row.data(), row.size()))
            return false;
        toFloat(row.data(), values.data(), length);
        ggml_quantize_chunk(kFast, values.data(), converted.data(), 0, 1, length, nullptr);
        if (!write(to, converted.data(), converted.size()))
            return false;
    }
    return true;
}

// Sound filters and biases are tensors of other kinds, or no matrices.
bool isConverted(const Tensor& tensor, ggml_type matrices)
{
    return tensor.dimensions.size() == 2 && tensor.kind() == matrices;
}

ggml_type matrices(const Opening& opening)
{
    // The number also holds the version of the quantisation, times the factor 1000: 2007 is
    // version 2 of file type 7, and the remainder leaves the 7.
    return ggml_ftype_to_ggml_type(ggml_ftype(opening.back() % GGML_QNT_VERSION_FACTOR));
}

}

bool ModelConversion::isOfUse(QIODevice& model)
{
    Opening opening {};
    // Matrices of plain floats are refused as well, not only those that already have the faster
    // kind.
    if (!read(model, opening.data(), opening.size()) || !ggml_is_quantized(matrices(opening))
        || matrices(opening) == kFast || !skipToTensors(model))
        return false;
    bool hasAny = false;
    while (const std::optional<Tensor> tensor = nextTensor(model)) {
        if (isConverted(*tensor, matrices(opening))) {
            hasAny = true;
            // Q4_K packs 256 weights into a block, so a row of 1280 makes five blocks, while one
            // of 384 does not come out even.
            if (tensor->dimensions[0] % ggml_blck_size(kFast) != 0)
                return false;     // all matrices are of one kind
        }
        if (!model.seek(model.pos() + tensor->bytes()))
            return false;
    }
    return hasAny;
}

bool ModelConversion::convert(QIODevice& model, QIODevice& converted)
{
    Opening opening {};
    if (!read(model, opening.data(), opening.size()) || !skipToTensors(model))
        return false;
    // Must be taken before `opening.back()` changes below, or the old matrices would no longer be
    // recognised.
    const ggml_type kind = matrices(opening);
    const qint64 vocabularyEnd = model.pos();
    opening.back() = kFastFile;
    // Filters and vocabulary are copied byte for byte, from behind the opening to where
    // `skipToTensors` stopped.
    if (!write(converted, opening.data(), opening.size()) || !model.seek(sizeof opening)
        || !copy(model, converted, vocabularyEnd - qint64(sizeof opening)))
        return false;
    // Either way exactly the tensor's bytes are read, so the model stands at the next head
    // afterwards.
    while (const std::optional<Tensor> tensor = nextTensor(model)) {
        const bool isWritten = isConverted(*tensor, kind)
            ? writeHead(converted, *tensor, kFast) && convertRows(model, converted, *tensor)
            : writeHead(converted, *tensor, tensor->kind()) && copy(model, converted, tensor->bytes());
        if (!isWritten)
            return false;
    }
    // A damaged head ends the loop too; bytes left behind it tell that from the real end.
    return model.atEnd();
}
