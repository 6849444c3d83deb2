/** Colours, cursor movements and titles. */
// eslint-disable-next-line no-control-regex -- a terminal's codes begin with one
const CODES = /\x1b(?:\[[0-?]*[ -/]*[@-~]|\][^\x07\x1b]*(?:\x07|\x1b\\)|[ -/]+[0-~])/g;

/** A program's output as it reads where nothing follows its terminal codes. */
export const withoutTerminalCodes = (text: string) => text.replace(CODES, '');
