import type { LogoLook } from "../scenes/assemble-scene.ts";

const LONGEST_EDGE = 256;

/** Measures a logo, so that its scene gives it room, and a plate where it would vanish. Rejects if it can't be read. */
export async function lookOfLogo(address: string): Promise<LogoLook> {
  const picture = Object.assign(new Image(), { src: address });
  await picture.decode();
  const { naturalWidth, naturalHeight } = picture;
  const scale = Math.min(1, LONGEST_EDGE / Math.max(naturalWidth, naturalHeight));
  const [width, height] = [naturalWidth, naturalHeight].map((edge) => Math.max(1, Math.round(edge * scale)));
  const context = new OffscreenCanvas(width!, height!).getContext("2d")!;
  context.drawImage(picture, 0, 0, width!, height!);
  const { data } = context.getImageData(0, 0, width!, height!);

  const tones: number[] = [];
  for (let at = 0; at < data.length; at += 4)
    if (data[at + 3]! > 127) tones.push(data[at]! * 0.3 + data[at + 1]! * 0.59 + data[at + 2]! * 0.11);
  tones.sort((one, other) => one - other);
  // A picture without transparent parts brings its own ground.
  const shares = tones.length > (data.length / 4) * 0.98 ? [] : [0.2, 0.8];
  return {
    aspect: Number((naturalWidth / naturalHeight).toFixed(2)),
    tones: shares.map((share) => Math.round(tones[Math.floor(tones.length * share)] ?? 0)),
  };
}
