#pragma once

#include <stdexcept>

/// Foreign data that cannot be what it claims to be. Thrown by the checked readers and caught where a public
/// operation turns it into its own result.
class DataError : public std::runtime_error {
 public:
  using std::runtime_error::runtime_error;
};
