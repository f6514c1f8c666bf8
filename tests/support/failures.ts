/** Output of hosts and pages since the last test, shown when a test fails. */
const notes: string[] = [];

export const note = (text: string) => void notes.push(text);

export const takeNotes = () => notes.splice(0).join('');

const pageErrors: string[] = [];

export const notePageError = (error: Error) => void pageErrors.push(error.stack || error.message);

/** Uncaught errors in pages. They make the test fail, unless it has called this itself. */
export const takePageErrors = () => pageErrors.splice(0);
