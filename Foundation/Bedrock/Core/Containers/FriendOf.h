// A pass-key: only T can make one, so an operation that takes one by value can be called by T alone.
#pragma once

template <class T> class FriendOf {
    friend T;
    constexpr FriendOf() {}
};
