/*
 * Adds one order to the book that runs the plan's checker as a child process and reads its answer
 * through a pipe, line by line. The checker, the plan and the python modules are listed as what
 * the order is made from.
 */
#include "studio/city/recipes.h"

#include <algorithm>
#include <cstdio>
#include <filesystem>

// Runs the plan's own checker. It says a line a rule: "ok" or "FAIL", the rule, what was found.

void plan_recipes(OrderBook& book) {
    std::vector<std::string> from = {"studio/city/plan/plan.json", "studio/city/plan/check_plan.py", "studio/city/plan/city_grid.py"};
    for (const auto& file : std::filesystem::directory_iterator("studio/city/plan/checks"))
        if (file.path().extension() == ".py") from.push_back(file.path().string());
    // The directory gives its files in no fixed order.
    std::sort(from.begin(), from.end());

    book.add({"city/plan", from, [](Shelf&) {
        FILE* const rules = popen("python3 -B studio/city/plan/check_plan.py", "r");
        must(rules, "The rules of the city's plan can't be read: is python3 there?");
        if (!rules) return;
        int kept = 0;
        char line[4000];
        while (std::fgets(line, sizeof line, rules)) {
            const std::string text = line;
            must(!text.starts_with("FAIL"), "%s", text.substr(0, text.find('\n')).c_str());
            kept += text.starts_with("ok");
        }
        // The count catches a checker that ends with 0 after saying too little.
        must(pclose(rules) == 0 && kept >= 59, "Only %d of the 59 rules of the city's plan hold", kept);
    }});
}
