// The practice gateway's pictures and films. Each shows its prompt and says that it is practice.
import { createHash } from "node:crypto";
import { mkdtemp, readFile, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { loadImageLibrary } from "../../../host/core/image-library.ts";
import { runProgram } from "../../../host/core/programs/run-program.ts";
import type { Pixels } from "../../../shared/media/image-sizes.ts";
import { drawSheet } from "./sheets.ts";

const FONT = "Inter, PingFang SC, Microsoft YaHei, Noto Sans CJK SC, sans-serif";
const MAX_LINES = 3;

/** The sheet that the prompt asks for, or a landscape whose colors and hills follow from `seed`, so that no two results look alike. */
export async function drawPicture(prompt: string, { width, height }: Pixels, seed: string): Promise<Buffer> {
  // 32 shares from 0 to 1, fixed by seed and prompt, so equal input gives an equal picture. Share
  // 0 sets the hue, 1 the place of the circle, and 4 to 15 the hills.
  const chance = [
    ...createHash("sha256")
      .update(seed + prompt)
      .digest(),
  ].map((byte) => byte / 255);
  const color = (turn: number, saturation: number, lightness: number) =>
    `hsl(${Math.round(chance[0]! * 360 + turn) % 360},${saturation}%,${lightness}%)`;
  // A hundredth of the shorter side. Measures in this unit keep their proportions in portrait and
  // landscape alike.
  const unit = Math.min(width, height) / 100;
  // Uses `top`, which is declared further down, so it may only be called after that line. The
  // layers 0, 1 and 2 start 42, 52 and 62 units below `top` and get darker, and each is painted
  // over the one before.
  const hill = (layer: number) => {
    const [a, b, c, d] = chance.slice(4 + 4 * layer).map((share) => top + unit * (42 + 10 * layer + 14 * share));
    const outline = `M0 ${a}C${width / 3} ${b} ${width / 1.5} ${c} ${width} ${d}V${height}H0Z`;
    return `<path d="${outline}" fill="${color(20, 35, 42 - 13 * layer)}"/>`;
  };
  // All text stays within the middle square, which is what a thumbnail shows.
  const top = height / 2 - 50 * unit;
  // 21 full-width characters at 4.4 units each take 92.4 of the square's 100 units.
  const lines = wrap(prompt, 21);
  // The last line stands at 93 units and the others stack upwards: three lines stand at 80.2, 86.6
  // and 93.
  const text = lines.map((line, index) => {
    const y = top + unit * (93 - 6.4 * (lines.length - 1 - index));
    return `<text x="50%" y="${y}" font-size="${4.4 * unit}">${escaped(line)}</text>`;
  });
  // A function, so that the landscape is built only when `drawSheet` has nothing for the prompt.
  const landscape = () => `<linearGradient id="sky" x2="0" y2="0.7">
      <stop stop-color="${color(0, 45, 38)}"/><stop offset="1" stop-color="${color(60, 70, 78)}"/>
    </linearGradient>
    <rect width="100%" height="100%" fill="url(#sky)"/>
    <circle cx="${width * (0.45 + 0.4 * chance[1]!)}" cy="${top + 38 * unit}" r="${12 * unit}" fill="${color(80, 90, 92)}"/>
    ${[0, 1, 2].map(hill).join("")}
    <text x="50%" y="${top + 14 * unit}" font-size="${9 * unit}" font-weight="600">练习</text>
    <text x="50%" y="${top + 20 * unit}" font-size="${3.4 * unit}">Practice · ${width} × ${height}</text>
    ${text.join("")}`;
  const picture = `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}" font-family="${FONT}" fill="#fff" text-anchor="middle">
    ${drawSheet(prompt, { width, height }, color) ?? landscape()}
  </svg>`;
  const sharp = await loadImageLibrary();
  return sharp(Buffer.from(picture)).png({ compressionLevel: 3 }).toBuffer();
}

/** The picture with a bar that fills as the film plays, so that seeking shows. */
export async function makeFilm(prompt: string, size: Pixels, seconds: number, seed: string): Promise<Buffer> {
  const folder = await mkdtemp(join(tmpdir(), "corvanta-practice-film-"));
  try {
    const file = join(folder, "film.mp4");
    // Repeats the single picture without end; `-t` is what ends the film.
    const still = "[0]format=yuv420p,loop=-1:1[still]";
    // The bar is as wide as the film and slides in from the left. In a film of 4 seconds it stands
    // at -0.75 W after one second, so a quarter of it shows.
    const bar = `color=white:${size.width}x8:r=12[bar];[still][bar]overlay=x='W*(t/${seconds}-1)':y=H-h`;
    const { exitCode, stderr, startError } = await runProgram(
      "ffmpeg",
      [
        ...["-v", "error", "-framerate", "12", "-f", "png_pipe", "-i", "-", "-filter_complex", `${still};${bar}`],
        ...[
          "-t",
          String(seconds),
          "-c:v",
          "libx264",
          "-preset",
          "ultrafast",
          "-g",
          "24",
          "-movflags",
          "+faststart",
          file,
        ],
      ],
      { timeoutMs: 120_000, input: await drawPicture(prompt, size, seed) },
    );
    if (exitCode !== 0) throw new Error(`ffmpeg made no film: ${startError?.message ?? stderr}`);
    // The `await` is needed: the file has to be read before `finally` removes the folder.
    return await readFile(file);
  } finally {
    await rm(folder, { recursive: true, force: true });
  }
}

/** `room` is the length of a line in full-width characters. */
function wrap(text: string, room: number): string[] {
  // `used` measures the last of these lines.
  const lines = [""];
  let used = 0;
  // Runs of white space and control characters become one space, since most control characters are
  // not allowed in XML. Up to 20 ASCII characters stay together as a word; anything else may break
  // after each character.
  for (const word of text.replace(/[\s\p{Cc}]+/gu, " ").match(/[!-~]{1,20}|./gsu) ?? []) {
    // An ASCII character counts as 0.6 of a full-width one, so “dog” takes 1.8 and “猫” takes 1.
    const length = /^[ -~]/.test(word) ? 0.6 * word.length : 1;
    // One place stays free for the ellipsis. When the last permitted line is full, it gets the
    // ellipsis and the rest of the text is dropped.
    if (used + length > room - 1) {
      if (lines.length === MAX_LINES) return lines.with(-1, `${lines.at(-1)}…`);
      lines.push("");
      used = 0;
    }
    lines[lines.length - 1] += word;
    used += length;
  }
  return lines;
}

/**
 * `<` becomes `&#60;`, since a raw one would be read as markup and break the SVG. Quotes stay, so
 * this does not suit attribute values.
 */
const escaped = (text: string) => text.replace(/[<>&]/g, (character) => `&#${character.charCodeAt(0)};`);
