/*
 * Draws names, phone numbers and email addresses of invented people from fixed lists. The
 * functions take the random source as an argument, so the same seed and the same order of calls
 * give the same people.
 */
import type { Gender } from '../../db/schema/academic.ts';
import type { Random } from './random.ts';

/**
 * Splits at the Arabic comma and the space after it, so a first name of two words stays whole.
 */
const list = (names: string) => names.split('، ');

const FIRST_NAMES = {
  male: list(
    'أحمد، محمد، يوسف، عمر، مصطفى، كريم، زياد، حسن، مروان، آدم، ياسين، سيف، حمزة، علي، مازن، عبد الرحمن، إياد، مالك',
  ),
  female: list(
    'مريم، سلمى، نور، فاطمة، جنى، ملك، هنا، حبيبة، رنا، آية، فريدة، ليلى، شهد، يارا، روان، ندى، سارة، جودي',
  ),
};
const FATHERS = list(
  'محمود، إبراهيم، سامي، أشرف، خالد، عادل، طارق، هاني، وليد، شريف، أيمن، حسام، ياسر، عصام، مجدي، تامر',
);
/**
 * As pairs, so that one draw gives both spellings: the Latin one for the email address, the Arabic
 * one for the name.
 */
const FAMILIES = Object.entries({
  elsayed: 'السيد',
  shennawy: 'الشناوي',
  abdallah: 'عبد الله',
  rizk: 'رزق',
  hegazy: 'حجازي',
  elmasry: 'المصري',
  mansour: 'منصور',
  elgendy: 'الجندي',
  fawzy: 'فوزي',
  elnaggar: 'النجار',
  soliman: 'سليمان',
  ghoneim: 'غنيم',
  radwan: 'رضوان',
  elbanna: 'البنا',
  shaheen: 'شاهين',
  darwish: 'درويش',
  zahran: 'زهران',
  attia: 'عطية',
});

/**
 * Eleven digits: a prefix and eight more. 010 is listed twice and comes up in two of five draws.
 */
export const drawPhone = (random: Random) =>
  random.pick(['010', '010', '011', '012', '015']) + random.text('0123456789', 8);

export const drawGender = (random: Random) => random.pick<Gender>(['male', 'female']);

export const drawFirstName = (random: Random, gender: Gender) => random.pick(FIRST_NAMES[gender]);

/** `name` is the father's and the family's name, which follow the student's first name. */
export function drawFamily(random: Random) {
  const [latin, family] = random.pick(FAMILIES);
  const phone = drawPhone(random);
  // The last five digits of the phone help to tell families with the same name apart: `elsayed`
  // and a phone ending in 45678 give `elsayed45678`.
  return { name: `${random.pick(FATHERS)} ${family}`, phone, email: `${latin}${phone.slice(-5)}@mail.test` };
}
