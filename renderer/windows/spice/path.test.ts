/*
 * Checks the path rasteriser by the extremes and the number of its pixels.
 */
import { expect, test } from 'vitest';
import { SEGMENT_FLAG } from '@bridge/spice';
import { pixelsOf } from './path';

const { BEGIN, BEZIER } = SEGMENT_FLAG;

test('a curve bends towards its control points without a gap, and a later segment goes on from its end', () => {
  const pixels = [
    ...pixelsOf(
      [
        { flags: BEGIN | BEZIER, pts: [0, 0, 0, 40, 40, 40, 40, 0] },
        { flags: 0, pts: [50, 0] },
      ],
      100,
    ),
  ];
  // Halfway, the curve reaches y = 3/8 · 40 + 3/8 · 40 = 30. Columns 0 to 39 come from it, 40 to
  // 49 from the line.
  expect(Math.max(...pixels.map(([, y]) => y))).toBe(30);
  expect(new Set(pixels.map(([x]) => x)).size).toBe(50);
});

test('a line far longer than the surface costs no more than what is on it', () => {
  // The extent itself is included: 0 to 100.
  expect([...pixelsOf([{ flags: BEGIN, pts: [-1e8, 5, 1e8, 5] }], 100)]).toHaveLength(101);
});
