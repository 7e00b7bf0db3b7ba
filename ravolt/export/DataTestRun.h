// The unattended run of "/out <list>": asks for each record set of the list, writes a file for each, and closes the program. The
// application owns it.
#pragma once
#include "platform/core/include/Types.h"
#include "ravolt/export/DataTest.h"

#include <memory>
#include <vector>

class DataTestRun {
public:
    explicit DataTestRun(const std::string& path); // a list that can't be read is a failure, and so is each mistyped line
    ~DataTestRun();
    static DataTestRun* Current(); // null in an ordinary session

    void Start();                        // when the data service is ready
    void Refuse(const std::string& why); // before the start: no file can be right
    void GiveUp(const std::string& why); // the data service will never be ready, or a logout or a time limit ends the program
    void Stop();                         // what has not ended by now has failed, but keeps its rows
    void Fail(const std::string& line) { m_failures += line + '\n'; }

    bool HasTests() const { return !m_pending.empty() || !m_running.empty(); }
    bool HasFailures() const { return !m_failures.empty(); }
    const std::string& GetFailures() const { return m_failures; }

private:
    struct Pending {
        DataTestSpec spec;
        std::string why = "the data service is not ready."; // it has not started
        bool refused = false;                               // for good
    };
    void Read(int line, const std::string& text);
    void FailLine(int line, const std::string& why);
    void FailFile(const DataTestSpec& spec, const std::string& why);
    void StartTimer(UINT ms, void (DataTestRun::*tick)());
    void StartTests();
    void FinishTests();
    void SaveAtEnd(DataTest& test);
    void EndProgram();
    void FailPending();
    void WriteFailed(const std::string& outputPaths, const char* listName);

    const std::string m_list; // its path
    std::vector<Pending> m_pending;
    std::vector<std::unique_ptr<DataTest>> m_running;
    std::string m_failures;
    UINT m_timer = 0;
    int m_ticks = 0; // of that timer
};
