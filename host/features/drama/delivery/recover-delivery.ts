/*
 * Recognizes a film that was already delivered and builds the result that both a recovered and a
 * new film return. Recovery compares the stored manifest with the cut, then the files with the
 * manifest. Any mismatch or error ends in undefined, which tells the exporter to render. The
 * result carries a project copy with the timeline and delivery record filled in.
 */
import { readFile, stat } from "node:fs/promises";
import { join } from "node:path";
import type {
  DramaDeliveryManifest,
  DramaSelectedTake,
  DramaTimelineDocument,
} from "../../../../shared/drama/delivery-records.ts";
import type { DramaProjectDocument } from "../../../../shared/drama/project-records.ts";
import { hashFile } from "../../../core/storage/file-digest.ts";
import { copyPlainData } from "../../../core/storage/plain-copy.ts";
import { rememberDramaDelivery } from "../cut/delivery-history.ts";
import { buildDramaDeliveryManifest } from "../cut/delivery-manifest.ts";
import { assertInside } from "./verify-source.ts";

export interface DeliveryCut {
  outputDirectory: string;
  id: string;
  timeline: DramaTimelineDocument;
  selected: readonly DramaSelectedTake[];
  project: DramaProjectDocument;
}

export interface DeliveredDrama {
  project: DramaProjectDocument;
  outputDirectory: string;
  manifestPath: string;
  manifest: DramaDeliveryManifest;
}

export const manifestPathIn = (folder: string): string => join(folder, "delivery-manifest.json");

/** The film that lies there already, if every byte of it is as it was delivered and it is of this very cut. */
export async function recoverCompletedDelivery(cut: DeliveryCut): Promise<DeliveredDrama | undefined> {
  const { outputDirectory, id, timeline, selected } = cut;
  try {
    // A new id has no manifest yet. The read then throws, and the catch below turns that into
    // undefined.
    const stored: DramaDeliveryManifest = JSON.parse(await readFile(manifestPathIn(outputDirectory), "utf8"));
    const { artifacts } = stored;
    // Only the artifacts are taken from the stored file; the rest is built anew from the present
    // cut.
    const manifest = buildDramaDeliveryManifest({ id, timeline, selectedTakes: selected, artifacts });
    // Takes are compared by position, so two swapped shots make another cut. The source hash
    // catches a take that kept its id but got other content. The lengths are compared first,
    // because every alone would accept a stored list that is merely shorter.
    const isOfCut =
      stored.timelineId === timeline.id &&
      stored.fps === timeline.fps &&
      stored.durationFrames === timeline.durationFrames &&
      stored.provenance.length === selected.length &&
      stored.provenance.every(
        ({ takeId, sourceSha256 }, index) =>
          takeId === selected[index]!.takeId && sourceSha256 === selected[index]!.sourceSha256,
      );
    if (!isOfCut) return undefined;
    for (const { relativePath, bytes, sha256 } of manifest.artifacts) {
      const path = join(outputDirectory, relativePath);
      // The relative path was read from disk, so it is checked before a file is opened through it.
      assertInside(outputDirectory, path);
      // The size is compared first, which spares hashing a file that can't match.
      if ((await stat(path)).size !== bytes || (await hashFile(path)).sha256 !== sha256.toLowerCase()) return undefined;
    }
    return deliveredDrama(cut, manifest);
  } catch {
    return undefined;
  }
}

export function deliveredDrama(
  { outputDirectory, id, timeline, project: submitted }: DeliveryCut,
  manifest: DramaDeliveryManifest,
): DeliveredDrama {
  const project = copyPlainData(submitted);
  const { id: timelineId, fps, durationFrames, clips } = timeline;
  // 50 frames at 24 a second are 2083.33 ms and are stored as 2083.
  const durationMs = Math.round((durationFrames / fps) * 1000);
  // Only these fields are replaced, so the timeline keeps its id and its list of episodes.
  Object.assign(project.timeline, { fps, durationFrames, clips: copyPlainData(clips), durationMs });
  const { artifacts, provenance } = manifest;
  const outputUri = join(outputDirectory, "final.mp4");
  project.delivery = { id, timelineId, format: "mp4", status: "delivered", outputUri, artifacts, provenance };
  // Has to follow the assignment above, as the project is all it is given.
  rememberDramaDelivery(project);
  return { project, outputDirectory, manifestPath: manifestPathIn(outputDirectory), manifest };
}
