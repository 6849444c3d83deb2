/** Side of the field in which the stars lie, in pixels. */
const FIELD = 2000;

const position = () => Math.floor(Math.random() * FIELD);

/** A field of white stars as one picture: nothing to lay out, nothing to draw again. */
export function drawStars(count: number, size: number): string {
  const stars = Array.from({ length: count }, () => `M${position()} ${position()}h${size}v${size}h-${size}z`);
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${FIELD}" height="${FIELD}"><path fill="#fff" d="${stars.join('')}"/></svg>`;
  return `url('data:image/svg+xml,${encodeURIComponent(picture)}')`;
}

/**
 * Every movement in the sky changes the whole window, and machines without a graphics card draw that on the
 * processor. So all of them move on one beat, 20 times a second: enough for a sky, a third of the work.
 */
const BEAT = 50;
const inBeats = (seconds: number) => Math.round((seconds * 1000) / BEAT);

/** The timing of an endless movement, which goes on at every so many beats. */
export function movement(seconds: number, delay = 0, every = 1) {
  const beats = inBeats(seconds);
  return {
    animationDuration: `${beats * BEAT}ms`,
    animationDelay: `${inBeats(delay) * BEAT}ms`,
    animationTimingFunction: `steps(${beats / every})`,
  };
}
