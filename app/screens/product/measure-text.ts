let canvas: CanvasRenderingContext2D | null | undefined;

/** How wide a line of the application's own font is, in pixels. */
export function measureText(text: string, size: number, weight: number): number {
  canvas ??= document.createElement('canvas').getContext('2d');
  if (!canvas) return 0;
  canvas.font = `${weight} ${size}px YekanBakh, sans-serif`;
  return canvas.measureText(text).width;
}
