#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>

namespace
{

namespace fs = std::filesystem;

struct tLayer
{
    std::string_view folder;
    int height;
};

// A file may include its own layer and the lower ones. The first folder that fits counts.
constexpr tLayer layers[] = {
    {"source/kvkiwano/", 1},
    {"source/signal-analysis/", 1},
    {"source/kvrtk/", 2},
    {"source/kvclbp/", 2},
    {"source/kvnws/", 3},
    {"source/kvmiorlp/", 4},
    {"source/kvmiop/", 5},
    {"source/kvmior/records/", 6},
    {"source/kvmior/", 7},

    // The experts: what any of them may use, the parts for one kind of signal, what all tasks on a chassis share, and
    // each kind of task.
    {"source/kvmiox/initializerFor/", 7},
    {"source/kvmiox/accessories/", 9},
    {"source/kvmiox/ai/", 10},
    {"source/kvmiox/ctr/", 10},
    {"source/kvmiox/dio/", 10},
    {"source/kvmiox/cdio/", 12},
    {"source/kvmiox/talsa/input/", 12},
    {"source/kvmiox/tmx5/", 13},
    {"source/kvmiox/talsa/ai/", 14},
    {"source/kvmiox/talsa/ao/", 14},
    {"source/kvmiox/talsa/ctr/", 14},
    {"source/kvmiox/talsa/dio/", 14},
    {"source/kvmiox/talsa/sync/", 14},
    {"source/kvmiox/talsa/watchdog/", 14},
    {"source/kvmiox/talsa/", 11},
    {"source/kvmiox/", 8},

    {"source/", 15},
    {"devices/", 7},
    {"platform/", 0},
};

const tLayer& layerOf(const std::string& path)
{
    return *std::ranges::find_if(layers, [&](const tLayer& layer) { return path.starts_with(layer.folder); });
}

bool mayInclude(const std::string& file, const std::string& header)
{
    if (header.starts_with("platform/sim/")) return !file.starts_with("source/");
    // What experts and the runtime side share stands below both.
    if (file.starts_with("source/kvmiox/") && layerOf(header).folder == "source/kvmior/") return false;
    return &layerOf(file) == &layerOf(header) || layerOf(file).height > layerOf(header).height;
}

TEST(Layers, includesGoOneWay)
{
    const fs::path root = fs::path(TESTS_DIRECTORY).parent_path();
    constexpr std::string_view directive = "#include \"";
    size_t includes = 0;
    for (const char* top : {"source", "devices", "platform"})
        for (const fs::directory_entry& entry : fs::recursive_directory_iterator(root / top))
        {
            if (!entry.is_regular_file()) continue;
            const std::string file = entry.path().lexically_relative(root);
            std::ifstream text(entry.path());
            for (std::string line; std::getline(text, line);)
            {
                if (!line.starts_with(directive)) continue;
                const std::string name =
                    line.substr(directive.size(), line.find('"', directive.size()) - directive.size());
                const std::string header = (fs::exists(root / "source" / name) ? "source/" : "platform/") + name;
                EXPECT_TRUE(mayInclude(file, header)) << file << " includes " << header;
                ++includes;
            }
        }
    EXPECT_GT(includes, 0u);
}

}
