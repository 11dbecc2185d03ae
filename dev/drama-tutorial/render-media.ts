// Draws the pictures and the film of the drama tutorial into resources/drama-tutorial: node dev/drama-tutorial/render-media.ts
import { spawn } from "node:child_process";
import { mkdirSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { hashFileSync } from "../../host/core/storage/file-digest.ts";
import { DRAMA_TUTORIAL_SAMPLE as sample } from "../../shared/drama/tutorial-sample.ts";
import { checkout } from "../build/when-outdated.ts";
import { corridor, exit, ward } from "./scenes.ts";

const framesPerSecond = 24;
const shotSeconds = 15;
/**
 * How many frames are drawn side by side. A raw frame takes 1280 × 720 × 3 = 2,764,800 bytes, so a
 * batch of 8 holds about 22 MB.
 */
const atOnce = 8;
const folder = join(checkout, "resources", "drama-tutorial");
/**
 * The order of the film, and also the pairing with sample.shots, whose poster at the same index is
 * drawn from the shot at time 0.8.
 */
const shots = [ward, corridor, exit];

mkdirSync(folder, { recursive: true });
const portrait = sharp(join(checkout, "resources", "prompt-library", "characters", "ACTOR_000016.webp"));
await portrait.resize(600).jpeg({ quality: 82 }).toFile(join(folder, sample.characterImage));
await savePicture(corridor(0.5, true), sample.sceneImage);
await Promise.all(shots.map((shot, index) => savePicture(shot(0.8), sample.shots[index]!.poster)));
await film(join(folder, sample.finalVideo));

const names = [
  sample.characterImage,
  sample.sceneImage,
  ...sample.shots.map(({ poster }) => poster),
  sample.finalVideo,
];
/**
 * Reads the finished files back from the disk, so it has to follow the awaited pictures and film
 * above.
 */
const hashes = Object.fromEntries(names.map((name) => [name, hashFileSync(join(folder, name)).sha256]));
writeFileSync(join(folder, "manifest.json"), `${JSON.stringify({ version: "hospital-1", hashes }, null, 2)}\n`);

async function savePicture(drawing: string, name: string): Promise<void> {
  await sharp(Buffer.from(drawing)).jpeg({ quality: 82 }).toFile(join(folder, name));
}

async function film(file: string): Promise<void> {
  const seconds = shots.length * shotSeconds;
  // Raw video has no header, so ffmpeg learns the pixel format, size and rate here. A picture of
  // any other size would shift all that follow it.
  const pictures = ["-f", "rawvideo", "-pix_fmt", "rgb24", "-s", "1280x720", "-r", String(framesPerSecond), "-i", "-"];
  // Three shots of 15 seconds give 45, so the picture fades out from second 44 and the sound from
  // second 43.
  const hum = `anoisesrc=color=brown:amplitude=0.12:duration=${seconds},lowpass=f=220,tremolo=f=0.1:d=0.5`;
  const fades = `fade=in:d=1,fade=out:st=${seconds - 1}:d=1`;
  const sound = `afade=in:d=2,afade=out:st=${seconds - 2}:d=2`;
  const video = ["-vf", fades, "-c:v", "libx264", "-preset", "slow", "-crf", "27", "-pix_fmt", "yuv420p"];
  const output = [
    ...video,
    "-af",
    sound,
    "-c:a",
    "aac",
    "-b:a",
    "48k",
    "-ac",
    "1",
    "-movflags",
    "+faststart",
    "-shortest",
  ];
  const encoder = spawn(
    "ffmpeg",
    ["-y", "-loglevel", "error", ...pictures, "-f", "lavfi", "-i", hum, ...output, file],
    {
      stdio: ["pipe", "inherit", "inherit"],
    },
  );
  // Listens before the first write, so that an early exit isn't missed.
  const ended = new Promise((resolve) => encoder.once("exit", resolve));
  const frames = shots.flatMap((shot) =>
    Array.from({ length: shotSeconds * framesPerSecond }, (_, frame) => [shot, frame] as const),
  );
  for (let first = 0; first < frames.length; first += atOnce) {
    const drawn = frames.slice(first, first + atOnce).map(([shot, frame]) => {
      // Divides by 359, not 360, so that frame 0 gets time 0 and the last frame, 359, gets exactly
      // 1.
      const drawing = Buffer.from(shot(frame / (shotSeconds * framesPerSecond - 1)));
      // Without the alpha channel a pixel has three bytes, as rgb24 demands.
      return sharp(drawing).removeAlpha().raw().toBuffer();
    });
    // Promise.all keeps the order of the batch, whichever drawing is done first.
    for (const picture of await Promise.all(drawn)) {
      // A full pipe makes write return false. Waiting for the drain keeps the film's 1080 raw
      // frames, about 3 GB, from piling up in memory.
      if (!encoder.stdin.write(picture)) await new Promise((drained) => encoder.stdin.once("drain", drained));
    }
  }
  // Closing the input tells ffmpeg that the film is over. Awaiting its exit before this would wait
  // forever.
  encoder.stdin.end();
  if ((await ended) !== 0) throw new Error(`${file} could not be encoded.`);
}
