import { plain } from '../../../common/search.ts';

/* Whether two names can be one child's, who is called by more of his names here than there. */

const ARABIC = /\p{Script=Arabic}/u;

/** عبد الرحمن is written in one word and in two, and Nour El Din in up to three. */
const LONGEST_NAME = 3;
const MOST_WORDS = 12;

/** The first names agree, and the other words of the shorter name stand in the longer one, in their order. */
export function mayBeOneName(a: string, b: string) {
  const [one, other] = [wordsOf(a), wordsOf(b)];
  return isShortFor(one, other) || isShortFor(other, one);
}

/** "Servant of" is no name without the next word. */
const wordsOf = (name: string) =>
  plain(name)
    .split(/[^\p{L}\p{N}]+/u)
    .filter(Boolean)
    .join(' ')
    .replace(/(?<=^| )(عبد|abd) ?(ال|[aeiu]l)? ?/g, '$1')
    .split(' ', MOST_WORDS); // a stranger's form may hold a novel

function isShortFor(short: string[], long: string[]) {
  const left = short[0] && pastCommonName(short, long);
  return left ? holds(...left) : false;
}

function holds(short: string[], long: string[]): boolean {
  if (!short.length || !long.length) return !short.length;
  return holds(...(pastCommonName(short, long) ?? ([short, long.slice(1)] as const)));
}

/** What follows in both, if they begin with the same name. */
function pastCommonName(short: string[], long: string[]) {
  const others = beginningsOf(long);
  for (const { readings, rest } of beginningsOf(short)) {
    const same = others.find(other => soundAlike(readings, other.readings));
    if (same) return [rest, same.rest] as const;
  }
}

const beginningsOf = (words: string[]) =>
  words.slice(0, LONGEST_NAME).map((_, i) => ({
    readings: readingsOf(words.slice(0, i + 1).join('')),
    rest: words.slice(i + 1),
  }));

const soundAlike = (readings: string[], others: string[]) =>
  readings.some(a => others.some(b => (ARABIC.test(a) === ARABIC.test(b) ? a === b : isSpelledIn(a, b))));

/** Mohamed is Mohammad, but Khaled is Khalid, and Eman Iman. */
const VOICES_OF_E = ['a', 'i'];

/** السيد is also سيد, and نور الدين نورالدين, but إلهام begins without an article. */
const ARTICLE = /^(?:ال(?=\p{L}{3})|[ae]l(?=\p{L}{4}))|(?<=\p{L}{3})(?:ال(?=\p{L}{2})|[ae]l(?=\p{L}{3}))/gu;

const readingsOf = (name: string) =>
  [...new Set([name, name.replace(ARTICLE, '')])].flatMap(one => VOICES_OF_E.map(e => asHeard(one, e)));

/** Ziad is Zeyad and Mohamed Muhammad, but Hany isn't Hana, nor Omar Amr. */
const asHeard = (name: string, e: string) =>
  name
    .replace(/ء/g, '')
    .replace(/ee|y/g, 'i')
    .replace(/e/g, e)
    .replace(/o/g, 'u')
    .replace(/suf$/, 'sif') // Yousef
    .replace(/j/g, 'g')
    .replace(/q/g, 'k')
    .replace(/ai/g, 'i')
    .replace(/(.)\1+/gu, '$1')
    .replace(/ah$/, 'a');

/**
 * What an Arabic letter becomes in Latin ones, as `asHeard` leaves them. All others are vowels, which anybody writes as
 * he likes.
 */
const CONSONANTS: Record<string, string> = {
  ...{ ب: '[bpv]', ت: 't', ث: 'th|[st]', ج: 'dg|g', ح: 'h', خ: 'kh|ch|[kh]', د: 'd', ذ: 'th|dh|[zd]' },
  ...{ ر: 'r', ز: '[zs]', س: '[sc]', ش: 'sh|ch', ص: 's', ض: 'dh|[dz]', ط: 't', ظ: 'th|dh|[zd]' },
  ...{ غ: 'gh|g', ف: 'ph|[fv]', ق: '[kgc]', ك: 'ch|ck|[kc]', ل: 'l', م: 'm', ن: 'n', ه: 'h?' },
};

/** No name is longer, and a stranger's text must not keep everybody waiting. */
const LONGEST_WORD = 60;

/** Goes by the places that can be reached: one pattern for the whole name would try its vowels in every combination. */
function isSpelledIn(a: string, b: string) {
  const [arabic, latin] = ARABIC.test(a) ? [a, b] : [b, a];
  if (arabic.length > LONGEST_WORD || latin.length > LONGEST_WORD) return false;
  const whole = arabic.replace(/ح$/, 'ه'); // Salah has been heard as Sala
  const sounds = Array.from(whole, letter => CONSONANTS[letter]).filter(sound => sound !== undefined);
  const pastVowels = (places: Set<number>) => {
    for (const place of places) if (/[aiuw]/.test(latin[place] ?? '')) places.add(place + 1);
    return places;
  };
  let reached = pastVowels(new Set([0]));
  for (const sound of sounds) {
    const isSound = new RegExp(`^(?:${sound})$`);
    const ends = [...reached].flatMap(place =>
      [place, place + 1, place + 2].filter(
        end => end <= latin.length && isSound.test(latin.slice(place, end)),
      ),
    );
    reached = pastVowels(new Set(ends));
  }
  return reached.has(latin.length);
}
