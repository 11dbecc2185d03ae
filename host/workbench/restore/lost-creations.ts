// The log of a thread in which pictures or videos were made tells neither their texts nor their places. But the files are
// named after the batches and jobs that it tells.
import { existsSync, readdirSync } from "node:fs";
import { basename, join } from "node:path";
import type { GalleryItem } from "../../../shared/session/message-block.ts";
import type { TaskRuntimeStep } from "../../../shared/session/progress/runtime-step.ts";
import type { Session } from "../../../shared/session/session.ts";
import { GENERATED_VIDEOS_FOLDER, resolveGeneratedImageBatchDir } from "../../features/media/output/output-folders.ts";

type FoundThread = Pick<Session, "messages" | "title" | "workspacePath">;

const title = "Prompt Corvanta";

/**
 * What such a thread held, as far as its files lie in one of the folders; null if none does. The first thread of a batch
 * gets all its pictures, which `shown` remembers.
 */
export function findCreations(
  { id, messages, runtimeSteps = [] }: Pick<Session, "id" | "messages"> & { runtimeSteps?: TaskRuntimeStep[] },
  folders: Iterable<string>,
  shown: Set<string>,
): FoundThread | null {
  const names = [...new Set(runtimeSteps.map((step) => step.id.split(":").slice(0, 2).join(":")))];
  for (const folder of folders) {
    const files = names.flatMap((name) => {
      const [kind, made = ""] = name.split(":");
      if (kind === "prompt-image") return filesIn(resolveGeneratedImageBatchDir(folder, made), /\.(png|jpe?g|webp)$/i);
      const video = join(folder, GENERATED_VIDEOS_FOLDER, `${made}.mp4`);
      return kind === "prompt-video" && existsSync(video) ? [video] : [];
    });
    const found = files.filter((path) => !shown.has(path));
    const answer = messages.findLast(({ role }) => role === "assistant");
    if (found.length === 0 || !answer) continue;
    for (const path of found) shown.add(path);
    const items = found.map((path): GalleryItem => {
      return { id: basename(path), path, status: "completed", label: basename(path), sessionId: id };
    });
    const kind = found[0]!.endsWith(".mp4") ? "video_gallery" : "image_gallery";
    const prompts = messages.filter(({ role }) => role === "user").map((message) => ({ ...message, content: title }));
    const gallery = { ...answer, blocks: [{ kind, galleryId: answer.id, items } as const] };
    // To the minute, which tells many of them apart.
    const time = answer.timestampLabel.slice(0, "2026-01-01 10:00".length);
    return { title: `${title} · ${time}`, workspacePath: folder, messages: [...prompts.slice(0, 1), gallery] };
  }
  return null;
}

function filesIn(folder: string, names: RegExp): string[] {
  if (!existsSync(folder)) return [];
  return readdirSync(folder).flatMap((name) => (names.test(name) ? join(folder, name) : []));
}
