#include <malloc.h>

#include <string_view>
#include <vector>

#include "app/commands.h"

int main(int count, char** words) {
  mallopt(M_MMAP_THRESHOLD, 1 << 20);  // or the memory of recordings is kept for good once they have gone
  const std::vector<std::string_view> arguments(words + (count > 0 ? 1 : 0), words + count);
  return kesp::app::Main(arguments);
}
