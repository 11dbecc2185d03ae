import type { PromptAttachmentSnapshot } from "../../../../shared/session/queue/submission.ts";
import { hasAssetExtension } from "../../../../shared/video/asset-names.ts";
import { LIMITS } from "../../../../shared/video/context/envelope.ts";
import type { PageServices } from "../../panel.ts";

/** `@"a b.png"`, `@'a b.png'` or `@a.png`; a sentence may go on right behind the last. */
const MENTION = /(?<=^|[\s，。；：、（(])@(?:"([^"\n]+)"|'([^'\n]+)'|([^\s"'，。；：、）)]+))/g;

/** The paths of the files named with "@" that a scene could use. */
export const mentionedAssets = (text: string): string[] => [
  ...new Set(
    Array.from(text.matchAll(MENTION), (match) => match.slice(1).find(Boolean) ?? "").filter(hasAssetExtension),
  ),
];

/** What the prompt names counts as attached to it, unless it is attached already. */
export async function mentionedAttachments(
  { api, workspacePath }: Pick<PageServices, "api" | "workspacePath">,
  prompt: string,
  attachments: readonly PromptAttachmentSnapshot[],
): Promise<PromptAttachmentSnapshot[]> {
  const folder = workspacePath().replace(/[\\/]+$/, "");
  const isWhole = (path: string) => /^(?:[\\/]|[a-z]:[\\/])/i.test(path);
  const paths = mentionedAssets(prompt)
    .map((path) => (isWhole(path) ? path : `${folder}/${path}`))
    .filter((path) => !attachments.some((held) => held.path === path));
  if (paths.length === 0) return [];
  const files = await api.resolveComposerAttachments(paths.slice(0, LIMITS.attachments), "file-tree");
  // A name that leads nowhere is no material.
  return files.filter(({ size, kind }) => size !== null && kind !== "directory");
}
