/** Side of the field in which the stars lie, in pixels. It repeats, so that a cycle ends where it began. */
const FIELD = 2000;
const LAYERS = [
  { count: 700, size: 1, cycle: 50 },
  { count: 200, size: 2, cycle: 100 },
  { count: 100, size: 3, cycle: 150 },
];

/**
 * Milliseconds between two pictures of the sky. Each draws the whole window anew, and machines without a graphics
 * card do that on the processor. The small stars then move by three pixels, the large ones by one.
 */
export const BEAT = 75;
const inBeats = (seconds: number) => (seconds * 1000) / BEAT;

const STREAK = { length: 150, height: 4, flight: 900 };
/** Room for the glow. */
const MARGIN = 20;

const below = (limit: number) => Math.floor(Math.random() * limit);

export interface Stars {
  size: number;
  cycle: number;
  places: { x: number; y: number }[];
}

export const scatterStars = (): Stars[] =>
  LAYERS.map(({ count, size, cycle }) => ({
    size,
    cycle: inBeats(cycle),
    places: Array.from({ length: count }, () => ({ x: below(FIELD), y: below(FIELD) })),
  }));

/** Shooting stars that set out after the given beat. */
export const startShootingStars = (beat: number) =>
  Array.from({ length: 8 }, () => ({
    top: below(100) / 100,
    left: below(100) / 100,
    start: beat + inBeats(Math.random() * 10),
    duration: inBeats(3 + Math.random() * 3),
  }));

export type ShootingStar = ReturnType<typeof startShootingStars>[number];

function newPicture(width: number, height: number) {
  const picture = new OffscreenCanvas(width, height);
  return { picture, pen: picture.getContext('2d')! };
}

/** An ellipse around the middle of the lower edge that passes through the upper corners. */
function drawEmptySky(width: number, height: number): OffscreenCanvas {
  const { picture, pen } = newPicture(width, height);
  const glow = pen.createRadialGradient(0, 0, 0, 0, 0, Math.SQRT2);
  glow.addColorStop(0, '#1b2735');
  glow.addColorStop(1, '#090a0f');
  pen.fillStyle = glow;
  pen.setTransform(width / 2, 0, 0, height, width / 2, height);
  pen.fillRect(-1, -1, 2, 1);
  return picture;
}

function drawStreak(scale: number): OffscreenCanvas {
  const { picture, pen } = newPicture(
    (STREAK.length + 2 * MARGIN) * scale,
    (STREAK.height + 2 * MARGIN) * scale,
  );
  pen.scale(scale, scale);
  pen.translate(MARGIN, MARGIN);
  const tail = pen.createLinearGradient(0, 0, STREAK.length, 0);
  tail.addColorStop(0, '#fff');
  tail.addColorStop(1, '#fff0');
  pen.fillStyle = tail;
  pen.filter = `drop-shadow(0 0 ${6 * scale}px #fff)`;
  pen.beginPath();
  pen.roundRect(0, 1, STREAK.length, 2, 1);
  pen.fill();
  pen.filter = 'none';
  pen.fillStyle = pen.shadowColor = '#fff';
  pen.shadowBlur = 10 * scale;
  pen.beginPath();
  pen.arc(2, 2, 2, 0, 2 * Math.PI);
  pen.fill();
  return picture;
}

/** Draws the sky of any beat on a canvas of this size; `scale` is the screen's pixels for one of the window's. */
export function skyPainter(canvas: HTMLCanvasElement, width: number, height: number, scale: number) {
  // Parts of a pixel would be mixed anew at every beat.
  const whole = (length: number) => Math.round(length * scale);
  canvas.width = whole(width);
  canvas.height = whole(height);
  const pen = canvas.getContext('2d', { alpha: false })!;
  const emptySky = drawEmptySky(canvas.width, canvas.height);
  const streak = drawStreak(scale);

  return (beat: number, layers: Stars[], shootingStars: ShootingStar[]) => {
    pen.drawImage(emptySky, 0, 0);

    pen.fillStyle = '#fff';
    for (const { size, cycle, places } of layers) {
      const drift = Math.floor(((beat % cycle) / cycle) * FIELD);
      for (const { x, y } of places) {
        const top = ((y + size + FIELD - drift) % FIELD) - size;
        for (let left = x; left < width; left += FIELD)
          for (let down = top; down < height; down += FIELD)
            pen.fillRect(whole(left), whole(down), whole(size), whole(size));
      }
    }

    pen.save();
    pen.scale(scale, scale);
    pen.translate(width / 2, height / 2);
    pen.rotate(-Math.PI / 4);
    pen.translate(-width / 2, -height / 2);
    for (const { top, left, start, duration } of shootingStars.filter((star) => star.start <= beat)) {
      const flown = ((beat - start) / duration) % 1;
      pen.globalAlpha = 1 - flown;
      pen.drawImage(
        streak,
        left * width - flown * STREAK.flight - MARGIN,
        top * height - 1 - MARGIN,
        STREAK.length + 2 * MARGIN,
        STREAK.height + 2 * MARGIN,
      );
    }
    pen.restore();
  };
}
