#pragma once
#include <stdexcept>
#include <string>

// The root of every error that the suite raises itself. ClassName is what logs and error windows
// show.
class TPonError : public std::runtime_error {
public:
    explicit TPonError(const std::string& message)
        : std::runtime_error(message), Message(message) {}
    virtual std::string ClassName() const { return "TPonError"; }
    virtual std::string ParentClassName() const { return "Exception"; }
    const char* what() const noexcept override { return Message.c_str(); }
    std::string Message;
};

#define PON_ERROR_CLASS(Name, Parent)                                                              \
    class Name : public Parent {                                                                   \
    public:                                                                                        \
        using Parent::Parent;                                                                      \
        std::string ClassName() const override { return #Name; }                                   \
        std::string ParentClassName() const override { return #Parent; }                           \
    }

PON_ERROR_CLASS(ArithmeticError, TPonError);
PON_ERROR_CLASS(RangeError, ArithmeticError);    // an index or a value outside its declared range
PON_ERROR_CLASS(OverflowError, ArithmeticError); // an integer result beyond its type
// a division by zero or an invalid floating-point operation
PON_ERROR_CLASS(FloatError, ArithmeticError);
PON_ERROR_CLASS(EInOutError, TPonError); // a file operation failed
PON_ERROR_CLASS(EFileOpenError, EInOutError);
