/**
 * Reads the format, the vertex count and the colour fields from the text header at the start of a
 * PLY file.
 */
const PROBE_BYTES = 256 * 1024;
const COLOUR = ["float f_dc_0", "float f_dc_1", "float f_dc_2"];

export interface PlySummary {
  /** The whole line. */
  format: string;
  vertexCount: number;
  hasFdcColor: boolean;
}

/** Reads the beginning of a model, however large it is; null if no header ends there. */
export function parsePlyHeader(model: ArrayBuffer): PlySummary | null {
  // The cut may fall into binary data or the middle of a character; the decoder then puts in
  // replacement characters instead of throwing.
  const text = new TextDecoder().decode(new Uint8Array(model, 0, Math.min(PROBE_BYTES, model.byteLength)));
  const end = text.indexOf("end_header");
  if (end < 0) return null;
  const lines = text
    .slice(0, end)
    .split(/\r?\n/)
    .map((line) => line.trim());
  const properties = new Set(lines.flatMap((line) => /^property +(.*)$/.exec(line)?.[1] ?? []));
  // A missing line gives NaN, which becomes 0 below; "element vertex 40000" gives 40000.
  const count = Number(lines.find((line) => line.startsWith("element vertex "))?.split(" ")[2]);
  return {
    format: lines.find((line) => line.startsWith("format ")) ?? "format unknown",
    vertexCount: Number.isFinite(count) ? count : 0,
    hasFdcColor: COLOUR.every((property) => properties.has(property)),
  };
}
