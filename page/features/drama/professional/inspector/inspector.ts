import type { InspectorRoom, ProfessionalCanvas } from "../rooms.ts";

export function openInspector(canvas: ProfessionalCanvas): InspectorRoom {
  // The views of shots and assets are not built yet.
  return { showSelection: () => canvas.hideInspector(), close: () => canvas.hideInspector() };
}
