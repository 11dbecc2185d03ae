// The screenshots and assets that the thread shows before it asks for the project.
import { mkdir, readdir, rm, writeFile } from "node:fs/promises";
import { extname, join } from "node:path";
import type { GalleryItem, MessageBlock } from "../../../../shared/session/message-block.ts";
import { textReader } from "../../../../shared/text/texts.ts";
import { createMessage } from "../../../core/records/session-message.ts";
import type { CorvantaBackendHost } from "../../../corvanta-backend-host.ts";
import { changeThread } from "../../../permissions/approvals/thread-updates.ts";
import { requireSession } from "../../../sessions/admission/session-operation.ts";
import type { WebsiteClonerEvidenceCapture } from "../capture/capture-records.ts";
import { assetFileName } from "../pack/asset-paths.ts";
import type { ProjectTask } from "../project-task.ts";

const MOST_ITEMS = 12;

const texts = {
  capturing: { "zh-CN": "正在抓取目标站素材与截图：{site}", "en-US": "Capturing the site: {site}" },
  failed: { "zh-CN": "未能抓取目标站：{site}", "en-US": "The site could not be captured: {site}" },
  captured: { "zh-CN": "已抓取目标站截图/素材预览：{site}", "en-US": "Captured from the site: {site}" },
  nothing: { "zh-CN": "目标站素材预览", "en-US": "Preview of the site" },
  nothingReason: {
    "zh-CN": "本轮没有抓到可本地预览的小体积图片素材。",
    "en-US": "No picture was small enough to be shown here.",
  },
};

const wordsOf = (host: CorvantaBackendHost) => textReader(texts, () => host.preferences.language);

const galleryIdOf = ({ turnMessageId }: ProjectTask) => `website-cloner-evidence-${turnMessageId}`;

const safeName = (label: string) => label.replace(/[^\w-]+/g, "-").slice(0, 80);

function previewExtensionForWebsiteClonerAsset(source: string, mimeType: string): string {
  const named = /svg|webp|jpe?g|gif|avif/.exec(mimeType.toLowerCase())?.[0].replace("jpeg", "jpg");
  const own = extname(assetFileName(source)).toLowerCase();
  return named ? `.${named}` : /^\.(?:png|jpe?g|webp|gif|svg|avif)$/.test(own) ? own : ".png";
}

function previewsOf({ captures }: WebsiteClonerEvidenceCapture) {
  const previews = captures.flatMap(({ viewport, fullPageScreenshotBase64, screenshotBase64 }) => {
    const base64 = fullPageScreenshotBase64 || screenshotBase64;
    return base64 ? { id: `screenshot-${viewport}`, label: `${viewport}-full-page`, base64, extension: ".png" } : [];
  });
  const met = new Set<string>();
  for (const { source, mimeType, base64 } of captures.flatMap(({ assetContents }) => assetContents)) {
    // A font or a film would be a broken picture.
    const isPicture =
      !/font|video/.test(mimeType) && !/\.(?:woff2?|ttf|otf|eot|mp4|webm|mov)$/i.test(assetFileName(source));
    if (previews.length >= MOST_ITEMS || met.has(source) || !base64.trim() || !isPicture) continue;
    met.add(source);
    const id = `asset-${previews.length + 1}`;
    const extension = previewExtensionForWebsiteClonerAsset(source, mimeType);
    previews.push({ id, label: assetFileName(source) || id, base64, extension });
  }
  return previews;
}

export const websiteClonerGalleryPreviewItemCount = (evidence: WebsiteClonerEvidenceCapture): number =>
  previewsOf(evidence).length;

/** The thread keeps showing its previews, so they don't lie in the temporary folder, which the system empties. */
const previewRoot = ({ options, storageRoot }: CorvantaBackendHost) =>
  join(
    options.storageLayout?.pluginArtifactsRoot("website-cloner") ?? join(storageRoot, "website-cloner-artifacts"),
    "previews",
  );

async function removePreviewsOfDeletedThreads(host: CorvantaBackendHost): Promise<void> {
  const kept = new Set([...host.sessions.keys()].map(safeName));
  for (const name of await readdir(previewRoot(host)).catch(() => [])) {
    if (!kept.has(name)) await rm(join(previewRoot(host), name), { recursive: true, force: true }).catch(() => {});
  }
}

async function writeWebsiteClonerPreviewImage(folder: string, name: string, base64: string): Promise<string> {
  await mkdir(folder, { recursive: true, mode: 0o700 });
  const path = join(folder, name);
  await writeFile(path, base64, "base64");
  return path;
}

export function emitWebsiteClonerEvidenceGalleryPlaceholder(
  host: CorvantaBackendHost,
  task: ProjectTask,
  targetUrl: string,
): void {
  const items = ["桌面截图", "移动截图", "目标素材 1", "目标素材 2"].map(
    (label, index): GalleryItem => ({ id: `pending-${index + 1}`, path: "", label, status: "generating" }),
  );
  emitGallery(host, task, wordsOf(host)("capturing", { site: targetUrl }), items);
}

const nothingToShow = (host: CorvantaBackendHost): GalleryItem => ({
  id: "asset-preview-unavailable",
  path: "",
  label: wordsOf(host)("nothing"),
  status: "failed",
  error: wordsOf(host)("nothingReason"),
});

/** Ends the placeholder of a capture that was stopped or has failed. */
export function emitUnfinishedGallery(host: CorvantaBackendHost, task: ProjectTask, targetUrl: string): void {
  emitGallery(host, task, wordsOf(host)("failed", { site: targetUrl }), [nothingToShow(host)]);
}

export async function emitWebsiteClonerEvidenceGalleryResult(
  host: CorvantaBackendHost,
  task: ProjectTask,
  evidence: WebsiteClonerEvidenceCapture,
  targetUrl: string,
): Promise<void> {
  const galleryId = galleryIdOf(task);
  const folder = join(previewRoot(host), safeName(task.sessionId), safeName(galleryId));
  await removePreviewsOfDeletedThreads(host);
  const written = previewsOf(evidence).map(async ({ id, label, base64, extension }): Promise<GalleryItem> => {
    // Two assets may have one file name.
    const path = await writeWebsiteClonerPreviewImage(folder, `${id}-${safeName(label)}${extension}`, base64);
    return { id, path, label, status: "completed" };
  });
  const items = written.length > 0 ? await Promise.all(written) : [nothingToShow(host)];
  const caption = wordsOf(host)("captured", { site: targetUrl });

  // Under the id that the page gives the gallery of an event, so that one takes the place of the other.
  const blocks: MessageBlock[] = [{ kind: "markdown", text: caption }];
  if (written.length > 0) blocks.push({ kind: "image_gallery", galleryId, items });
  const message = { ...createMessage("assistant", "Corvanta", caption, blocks), id: `image-gallery-${galleryId}` };
  const messages = requireSession(host, task.sessionId).messages.filter(({ id }) => id !== message.id);
  changeThread(host, task.sessionId, { messages }, message);
  emitGallery(host, task, caption, items);
}

function emitGallery(host: CorvantaBackendHost, task: ProjectTask, content: string, items: GalleryItem[]): void {
  const { sessionId, turnMessageId } = task;
  host.emitImageGalleryDelta(sessionId, { turnMessageId, galleryId: galleryIdOf(task), content, items });
}
