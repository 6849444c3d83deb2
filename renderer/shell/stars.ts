/** Side of the field in which the stars lie, in pixels. */
const FIELD = 2000;

const position = () => Math.floor(Math.random() * FIELD);

/** A field of white stars as one picture: nothing to lay out, nothing to draw again. */
export function drawStars(count: number, size: number): string {
  const canvas = Object.assign(document.createElement('canvas'), { width: FIELD, height: FIELD });
  const pen = canvas.getContext('2d')!;
  pen.fillStyle = '#fff';
  for (let star = 0; star < count; star++) pen.fillRect(position(), position(), size, size);
  return `url(${canvas.toDataURL()})`;
}

/**
 * Every movement in the sky changes the whole window, and machines without a graphics card draw that on the
 * processor. So all of them move on one beat, 20 times a second: enough for a sky, a third of the work.
 */
const BEAT = 50;
const inBeats = (seconds: number) => Math.round((seconds * 1000) / BEAT);

/** The timing of an endless movement. */
export function movement(seconds: number, delay = 0) {
  const beats = inBeats(seconds);
  return {
    animationDuration: `${beats * BEAT}ms`,
    animationDelay: `${inBeats(delay) * BEAT}ms`,
    animationTimingFunction: `steps(${beats})`,
  };
}
