import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { ASSET_EXTENSIONS, hasAssetExtension } from "../../../../shared/video/asset-names.ts";
import { LIMITS } from "../../../../shared/video/context/envelope.ts";
import type { PageServices } from "../../panel.ts";
import { wishIn } from "./visible-prompt.ts";

/** `@"a b.png"`, `@'a b.png'` or `@a.png`, whose end its extension tells where a Chinese sentence goes on without a blank. */
const MENTION = new RegExp(
  String.raw`(?<![\w.])@(?:"([^"\n]+)"|'([^'\n]+)'|([^\s"'@，。；：、（）()]+?(?:${ASSET_EXTENSIONS.join("|").replaceAll(".", "\\.")}))(?![\w.]))`,
  "gi",
);

/** The paths of the files named with "@" that a scene could use. */
export const mentionedAssets = (text: string): string[] => [
  ...new Set(
    Array.from(text.matchAll(MENTION), (match) => match.slice(1).find(Boolean) ?? "").filter(hasAssetExtension),
  ),
];

export const withoutMentions = (text: string): string => text.replace(MENTION, " ");

/** What the wish names counts as attached to it. Without a wish of its own, the prompt means the chat's last one. */
export async function mentionedAttachments(
  { api, workspacePath }: Pick<PageServices, "api" | "workspacePath">,
  { messages, attachmentMemory = [] }: Pick<Session, "messages" | "attachmentMemory">,
  prompt: string,
  attachments: readonly PromptAttachmentSnapshot[],
): Promise<PromptAttachmentSnapshot[]> {
  const wish = wishIn(prompt).trim() || (messages.findLast(({ role }) => role === "user")?.content ?? "");
  const folder = workspacePath().replace(/[\\/]+$/, "");
  const isWhole = (path: string) => /^(?:[\\/]|[a-z]:[\\/])/i.test(path);
  const paths = mentionedAssets(wish)
    .map((path) => (isWhole(path) ? path : `${folder}/${path}`))
    .filter((path) => ![...attachments, ...attachmentMemory].some((held) => held.path === path));
  if (paths.length === 0) return [];
  const files = await api.resolveComposerAttachments(paths.slice(0, LIMITS.attachments), "file-tree");
  // A name that leads nowhere is no material.
  return files.filter(({ size, kind }) => size !== null && kind !== "directory");
}
