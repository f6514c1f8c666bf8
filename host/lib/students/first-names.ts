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
    .map(count => asHeard(words.slice(0, count).join('')))
    .filter(heard => heard && !SERVANT.includes(heard));
}

/** Ziad is Zeyad and Mohamed Muhammad, but Hany isn't Hana, nor Omar Amr. */
const asHeard = (name: string) =>
  name
    .replace(/ee|y/g, 'i')
    .replace(/e/g, 'a')
    .replace(/o/g, 'u')
    .replace(/j/g, 'g')
    .replace(/ai/g, 'i')
    .replace(/(.)\1+/gu, '$1')
    .replace(/ah$/, 'a')
    .replace(/^abd[au]?l?/, 'abd');
