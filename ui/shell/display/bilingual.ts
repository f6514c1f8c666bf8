type Text = string | null | undefined;

/** The text in the reader's language, or in the other one if that is empty. */
export const inLanguage = (language: string, english: Text, arabic: Text) =>
  (language === 'ar' ? arabic || english : english || arabic) ?? '';
