/** A file's text as a text field can hold it: such a field knows no line end but the line feed. */
export interface EditableText {
  text: string;
  /** What the line ends are saved as. */
  lineEnd: '\n' | '\r\n';
  /** Saving changes more than the edits: the agent could not decode some bytes, or the line ends differ. */
  isLossy: boolean;
}

export function toEditable(content: string): EditableText {
  const hasReturns = content.includes('\r');
  const isAllCrlf = hasReturns && !/\r(?!\n)|(?<!\r)\n/.test(content);
  return {
    text: content.replace(/\r\n?/g, '\n'),
    lineEnd: isAllCrlf ? '\r\n' : '\n',
    isLossy: content.includes('\uFFFD') || (hasReturns && !isAllCrlf),
  };
}

/** The number of the line that holds this position, counted from 1. */
export function lineAt(text: string, position: number): number {
  let line = 1;
  for (let end = text.indexOf('\n'); end !== -1 && end < position; end = text.indexOf('\n', end + 1)) line++;
  return line;
}
