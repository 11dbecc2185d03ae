/*
 * Carries out the preview, open and publish actions of a conversation card, starting from nothing
 * but a file path. Each action first turns the path into a project and version through
 * findRevision, which reports its own failures with the three texts it is handed. The action then
 * makes its own call with that reference. A failed or rejected API call becomes a toast, not an
 * exception.
 */
import type { ImageToUiDocument } from "../../../../shared/image-to-ui/documents.ts";
import type { ImageToUiRevisionRef } from "../../../../shared/image-to-ui/operations.ts";
import { showToast } from "../../../controls/floating/toasts.ts";
import { imageToUiArtifactTarget } from "../../../conversation/artifacts/image-to-ui-target.ts";
import { neighbours } from "../../../conversation/neighbours.ts";
import { defineTexts } from "../../../texts/texts.ts";
import type { PageServices } from "../../panel.ts";

/**
 * Several keys read alike in English but differ in Chinese, so they can't be merged.
 */
const t = defineTexts({
  previewGone: { "zh-CN": "Tessarin 项目不可用", "en-US": "This Tessarin project isn't available" },
  previewUnread: { "zh-CN": "Tessarin 项目读取失败", "en-US": "The Tessarin project couldn't be read" },
  previewNoVersion: { "zh-CN": "Tessarin 项目版本不可用", "en-US": "This Tessarin version no longer exists" },
  previewFailed: { "zh-CN": "Tessarin 预览打开失败", "en-US": "The preview didn't open" },
  recordGone: { "zh-CN": "Tessarin 项目记录不可用", "en-US": "This Tessarin project isn't available" },
  recordUnread: { "zh-CN": "Tessarin 项目记录读取失败", "en-US": "The Tessarin project couldn't be read" },
  nothingToEdit: { "zh-CN": "Tessarin 项目没有可编辑版本", "en-US": "This Tessarin version no longer exists" },
  nothingToPublish: { "zh-CN": "Tessarin 项目没有可发布版本", "en-US": "This Tessarin version no longer exists" },
  exportFailed: { "zh-CN": "Tessarin 项目导出失败", "en-US": "The Tessarin project couldn't be exported" },
});

type TextKey = Parameters<typeof t>[0];
type Page = Pick<PageServices, "open"> & { api: Pick<PageServices["api"], "imageToUi"> };

/** What a card of the conversation does when its file is a page of the generator. */
export function recordActions({ api: { imageToUi: api }, open }: Page) {
  return {
    async previewImageToUiRecordFromArtifact(path: string): Promise<void> {
      // The texts are matched by position: path not recognised, project not read, version not
      // found.
      const found = await findRevision(path, ["previewGone", "previewUnread", "previewNoVersion"]);
      if (!found) return;
      const opened = await settled(api.openPreview(found));
      // Three outcomes count as failure here: a rejected call, an answer that isn't ok, and an ok
      // answer with a falsy value.
      if (!opened?.ok || !opened.value) showToast(t("previewFailed"), "danger");
    },
    async openImageToUiRecordFromArtifact(path: string): Promise<void> {
      const found = await findRevision(path, ["recordGone", "recordUnread", "nothingToEdit"]);
      // If opening the panel yields nothing, the action ends without a message.
      if (found) await (await open("plugin-image-to-ui"))?.openResult(found);
    },
    async publishImageToUiRecordFromArtifact(path: string): Promise<void> {
      const found = await findRevision(path, ["recordGone", "recordUnread", "nothingToPublish"]);
      if (!found) return;
      const exported = await settled(api.exportHtml(found));
      // An ok answer without a value publishes nothing and shows no error, unlike the preview
      // above.
      if (!exported?.ok) showToast(t("exportFailed"), "danger");
      else if (exported.value) neighbours.publishArtifact(exported.value.path);
    },
  };

  /** The version that the file is of; for the file of a whole project, its newest. */
  async function findRevision(
    path: string,
    [gone, unread, noVersion]: [TextKey, TextKey, TextKey],
  ): Promise<ImageToUiRevisionRef | undefined> {
    // Returns undefined after the toast, so that findRevision can report and leave in one
    // statement.
    const fail = (text: TextKey) => void showToast(t(text), "danger");
    // A file system may not tell the letters of an id apart.
    const target = imageToUiArtifactTarget(path.toLowerCase());
    if (!target) return fail(gone) as undefined;
    const read = await settled(api.read({ documentId: target.documentId }));
    if (!read?.ok) return fail(unread) as undefined;
    // The id comes from the lower-cased path and is compared exactly, so this relies on revision
    // ids being in lower case.
    const revision = revisionOf(read.value, target.revisionId);
    if (!revision) return fail(noVersion) as undefined;
    return { documentId: target.documentId, revisionId: revision.id };
  }
}

/**
 * Without an id the last revision in the list is taken, and an empty list gives undefined. An id
 * that matches nothing also gives undefined; it doesn't fall back to the newest.
 */
const revisionOf = ({ revisions }: ImageToUiDocument, id: string | undefined) =>
  id === undefined ? revisions.at(-1) : revisions.find((revision) => revision.id === id);

/**
 * Turns a rejection into undefined, which callers test together with a refusal through `?.ok`. An
 * error thrown before the promise exists isn't caught.
 */
const settled = <Answer>(answer: Promise<Answer>) => answer.catch(() => undefined);
