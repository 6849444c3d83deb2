import { SEGMENT_FLAG, type PathSegment } from '@bridge/spice';

export type Point = [x: number, y: number];
type Line = [from: Point, to: Point];

const LINES_PER_CURVE = 32;

function pointOnCurve(controls: Point[], share: number): Point {
  if (controls.length === 1) return controls[0]!;
  const between = controls.slice(1).map(([x, y], index): Point => {
    const [fromX, fromY] = controls[index]!;
    return [fromX + (x - fromX) * share, fromY + (y - fromY) * share];
  });
  return pointOnCurve(between, share);
}

/** The path as straight lines. */
function linesOf(segments: PathSegment[]): Line[] {
  const lines: Line[] = [];
  let start: Point | undefined;
  let current: Point | undefined;
  function lineTo(point: Point): void {
    if (current) lines.push([current, point]);
    else start = point;
    current = point;
  }

  for (const { flags, pts } of segments) {
    const points = Array.from({ length: pts.length / 2 }, (_, at): Point => [pts[2 * at]!, pts[2 * at + 1]!]);
    if (flags & SEGMENT_FLAG.BEGIN) current = undefined;
    if (!current) points.splice(0, 1).forEach(lineTo);
    while (flags & SEGMENT_FLAG.BEZIER && points.length >= 3) {
      const controls = [current!, ...points.splice(0, 3)];
      for (let line = 1; line <= LINES_PER_CURVE; line++)
        lineTo(pointOnCurve(controls, line / LINES_PER_CURVE));
    }
    points.forEach(lineTo);
    if (flags & SEGMENT_FLAG.CLOSE && start) lineTo(start);
  }
  return lines;
}

/**
 * The pixels that a path lights on a surface whose longer side is `extent`. As on the machine's own screen, a line
 * stops before its last one. A canvas's own lines are smoothed, and leave traces when the guest draws over them to erase.
 */
export function* pixelsOf(segments: PathSegment[], extent: number): Generator<Point> {
  for (const line of linesOf(segments)) {
    const [fromX, fromY, toX, toY] = line.flat().map(Math.round) as [...Point, ...Point];
    const isSteep = Math.abs(toY - fromY) > Math.abs(toX - fromX);
    const [from, to, side, sideEnd] = isSteep ? [fromY, toY, fromX, toX] : [fromX, toX, fromY, toY];
    const [first, last] = from <= to ? [from, to - 1] : [to + 1, from];
    for (let along = Math.max(first, 0); along <= Math.min(last, extent); along++) {
      const across = Math.round(side + ((sideEnd - side) * (along - from)) / (to - from));
      yield isSteep ? [across, along] : [along, across];
    }
  }
}
