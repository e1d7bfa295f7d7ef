#include <string_view>
#include <vector>

#include "app/commands.h"

int main(int count, char** words) {
  const std::vector<std::string_view> arguments(words + (count > 0 ? 1 : 0), words + count);
  return kesp::app::Main(arguments);
}
