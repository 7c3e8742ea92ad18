// A list of pointers that may change while it is walked.
//
// Whoever tells the members of a list something calls code that adds and removes members, its own entry included, and
// may delete the list. A cursor goes on with the next member that it has not met and still stands in the list; members
// added at the back are met, members added at the front are not.
#pragma once

#include <algorithm>

#include "Platform/Core/Z48Std.h"

// GCC does not see that the destructor of a cursor takes it out of the list again.
#if defined(__GNUC__) && !defined(__clang__)
#pragma GCC diagnostic push
#pragma GCC diagnostic ignored "-Wdangling-pointer"
#endif

template <class T>
class z48PWalkList {
public:
    // Cursors of one list go away in the reverse order of their making.
    class CCursor {
    public:
        explicit CCursor(z48PWalkList& list) : m_list(&list), m_outer(list.m_cursors) { list.m_cursors = this; }
        ~CCursor() {
            if (m_list) m_list->m_cursors = m_outer;
        }
        CCursor(const CCursor&) = delete;
        CCursor& operator=(const CCursor&) = delete;

        void Rewind() { m_next = 0; }
        // Null behind the last member, and when the list has gone.
        T* Next() { return m_list && m_next < m_list->m_members.size() ? m_list->m_members[m_next++] : nullptr; }

    private:
        friend class z48PWalkList;

        z48PWalkList* m_list;
        CCursor* m_outer;
        size_t m_next = 0;
    };

    z48PWalkList() = default;
    ~z48PWalkList() {
        for (CCursor* cursor = m_cursors; cursor; cursor = cursor->m_outer) cursor->m_list = nullptr;
    }
    z48PWalkList(const z48PWalkList&) = delete;
    z48PWalkList& operator=(const z48PWalkList&) = delete;

    // False when memory runs out.
    bool Add(T* member, bool atFront = false) {
        if (!z48std::TryResize(m_members, m_members.size() + 1)) return false;
        m_members.back() = member;
        if (atFront) {
            std::rotate(m_members.begin(), m_members.end() - 1, m_members.end());
            for (CCursor* cursor = m_cursors; cursor; cursor = cursor->m_outer) ++cursor->m_next;
        }
        return true;
    }

    // Takes the first such entry out. An empty list holds no memory.
    void Remove(const T* member) {
        const auto found = std::find(m_members.begin(), m_members.end(), member);
        if (found == m_members.end()) return;
        const auto index = static_cast<size_t>(found - m_members.begin());
        m_members.erase(found);
        for (CCursor* cursor = m_cursors; cursor; cursor = cursor->m_outer) {
            if (index < cursor->m_next) --cursor->m_next;
        }
        if (m_members.empty()) m_members.shrink_to_fit();
    }

    bool Contains(const T* member) const {
        return std::find(m_members.begin(), m_members.end(), member) != m_members.end();
    }

private:
    z48std::vector<T*> m_members;
    CCursor* m_cursors = nullptr;  // the innermost walk first
};

#if defined(__GNUC__) && !defined(__clang__)
#pragma GCC diagnostic pop
#endif
