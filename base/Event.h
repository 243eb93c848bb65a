#pragma once
#include <algorithm>
#include <functional>
#include <memory>
#include <vector>

// Subscribers are called in the order in which they came. A subscription ends with its handle; subscribers may come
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
        subscribers.push_back(entry);
        return Subscription(entry);
    }

    void Fire(Args... args) {
        const std::size_t count = subscribers.size();
        for (std::size_t i = 0; i < count && i < subscribers.size(); ++i)
            if (auto subscriber = subscribers[i].lock()) (*subscriber)(args...);
        if (++fired % 16 == 0) std::erase_if(subscribers, [](const auto& s) { return s.expired(); });
    }

private:
    std::vector<std::weak_ptr<std::function<void(Args...)>>> subscribers;
    unsigned fired = 0;
};
