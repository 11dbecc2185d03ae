/*
 * Saves an asset or a board item under its own name, preferring SVG markup to a PNG; with neither,
 * nothing is downloaded.
 */
import { downloadBlob, downloadDataUrl } from "../../pictures/download.ts";
import type { WorkbenchItem } from "../board/items.ts";

interface Named {
  name: string;
  dataUrl?: string;
  svgData?: string;
}

export const svgFile = (svg: string): Blob => new Blob([svg], { type: "image/svg+xml" });

export function downloadAsset({ name, dataUrl, svgData }: Named): void {
  if (svgData) downloadBlob(svgFile(svgData), `${name}.svg`);
  else if (dataUrl) downloadDataUrl(dataUrl, `${name}.png`);
}

export function downloadWorkbenchItem({ svgData, downloadExtension, ...item }: WorkbenchItem): void {
  // An item marked png goes on without its svgData, which downloadAsset would otherwise prefer.
  downloadAsset(downloadExtension === "svg" && svgData ? { ...item, svgData } : item);
}
