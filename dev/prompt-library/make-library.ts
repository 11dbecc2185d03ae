// Writes resources/prompt-library from the cases and drawings beside this file: `node dev/prompt-library/make-library.ts`.
import { execFileSync } from "node:child_process";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import sharp from "sharp";
import { SHIPPED_LIBRARY_FOLDER } from "../../host/features/media/prompt-library/shipped-library.ts";
import type { MediaKind } from "../../shared/account/media-models.ts";
import { LIBRARY_MEDIA_PREFIX, type PromptLibraryCase } from "../../shared/media/library.ts";
import { drawings, imageCases, videoCases } from "./cases.ts";
import { drawPortrait, LOOKS } from "./portraits.ts";

const pathOf = (name: string) => join(SHIPPED_LIBRARY_FOLDER, name);

rmSync(SHIPPED_LIBRARY_FOLDER, { recursive: true, force: true });
for (const folder of ["cases", "characters"]) mkdirSync(pathOf(folder), { recursive: true });
for (const [name, svg] of Object.entries(drawings)) {
  writeFileSync(pathOf(`cases/${name}.svg`), svg);
  if (name in videoCases) await writeFilm(pathOf(`cases/${name}.mp4`), svg);
}
for (const [number, look] of Object.entries(LOOKS)) {
  writeFileSync(pathOf(`characters/ACTOR_${number.padStart(6, "0")}.svg`), drawPortrait(look));
}
const cases = [
  ...Object.entries(imageCases).map(([name, told]) => caseOf("image", name, told)),
  ...Object.entries(videoCases).map(([name, told]) => caseOf("video", name, told)),
];
writeFileSync(
  pathOf("library.json"),
  `${JSON.stringify({ version: "offline-1", caseCount: cases.length, cases }, null, 2)}\n`,
);

async function writeFilm(path: string, svg: string): Promise<void> {
  const input = await sharp(Buffer.from(svg), { density: 144 }).png().toBuffer();
  const move = "zoompan=z='1+on/600':x='(iw-iw/zoom)/2':y='(ih-ih/zoom)/2':d=96:s=640x360:fps=24";
  const encoding = ["-c:v", "libx264", "-crf", "28", "-pix_fmt", "yuv420p", "-movflags", "+faststart"];
  execFileSync("ffmpeg", ["-v", "error", "-i", "-", "-vf", move, ...encoding, path], { input });
}

function caseOf(category: MediaKind, name: string, [title, taxonomy, promptFull]: string[]): PromptLibraryCase {
  const isImage = category === "image";
  const [useCase = "", style = "", subject = ""] = taxonomy!.split(" ");
  const picture = `${LIBRARY_MEDIA_PREFIX}cases/${name}.svg`;
  return {
    slug: isImage ? name : `${name}-film`,
    title: title!,
    summary: `${promptFull!.split("。")[0]}。`,
    category,
    categoryLabel: isImage ? "生图" : "生视频",
    mediaType: category,
    mediaUrl: isImage ? picture : picture.replace(/svg$/, "mp4"),
    posterUrl: isImage ? null : picture,
    creator: "Corvanta",
    source: "Corvanta 示意图（非模型生成）",
    sourceUrl: "",
    promptFull: promptFull!,
    costLabel: "",
    costBand: isImage ? "low" : "medium",
    evidenceLevel: "示意",
    stabilityScore: 0,
    sourceHeatScore: null,
    sourceInteractionCount: null,
    sourceLikeCount: null,
    sourcePublishedAt: null,
    recommendedModels: isImage ? ["GPT Image 2", "Nano Banana 2"] : ["Seedance 2.5", "MiniMax H3"],
    tags: [],
    taxonomy: { useCases: [useCase], styles: [style], subjects: [subject] },
  };
}
