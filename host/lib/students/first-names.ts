import { plain } from '../../../common/search.ts';

const ARABIC = /\p{Script=Arabic}/u;

/** "Servant of": a first name only together with the next word. */
const SERVANT = ['عبد', 'abd'];

/** Whether two people have one first name, however it is spelled. Undefined where the names are in two scripts. */
export function shareFirstName(a: string, b: string) {
  if (ARABIC.test(a) !== ARABIC.test(b)) return undefined;
  const others = beginnings(b);
  return beginnings(a).some(name => others.includes(name));
}

/** Its first word, two and three: عبد الرحمن is also written in one word, and Abd El Rahman in three. */
function beginnings(name: string) {
  const words = plain(name)
    .split(/\P{L}+/u)
    .filter(Boolean);
  return [1, 2, 3]
    .flatMap(count => VOICES_OF_E.map(e => asHeard(words.slice(0, count).join(''), e)))
    .filter(heard => heard && !SERVANT.includes(heard));
}

/** Mohamed is Mohammad, but Khaled is Khalid, and Eman Iman. */
const VOICES_OF_E = ['a', 'i'];

/** Ziad is Zeyad and Mohamed Muhammad, but Hany isn't Hana, nor Omar Amr. */
const asHeard = (name: string, e: string) =>
  name
    .replace(/ee|y/g, 'i')
    .replace(/e/g, e)
    .replace(/o/g, 'u')
    .replace(/suf$/, 'sif') // Yousef
    .replace(/j/g, 'g')
    .replace(/q/g, 'k')
    .replace(/ai/g, 'i')
    .replace(/(.)\1+/gu, '$1')
    .replace(/ah$/, 'a')
    .replace(/^abd[aiu]?l?/, 'abd');
