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
