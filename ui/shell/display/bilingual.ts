type Text = string | null | undefined;

/** Of a text that is kept in both languages, the reader's own; the other where that is empty. */
export const inLanguage = (language: string, english: Text, arabic: Text) =>
  (language === 'ar' ? arabic || english : english || arabic) ?? '';
