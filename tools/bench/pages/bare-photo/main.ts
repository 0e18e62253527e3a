/** A canvas of 12 megapixels that one finger moves and two enlarge, and nothing else. */
const side = 3464;
const canvas = document.createElement('canvas');
canvas.width = canvas.height = side;
// The 3464 by 3464 pixels are shown 360 wide. The origin at the top left corner is what the sums
// for x and y below rely on, and touch-action keeps the browser from taking the gesture for
// itself.
canvas.style.cssText =
  'position: fixed; left: 0; top: 210px; width: 360px; height: 360px; transform-origin: 0 0; touch-action: none; will-change: transform';
const brush = canvas.getContext('2d');
for (let mark = 0; brush && mark < 4000; mark++) {
  brush.fillStyle = `hsl(${(mark * 47) % 360} 60% 50%)`;
  brush.fillRect((mark * 991) % side, (mark * 577) % side, 90, 40);
}
document.body.append(canvas);

const fingers = new Map<number, { x: number; y: number }>();
let [scale, x, y, spread, focusX, focusY] = [1, 0, 0, 0, 0, 0];

/**
 * Called whenever a finger comes, moves or goes, so that the next move starts from the fingers now
 * down. One finger gives a spread of 0 and is itself the focus.
 */
function hold(): void {
  const [a, b = a] = fingers.values();
  if (!a || !b) return;
  spread = Math.hypot(a.x - b.x, a.y - b.y);
  focusX = (a.x + b.x) / 2;
  focusY = (a.y + b.y) / 2;
}

document.addEventListener('pointerdown', ({ pointerId, clientX, clientY }) => {
  fingers.set(pointerId, { x: clientX, y: clientY - 210 });
  hold();
});
document.addEventListener('pointermove', ({ pointerId, clientX, clientY }) => {
  // Kept before hold overwrites them.
  const [from, fromX, fromY] = [spread, focusX, focusY];
  fingers.set(pointerId, { x: clientX, y: clientY - 210 });
  hold();
  const ratio = fingers.size > 1 ? spread / from : 1;
  // Keeps the point under the fingers in place: from x 0 and a still focus at 180, a ratio of 1.5
  // gives -90.
  x = focusX - (fromX - x) * ratio;
  y = focusY - (fromY - y) * ratio;
  scale *= ratio;
  canvas.style.transform = `translate(${x}px, ${y}px) scale(${scale})`;
});
document.addEventListener('pointerup', ({ pointerId }) => {
  fingers.delete(pointerId);
  hold();
});
