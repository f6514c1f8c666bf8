/** The text with the digits of Arabic and Persian keyboards turned into 0 to 9. */
export const latinDigits = (text: string) =>
  text.replace(/[\u0660-\u0669\u06F0-\u06F9]/g, digit => `${digit.charCodeAt(0) & 15}`);
