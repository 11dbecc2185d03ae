// The pictures that the user attached to a turn, as references of a video. Failures in Chinese are meant for the user.
import { basename } from "node:path";
import type { EvidenceResource } from "../../../../shared/agent/evidence-snapshot.ts";
import type { HandoffReference } from "../../../../shared/media/feed-media.ts";
import { MAX_REFERENCE_BYTES } from "../../../../shared/media/reference-limits.ts";
import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { realPathOf } from "../../../core/path-identity.ts";
import { totalSize, validatePromptCorvantaVideoReference } from "../reference-files.ts";
import { imageSignature } from "./image-signature.ts";
import { exactPathKey, isSamePath, realPathWithoutLinks } from "./real-files.ts";

/**
 * At most 128 characters, the first of them a letter or digit. Dots, slashes and spaces don't
 * pass.
 */
export const isSafeId = (value: unknown): value is string =>
  typeof value === "string" && /^[A-Za-z0-9][\w-]{0,127}$/.test(value);

/**
 * Wider than the table of signatures on purpose of the loop below: a .gif, .bmp or .svg counts as
 * a picture and so ends in an error, where an unknown extension would be skipped without a word.
 */
const hasImageExtension = (path: string) => /\.(?:png|jpe?g|gif|webp|bmp|svg|hei[cf])$/i.test(path);

/**
 * Goes through the attached files in their recorded order and stops at the first picture that
 * can't be used. The turn gets all of its pictures or an error, never a silent part of them.
 */
export async function turnReferences(session: Session, turnMessageId: string): Promise<HandoffReference[]> {
  const byFile = new Map<string, HandoffReference>();
  for (const resource of attachedResources(session, turnMessageId)) {
    const recorded = resource.identity.realPath;
    // Without a recorded real path the file can't be identified. That matters for a picture, while
    // other files are no references anyway.
    if (!recorded) {
      if (hasImageExtension(resource.displayValue)) throw new Error("本轮参考图片身份已不可用，请重新添加。");
      continue;
    }
    // The attachment supplies the id and name that the user's session knows. A file that isn't
    // remembered as an image still counts if its extension is that of a picture, and then goes by
    // the resource's id and its file name.
    const attachment = imageAttachmentAt(session, recorded);
    if (!attachment && !hasImageExtension(recorded)) continue;
    const id = attachment?.id ?? resource.id;
    if (!isSafeId(id)) throw new Error("图片标识无效，请重新添加参考图片。");

    // The path was recorded when the file was attached, so it is resolved anew: the file may have
    // gone or been replaced by a link in the meantime.
    const path = realPathWithoutLinks(recorded);
    // A picture attached twice gives one reference, with the id and name of its first appearance,
    // and counts once in the total size.
    if (byFile.has(exactPathKey(path))) continue;
    const { reference, error } = validatePromptCorvantaVideoReference(path);
    if (reference?.kind !== "image") throw new Error(error ?? "参考图片类型无效。");
    if (!(await imageSignature(path))) throw new Error("参考图片内容与文件类型不匹配，请重新添加。");
    const name = attachment?.name ?? basename(path);
    byFile.set(exactPathKey(path), { id, path, name, kind: "image", role: "reference_image", size: reference.size });
  }
  const references = [...byFile.values()];
  if (totalSize(references) > MAX_REFERENCE_BYTES) throw new Error("本轮参考图片总大小超过 64 MiB，请减少图片后重试。");
  return references;
}

/** Only what the host itself registered as attached, never what a tool reported. */
function attachedResources({ id, evidenceSnapshots = [] }: Session, turnMessageId: string): EvidenceResource[] {
  // Both the entry and the snapshot inside it have to name this turn, and the snapshot this
  // session as well.
  return evidenceSnapshots
    .filter((entry) => entry.turnMessageId === turnMessageId)
    .map(({ snapshot }) => snapshot)
    .filter((snapshot) => snapshot.turnMessageId === turnMessageId && snapshot.sessionId === id)
    .flatMap(({ observations, resources }) => {
      // The ids of the resources that a successful attachment observation refers to. A resource
      // that isn't referred to in this way is left out below, whatever it says of itself.
      const verified = observations
        .filter(
          ({ toolName, status, trust }) =>
            toolName === "attachment" && status === "succeeded" && trust === "host_verified",
        )
        .flatMap(({ resourceRefs }) => resourceRefs);
      // The id here is that of the resource and hides the session's id from the outer function.
      return resources.filter(
        ({ id, kind, trust, scope }) =>
          verified.includes(id) && kind === "file" && trust === "host_verified" && scope.kind === "attachment",
      );
    });
}

function imageAttachmentAt({ attachmentMemory = [] }: Session, realPath: string): PromptAttachmentSnapshot | undefined {
  // The path is compared as remembered first, and then by its real path, since the user may have
  // picked the file through a link. If it can't be resolved any more, it stands for itself.
  return attachmentMemory.find(
    ({ kind, path }) =>
      kind === "image" && (isSamePath(path, realPath) || isSamePath(realPathOf(path) ?? path, realPath)),
  );
}
