// Tells secret_weights.py what stands for and against each word. It reads texts that end with a zero byte, and writes a
// line for each word: the text's number, where the word begins and ends, and its signs, with tabs between them.
#include <iostream>
#include <string>

#include "core/secrets/score.h"

int main() {
  std::size_t number = 0;
  for (std::string text; std::getline(std::cin, text, '\0'); ++number) {
    for (const orvane::secrets::Found& word : orvane::secrets::words_to_judge(text)) {
      std::cout << number << '\t' << word.begin << '\t' << word.end;
      for (std::string sign : orvane::secrets::signs_of(text, word)) {
        for (char& c : sign)
          if (c == '\t' || c == '\n' || c == '\r') c = ' ';
        std::cout << '\t' << sign;
      }
      std::cout << '\n';
    }
  }
}
