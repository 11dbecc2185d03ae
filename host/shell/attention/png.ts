/*
 * Builds a PNG in memory from raw pixels: the signature, a header, one compressed data chunk and
 * an empty end chunk, each chunk framed by the same helper.
 */
import { crc32, deflateSync } from "node:zlib";

/**
 * As UTF-8 the first character would become two bytes.
 */
const signature = Buffer.from("\x89PNG\r\n\x1a\n", "latin1");

/** Encodes a square picture of RGBA pixels. */
export function encodePng(pixels: Buffer, size: number): Buffer {
  // Eight bits a sample, colour type 6 for RGBA, no interlacing.
  const header = Buffer.concat([uint32(size), uint32(size), Buffer.of(8, 6, 0, 0, 0)]);
  const rowBytes = size * 4;
  // Each row begins with the number of its filter, here none.
  const rows = Array.from({ length: size }, (_, y) => [
    Buffer.of(0),
    pixels.subarray(y * rowBytes, (y + 1) * rowBytes),
  ]);
  const data = deflateSync(Buffer.concat(rows.flat()));
  return Buffer.concat([signature, chunk("IHDR", header), chunk("IDAT", data), chunk("IEND", Buffer.of())]);
}

function chunk(type: string, data: Buffer): Buffer {
  // The checksum covers type and data, but not the length.
  const body = Buffer.concat([Buffer.from(type), data]);
  return Buffer.concat([uint32(data.length), body, uint32(crc32(body))]);
}

function uint32(value: number): Buffer {
  const bytes = Buffer.alloc(4);
  bytes.writeUInt32BE(value);
  return bytes;
}
