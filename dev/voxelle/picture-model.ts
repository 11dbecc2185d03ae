// A model for practice: a subject on a plain background is blown up like a balloon, any other picture becomes a relief.
import { loadImageLibrary } from "../../host/core/image-library.ts";

const EDGE = 96;
const WIDTH = 2.4;
/** The viewer begins below the middle, so the model leans towards it. */
const LEAN = (14 * Math.PI) / 180;
/** From a colour to the constant part of its spherical harmonics. */
const HARMONIC = 0.28209479177387814;
const PROPERTIES = ["x", "y", "z", "f_dc_0", "f_dc_1", "f_dc_2", "opacity", "scale_0", "scale_1", "scale_2"];
const ROTATION = ["rot_0", "rot_1", "rot_2", "rot_3"];

interface Pixels {
  width: number;
  height: number;
  /** Four bytes a pixel. */
  data: Buffer;
}

/** Returns a PLY of Gaussian splats. */
export async function modelOfPicture(picture: Buffer): Promise<Buffer> {
  const whole = await readPixels(picture);
  const key = cornerColour(whole);
  const isSubject = standsAlone(whole, key);
  const pixels = isSubject ? await readPixels(picture, key) : whole;
  const depths = isSubject ? balloon(pixels, key) : relief(pixels);

  const { width, height, data } = pixels;
  const pitch = WIDTH / Math.max(width, height);
  const rows: number[][] = [];
  for (const [at, depth] of depths.entries()) {
    if (depth === 0) continue;
    const [column, row] = [at % width, Math.floor(at / width)];
    const [across, up] = [(column - width / 2) * pitch, (height / 2 - row) * pitch];
    const colour = [0, 1, 2].map((channel) => data[4 * at + channel]! / 255);
    const lowest = Math.min(...[at - 1, at + 1, at - width, at + width].map((near) => depths[near] ?? 0));
    // Where the surface is steep, one splat a pixel would leave gaps.
    for (let towards = depth; towards > Math.min(lowest, depth - pitch / 2); towards -= pitch) {
      rows.push(splat(across, up, towards, colour, pitch));
      if (isSubject) rows.push(splat(across, up, -towards, shaded(colour), pitch));
    }
  }
  return writePly(rows);
}

const shaded = (colour: number[]) => colour.map((share) => share * 0.82);

/** With the colour of its background, the picture is cut down to its subject. */
async function readPixels(picture: Buffer, key?: Colour): Promise<Pixels> {
  const sharp = await loadImageLibrary();
  const background = { r: key?.[0] ?? 0, g: key?.[1] ?? 0, b: key?.[2] ?? 0 };
  const upright = sharp(picture).rotate().ensureAlpha();
  const cut = key
    ? sharp(await upright.flatten({ background }).trim({ background, threshold: 40 }).png().toBuffer())
    : upright;
  const small = cut.resize(EDGE, EDGE, { fit: "inside" });
  const framed = key ? small.extend({ top: 2, bottom: 2, left: 2, right: 2, background }) : small;
  const { data, info } = await framed.ensureAlpha().raw().toBuffer({ resolveWithObject: true });
  return { width: info.width, height: info.height, data };
}

type Colour = [number, number, number];

function cornerColour({ width, height, data }: Pixels): Colour {
  const corners = [0, width - 1, (height - 1) * width, width * height - 1];
  return [0, 1, 2].map((channel) => corners.reduce((sum, at) => sum + data[4 * at + channel]! / 4, 0)) as Colour;
}

function differs({ data }: Pixels, key: Colour, at: number): boolean {
  const distance = Math.hypot(...key.map((value, channel) => data[4 * at + channel]! - value));
  return data[4 * at + 3]! > 128 && distance > 40;
}

/** True if the picture shows something on a plain background that hardly reaches the edges. */
function standsAlone(pixels: Pixels, key: Colour): boolean {
  const { width, height } = pixels;
  const standing = Array.from({ length: width * height }, (_, at) => at).filter((at) => differs(pixels, key, at));
  const share = standing.length / (width * height);
  const atEdge = standing.filter((at) => isAtEdge(at, pixels)).length / (2 * (width + height));
  return share > 0.06 && share < 0.85 && atEdge < 0.25;
}

/** The outline of a ball: steep at its edge and flat in the middle. */
function balloon(pixels: Pixels, key: Colour): number[] {
  const stands = Array.from({ length: pixels.width * pixels.height }, (_, at) => differs(pixels, key, at));
  // The outermost pixels are mixed with the background.
  const distances = distancesToBackground(stands, pixels).map((distance) => Math.max(0, distance - 1));
  const deepest = Math.max(...distances);
  const swell = 0.34 * Math.sqrt(deepest / (EDGE / 4));
  return distances.map((distance) => {
    const rest = 1 - distance / deepest;
    return distance === 0 ? 0 : 0.01 + swell * Math.sqrt(1 - rest * rest);
  });
}

const isAtEdge = (at: number, { width, height }: Pixels) =>
  at % width === 0 || at % width === width - 1 || at < width || at >= width * (height - 1);

/** Bright parts stand out, and so does whatever is low in the picture. */
function relief({ width, height, data }: Pixels): number[] {
  return Array.from({ length: width * height }, (_, at) => {
    const light = (data[4 * at]! + data[4 * at + 1]! + data[4 * at + 2]!) / 765;
    return 0.001 + 0.22 * light + 0.35 * (Math.floor(at / width) / height) ** 2;
  });
}

/** Of each pixel, in two sweeps over the picture. */
function distancesToBackground(stands: boolean[], { width, height }: Pixels): number[] {
  const distances = stands.map((stand) => (stand ? Number.POSITIVE_INFINITY : 0));
  const sweep = (order: number[], side: number) => {
    for (const at of order) {
      const [x, y] = [at % width, Math.floor(at / width)];
      for (const [dx, dy] of [
        [-1, 0],
        [0, -1],
        [-1, -1],
        [1, -1],
      ] as const) {
        const [nearX, nearY] = [x + side * dx, y + side * dy];
        const isOutside = nearX < 0 || nearX >= width || nearY < 0 || nearY >= height;
        const near = isOutside ? 0 : distances[nearY * width + nearX]!;
        distances[at] = Math.min(distances[at]!, near + Math.hypot(dx, dy));
      }
    }
  };
  const order = stands.map((_, at) => at);
  sweep(order, 1);
  sweep(order.toReversed(), -1);
  return distances;
}

/** The viewer's own axes point right, down and away. */
function splat(across: number, up: number, towards: number, colour: number[], pitch: number): number[] {
  const y = -up * Math.cos(LEAN) + towards * Math.sin(LEAN);
  const z = -up * Math.sin(LEAN) - towards * Math.cos(LEAN);
  const size = Math.log(pitch * 0.62);
  return [across, y, z, ...colour.map((share) => (share - 0.5) / HARMONIC), 5, size, size, size, 1, 0, 0, 0];
}

function writePly(rows: number[][]): Buffer {
  const properties = [...PROPERTIES, ...ROTATION].map((name) => `property float ${name}`);
  const header = ["ply", "format binary_little_endian 1.0", "comment practice", `element vertex ${rows.length}`];
  const values = Float32Array.from(rows.flat());
  return Buffer.concat([
    Buffer.from([...header, ...properties, "end_header", ""].join("\n")),
    Buffer.from(values.buffer),
  ]);
}
