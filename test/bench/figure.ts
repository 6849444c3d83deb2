export interface Limit {
  atMost?: number;
  atLeast?: number;
}

export interface Figure extends Limit {
  value: number;
  unit: string;
}

/** Figures by what they measure. */
export type Figures = Record<string, Figure>;

export const figure = (value: number, unit = '', limit: Limit = {}): Figure => ({ value, unit, ...limit });

export const ms = (value: number, limit?: Limit) => figure(value, 'ms', limit);

/** Also when the value is no number: a measurement that went wrong has met nothing. */
export const missesLimit = ({ value, atLeast = -Infinity, atMost = Infinity }: Figure) =>
  !(value >= atLeast && value <= atMost);

export function formatFigure({ value, unit, atMost, atLeast }: Figure): string {
  const text = (number: number) =>
    `${Math.abs(number) < 10 ? Number(number.toFixed(2)) : Math.round(number)} ${unit}`.trim();
  if (atMost !== undefined) return `${text(value)}（至多 ${text(atMost)}）`;
  if (atLeast !== undefined) return `${text(value)}（至少 ${text(atLeast)}）`;
  return text(value);
}
