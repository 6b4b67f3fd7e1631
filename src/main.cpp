#include "platform/main.h"

int main(int count, char** words) {
    return play(count, words, [] { return std::make_unique<Node>(); });
}
