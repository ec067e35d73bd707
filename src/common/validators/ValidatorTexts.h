// What the validators say, in every language.
#pragma once

#include "common/Tr.h"

namespace ValidatorTexts {

// Ten texts in a fixed order, which each constant in this header follows: German, English,
// Spanish, French, Hungarian, Romanian, Russian, Turkish, Ukrainian, Chinese. Position alone tells
// them apart, so an entry left out or swapped would put a text under the wrong language. %1 stands
// for the minimum length. The Russian and Ukrainian texts put it behind a colon, where no noun has
// to agree with the number.
inline constexpr Tr tooShort{
    "Muss mindestens %1 Zeichen lang sein", "Must be at least %1 characters",
    "Debe tener al menos %1 caracteres",    "Doit contenir au moins %1 caractères",
    "Legalább %1 karakter szükséges",       "Trebuie să aibă cel puțin %1 caractere",
    "Минимальное число символов: %1",       "En az %1 karakter olmalıdır",
    "Найменша кількість символів: %1",      "至少需要 %1 个字符",
};

// For the other end of the range: %1 is the maximum here, so with a limit of 128 the English text
// reads "Must be max 128 characters long". The marker is %1 again and not %2, since only one
// number goes in.
inline constexpr Tr tooLong{
    "Darf höchstens %1 Zeichen lang sein",  "Must be max %1 characters long",
    "Debe tener como máximo %1 caracteres", "Doit contenir au plus %1 caractères",
    "Legfeljebb %1 karakter lehet",         "Trebuie să aibă cel mult %1 caractere",
    "Максимальное число символов: %1",      "En fazla %1 karakter olmalıdır",
    "Найбільша кількість символів: %1",     "最多 %1 个字符",
};

// States both bounds at once, %1 being the minimum and %2 the maximum. QString::arg() replaces the
// lowest-numbered marker first, wherever it stands, so a translation may change the word order but
// must keep both markers. For 1 and 128 the English text reads "Field must be between 1 and 128
// characters long".
inline constexpr Tr fieldRequirements{
    "Das Feld muss %1 bis %2 Zeichen lang sein",     "Field must be between %1 and %2 characters long",
    "El campo debe tener entre %1 y %2 caracteres",  "Le champ doit contenir entre %1 et %2 caractères",
    "A mező hossza %1 és %2 karakter között legyen", "Câmpul trebuie să aibă între %1 și %2 caractere",
    "Поле должно содержать от %1 до %2 символов",    "Alan %1 ile %2 karakter arasında olmalıdır",
    "Поле має містити від %1 до %2 символів",        "字段长度须为 %1 到 %2 个字符",
};

// Concerns the kind of characters only, so it has no marker for a number; the length has its own
// texts above.
inline constexpr Tr userNameCharacters{
    "Nur druckbare ASCII-Zeichen verwenden",          "Use ASCII printable characters only",
    "Use solo caracteres ASCII imprimibles",          "Utilisez uniquement des caractères ASCII imprimables",
    "Csak nyomtatható ASCII-karaktereket használjon", "Folosiți doar caractere ASCII imprimabile",
    "Используйте только печатные символы ASCII",      "Yalnızca yazdırılabilir ASCII karakterleri kullanın",
    "Використовуйте лише друковані символи ASCII",    "只能使用可打印的 ASCII 字符",
};

// The whole rule as a hint: uniqueness, length and characters. The first cannot be decided from
// the typed text alone, so a name that meets the other two can still be refused later.
inline constexpr Tr userNameRequirements{
    "Der Benutzername muss eindeutig sein und aus %1 bis %2 druckbaren ASCII-Zeichen bestehen",
    "The username must be unique, %1 to %2 characters long, and contain only printable ASCII characters",
    "El nombre de usuario debe ser único y tener de %1 a %2 caracteres ASCII imprimibles",
    "Le nom d'utilisateur doit être unique et compter de %1 à %2 caractères ASCII imprimables",
    "A felhasználónév legyen egyedi, és %1–%2 nyomtatható ASCII-karakterből álljon",
    "Numele de utilizator trebuie să fie unic și să aibă între %1 și %2 caractere ASCII imprimabile",
    "Имя пользователя должно быть уникальным и содержать от %1 до %2 печатных символов ASCII",
    "Kullanıcı adı benzersiz olmalı ve %1 ile %2 arası yazdırılabilir ASCII karakterden oluşmalıdır",
    "Ім'я користувача має бути унікальним і містити від %1 до %2 друкованих символів ASCII",
    "用户名必须唯一，并由 %1 到 %2 个可打印的 ASCII 字符组成",
};

// Names the groups of characters to choose from and takes no number.
inline constexpr Tr passwordCharacters{
    "Lateinische Buchstaben, Ziffern und Sonderzeichen verwenden",
    "Use Latin letters, numbers, and special characters",
    "Use letras latinas, números y caracteres especiales",
    "Utilisez des lettres latines, des chiffres et des caractères spéciaux",
    "Használjon latin betűket, számokat és speciális karaktereket",
    "Folosiți litere latine, cifre și caractere speciale",
    "Используйте латинские буквы, цифры и специальные символы",
    "Latin harfleri, rakamlar ve özel karakterler kullanın",
    "Використовуйте латинські літери, цифри та спеціальні символи",
    "请使用拉丁字母、数字和特殊字符",
};

// In the English text the length is a "must" and the mix of characters a "should", so the second
// sentence is advice. All languages but Chinese are written as two adjacent literals, which the
// compiler joins: the space that ends the first belongs to the sentence, and a comma between the
// two would make them separate entries and shift the languages after them.
inline constexpr Tr passwordRequirements{
    "Das Passwort muss %1 bis %2 Zeichen lang sein. Es sollte große und kleine lateinische Buchstaben, "
    "Ziffern und Sonderzeichen enthalten.",
    "Password must be between %1 and %2 characters long. It should contain a mix of upper and lower case "
    "Latin letters, numbers, and special characters.",
    "La contraseña debe tener entre %1 y %2 caracteres. Conviene que combine letras latinas mayúsculas y "
    "minúsculas, números y caracteres especiales.",
    "Le mot de passe doit contenir entre %1 et %2 caractères. Il devrait mêler lettres latines majuscules et "
    "minuscules, chiffres et caractères spéciaux.",
    "A jelszó hossza %1 és %2 karakter között legyen. Tartalmazzon latin kis- és nagybetűket, számokat és "
    "speciális karaktereket.",
    "Parola trebuie să aibă între %1 și %2 caractere. Ar trebui să conțină litere latine mari și mici, cifre "
    "și caractere speciale.",
    "Пароль должен содержать от %1 до %2 символов. Желательно сочетать прописные и строчные латинские буквы, "
    "цифры и специальные символы.",
    "Parola %1 ile %2 karakter arasında olmalıdır. Büyük ve küçük Latin harfleri, rakamlar ve özel "
    "karakterler içermesi önerilir.",
    "Пароль має містити від %1 до %2 символів. Бажано поєднувати великі й малі латинські літери, цифри та "
    "спеціальні символи.",
    "密码长度须为 %1 到 %2 个字符，建议混合使用大小写拉丁字母、数字和特殊字符。",
};

// A label and not a sentence. It has five entries to a row, read across before going down, so the
// second row starts with Romanian.
inline constexpr Tr strength{
    "Stärke", "Strength",   "Seguridad", "Robustesse", "Erősség",
    "Putere", "Надёжность", "Güç",       "Надійність", "强度",
};

// One text for whatever is wrong with the form of an address; it names neither the part nor the
// character at fault.
inline constexpr Tr emailAddressFormat{
    "Ungültiges Format der E-Mail-Adresse",
    "Invalid email address format",
    "Formato de dirección de correo no válido",
    "Format d'adresse e-mail non valide",
    "Érvénytelen e-mail-címformátum",
    "Format nevalid al adresei de e-mail",
    "Неверный формат адреса электронной почты",
    "Geçersiz e-posta adresi biçimi",
    "Неправильний формат адреси електронної пошти",
    "电子邮件地址格式无效",
};

// Dots belong to the permitted characters; where they may stand is the matter of the three texts
// below. "my-host" is within this set, while the underscore in "my_host" is outside it.
inline constexpr Tr hostNameCharacters{
    "Im Hostnamen nur Buchstaben, Ziffern, Bindestriche und Punkte verwenden",
    "Use only letters, numbers, dashes and dots in the host name",
    "Use solo letras, números, guiones y puntos en el nombre del host",
    "Utilisez uniquement des lettres, des chiffres, des tirets et des points dans le nom d'hôte",
    "A gépnévben csak betűket, számokat, kötőjeleket és pontokat használjon",
    "Folosiți doar litere, cifre, cratime și puncte în numele gazdei",
    "Используйте в имени хоста только буквы, цифры, дефисы и точки",
    "Sunucu adında yalnızca harf, rakam, tire ve nokta kullanın",
    "Використовуйте в імені хоста лише літери, цифри, дефіси та крапки",
    "主机名只能使用字母、数字、连字符和点",
};

// For a name such as "a..b", whose characters are all permitted but which has an empty label
// between the dots.
inline constexpr Tr hostNameConsecutiveDots{
    "Der Hostname darf nicht mehrere Punkte hintereinander enthalten",
    "Multiple consecutive dots are not allowed in the host name",
    "El nombre del host no puede contener varios puntos seguidos",
    "Le nom d'hôte ne peut pas contenir plusieurs points consécutifs",
    "A gépnévben nem állhat több pont egymás után",
    "Numele gazdei nu poate conține mai multe puncte consecutive",
    "Имя хоста не может содержать несколько точек подряд",
    "Sunucu adında art arda birden fazla nokta olamaz",
    "Ім'я хоста не може містити кілька крапок поспіль",
    "主机名中不能有连续的点",
};

// For a name such as ".a", where the first label would be empty.
inline constexpr Tr hostNameLeadingDot{
    "Der Hostname darf nicht mit einem Punkt beginnen",
    "Dots at the beginning of the host name are not allowed",
    "El nombre del host no puede empezar con un punto",
    "Le nom d'hôte ne peut pas commencer par un point",
    "A gépnév nem kezdődhet ponttal",
    "Numele gazdei nu poate începe cu un punct",
    "Имя хоста не может начинаться с точки",
    "Sunucu adı nokta ile başlayamaz",
    "Ім'я хоста не може починатися з крапки",
    "主机名不能以点开头",
};

// For a name such as "a.". DNS itself accepts a final dot as the mark of a fully qualified name,
// so this rule is narrower than DNS.
inline constexpr Tr hostNameTrailingDot{
    "Der Hostname darf nicht mit einem Punkt enden",
    "Dots at the end of the host name are not allowed",
    "El nombre del host no puede terminar con un punto",
    "Le nom d'hôte ne peut pas se terminer par un point",
    "A gépnév nem végződhet ponttal",
    "Numele gazdei nu se poate termina cu un punct",
    "Имя хоста не может заканчиваться точкой",
    "Sunucu adı nokta ile bitemez",
    "Ім'я хоста не може закінчуватися крапкою",
    "主机名不能以点结尾",
};

// For input such as "80a" or "-1", where some character is not a digit. A number that is merely
// too large belongs to the next text.
inline constexpr Tr portNumberCharacters{
    "Nur Ziffern verwenden",     "Use numbers only",
    "Use solo números",          "Utilisez uniquement des chiffres",
    "Csak számokat használjon",  "Folosiți doar cifre",
    "Используйте только цифры",  "Yalnızca rakam kullanın",
    "Використовуйте лише цифри", "只能使用数字",
};

// The bounds are written into the texts and not filled in through markers, so changing them means
// editing all ten. 65535 is the largest value of the 16-bit port field in TCP and UDP. "70000"
// consists of digits only and still falls outside.
inline constexpr Tr portNumberRange{
    "Die Portnummer muss zwischen 1 und 65535 liegen",
    "The port number must be between 1 and 65535",
    "El número de puerto debe estar entre 1 y 65535",
    "Le numéro de port doit être compris entre 1 et 65535",
    "A portszám 1 és 65535 között legyen",
    "Numărul portului trebuie să fie între 1 și 65535",
    "Номер порта должен быть от 1 до 65535",
    "Bağlantı noktası numarası 1 ile 65535 arasında olmalıdır",
    "Номер порту має бути від 1 до 65535",
    "端口号必须在 1 到 65535 之间",
};

} // namespace ValidatorTexts
