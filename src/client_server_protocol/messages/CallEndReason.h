#pragma once

#include "common/EnumValue.h"

namespace client_server_protocol {

// Why a call ended, or could not begin. The last two are set by the server only.
class CallEndReason : public EnumValue<CallEndReason>
{
public:
    enum Value : qint8 {
        Unknown,
        DialingCanceled,
        ResponseTimedOut,
        CallDeclined,
        CallCompleted,
        CalleeIsBusy,
        CalleeIsNotLoggedInError,
        CalleeIsWrongError,
    };
    static constexpr TranslatedEnumRow rows[] = {
        {{Unknown, "Unknown"}, {}},
        {{DialingCanceled, "DialingCanceled"},
         {.de = "Anruf abgebrochen",
          .en = "Call canceled",
          .es = "Llamada cancelada",
          .fr = "Appel annulé",
          .hu = "Hívás megszakítva",
          .ro = "Apel anulat",
          .ru = "Вызов отменен",
          .tr = "Arama iptal edildi",
          .uk = "Виклик скасовано",
          .zh = "通话已取消"}},
        {{ResponseTimedOut, "ResponseTimedOut"},
         {.de = "Zeitüberschreitung der Antwort",
          .en = "Response timed out",
          .es = "Tiempo de espera de respuesta agotado",
          .fr = "Délai de réponse dépassé",
          .hu = "Válasz időtúllépés",
          .ro = "Timp de răspuns expirat",
          .ru = "Превышено время ожидания ответа",
          .tr = "Yanıt zaman aşımı",
          .uk = "Перевищено час очікування відповіді",
          .zh = "响应超时"}},
        {{CallDeclined, "CallDeclined"},
         {.de = "Anruf abgelehnt",
          .en = "Call declined",
          .es = "Llamada rechazada",
          .fr = "Appel refusé",
          .hu = "Hívás elutasítva",
          .ro = "Apel respins",
          .ru = "Вызов отклонён",
          .tr = "Arama reddedildi",
          .uk = "Виклик відхилено",
          .zh = "通话已拒绝"}},
        {{CallCompleted, "CallCompleted"},
         {.de = "Die Gegenstelle beendete den Anruf",
          .en = "Remote party ended the call",
          .es = "La otra parte finalizó la llamada",
          .fr = "Le correspondant a mis fin à l’appel",
          .hu = "A távoli fél befejezte a hívást",
          .ro = "Partea de la distanță a încheiat apelul",
          .ru = "Собеседник завершил разговор",
          .tr = "Karşı taraf aramayı sonlandırdı",
          .uk = "Співрозмовник завершив розмову",
          .zh = "对方已结束通话"}},
        {{CalleeIsBusy, "CalleeIsBusy"},
         {.de = "Der angerufene Teilnehmer ist besetzt",
          .en = "The callee is busy",
          .es = "El destinatario está ocupado",
          .fr = "Le correspondant est occupé",
          .hu = "A hívott fél foglalt",
          .ro = "Apelatul este ocupat",
          .ru = "Вызываемый абонент занят",
          .tr = "Aranan kişi meşgul",
          .uk = "Абонент, якого викликають, зайнятий",
          .zh = "被叫用户正忙"}},
        {{CalleeIsNotLoggedInError, "CalleeIsNotLoggedInError"}, {}},
        {{CalleeIsWrongError, "CalleeIsWrongError"}, {}},
    };

    CallEndReason(Value value = Unknown) : EnumValue(value) {}

    // In the display language. A reason without a text gives its name.
    QString displayText() const { return displayName(); }
};

} // namespace client_server_protocol
