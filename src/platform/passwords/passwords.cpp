#include "platform/app/PACoreApp.h"
#include "platform/passwords/accountsFile.h"
#include "platform/qtTexts.h"

#include <qt6keychain/keychain.h>

#include <future>
#include <map>
#include <mutex>

// Passwords lie in the desktop's keyring, not in the library, which people copy and share. Its jobs run on
// the main thread, and nothing waits for them there: the keyring may be asking the user to unlock it.

struct PACoreApp::Passwords {
    std::mutex mutex;
    // By user name. Each came from the keyring, or was offered to it.
    std::map<std::string, std::string, std::less<>> ofThisRun;
    QObject jobs; // their parent: jobs that never answer go with it
};

namespace {

template <class Job> Job& makeKeyringJob(QObject& parent, const std::string& userName)
{
    auto& job = *std::make_unique<Job>("ZEQ4", &parent).release();
    job.setKey(toQString(userName));
    return job;
}

void finishStoring(const QKeychain::Job& job, const std::string& userName, const std::string& password)
{
    auto& app = *PKApp::current();
    switch (job.error()) {
    case QKeychain::NoError:
        setPasswordInAccountsFile(userName, {});
        break;
    case QKeychain::OtherError:
    case QKeychain::NoBackendAvailable:
        app.log(
            "There is no keyring. The password of %s is kept in the file \"accounts\" in %s, which hides it "
            "and does not protect it.",
            userName, app.dataFolder());
        setPasswordInAccountsFile(userName, password);
        break;
    default:
        app.log("The keyring did not take the password of %s; it is kept until ZEQ4 ends. %s", userName,
            job.errorString().toStdString());
        if (passwordInAccountsFile(userName) != password) // an older one would be tried at the next start
            setPasswordInAccountsFile(userName, {});
    }
}

} // namespace

std::shared_ptr<PACoreApp::Passwords> PACoreApp::makePasswords()
{
    return std::make_shared<Passwords>();
}

void PACoreApp::storePassword(std::string_view userName, std::string_view password)
{
    if (password.empty())
        return;
    {
        std::lock_guard lock(_passwords->mutex);
        std::string& known = _passwords->ofThisRun[std::string(userName)];
        if (known == password)
            return;
        known = password;
    }
    callLater([this, userName = std::string(userName), password = std::string(password)] {
        auto& job = makeKeyringJob<QKeychain::WritePasswordJob>(_passwords->jobs, userName);
        job.setTextData(toQString(password));
        QObject::connect(&job, &QKeychain::Job::finished, &job,
            [&job, userName, password] { finishStoring(job, userName, password); });
        job.start();
    });
}

std::string PACoreApp::storedPassword(std::string_view user, const PKThread& asker)
{
    const std::string userName(user);
    {
        std::lock_guard lock(_passwords->mutex);
        if (const auto found = _passwords->ofThisRun.find(userName); found != _passwords->ofThisRun.end())
            return found->second;
    }
    if (std::string password = passwordInAccountsFile(userName); !password.empty())
        return password;

    const auto answer = std::make_shared<std::promise<std::string>>();
    auto awaited = answer->get_future();
    callLater([this, userName, answer] {
        auto& job = makeKeyringJob<QKeychain::ReadPasswordJob>(_passwords->jobs, userName);
        QObject::connect(&job, &QKeychain::Job::finished, &job, [&job, answer] {
            answer->set_value(job.error() == QKeychain::NoError ? job.textData().toStdString() : "");
        });
        job.start();
    });
    using namespace std::chrono_literals;
    while (awaited.wait_for(20ms) != std::future_status::ready)
        if (asker.shouldQuit())
            return {};
    const std::string password = awaited.get();
    if (password.empty())
        return {};
    // A password that the user has typed meanwhile is newer than the stored one, and stays.
    std::lock_guard lock(_passwords->mutex);
    return _passwords->ofThisRun.try_emplace(userName, password).first->second;
}
