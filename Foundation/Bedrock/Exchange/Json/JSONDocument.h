// A JSON value that can parse text into itself.
#pragma once

#include "Bedrock/Core/Values/Err.h"
#include "Bedrock/Exchange/Json/JSONValue.h"

namespace JSON {

class Document : public Value {
public:
    static constexpr int s_maxDepth = 1000; // of nested arrays and objects in a text

    Document(); // holds an empty object

    // Replaces the content by the one value that `text` holds. Doubles are rounded correctly. Returns
    // Err::Failure, and leaves the content unchanged, for anything else; verbose journals show where the text
    // is wrong.
    Err parse(const AString& text);

private:
    explicit Document(std::shared_ptr<Tree> tree) : Value(std::move(tree)) {}
};

} // namespace JSON
