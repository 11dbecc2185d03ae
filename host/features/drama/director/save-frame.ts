/*
 * Turns a PNG data URL into a revision of a scene asset and makes the shot refer to it. The
 * picture is checked, written to a capture file and handed to the host as the asset's uri. The
 * asset is then added to the project and its revision id goes to referTo, which changes the shot.
 * The capture is removed in the end, and persisting is scheduled only when all of this went well.
 */
import { randomUUID } from "node:crypto";
import { mkdirSync, rmSync, writeFileSync } from "node:fs";
import { dirname, join } from "node:path";
import type { DramaProjectDocument, DramaShot } from "../../../../shared/drama/project-records.ts";
import { episodeOfShot } from "../../../../shared/drama/reading-rules.ts";
import type { DramaFrameSave } from "../../../../shared/drama/requests.ts";
import { shotBindings } from "../../../../shared/drama/shot-bindings.ts";
import { isText } from "../../../../shared/rules.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { addRevision } from "../assets/add-revision.ts";
import { sha256Of } from "../projects/identifiers.ts";
import { directedShot } from "./directed-shot.ts";

const PREFIX = "data:image/png;base64,";
/** As base64, which admits a picture of about 21 MB. */
const MOST_CHARACTERS = 28 * 1024 * 1024;
const SIGNATURE = Buffer.from([0x89, 0x50, 0x4e, 0x47, 0x0d, 0x0a, 0x1a, 0x0a]);

const texts = {
  name: { "zh-CN": "机位首帧 · 镜头 {number}", "en-US": "Camera frame · shot {number}" },
};

/** Makes a camera picture of the director desk the first frame of the shot, or one of its references. */
export function savePromptCorvantaDramaFrame(
  host: CorvantaBackendHost,
  { projectId, shotId, dataUrl }: DramaFrameSave,
): DramaProjectDocument {
  const { project, shot } = directedShot(host, projectId, shotId);
  const t = textReader(texts, () => host.preferences.language);
  // Counts from 1 within the episode: index 0 gives 1. A shot that is in no episode gives -1 + 1 =
  // 0.
  const number = (episodeOfShot(project, shotId)?.shotIds.indexOf(shotId) ?? -1) + 1;
  // Comes before any folder or file is made, so a refused picture leaves nothing behind.
  const picture = readPicture(dataUrl);
  const folder = join(dirname(host.storageFile), "prompt-corvanta-captures");
  const file = join(folder, `${randomUUID()}.png`);
  mkdirSync(folder, { recursive: true });
  try {
    writeFileSync(file, picture, { flag: "wx" });
    // The id depends on project and shot alone, so another picture of the same shot becomes the
    // next revision of the same asset.
    const asset = host.createPromptCorvantaAsset({
      assetId: `frame-${sha256Of(`${projectId}|${shotId}`).slice(0, 20)}`,
      kind: "scene",
      name: t("name", { number }),
      uri: file,
      mimeType: "image/png",
    });
    referTo(addRevision(project, asset).id, shot, project);
  } finally {
    // Runs after success as well, so the capture is gone when this returns. With force there is no
    // error if the write failed and left no file.
    rmSync(file, { force: true });
  }
  host.schedulePersist();
  return project;
}

function readPicture(dataUrl: unknown): Buffer {
  // The length is tested before decoding, so an oversized text never becomes a buffer.
  if (!isText(dataUrl) || !dataUrl.startsWith(PREFIX) || dataUrl.length > MOST_CHARACTERS) {
    throw new Error("相机截图必须是20MB以内的PNG");
  }
  const picture = Buffer.from(dataUrl.slice(PREFIX.length), "base64");
  // Decoding skips characters that are not base64 and does not throw, so broken data shows up only
  // here. A picture shorter than the signature is unequal too.
  if (!picture.subarray(0, SIGNATURE.length).equals(SIGNATURE)) throw new Error("相机截图PNG无效");
  return picture;
}

function referTo(frameId: string, shot: DramaShot, project: DramaProjectDocument): void {
  // A shot with neither bindings nor the "frames" mode keeps a plain list, and the picture joins
  // its end as one more reference.
  if (!shot.referenceBindings && shot.referenceMode !== "frames") {
    shot.assetRevisionIds = [...shot.assetRevisionIds, frameId];
    return;
  }
  // Drops the former first frame, since a shot has one at most. The other bindings keep their
  // order.
  const others = shotBindings(shot, project.assetRevisions).filter(({ role }) => role !== "first_frame");
  shot.referenceBindings = [...others, { assetRevisionId: frameId, role: "first_frame" }];
  // The ids are derived from the bindings so that both tell the same. One revision may be bound in
  // two roles, so A, A and the new F give the list A, F.
  shot.assetRevisionIds = [...new Set(shot.referenceBindings.map(({ assetRevisionId }) => assetRevisionId))];
}
