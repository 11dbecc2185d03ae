export interface Point {
  x: number;
  y: number;
}

export interface Size {
  width: number;
  height: number;
}

export const previewSizes = {
  desktop: { width: 1440, height: 900 },
  tablet: { width: 820, height: 1180 },
  mobile: { width: 390, height: 844 },
} satisfies Record<string, Size>;

export type PreviewDevice = keyof typeof previewSizes;

/** A preview is shrunk to fit the stage, never enlarged. */
export function previewScale(stage: Size, preset: Size): number {
  const width = Math.max(280, stage.width - 32);
  const height = Math.max(300, stage.height - 32);
  return Math.min(1, width / preset.width, height / preset.height);
}

/** Below and right of a point of the stage, or on the other side where the stage ends. */
export function positionHtmlStudioContextReplace(point: Point, button: Size, stage: Size): Point {
  const [gap, margin] = [10, 8];
  function along(at: number, length: number, room: number): number {
    const last = room - length - margin;
    const wanted = at + gap > last ? at - gap - length : at + gap;
    return Math.round(Math.max(margin, Math.min(wanted, last)));
  }
  return { x: along(point.x, button.width, stage.width), y: along(point.y, button.height, stage.height) };
}
