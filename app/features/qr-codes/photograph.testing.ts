type Point = readonly [x: number, y: number];

/**
 * What a hand-held camera makes of a picture on paper or on a screen: seen at a slant, under uneven light, a little
 * out of focus and with noise. `corners` are where the picture's own lie in the photo, clockwise from the upper left.
 */
export function photograph(
  picture: ImageData,
  {
    width,
    height,
    corners,
  }: { width: number; height: number; corners: readonly [Point, Point, Point, Point] },
): ImageData {
  const photo = new ImageData(width, height);
  const toPicture = slant(corners);
  let chance = 1;
  const noise = () => {
    chance = (chance * 48_271) % 2_147_483_647;
    return (chance / 2_147_483_647 - 0.5) * 36;
  };
  const lightAt = (x: number, y: number) => 0.55 + (0.4 * x) / width - (0.1 * y) / height;
  /** A paper around the picture, as grey as a room leaves it. */
  const paper = 225;
  const spots = [-0.6, -0.2, 0.2, 0.6];
  for (let y = 0; y < height; y++) {
    for (let x = 0; x < width; x++) {
      let sum = 0;
      // Each spot of the sensor gathers what lies around it.
      for (const dx of spots) {
        for (const dy of spots) {
          const [u, v] = toPicture(x + dx, y + dy);
          const inside = u >= 0 && u < 1 && v >= 0 && v < 1;
          const at = 4 * (Math.floor(v * picture.height) * picture.width + Math.floor(u * picture.width));
          sum += inside ? (picture.data[at] ?? 0) : paper;
        }
      }
      const grey = (sum / spots.length ** 2) * lightAt(x, y) + 20 + noise();
      photo.data.set([grey, grey, grey, 255], 4 * (y * width + x));
    }
  }
  return photo;
}

/** From a place in the photo to the one in the picture, whose sides are 1: a plane seen in perspective. */
function slant([a, b, c, d]: readonly [Point, Point, Point, Point]): (x: number, y: number) => Point {
  const [sx, sy] = [a[0] - b[0] + c[0] - d[0], a[1] - b[1] + c[1] - d[1]];
  const [x1, y1, x2, y2] = [b[0] - c[0], b[1] - c[1], d[0] - c[0], d[1] - c[1]];
  const whole = x1 * y2 - x2 * y1;
  const g = (sx * y2 - x2 * sy) / whole;
  const h = (x1 * sy - sx * y1) / whole;
  const [m0, m1, m2] = [b[0] - a[0] + g * b[0], d[0] - a[0] + h * d[0], a[0]];
  const [m3, m4, m5] = [b[1] - a[1] + g * b[1], d[1] - a[1] + h * d[1], a[1]];
  // The way back, up to a factor that falls out of the division.
  return (x, y) => {
    const u = (m4 - m5 * h) * x + (m2 * h - m1) * y + (m1 * m5 - m2 * m4);
    const v = (m5 * g - m3) * x + (m0 - m2 * g) * y + (m2 * m3 - m0 * m5);
    const w = (m3 * h - m4 * g) * x + (m1 * g - m0 * h) * y + (m0 * m4 - m1 * m3);
    return [u / w, v / w];
  };
}
