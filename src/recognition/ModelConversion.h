#pragma once

class QIODevice;

// The speech model is downloaded with weights for which the recognition library is slow. Converted once, they are heard
// with up to twice as fast, and just as well.
namespace ModelConversion {

// Whether the weights are of a slower kind, in rows that have the length for the faster one.
bool isOfUse(QIODevice& model);

// From the beginning of both files. False when one of them fails.
bool convert(QIODevice& model, QIODevice& converted);

}
