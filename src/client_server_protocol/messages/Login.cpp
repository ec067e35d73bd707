#include "client_server_protocol/messages/Login.h"

QString LoginResponseStatus::explanationText() const
{
    const QString askAdministrator = QStringLiteral("\nContact your Administrator to resolve this issue");

    switch (value()) {
    case Success:
        return "Login successful";
    case NoSuchUserError:
        return "No such user";
    case InvalidPasswordError:
        return "Invalid password";
    case UnknownError:
        return "Unknown error";
    case AccountIsNotActiveError:
        return "Account is not active";
    case DirectoryServerInvalidCredentialsError:
        return "Invalid User credentials (Directory server)";
    case DirectoryServerUnavailableError:
        return "Directory server unavailable";
    case DirectoryServerMisconfigurationError:
        return "Directory server is misconfigured" + askAdministrator;
    case DirectoryServerDuplicateUsersError:
        return "User have duplicates on Directory server" + askAdministrator;
    case DirectoryServerUserSearchError:
        return "User search on Directory server has failed" + askAdministrator;
    case DirectoryServerUnsupportedUserNameError:
        return "Unsupported format of User name" + askAdministrator;
    }
    return name();
}
