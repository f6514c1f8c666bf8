/** What a ground noted about its hosts and pages since the last test; shown when a test fails. */
const notes: string[] = [];

export const note = (text: string) => void notes.push(text);

export const takeNotes = () => notes.splice(0).join('');
