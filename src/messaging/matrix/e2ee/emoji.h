// The emoji by which people compare keys, in the order on which all clients have agreed.
#pragma once

#include <iterator>
#include <string_view>

namespace kesp::messaging::matrix::e2ee {

// The place in the table is the meaning: comparing devices turn the bytes they share into numbers
// from 0 to 63, and each number picks a row, so 0 is Dog and 63 is Pin. Moving a row would show
// two people different emojis although their keys agree. A char32_t holds a single code point, so
// no variation selector can follow the sign here.
inline constexpr struct {
  char32_t sign;
  std::string_view name;
} kEmojis[] = {
    {U'🐶', "Dog"},        {U'🐱', "Cat"},        {U'🦁', "Lion"},    {U'🐎', "Horse"},     {U'🦄', "Unicorn"},
    {U'🐷', "Pig"},        {U'🐘', "Elephant"},   {U'🐰', "Rabbit"},  {U'🐼', "Panda"},     {U'🐓', "Rooster"},
    {U'🐧', "Penguin"},    {U'🐢', "Turtle"},     {U'🐟', "Fish"},    {U'🐙', "Octopus"},   {U'🦋', "Butterfly"},
    {U'🌷', "Flower"},     {U'🌳', "Tree"},       {U'🌵', "Cactus"},  {U'🍄', "Mushroom"},  {U'🌏', "Globe"},
    {U'🌙', "Moon"},       {U'☁', "Cloud"},       {U'🔥', "Fire"},    {U'🍌', "Banana"},    {U'🍎', "Apple"},
    {U'🍓', "Strawberry"}, {U'🌽', "Corn"},       {U'🍕', "Pizza"},   {U'🎂', "Cake"},      {U'❤', "Heart"},
    {U'😀', "Smiley"},     {U'🤖', "Robot"},      {U'🎩', "Hat"},     {U'👓', "Glasses"},   {U'🔧', "Spanner"},
    {U'🎅', "Santa"},      {U'👍', "Thumbs up"},  {U'☂', "Umbrella"}, {U'⌛', "Hourglass"}, {U'⏰', "Clock"},
    {U'🎁', "Gift"},       {U'💡', "Light Bulb"}, {U'📕', "Book"},    {U'✏', "Pencil"},     {U'📎', "Paperclip"},
    {U'✂', "Scissors"},    {U'🔒', "Lock"},       {U'🔑', "Key"},     {U'🔨', "Hammer"},    {U'☎', "Telephone"},
    {U'🏁', "Flag"},       {U'🚂', "Train"},      {U'🚲', "Bicycle"}, {U'✈', "Aeroplane"},  {U'🚀', "Rocket"},
    {U'🏆', "Trophy"},     {U'⚽', "Ball"},       {U'🎸', "Guitar"},  {U'🎺', "Trumpet"},   {U'🔔', "Bell"},
    {U'⚓', "Anchor"},     {U'🎧', "Headphones"}, {U'📁', "Folder"},  {U'📌', "Pin"},
};
// Six bits give 64 numbers, and each needs a row. This catches a lost or added row, but not two
// that have changed places.
static_assert(std::size(kEmojis) == 64);

}  // namespace kesp::messaging::matrix::e2ee
