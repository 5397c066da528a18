// libFuzzer's defaults suit small parsers. These stand before the flags of the command line, which overrule them.
#include <vector>

extern "C" int LLVMFuzzerInitialize(int* count, char*** arguments)
{
    // A run passes some ten thousand edges. Weighing each by its rarity takes twice as long as the run itself, and
    // telling apart how often it was passed makes every other input look new.
    static char flags[][16] = {"-entropic=0", "-use_counters=0", "-len_control=0", "-max_len=500", "-print_funcs=0"};
    static std::vector<char*> all(*arguments, *arguments + *count + 1);
    all.insert(all.begin() + 1, std::begin(flags), std::end(flags));
    *count = static_cast<int>(all.size() - 1);
    *arguments = all.data();
    return 0;
}
