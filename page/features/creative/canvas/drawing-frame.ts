/** Runs `draw` with the next frame, however often it is asked for, and not at all while the canvas is out of sight. */
export function createDrawingFrame(canvas: HTMLElement, draw: () => void) {
  let pending = 0;
  const run = () => {
    pending = 0;
    if (canvas.checkVisibility()) draw();
  };
  const schedule = () => {
    pending ||= requestAnimationFrame(run);
  };
  // It also tells when the canvas comes into sight.
  const observer = new ResizeObserver(schedule);
  observer.observe(canvas);
  return {
    schedule,
    end() {
      cancelAnimationFrame(pending);
      observer.disconnect();
    },
  };
}
