const FAULT = /^(Type|Syntax|Range|Reference|URI)Error\b/;

/**
 * Whether the console's own code or a parser failed. Such an error's message helps only developers: it goes to the
 * log, and the operator reads the caller's own text.
 */
export const isFault = (error: unknown) => FAULT.test(String(error));
