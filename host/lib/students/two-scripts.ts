/* Whether a name in Latin letters is the one that stands there in Arabic. */

/**
 * What an Arabic letter becomes. Every long vowel has one, and so has a vowel at the end: Hassan is no حسين, nor Amira
 * أمير. Short vowels have none, and anybody writes them as he likes.
 */
const SOUNDS: Record<string, string> = {
  ...{ ا: 'a', و: 'w|o|u|U|wo|wu|wU', ي: 'i|e|I|Y', ع: '|I', ح: 'h', ه: 'h|t' },
  ...{ ب: 'b|p|v', ت: 't|th', ث: 'th|s|t', ج: 'g|j|dg', خ: 'kh|ch|k|h', د: 'd', ذ: 'z|d|th|dh' },
  ...{ ر: 'r', ز: 'z', س: 's|c', ش: 'sh|ch', ص: 's', ض: 'd|dh|z', ط: 't', ظ: 'z|d|th|dh' },
  ...{ غ: 'gh|g', ف: 'f|ph|v', ق: 'k|q|g|c', ك: 'k|c|ck|cq|ch|q', ل: 'l', م: 'm', ن: 'n' },
};
const AT_THE_START: Record<string, string> = { ا: 'a|e|i|o|u|I|U|Y', ع: 'a|e|i|o|u|I|U|Y', ه: 'h' };
const AT_THE_END: Record<string, string> = {
  ...{ ا: 'a|e|ah|eh', ح: '|h', ع: '|a|e|I', ه: 'a|e|o|u|U|ah|eh|oh|h|ha|t', ي: 'i|e|a|ah|I|Y' },
};

/** Capitals are the long vowels, as far as Latin spellings tell them. */
const withLongVowels = (latin: string) =>
  latin
    .replace(/iel$/, 'ial') // Daniel
    .replace(/^([^aeiou]*)ou/, '$1o') // Moustafa
    .replace(/oo|ou/g, 'U')
    .replace(/ee|y/g, 'Y')
    .replace(/(?<=[ae])i|i(?=e)/g, 'I')
    .replace(/(.)\1+/g, '$1');

/** No name is longer, and a stranger's text must not keep everybody waiting. */
const LONGEST_NAME = 60;

export const isArabic = (name: string) => /\p{Script=Arabic}/u.test(name);

/** Goes by the places that can be reached: one pattern for the whole name would try its vowels in every combination. */
export function isSpelledIn(a: string, b: string) {
  const [arabic, latin] = isArabic(a) ? [a, b] : [b, a];
  if (arabic.length > LONGEST_NAME || latin.length > LONGEST_NAME) return false;
  // It ends in a letter that nobody says, and is not عمر.
  const isAmr = /^amr[ou]?$/.test(latin);
  if (isAmr || arabic === 'عمرو') return isAmr && arabic === 'عمرو';

  // The i of Amir and Karim is written, unless the a is: they are no عمر and كرم.
  if (/^[^aeiou]?a[^aeiou]i[^aeiou]$/.test(latin) && !/.[اي]/.test(arabic)) return false;

  const heard = withLongVowels(latin);
  let reached = new Set([0]);
  for (const [i, sounds] of soundsOf(arabic).entries()) {
    const places = i === 0 ? reached : pastShortVowels(heard, reached);
    // No short vowel comes before a long a: Rania is no رنا.
    const endsAfter = (sound: string) => endsOf(sound, heard, sound.startsWith('a') ? reached : places);
    reached = new Set(sounds.flatMap(endsAfter));
  }
  return [...reached].some(place => /^e?$/.test(heard.slice(place))); // Nadine
}

function soundsOf(arabic: string) {
  const letters = [...arabic.replace(/ء/g, '').replace(/(.)\1+(?!$)/g, '$1')];
  return letters.map((letter, i) => {
    // هاني is no Hana, though هدي is Hoda.
    const isLast = i === letters.length - 1 && !(letter === 'ي' && letters.includes('ا', 1));
    const atEdge = i === 0 ? AT_THE_START : isLast ? AT_THE_END : {};
    const sounds = (atEdge[letter] ?? SOUNDS[letter] ?? letter).split('|');
    const isSilent = /[اع]/.test(letter) && /[اوي]/.test(letters[i + 1] ?? ''); // Eman, Adel
    return isSilent ? [...sounds, ''] : sounds;
  });
}

const endsOf = (sound: string, heard: string, places: Set<number>) =>
  [...places].filter(place => heard.startsWith(sound, place)).map(place => place + sound.length);

function pastShortVowels(heard: string, reached: Set<number>) {
  const places = new Set(reached);
  for (const place of places) if (/[aeiou]/.test(heard[place] ?? '')) places.add(place + 1);
  return places;
}
