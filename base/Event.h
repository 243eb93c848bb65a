#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

// The newest subscriber is called first. A subscription ends with its handle; subscribers may come
// and go while the event is being fired.
class Subscription {
public:
    Subscription() = default;
    explicit Subscription(std::shared_ptr<void> hold) : alive(std::move(hold)) {}
    void Cancel() { alive.reset(); }

private:
    std::shared_ptr<void> alive;
};

template <typename... Args> class Event {
public:
    [[nodiscard]] Subscription Subscribe(std::function<void(Args...)> call) {
        auto entry = std::make_shared<std::function<void(Args...)>>(std::move(call));
        std::erase_if(subscribers, [](const auto& s) { return s.expired(); });
        subscribers.insert(subscribers.begin(), entry);
        return Subscription(entry);
    }

    void Fire(Args... args) {
        for (const auto& entry :
             std::vector(subscribers)) // a copy: the list may change, and the event itself may end
            if (auto subscriber = entry.lock()) (*subscriber)(args...);
    }

private:
    std::vector<std::weak_ptr<std::function<void(Args...)>>> subscribers;
};
