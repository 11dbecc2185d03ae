/*
 * Writes a cut as FCPXML, so that an outside editor can open it with the rendered parts as its
 * media. Each clip yields an asset and an asset-clip in the spine that points to it, both built
 * from the same index. All times are fractions of whole frames, which avoids rounding. The
 * document is put together from the inside out by one helper that escapes attribute values.
 */
import type { DramaTimeline } from "../../../../shared/drama/delivery-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { DRAMA_FPS } from "../cut/timeline.ts";
import { dramaOutputDimensions } from "./film-check.ts";

/**
 * Must cover each character that the pattern in element matches, or the text "undefined" would be
 * written in its place.
 */
const entities: Readonly<Record<string, string>> = {
  "&": "&amp;",
  "<": "&lt;",
  ">": "&gt;",
  '"': "&quot;",
  "'": "&apos;",
};

/** The cut for an outside video editor, with one source for each clip. */
export function buildDramaFcpxml(
  project: Pick<DramaProjectDocument, "title" | "ratio"> & { timeline: DramaTimeline },
  sources: readonly string[],
): string {
  const { clips = [], fps = DRAMA_FPS, durationFrames = 0 } = project.timeline;
  // Clips and sources are paired by index, so a differing count would give a clip the wrong media
  // or none.
  if (clips.length === 0 || clips.length !== sources.length) throw new Error("剪辑交换文件需要完整镜头");
  // With an fps of 24, 48 frames are written as 48/24s.
  const time = (frames: number) => `${frames}/${fps}s`;
  const { width, height } = dramaOutputDimensions(project.ratio);
  const format = element("format", { id: "r1", frameDuration: time(1), width, height });

  const assets = clips.map((clip, index) => {
    const src = sources[index]!;
    const name = fileName(src);
    const media = element("media-rep", { kind: "original-media", src, suggestedFilename: name });
    // Each part was already trimmed to its clip, so it is used from its beginning and in full.
    const span = { start: "0s", duration: time(clip.durationFrames) };
    // The id r1 belongs to the format, so the first clip has r2. The ref in the spine has to
    // follow the same count.
    return element("asset", { id: `r${index + 2}`, name, ...span, hasVideo: 1, hasAudio: 1, format: "r1" }, media);
  });
  const spine = clips.map((clip, index) => {
    // The offset is the clip's place in the film, and start is the place within its own media.
    const place = { offset: time(clip.startFrame), start: "0s", duration: time(clip.durationFrames) };
    return element("asset-clip", { name: fileName(sources[index]!), ref: `r${index + 2}`, ...place, lane: 1 });
  });

  const cut = { format: "r1", duration: time(durationFrames), tcStart: "0s", tcFormat: "NDF" };
  const sequence = element("sequence", cut, element("spine", {}, spine.join("\n")));
  const event = element("event", { name: "Corvanta" }, element("project", { name: project.title }, sequence));
  const resources = element("resources", {}, format + assets.join("\n"));
  const root = element("fcpxml", { version: "1.10" }, resources + element("library", {}, event));
  return `<?xml version="1.0" encoding="UTF-8"?>\n${root}\n`;
}

/**
 * Content is inserted as finished markup and isn't escaped, so free text belongs in attributes: a
 * title "A & B" becomes "A &amp; B" there. Without content the tag closes itself.
 */
function element(name: string, attributes: Record<string, string | number>, content = ""): string {
  const written = Object.entries(attributes).map(
    ([attribute, value]) => ` ${attribute}="${String(value).replace(/[&<>"']/g, (character) => entities[character]!)}"`,
  );
  const head = `<${name}${written.join("")}`;
  return content ? `${head}>${content}</${name}>` : `${head}/>`;
}

/**
 * A source without a slash is returned whole, because lastIndexOf then gives -1 and the slice
 * starts at 0.
 */
const fileName = (source: string) => source.slice(source.lastIndexOf("/") + 1);
