// Chats, and selections frozen from them by the page's own code, for the tests of both sides.

import { createClipCustomizationDraft } from "../../page/features/video/clip/draft.ts";
import { freezeClipCustomizationSpec } from "../../page/features/video/clip/freeze-spec.ts";
import { updateClipCustomizationMediaSlot } from "../../page/features/video/clip/update-rows.ts";
import { type ChatTask, collectTaskVideoCorvantaContext } from "../../page/features/video/context/collect-task.ts";
import { setVideoCorvantaItemStatus } from "../../page/features/video/context/corrections.ts";
import { freezeVideoCorvantaContext } from "../../page/features/video/context/freeze.ts";
import { mergeVideoCorvantaDelta } from "../../page/features/video/context/merge.ts";
import type { PromptAttachmentSnapshot } from "../../shared/session/queue/submission.ts";
import { findVideoReelmarkStyle } from "../../shared/video/catalog/catalog.ts";
import { AVATAR_GRID_STYLE_KEY } from "../../shared/video/catalog/style.ts";
import type { VideoCorvantaContextEnvelope } from "../../shared/video/context/envelope.ts";
import { stableVideoCorvantaHash } from "../../shared/video/digest.ts";

export const avatarGrid = findVideoReelmarkStyle(AVATAR_GRID_STYLE_KEY)!;

/** The texts are the user's and the assistant's in turn; their ids are "m0", "m1" and so on. */
export const chatOf = (...texts: string[]): ChatTask => ({
  id: "thread-1",
  title: "Launch",
  summary: "",
  messages: texts.map((content, index) => ({ id: `m${index}`, role: index % 2 ? "assistant" : "user", content })),
});

/** 200 messages with all that outgrows the host's limits: paths, repeats, confirmations and many wishes. */
export function longChat(): string[] {
  const exchange = (round: number) =>
    [
      ["继续", `第 ${round} 步做完了。还有别的吗？`],
      [`请参考 /Users/lin/素材/方案-${round}.md 和 C:\\品牌\\配色-${round}.txt 再改一版`, "背景用深蓝色"],
      ["好的", `A. 节奏快一点 ${round}; B. 节奏慢一点 ${round}`],
      ["B", `记下了，见 /tmp/notes/${round}.md。`],
      [`第 ${round} 条意见：${"标题再大一些，".repeat(round)}`, "已经改好。请再看看。"],
    ][round % 5]!;
  return Array.from({ length: 100 }, (_, round) => exchange(round)).flat();
}

export const collectionOf = (texts: string[], attachments: PromptAttachmentSnapshot[] = []) =>
  collectTaskVideoCorvantaContext(chatOf(...texts), "A launch video", attachments);

/** The long chat as the workbench holds it after a refresh, with one decision dismissed. */
export function correctedLongChat(): VideoCorvantaContextEnvelope {
  const texts = longChat();
  const { envelope } = mergeVideoCorvantaDelta(collectionOf(texts.slice(0, -10)), collectionOf(texts));
  return setVideoCorvantaItemStatus(envelope, envelope.decisions[0]!.id, "excluded");
}

export function attachment(name: string, path = `/files/${name}`): PromptAttachmentSnapshot {
  const isImage = name.endsWith(".png");
  const [kind, mimeType] = isImage ? (["image", "image/png"] as const) : (["file", null] as const);
  return { id: `picker-${name.replace(/\W/g, "-")}`, name, path, kind, source: "picker", mimeType, size: 1 };
}

/** The avatar grid's default content, with this attachment in its first slot. */
export function avatarGridSpec(pictureId?: string) {
  const { key, editableSchema: schema } = avatarGrid;
  const draft = createClipCustomizationDraft(key, schema);
  const filled = pictureId
    ? updateClipCustomizationMediaSlot(draft, schema, "pictures", "picture-1", pictureId)
    : draft;
  return freezeClipCustomizationSpec(filled, schema);
}

export const freezeAvatarGrid = (envelope: VideoCorvantaContextEnvelope, pictureId?: string) =>
  freezeVideoCorvantaContext(envelope, {
    styleKey: avatarGrid.key,
    recipeHash: stableVideoCorvantaHash(avatarGrid.recipe),
    clipCustomization: avatarGridSpec(pictureId),
    clipCustomizationSchema: avatarGrid.editableSchema,
  });
