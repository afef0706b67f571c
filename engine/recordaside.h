#pragma once
#include <functional>
#include <memory>

namespace engine
{
struct SelectionState;
}

/// While it lives, the scene is without what its open record has changed; afterwards it is there again, and the record
/// goes on. With a `change`, the record's changes stay and that one comes on top for the time.
/// What happens meanwhile outside of recording lasts. Must not be nested.
class RecordAside
{
public:
    explicit RecordAside(const std::function<void()> &change = {});
    ~RecordAside();
    RecordAside(const RecordAside &) = delete;
    RecordAside &operator=(const RecordAside &) = delete;

private:
    std::unique_ptr<engine::SelectionState> m_selection;
};
