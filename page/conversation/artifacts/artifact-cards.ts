// The files that a turn made, as cards under its answer.

import type { ExecutionArtifact } from "../../../shared/agent/execution-record.ts";
import { displayNameForPath, distinctNames } from "../../../shared/paths.ts";
import { cloudflarePublishSourceForArtifact, isHtmlArtifactPath } from "../../../shared/publishing/publish-source.ts";
import { isVideoCorvantaArtifactReference, RENDERED_CLIP_PREFIX } from "../../../shared/video/artifact-reference.ts";
import { VIDEO_REELMARK_PREVIEW_FRAME_RATIO } from "../../../shared/video/catalog/style.ts";
import { defineTexts } from "../../texts/texts.ts";
import { rememberedDisclosure } from "../chrome/remembered-disclosure.ts";
import { type Attributes, button, type Child, classes, element, icon } from "../element.ts";
import { renderImageBlock } from "../media/image-gallery.ts";
import { artifactFileVisualForPath } from "../text/markdown/file-visual.ts";
import { artifactCardDisplayPlan, type ProjectGroup, relativeArtifactPath } from "./card-plan.ts";
import { publishedAddressOf } from "./published-addresses.ts";

const t = defineTexts({
  file: { "zh-CN": "文件 · {type}", "en-US": "File · {type}" },
  untyped: { "zh-CN": "文件", "en-US": "File" },
  preview: { "zh-CN": "预览", "en-US": "Preview" },
  edit: { "zh-CN": "编辑", "en-US": "Edit" },
  publish: { "zh-CN": "发布", "en-US": "Publish" },
  folder: { "zh-CN": "文件夹", "en-US": "Folder" },
  more: { "zh-CN": "更多文件操作", "en-US": "More file actions" },
  project: { "zh-CN": "可发布 Node 项目 · {count} 个文件", "en-US": "Publishable Node project · {count} files" },
  allFiles: { "zh-CN": "全部文件", "en-US": "All files" },
  oneMoreFile: { "zh-CN": "… 还有 1 个文件", "en-US": "… 1 more file" },
  moreFiles: { "zh-CN": "… 还有 {count} 个文件", "en-US": "… {count} more files" },
});

type ArtifactFile = Pick<ExecutionArtifact, "path" | "label" | "added" | "removed">;
type CardFile = ArtifactFile & { compact: boolean };

/**
 * A turn without files adds nothing to `target`, not even an empty band. Projects come first, then
 * single files, then a fold with the rest.
 */
export function renderArtifactCards(target: Element, turnMessageId: string, artifacts: readonly ArtifactFile[]): void {
  if (artifacts.length === 0) return;
  // The names are worked out over all the turn's files, before the plan divides them, so a card in
  // the fold is told apart from one above it too. Where the map has no entry, `get` gives
  // undefined and `fileCard` uses its default name.
  const names = distinctNames(artifacts.map(shownPathOf));
  const fileCardOf = (file: CardFile) => fileCard(file, names.get(shownPathOf(file)));
  const shownCardOf = (file: CardFile) => {
    // Clips are sorted out before the test for pictures, and their row takes the default name
    // instead of one from `names`. A compact picture is drawn as a plain row.
    if (isVideoCorvantaArtifactReference(file.path)) return clipCard(file);
    const isPicture = !file.compact && artifactFileVisualForPath(file.path).kind === "image";
    return isPicture ? pictureCard(file.path, fileCardOf(file)) : fileCardOf(file);
  };
  const { projectGroups, files, hiddenFiles } = artifactCardDisplayPlan(artifacts);
  const band = element(
    "div",
    classes("thread-artifact-cards", files.some(({ compact }) => compact) && "has-compact"),
    ...projectGroups.map(projectCard),
    ...files.map(shownCardOf),
  );
  // The folder button of the summary stands for the whole fold but carries the path of the first
  // hidden file. The fold uses `fileCardOf`, so pictures and clips in it are plain rows without a
  // player.
  if (hiddenFiles[0]) {
    const count = hiddenFiles.length;
    const summary = [
      element("span", {}, t(count === 1 ? "oneMoreFile" : "moreFiles", { count })),
      action("folder", { "data-artifact-overflow-folder": hiddenFiles[0].path }),
    ];
    const list = element("div", "thread-artifact-cards", ...hiddenFiles.map(fileCardOf));
    // The key holds the message's id, so the folds of two turns don't share one.
    band.append(rememberedDisclosure(`artifact-overflow:${turnMessageId}`, "artifact-overflow", summary, list));
  }
  target.append(band);
}

/**
 * A label of nothing but spaces trims to an empty string, and `||` then falls back to the path.
 */
const shownPathOf = ({ path, label }: ArtifactFile): string => label?.trim() || path;

/**
 * The actions and links use `path`, while the name and the icon's class come from the label where
 * there is one. So a label changes how a file looks but not which file a button acts on.
 */
export function fileCard(file: CardFile, name = displayNameForPath(shownPathOf(file))): HTMLElement {
  const { path, added, removed, compact } = file;
  const shownPath = shownPathOf(file);
  // A label may be a title, and the path of a clip is no file name.
  const fileName = [name, displayNameForPath(path)].find((text) => text.includes(".")) ?? name;
  // The pattern wants a character before the last dot: "archive.tar.gz" gives "GZ", while
  // ".gitignore" has no type and is called just a file.
  const type = /.\.([^.]+)$/.exec(fileName)?.[1]?.toUpperCase();
  // Decides on both the publish button and the link to the published address, so a file that can't
  // be published looks up no address.
  const publishable = cloudflarePublishSourceForArtifact(path) !== null;
  return element(
    "article",
    classes("artifact-card", compact && "is-compact"),
    element("span", `artifact-card-icon is-${artifactFileVisualForPath(shownPath).kind}`, fileIcon(path)),
    element(
      "div",
      "artifact-card-text",
      fileLink(path, name),
      element(
        "small",
        {},
        element("span", "artifact-card-kind", type ? t("file", { type }) : t("untyped")),
        ...lineCounts(added, removed),
        publishable && publishedLink(path),
      ),
    ),
    element(
      "div",
      "artifact-card-actions",
      action("preview", { "data-artifact-open": path }),
      isHtmlArtifactPath(path) && action("edit", { "data-artifact-edit": path }),
      publishable && action("publish", { "data-artifact-cloudflare": path }),
      action("folder", { "data-artifact-folder": path }),
      moreButton(path),
    ),
  );
}

/** A picture, such as a chart, stands above its file's row. One that can't be shown leaves only the row. */
function pictureCard(path: string, row: HTMLElement): HTMLElement {
  // The caller builds the row, so it keeps its distinct name. The image block goes in first, which
  // puts it above the row.
  const card = element("div", "artifact-media-card");
  renderImageBlock(card, { kind: "image", path });
  card.append(row);
  return card;
}

/** A rendered clip plays above its file's row. One that was moved or changed since leaves only the row. */
function clipCard(file: CardFile): HTMLElement {
  const src = RENDERED_CLIP_PREFIX + file.path;
  const player = element("video", { src, controls: true, preload: "metadata", playsinline: true });
  player.addEventListener("error", () => player.remove());
  restAtTellingFrame(player);
  return element("div", "artifact-media-card", player, fileCard(file));
}

/** Many clips begin on bare ground, so until it plays the player shows the moment for which they are composed. */
function restAtTellingFrame(player: HTMLVideoElement): void {
  // Worked out at each call, because `duration` is NaN until the metadata has loaded.
  const moment = () => player.duration * VIDEO_REELMARK_PREVIEW_FRAME_RATIO;
  function rest(): void {
    player.currentTime = moment();
  }
  // If the resting moment were at 4 s, a player found at 4.02 s would start from 0, and one that
  // the user had moved to 7 s would play on from there. The tolerance is needed because a media
  // element need not report exactly the time it was set to.
  function playFromStart(): void {
    // The user may have sought another place.
    if (Math.abs(player.currentTime - moment()) < 0.05) player.currentTime = 0;
  }
  // Both listeners run once. Without that, a user who paused near the resting moment and went on
  // would be thrown back to the start.
  player.addEventListener("loadedmetadata", rest, { once: true });
  player.addEventListener("play", playFromStart, { once: true });
}

/**
 * The preview button needs a page at the root of the project. The pattern is anchored at both ends
 * of the relative path, so "index.html" and "next.config.mjs" count and "docs/index.html" doesn't.
 */
function projectCard({ rootPath, displayName, publishPath, files }: ProjectGroup<ArtifactFile>): HTMLElement {
  // Next writes its start page only when it builds.
  const hasPage = files.some(({ path }) =>
    /^(?:index\.html|next\.config\.\w+)$/.test(relativeArtifactPath(rootPath, path)),
  );
  const head = element(
    "header",
    "artifact-card",
    element("span", "artifact-card-icon is-code", icon("ri-code-s-slash-line")),
    element(
      "div",
      "artifact-card-text",
      element("strong", { "data-tooltip": rootPath }, displayName),
      element("small", {}, t("project", { count: files.length }), publishedLink(publishPath)),
    ),
    element(
      "div",
      "artifact-card-actions",
      hasPage && action("preview", { "data-artifact-open": `${rootPath}/index.html` }),
      action("folder", { "data-artifact-project-folder": rootPath }),
      action("publish", { "data-artifact-cloudflare": publishPath }),
    ),
  );
  // A project's rows show added lines alone: the null makes `lineCounts` leave out the removed
  // ones. Both the link and the menu button carry the full path, though the row shows the relative
  // one.
  const rows = files.map(({ path, added }) => {
    const name = element("span", {}, relativeArtifactPath(rootPath, path));
    return element("li", {}, fileLink(path, fileIcon(path), name, ...lineCounts(added, null)), moreButton(path));
  });
  const list = element("ul", {}, ...rows);
  // This key is the root path without the turn, so cards of the same project under several answers
  // have the same key.
  const disclosure = rememberedDisclosure(`project:${rootPath}`, "artifact-project-files", [t("allFiles")], list);
  return element("article", "artifact-project-card", head, disclosure);
}

/**
 * The buttons here get no listener. What a press acts on is written in their data attributes, and
 * those have to stay in step with the code that looks for them.
 */
const action = (text: "preview" | "edit" | "publish" | "folder", attributes: Attributes) =>
  button({ class: "button quiet small", ...attributes }, t(text));

const fileIcon = (path: string) => icon(artifactFileVisualForPath(path).iconClass);

/**
 * `data-artifact-path` is what `targetOf` in artifact-interactions.ts looks for, so this attribute
 * gives the link its tooltip and context menu.
 */
const fileLink = (path: string, ...children: Child[]) =>
  button({ class: "artifact-result-link", "data-artifact-open": path, "data-artifact-path": path }, ...children);

/**
 * Without an address this returns the empty result itself, so callers can put it among the
 * children unconditionally.
 */
function publishedLink(path: string): Child {
  const address = publishedAddressOf(path);
  return (
    address &&
    button({ class: "artifact-result-link", "data-thread-source-url": address, "data-tooltip": address }, address)
  );
}

/**
 * `data-artifact-menu` makes a plain click open the menu. On a link that has just the path, a
 * click does not; its menu comes from a context menu request.
 */
function moreButton(path: string): HTMLElement {
  const attributes = { class: "icon-button small", "data-artifact-menu": true, "data-artifact-path": path };
  return button({ ...attributes, "aria-haspopup": "menu", "aria-label": t("more") }, icon("ri-more-line"));
}

/**
 * Null means that the count is unknown, which differs from zero: (3, 0) gives "+3" and "-0", (0,
 * null) gives "+0", (null, 2) gives "-2", and (null, 0) gives nothing.
 */
export const lineCounts = (added: number | null, removed: number | null): Child[] => [
  typeof added === "number" && element("span", "lines-added", `+${added}`),
  // Alone, as for a copied file, "-0" says nothing.
  typeof removed === "number" &&
    (removed > 0 || typeof added === "number") &&
    element("span", "lines-removed", `-${removed}`),
];
