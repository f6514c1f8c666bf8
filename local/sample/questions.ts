/*
 * Holds the questions of the sample banks and the small functions that build them. `question` sets
 * the defaults, and `mcq`, `trueFalse`, `fill` and `essay` change what their type needs.
 * `addExams` reads `BANKS`: it looks the subject up by name, stores the bank's names and numbers
 * the questions in the order given here.
 */
import type { QuestionContent } from '../../common/questions.ts';

type SampleQuestion = QuestionContent & { tags: string[] };

/**
 * `rest` comes last so that it replaces the defaults, such as the 2 marks.
 */
const question = (tag: string, questionTextAr: string, rest: Partial<SampleQuestion>): SampleQuestion => ({
  questionType: 'mcq',
  questionText: null,
  questionTextAr,
  options: null,
  correctAnswer: '',
  acceptableAnswers: null,
  marks: 2,
  explanation: null,
  tags: [tag],
  ...rest,
});

/**
 * `correctAnswer` is the key and not the text: with the choices 7 V, 12 V, 36 V and 0.75 V, `b`
 * means 12 V. Keys are taken from four letters by position, so a fifth choice would get an empty
 * key.
 */
const mcq = (tag: string, text: string, choices: string[], correctAnswer: string, questionText?: string) =>
  question(tag, text, {
    questionText: questionText ?? null,
    options: choices.map((choice, i) => ({ key: 'abcd'.charAt(i), text: choice, textAr: null })),
    correctAnswer,
  });

/**
 * `options` stays null, and `drawAttempt` picks from the same two answers, `t` and `f`.
 */
const trueFalse = (tag: string, text: string, correctAnswer: 't' | 'f') =>
  question(tag, text, { questionType: 'true_false', correctAnswer, marks: 1 });

/**
 * Other accepted spellings follow the main answer. Without them `acceptableAnswers` is an empty
 * list, where the other types have null.
 */
const fill = (tag: string, text: string, correctAnswer: string, ...acceptableAnswers: string[]) =>
  question(tag, text, { questionType: 'fill_blank', correctAnswer, acceptableAnswers });

/**
 * `correctAnswer` is a model answer. `drawAttempt` grades essays with up to 5 marks, so change
 * that range together with `marks`.
 */
const essay = (tag: string, text: string, correctAnswer: string) =>
  question(tag, text, { questionType: 'essay', correctAnswer, marks: 5 });

/**
 * `subject` must equal the name of a stored subject, or the bank gets no `subjectId`. Formulas are
 * TeX between dollar signs with doubled backslashes, since a single one would make the start of
 * `\frac` a form feed. The first two banks have 2 + 2 + 1 + 2 + 5 = 12 marks each, the third,
 * without an essay, 7.
 */
export const BANKS = [
  {
    subject: 'الفيزياء',
    name: 'Electric current',
    nameAr: 'التيار الكهربي وقانون أوم',
    questions: [
      mcq(
        'أوم',
        'مقاومة $R = 4\\,\\Omega$ يمر بها تيار $I = 3\\,A$. فرق الجهد بين طرفيها',
        ['7 V', '12 V', '36 V', '0.75 V'],
        'b',
        'A current $I = 3\\,A$ flows through $R = 4\\,\\Omega$. The voltage across it is',
      ),
      mcq('أوم', 'لو تضاعف طول سلك وثبتت مساحة مقطعه فإن مقاومته', ['تقل للنصف', 'لا تتغير', 'تتضاعف'], 'c'),
      trueFalse('توصيل', 'في التوصيل على التوازي $\\frac{1}{R} = \\frac{1}{R_1} + \\frac{1}{R_2}$', 't'),
      fill('وحدات', 'وحدة قياس كمية الكهربية هي ......', 'الكولوم', 'كولوم', 'coulomb'),
      essay(
        'توصيل',
        'علل: توصّل الأجهزة في المنازل على التوازي.',
        'ليعمل كل جهاز على جهد المصدر، ولا تتوقف الأجهزة الأخرى إذا تلف أحدها.',
      ),
    ],
  },
  {
    subject: 'التفاضل والتكامل',
    name: 'Derivatives and integrals',
    nameAr: 'الاشتقاق والتكامل',
    questions: [
      mcq('اشتقاق', 'إذا كانت $f(x) = x^3 - 2x$ فإن $f^{\\prime}(2)$ تساوي', ['4', '8', '10', '12'], 'c'),
      mcq('تكامل', 'أوجد قيمة $$\\int_0^2 3x^2\\,dx$$', ['6', '8', '12', '24'], 'b'),
      trueFalse('اشتقاق', 'مشتقة $\\cos x$ هي $\\sin x$', 'f'),
      fill('نهايات', 'قيمة $\\lim_{x \\to 0} \\frac{\\sin 5x}{x}$ هي ......', '5'),
      essay(
        'اشتقاق',
        'عيّن القيمة الصغرى للدالة $y = x^2 - 6x + 5$ مع توضيح الخطوات.',
        'المشتقة $2x - 6$ تنعدم عند $x = 3$ والقيمة الصغرى $-4$',
      ),
    ],
  },
  {
    subject: 'الكيمياء',
    name: 'Chemical equilibrium',
    nameAr: 'الاتزان الكيميائي',
    questions: [
      mcq('أحماض', 'محلول فيه $[H^+] = 10^{-3}$ رقمه الهيدروجيني', ['3', '7', '11', '14'], 'a'),
      mcq('اتزان', 'ثابت الاتزان $K_c$ يتغير بتغير', ['الضغط', 'التركيز', 'درجة الحرارة'], 'c'),
      trueFalse('اتزان', 'العامل الحفاز يغيّر موضع الاتزان.', 'f'),
      fill('أحماض', 'الرقم الهيدروجيني للماء النقي في درجة حرارة الغرفة ......', '7'),
    ],
  },
];
