/*
 * Holds the complete Polish terms of use as one constant, with no logic of its own. The text is a
 * tree: a title, a version line and sixteen numbered sections, each with a heading and an ordered
 * list of blocks. A block is either a paragraph, type 'p' with a text, or a bullet list, type 'ul'
 * with items. The contact address is the one part that isn't written out here: it is filled in
 * from the shared constant when the module loads. termsDocumentFor returns this same object
 * whenever the language is 'pl', so its callers share it and must not change it.
 */
import { MAKER_EMAIL } from '#shared/maker/maker.ts'
import type { TermsDocument } from './terms-document.ts'

/**
 * Section numbers are typed into the headings, and the text refers to them by hand: section 10
 * points to "punkcie 6" and section 15 to "punkcie 14". Inserting or moving a section means
 * renumbering the headings and correcting both references, since nothing computes them. Block
 * order carries meaning too: in sections 4, 9 and 12 a paragraph ending in a colon introduces the
 * 'ul' right after it. Section 16 tells the user that the English and Polish texts mean the same,
 * so a change of substance here needs its match in englishTerms. Texts that insert MAKER_EMAIL
 * need backticks; in single quotes the placeholder would be shown literally.
 */
export const polishTerms: TermsDocument = {
  title: 'Regulamin aplikacji Lunet (Vellumtide)',
  meta: 'Wersja 1.1, obowiązuje od 31 grudnia 2026 r.',
  sections: [
    {
      heading: '1. Kto udostępnia aplikację',
      blocks: [
        {
          type: 'p',
          text: `Aplikację Lunet (zwaną też Vellumtide) udostępnia jej twórca, dalej „Dostawca”. Możesz się z nim skontaktować pod adresem ${MAKER_EMAIL} oraz przez formularz opinii w aplikacji.`,
        },
        {
          type: 'p',
          text: 'Zaznaczając pole akceptacji regulaminu, zawierasz z Dostawcą umowę o korzystanie z aplikacji. Bez akceptacji nie można jej używać.',
        },
        {
          type: 'p',
          text: 'Regulamin znajdziesz w każdej chwili w ustawieniach aplikacji. Możesz go tam również skopiować, na przykład żeby go zachować lub wydrukować.',
        },
      ],
    },
    {
      heading: '2. Czym aplikacja jest, a czym nie jest',
      blocks: [
        {
          type: 'p',
          text: 'Aplikacja to program działający na Twoim komputerze. Przekazuje Twoje zlecenia (prompty, obrazy referencyjne i ustawienia) do OpenRouter, zewnętrznej usługi dającej dostęp do modeli AI, i odbiera wyniki.',
        },
        {
          type: 'p',
          text: 'Dostawca nie prowadzi żadnych modeli AI i sam nie generuje dla Ciebie obrazów. Twoje zlecenia trafiają z komputera prosto do OpenRouter, a stamtąd do dostawcy wybranego modelu.',
        },
        {
          type: 'p',
          text: 'Pliki, które tworzysz, zostają w wybranym przez Ciebie folderze na komputerze. Trafiają gdzie indziej tylko wtedy, gdy je wyślesz, na przykład jako referencję do generowania albo po włączeniu wysyłania na Dysk Google.',
        },
        {
          type: 'p',
          text: 'Aby z aplikacją mógł współpracować asystent AI na tym samym komputerze, działa w niej lokalny serwer sterujący. Nasłuchuje wyłącznie na wewnętrznym adresie Twojego komputera i odpowiada tylko na zapytania z tajnym tokenem.',
        },
      ],
    },
    {
      heading: '3. Wymagania techniczne',
      blocks: [
        {
          type: 'ul',
          items: [
            'komputer z aktualną wersją systemu Windows, macOS lub Linux',
            'zainstalowana przeglądarka z rodziny Chromium, na przykład Chrome, Edge lub Chromium',
            'połączenie z internetem do wszystkiego, co korzysta z modeli AI',
            'własne konto w OpenRouter, ze środkami i kluczem API',
            'wolne miejsce na dysku na obrazy i na modele działające na Twoim komputerze',
          ],
        },
        {
          type: 'p',
          text: 'Niektóre funkcje, takie jak wycinanie tła i powiększanie, działają na Twoim komputerze. Ich szybkość zależy od jego wydajności.',
        },
      ],
    },
    {
      heading: '4. Co wolno Ci robić z aplikacją',
      blocks: [
        {
          type: 'p',
          text: 'Na czas trwania umowy Dostawca udziela Ci niewyłącznego i nieprzenoszalnego prawa do instalowania aplikacji i korzystania z niej, prywatnie i w działalności zawodowej.',
        },
        { type: 'p', text: 'To prawo nie pozwala:' },
        {
          type: 'ul',
          items: [
            'sprzedawać aplikacji, wynajmować jej ani udzielać na nią dalszych licencji',
            'rozpowszechniać jej zmienionych wersji ani podawać jej za własną',
            'obchodzić jej zabezpieczeń, limitów wydatków i kontroli dostępu',
            'rozkładać jej na części ani dekompilować w zakresie szerszym, niż wprost pozwala prawo',
            'korzystać z serwerów Dostawcy inaczej niż przez aplikację',
          ],
        },
        {
          type: 'p',
          text: 'Nazwy, logo i teksty aplikacji oraz jej przepisy i gotowe ustawienia pozostają własnością Dostawcy. Z przepisów i gotowych ustawień możesz swobodnie korzystać we własnej pracy.',
        },
        {
          type: 'p',
          text: 'Aplikacja zawiera elementy innych autorów. Obowiązują dla nich ich własne licencje.',
        },
      ],
    },
    {
      heading: '5. Twoje konto OpenRouter, klucz API i płatności',
      blocks: [
        {
          type: 'p',
          text: 'Do generowania potrzebujesz własnego konta w OpenRouter. Umowę o nie zawierasz z OpenRouter, na warunkach OpenRouter. Dostawca nie jest jej stroną.',
        },
        {
          type: 'p',
          text: 'Za generowanie płacisz bezpośrednio OpenRouter, ze środków na swoim koncie. Dostawca nic z tego nie otrzymuje i nigdy nie widzi Twoich danych płatniczych.',
        },
        {
          type: 'p',
          text: 'Ceny pokazywane w aplikacji są szacunkowe. Liczy się to, co naliczy OpenRouter. Wysłane już zlecenie może zostać naliczone także wtedy, gdy zamkniesz aplikację albo nie użyjesz wyniku.',
        },
        {
          type: 'p',
          text: 'Klucz API jest przechowywany w postaci zaszyfrowanej, z użyciem bezpiecznego magazynu systemu, i wysyłany tylko do OpenRouter. Trzymaj go w tajemnicy. Kto go ma, może wydać Twoje środki.',
        },
        {
          type: 'p',
          text: 'Odpowiadasz za to, co zostanie wydane z użyciem Twojego klucza, także przez asystenta AI, który na Twoje polecenie pracuje w aplikacji. Zalecamy ustawić dla klucza limit wydatków w OpenRouter.',
        },
      ],
    },
    {
      heading: '6. Treści z serwera Dostawcy',
      blocks: [
        {
          type: 'p',
          text: 'Aplikacja pobiera z serwera Dostawcy listę modeli, przepisy i gotowe ustawienia, wiadomości oraz informacje o nowych wersjach.',
        },
        {
          type: 'p',
          text: 'Dostawca może zmieniać te treści, na przykład gdy jakiś model przestaje być oferowany albo pojawia się lepszy. Przepis może więc dawać inne wyniki niż wcześniej albo przestać być dostępny.',
        },
        {
          type: 'p',
          text: 'Wiadomości dotyczą aplikacji: nowości, awarii i ważnych zmian. Możesz je zamknąć.',
        },
        {
          type: 'p',
          text: 'Gdy serwer jest niedostępny, aplikacja działa dalej na treściach pobranych ostatnio.',
        },
      ],
    },
    {
      heading: '7. Twoje treści',
      blocks: [
        {
          type: 'p',
          text: 'Twoje prompty, obrazy referencyjne, marki i inne materiały pozostają Twoje. Dostawca nie nabywa do nich żadnych praw i nie ma do nich dostępu.',
        },
        {
          type: 'p',
          text: 'Używaj tylko materiałów, do których masz prawo. Dotyczy to przede wszystkim cudzych utworów, znaków towarowych i wizerunków osób.',
        },
        {
          type: 'p',
          text: 'To, co dołączasz do zlecenia, trafia do OpenRouter i do dostawcy modelu. Nie wysyłaj poufnych materiałów, jeśli ich warunki Ci nie odpowiadają.',
        },
        {
          type: 'p',
          text: 'Twoje pliki i dane są tylko na Twoim komputerze. Regularnie rób kopie zapasowe: Dostawca nie ma żadnej kopii i nie może ich odtworzyć.',
        },
      ],
    },
    {
      heading: '8. Wyniki tworzone przez AI',
      blocks: [
        {
          type: 'p',
          text: 'Dostawca nie rości sobie praw do wygenerowanych przez Ciebie wyników. To, czy i jak chroni je prawo autorskie, zależy od prawa Twojego kraju i od Twojego wkładu twórczego.',
        },
        {
          type: 'p',
          text: 'Modele AI mogą się mylić. Wyniki bywają nieprawdziwe, mylące, stronnicze lub zaskakujące, a ten sam prompt może za każdym razem dać coś innego.',
        },
        {
          type: 'p',
          text: 'Wyniki mogą przypominać istniejące dzieła, znaki towarowe lub prawdziwe osoby. Sprawdź je, zanim je opublikujesz lub użyjesz komercyjnie, zwłaszcza logo i nazwy marek.',
        },
        {
          type: 'p',
          text: 'Zależnie od modelu, dostawcy i ustawień Twojego konta prompty, referencje i wyniki mogą służyć do dalszego trenowania modeli. Sprawdzisz to i zmienisz na swoim koncie OpenRouter.',
        },
        {
          type: 'p',
          text: 'W niektórych przypadkach prawo wymaga oznaczania obrazów stworzonych z pomocą AI. Zadbanie o to należy do Ciebie.',
        },
      ],
    },
    {
      heading: '9. Dozwolone korzystanie',
      blocks: [
        { type: 'p', text: 'Nie używaj aplikacji do tworzenia ani rozpowszechniania treści, które:' },
        {
          type: 'ul',
          items: [
            'łamią prawo lub do tego nawołują',
            'seksualizują osoby niepełnoletnie lub pokazują przemoc wobec nich',
            'bez zgody pokazują prawdziwe osoby w intymnych sytuacjach lub w fałszywym świetle',
            'mają wprowadzać w błąd, na przykład podszywać się pod kogoś lub wpływać na wybory fałszywymi obrazami',
            'nawołują do nienawiści lub przemocy wobec osób lub grup',
            'naruszają cudze prawa autorskie, znaki towarowe lub prywatność',
          ],
        },
        {
          type: 'p',
          text: 'Obowiązują też zasady OpenRouter i dostawcy danego modelu. Mogą oni odrzucić zlecenie albo zablokować Twoje konto.',
        },
        {
          type: 'p',
          text: 'Odpowiadasz za to, co tworzysz i publikujesz z użyciem aplikacji.',
        },
      ],
    },
    {
      heading: '10. Dane, które otrzymuje Dostawca',
      blocks: [
        {
          type: 'p',
          text: 'Administratorem opisanych tu danych osobowych jest Dostawca. Nie ma wśród nich Twoich promptów, obrazów, marek ani klucza API: nigdy do niego nie trafiają.',
        },
        {
          type: 'p',
          text: 'Zapytania do serwera Dostawcy zawierają identyfikator Twojego urządzenia i wersję aplikacji. Identyfikator powstaje na podstawie danych komputera i nie zawiera Twojego nazwiska ani adresu. Służy do dostarczania treści opisanych w punkcie 6 i do ochrony serwera przed nadużyciami.',
        },
        {
          type: 'p',
          text: 'Gdy aplikacja ulegnie awarii, może wysłać raport: techniczny opis błędu oraz wersję aplikacji i systemu. Wcześniej usuwane są z niego klucze, tokeny, adresy e-mail i ścieżka Twojego folderu domowego. Raporty służą do znajdowania i naprawiania błędów.',
        },
        {
          type: 'p',
          text: 'Statystyki użycia są wysyłane tylko za Twoją zgodą. Obejmują liczbę użyć funkcji, wybrane modele i opcje oraz identyfikator urządzenia. Zgodę możesz w każdej chwili wycofać w ustawieniach.',
        },
        {
          type: 'p',
          text: 'Jeśli wyślesz opinię albo poprosisz o rozmowę, Dostawca otrzyma to, co napiszesz, w tym podany adres e-mail, i wykorzysta to, żeby Ci odpowiedzieć.',
        },
        {
          type: 'p',
          text: 'Podstawą prawną jest wykonanie tej umowy, prawnie uzasadniony interes Dostawcy, czyli działająca i bezpieczna aplikacja, a w przypadku statystyk użycia Twoja zgoda.',
        },
        {
          type: 'p',
          text: 'Dane są przechowywane tak długo, jak wymaga tego ich cel, a potem usuwane. W imieniu Dostawcy mogą je przetwarzać firmy, które zapewniają mu serwery i obsługę raportów o awariach.',
        },
        {
          type: 'p',
          text: `Możesz poprosić o dostęp do swoich danych, ich poprawienie, usunięcie, ograniczenie przetwarzania lub przeniesienie, a także sprzeciwić się ich przetwarzaniu. Napisz na ${MAKER_EMAIL} i podaj identyfikator urządzenia z ustawień. Możesz też złożyć skargę do organu ochrony danych w swoim kraju.`,
        },
      ],
    },
    {
      heading: '11. Dostępność, aktualizacje i zmiany aplikacji',
      blocks: [
        {
          type: 'p',
          text: 'Aplikacja zależy od zewnętrznych usług, takich jak OpenRouter. Gdy się zmienią lub przestaną działać, część funkcji może być przez jakiś czas ograniczona lub niedostępna.',
        },
        {
          type: 'p',
          text: 'Dostawca publikuje aktualizacje, które naprawiają błędy, poprawiają bezpieczeństwo lub zmieniają funkcje. Instaluj je: starsze wersje mogą przestać współpracować z zewnętrznymi usługami.',
        },
        {
          type: 'p',
          text: 'Dostawca może zmieniać lub usuwać funkcje z ważnych powodów, takich jak postęp techniczny, bezpieczeństwo lub zmiana prawa. Gotowe już pliki zostają w Twoim folderze.',
        },
      ],
    },
    {
      heading: '12. Gwarancja i odpowiedzialność',
      blocks: [
        {
          type: 'p',
          text: 'Aplikacja jest udostępniana bezpłatnie, w takiej postaci, w jakiej jest. Dostawca dba o to, żeby działała dobrze, ale nie obiecuje, że jest wolna od błędów ani że nada się do konkretnego celu.',
        },
        {
          type: 'p',
          text: 'W zakresie, na jaki pozwala prawo, Dostawca nie odpowiada za:',
        },
        {
          type: 'ul',
          items: [
            'działanie, ceny i decyzje OpenRouter, dostawców modeli i innych zewnętrznych usług',
            'treść wygenerowanych wyników i to, co z nimi zrobisz',
            'koszty naliczone na Twoim koncie OpenRouter',
            'utratę plików lub danych bez kopii zapasowej',
            'utracone korzyści i inne szkody pośrednie',
          ],
        },
        {
          type: 'p',
          text: 'Nic w tym regulaminie nie ogranicza odpowiedzialności za szkody wyrządzone umyślnie, za szkody na osobie ani żadnej innej odpowiedzialności, której prawo nie pozwala ograniczyć.',
        },
        {
          type: 'p',
          text: 'Jeśli jesteś konsumentem, zachowujesz wszystkie prawa, które daje Ci ustawa, także te dotyczące treści cyfrowych niezgodnych z umową.',
        },
        {
          type: 'p',
          text: 'Jeśli ktoś zgłosi roszczenia wobec Dostawcy z powodu naruszenia przez Ciebie regulaminu, pomożesz wyjaśnić sprawę.',
        },
      ],
    },
    {
      heading: '13. Reklamacje i spory',
      blocks: [
        {
          type: 'p',
          text: `Jeśli coś nie działa tak, jak powinno, napisz na ${MAKER_EMAIL}. Opisz problem i podaj wersję aplikacji. Dostawca odpowie w ciągu 14 dni.`,
        },
        {
          type: 'p',
          text: 'Jeśli jesteś konsumentem i nie dojdziemy do porozumienia, możesz skorzystać z pozasądowych sposobów rozwiązywania sporów, na przykład z pomocy organizacji i urzędów konsumenckich w swoim kraju, albo pójść do sądu.',
        },
      ],
    },
    {
      heading: '14. Czas trwania, odstąpienie i rozwiązanie umowy',
      blocks: [
        {
          type: 'p',
          text: 'Umowa jest zawarta na czas nieokreślony. Możesz ją zakończyć w każdej chwili, bez podania przyczyny, usuwając aplikację z komputera.',
        },
        {
          type: 'p',
          text: 'Jeśli jesteś konsumentem, możesz też odstąpić od umowy w ciągu 14 dni od jej zawarcia, bez podania przyczyny. Wystarczy wiadomość do Dostawcy.',
        },
        {
          type: 'p',
          text: 'Dostawca może rozwiązać umowę z 14-dniowym wypowiedzeniem, a w razie poważnego naruszenia regulaminu od razu. Stworzone przez Ciebie pliki pozostają Twoje.',
        },
      ],
    },
    {
      heading: '15. Zmiany regulaminu',
      blocks: [
        {
          type: 'p',
          text: 'Dostawca może zmienić regulamin z ważnych powodów, takich jak nowe funkcje lub zmiana prawa. Nowa wersja zostanie wtedy pokazana w aplikacji.',
        },
        {
          type: 'p',
          text: 'Z aplikacji możesz dalej korzystać po zaakceptowaniu nowej wersji. Jeśli jej nie zaakceptujesz, możesz zakończyć umowę w sposób opisany w punkcie 14.',
        },
      ],
    },
    {
      heading: '16. Postanowienia końcowe',
      blocks: [
        {
          type: 'p',
          text: 'Umowa podlega prawu kraju, w którym Dostawca ma siedzibę. Jeśli jesteś konsumentem, nie odbiera Ci to ochrony, którą daje prawo Twojego kraju.',
        },
        {
          type: 'p',
          text: 'Jeśli któreś postanowienie okaże się nieważne, pozostałe nadal obowiązują.',
        },
        {
          type: 'p',
          text: 'Regulamin istnieje po angielsku i po polsku, o tym samym znaczeniu. W razie wątpliwości liczy się wersja zaakceptowana przez Ciebie w aplikacji.',
        },
      ],
    },
  ],
}
