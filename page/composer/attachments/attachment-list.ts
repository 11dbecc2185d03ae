// The attachments of the draft, and those that are still on their way. Every change installs a new list.
import { render as draw } from "lit-html";
import { repeat } from "lit-html/directives/repeat.js";
import { canonicalJson } from "../../../shared/canonical-json.ts";
import type { PromptAttachmentSnapshot } from "../../../shared/session/queue/submission.ts";
import type { Session } from "../../../shared/session/session.ts";
import { hydrateLocalImageElement as hydrateImage } from "../../conversation/media/local-image.ts";
import { el } from "../../shell/elements.ts";
import { generations } from "../../shell/guards.ts";
import { clearRuntimeError, setRuntimeError } from "../../shell/notices.ts";
import { render } from "../../shell/render.ts";
import { draftChanged } from "../../shell/signals.ts";
import { state } from "../../shell/state.ts";
import { attachToLeftDraft, isDraftShown } from "../../shell/threads/drafts.ts";
import { defineTexts } from "../../texts/texts.ts";
import { closeComposerMentions, rememberMentionPaths } from "../mentions/mention-state.ts";
import { refreshMentions } from "../mentions/mentions.ts";
import { attachmentChip } from "./attachment-chip.ts";
import { normalizeAttachmentPath, uniqueByPath } from "./attachment-paths.ts";
import { showAttachmentPreview } from "./attachment-preview.ts";

const t = defineTexts({
  selecting: { "zh-CN": "正在选择附件", "en-US": "Selecting attachments" },
  failed: { "zh-CN": "添加附件失败", "en-US": "Failed to add attachments" },
});

const MAX_RECENT_PATHS = 20;

/**
 * A transfer that succeeds leaves the map. One that fails stays in it as "error" until the user
 * discards its chip.
 */
interface Transfer {
  /** In which it began, and for whose draft it is. */
  session: Session | null;
  /**
   * Its id is also the key in the map, by which the chip's remove button finds the transfer.
   */
  placeholder: PromptAttachmentSnapshot;
  status: "receiving" | "error";
  /** Resolves once its records are in the draft, or have failed to get there. */
  ended: Promise<void>;
}

/**
 * Holds the transfers of all threads, so whatever concerns the view has to filter with isViewed.
 */
const composerAttachmentTransfers = new Map<string, Transfer>();

/**
 * Works on copies, and drops records whose path is blank.
 */
function withSoundPaths(records: readonly PromptAttachmentSnapshot[]): PromptAttachmentSnapshot[] {
  return records
    .map((record) => ({ ...record, path: normalizeAttachmentPath(record.path) }))
    .filter(({ path }) => path);
}

export function mergeComposerAttachments(records: readonly PromptAttachmentSnapshot[]): void {
  draftChanged.emit();
  // The present attachments come first: a new record with a known path replaces the old one but
  // keeps its place in the row.
  const merged = uniqueByPath([...state.composerAttachments, ...withSoundPaths(records)]);
  // The merged list is always a new array, so only its content can tell whether the draft really
  // changed. The signal above goes out in either case.
  if (canonicalJson(merged) !== canonicalJson(state.composerAttachments)) generations.composerDraftRevision++;
  state.composerAttachments = merged;
}

/** The caller renders. */
export function addComposerAttachments(records: readonly PromptAttachmentSnapshot[]): void {
  // An empty result, such as a cancelled choice, must neither signal a change nor close the
  // mentions.
  if (records.length === 0) return;
  mergeComposerAttachments(records);
  rememberMentionPaths(
    withSoundPaths(records).map(({ path }) => path),
    MAX_RECENT_PATHS,
  );
  closeComposerMentions();
}

export function removeComposerAttachment(id: string): void {
  draftChanged.emit();
  const kept = state.composerAttachments.filter((attachment) => attachment.id !== id);
  // An unknown id leaves the revision as it is.
  if (kept.length < state.composerAttachments.length) generations.composerDraftRevision++;
  state.composerAttachments = kept;
}

/** For the draft of a thread that the user may have left meanwhile. The caller renders. */
export function addAttachmentsIn(session: Session | null, records: readonly PromptAttachmentSnapshot[]): void {
  // The branch for a left draft doesn't pass through mergeComposerAttachments, so its paths are
  // normalized here.
  if (isDraftShown(session)) addComposerAttachments(records);
  else if (session) attachToLeftDraft(session, withSoundPaths(records));
}

/** Shows a chip named `label` while the action runs. */
export async function receiveComposerAttachments(
  action: () => Promise<PromptAttachmentSnapshot[]>,
  label: string,
  session = state.session,
): Promise<void> {
  const id = `attachment-transfer-${crypto.randomUUID()}`;
  // The promise is made apart from the work because the transfer has to carry it before the action
  // starts.
  const { promise: ended, resolve: end } = Promise.withResolvers<void>();
  const transfer: Transfer = {
    session,
    placeholder: { id, name: label, path: "", kind: "file", source: "drop", mimeType: null, size: null },
    status: "receiving",
    ended,
  };
  composerAttachmentTransfers.set(id, transfer);
  renderComposerAttachments();
  try {
    // Called inside the try, so an action that throws at once also ends as a failed chip.
    const records = await action();
    composerAttachmentTransfers.delete(id);
    clearRuntimeError(t("failed"));
    // Goes to the session captured at the start; the user may be viewing another thread by now.
    addAttachmentsIn(session, records);
  } catch (error) {
    // The error is not thrown on: callers see this promise resolve, and learn of the failure from
    // the status alone.
    transfer.status = "error";
    if (isViewed(transfer)) setRuntimeError(t("failed"), error);
  }
  // Must come after the records are added or the status is set, since those who wait on it read
  // both.
  end();
  render();
}

/** What the viewed thread's draft still waits for; resolves to false if some of it failed. Undefined for nothing. */
export function composerAttachmentsUnderWay(): Promise<boolean> | undefined {
  // Transfers that had already failed are left out, so an old error chip neither delays the answer
  // nor makes it false.
  const transfers = [...composerAttachmentTransfers.values()].filter(
    (transfer) => isViewed(transfer) && transfer.status === "receiving",
  );
  if (transfers.length === 0) return undefined;
  // Success removes a transfer from the map without touching its status. "receiving" after the end
  // therefore means that it arrived, and only a failure reads "error".
  return Promise.all(transfers.map(({ ended }) => ended)).then(() =>
    transfers.every(({ status }) => status === "receiving"),
  );
}

const isViewed = ({ session }: Transfer): boolean => isDraftShown(session);

export async function handlePickComposerAttachments(
  mode: "general" | "file" | "directory" | "image" = "general",
): Promise<void> {
  // A missing bootstrap and a blank project path both give null.
  const folder = state.bootstrap?.activeProject.path.trim() || null;
  await receiveComposerAttachments(() => corvantaApi.pickComposerAttachments(folder, { mode }), t("selecting"));
  // The user goes on writing; on the button, Enter would open its menu again.
  if (document.activeElement === el.composerAttachButton) el.composer.focus();
}

export function renderComposerAttachments(): void {
  const transfers = [...composerAttachmentTransfers.values()].filter(isViewed);
  el.composerAttachmentList.hidden = state.composerAttachments.length + transfers.length === 0;
  // Keys keep each loaded picture with its attachment when one before it is removed.
  draw(
    [repeat(state.composerAttachments, ({ id }) => id, readyChip), transfers.map(transferChip)],
    el.composerAttachmentList,
  );
}

function readyChip(attachment: PromptAttachmentSnapshot) {
  return attachmentChip(attachment, {
    beside: state.composerAttachments,
    hydrateImage,
    onPreview: () => showAttachmentPreview(attachment, { hydrateImage }),
    // The clicked button vanishes with its chip, so the focus moves to the text. The attachment
    // has to be gone before the mentions and the page are refreshed.
    onRemove(id) {
      removeComposerAttachment(id);
      el.composer.focus();
      void refreshMentions();
      render();
    },
  });
}

function transferChip({ placeholder, status }: Transfer) {
  // A failed transfer was never part of the draft, so the draft's revision stays and redrawing
  // this list is enough.
  const discard = (id: string) => {
    composerAttachmentTransfers.delete(id);
    renderComposerAttachments();
  };
  // There is no way to cancel a running transfer, so its chip offers no remove button until it has
  // failed.
  return attachmentChip(placeholder, { status, onRemove: status === "error" ? discard : undefined });
}
