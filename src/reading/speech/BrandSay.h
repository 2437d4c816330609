#pragma once

#include <map>

#include <QString>

// How system voices say the product's own name: by term, then by two-letter language.
namespace BrandSay {

const std::map<QString, std::map<QString, QString>>& apple();

}
