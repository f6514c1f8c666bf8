import {
  findGap,
  type Gap,
  type QuestionContent,
  type QuestionInput,
  VALID_QUESTION_TYPES,
} from '../../../common/questions.ts';
import { codedError, refused } from '../reasons.ts';

/** Questions are saved while the teacher types, so this only refuses what further typing can't complete. */
export function validateQuestion(question: QuestionInput) {
  if (!question || typeof question !== 'object') throw refused('invalid_value', 'Question payload missing');
  const { questionType, options, correctAnswer } = question;
  if (!VALID_QUESTION_TYPES.includes(questionType))
    throw refused('invalid_value', `Unknown question type: ${questionType}`);
  if (questionType === 'mcq' && Array.isArray(options)) {
    const keys = new Set(options.map(option => String(option?.key)));
    if (keys.size < options.length) throw refused('invalid_value', 'MCQ option keys must be unique');
  }
  if (questionType === 'true_false' && !/^[tf]?$/i.test(String(correctAnswer ?? ''))) {
    throw refused('invalid_value', "True/False answer must be 't' or 'f'");
  }
}

const GAP_WORDS: Record<Gap, { publish: string; pull: string }> = {
  text: { publish: 'question text is missing', pull: 'Question text is required' },
  mcq_options: {
    publish: 'MCQ needs at least 2 non-empty options',
    pull: 'MCQ needs at least 2 non-empty options',
  },
  mcq_answer: {
    publish: 'correct answer must match an option',
    pull: 'Correct answer must match an option key',
  },
  true_false_answer: { publish: 'true/false answer not set', pull: 'True/False answer must be set' },
  fill_answer: { publish: 'fill-blank needs a correct answer', pull: 'Fill-blank needs a correct answer' },
};

/** `place` is the number that the teacher sees; stored positions have gaps. */
export function checkQuestionForPublish(question: QuestionContent, place: number) {
  const gap = findGap(question);
  return gap && `Q${place}: ${GAP_WORDS[gap].publish}`;
}

export function validateCompleteForExam(question: QuestionContent, place: number) {
  const gap = findGap(question);
  if (gap)
    throw codedError('QUESTION_INCOMPLETE', `Question ${place}: ${GAP_WORDS[gap].pull}`, { place, gap });
}
