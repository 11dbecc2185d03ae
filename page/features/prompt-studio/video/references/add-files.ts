/*
 * Checks each file's kind, size and place, looks for damage, finds a path for it and appends it as
 * a reference. The files wait in a queue kept on the studio, so they are added in order, one at a
 * time. The reference epoch is remembered at the start; once it changes, the remaining files are
 * skipped, though their steps still count. A refusal travels back as a text and ends up in the
 * status line.
 */
import { isFrameRole, type VideoReferenceRole } from "../../../../../shared/media/reference-limits.ts";
import { damageIn } from "../../../../controls/damaged-picture.ts";
import type { VideoStudio } from "../studio.ts";
import type { PromptCorvantaVideoReference } from "../video-records.ts";
import { appendPreparedPromptCorvantaVideoReference } from "./append-reference.ts";
import { PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES, referenceKind, roleForReference } from "./file-kinds.ts";
import { type PickerRole, pickerRoleMatchesMode } from "./picker-roles.ts";
import { t } from "./texts.ts";
import { beginReferenceUpload } from "./upload-batch.ts";

/** Takes the files that the user chose or dropped, one after another. */
export function addPromptCorvantaVideoFiles(studio: VideoStudio, files: readonly File[], role?: PickerRole): void {
  if (studio.referenceUpload || studio.state.isGenerating || files.length === 0) return;
  // Undefined without a role, which is refused like a role of another mode. Two files for a
  // fitting role other than "reference" give "oneFrameFile"; a misfit gives "wrongPlace", however
  // many files there are.
  const fits = role && pickerRoleMatchesMode(studio, role);
  if (!fits || (role !== "reference" && files.length > 1)) {
    setStatus(studio, t(fits ? "oneFrameFile" : "wrongPlace"));
    studio.render();
    return;
  }

  const epoch = studio.promptCorvantaVideoReferenceEpoch;
  const isCurrent = () => studio.promptCorvantaVideoReferenceEpoch === epoch;
  setStatus(studio, "");
  const stepDone = beginReferenceUpload(studio, files.length);
  let lastRefusal = "";
  for (const file of files) {
    // All files are chained at once, but the checks inside run when a file's turn comes. Of two
    // refusals the later one stays on show.
    studio.promptCorvantaVideoMaterializeQueue = studio.promptCorvantaVideoMaterializeQueue.then(async () => {
      if (isCurrent()) lastRefusal = (await setReferenceFromFile(studio, file, role, isCurrent)) || lastRefusal;
      // A later file that is taken must not hide that an earlier one wasn't.
      if (isCurrent()) setStatus(studio, lastRefusal);
      // Stands outside the checks, so that the batch is counted to its end even if the epoch has
      // changed.
      stepDone();
    });
  }
}

/** Resolves to the reason why the file wasn't taken, or to an empty text. */
async function setReferenceFromFile(
  studio: VideoStudio,
  file: File,
  requested: PickerRole,
  isCurrent: () => boolean,
): Promise<string> {
  const kind = referenceKind(file);
  if (!kind) return t("unreadable");
  // The contents are examined only if kind, place and size raise no objection.
  const refusal = fileRefusal(studio, file, kind, requested) || (await damageIn([file]));
  if (refusal) return refusal;

  let path: string;
  try {
    path = (await studio.options.api.getPathForFile(file)) || (await uploadedPath(studio, file));
  } catch {
    return t("uploadFailed");
  }
  // The references may have been replaced during the waits. The file is then dropped without a
  // word, as the status line no longer belongs to this batch.
  if (!isCurrent()) return "";
  if (path.trim() === "") return t("unreadable");
  const role = requested === "reference" ? roleForReference(kind) : requested;
  const reference = { id: createVideoReferenceId(role), path, name: file.name, kind, role, size: file.size };
  // After a refusal the reason is taken from the state's status text, so nothing may clear that in
  // between.
  const isTaken = appendPreparedPromptCorvantaVideoReference(studio, reference, requested !== "reference");
  return isTaken ? "" : studio.state.statusText;
}

/** A picture that was dropped from a web page lies nowhere on this machine yet. */
async function uploadedPath({ options: { api } }: VideoStudio, file: File): Promise<string> {
  const bytes = new Uint8Array(await file.arrayBuffer());
  const upload = { name: file.name, mimeType: file.type || null, bytes };
  const [stored] = await api.materializeComposerAttachments([upload], "drop");
  return stored?.path ?? "";
}

/**
 * The order decides which reason is told: an empty video meant for a frame is refused for not
 * being a picture, not for being empty.
 */
function fileRefusal(
  { state }: VideoStudio,
  { size }: File,
  kind: PromptCorvantaVideoReference["kind"],
  requested: PickerRole,
): string | null {
  if (isFrameRole(requested) && kind !== "image") return t("frameNeedsPicture");
  if (requested === "reference_video" && kind !== "video") return t("sourceNeedsVideo");
  if (state.mode === "edit" && requested === "reference" && kind === "video") return t("editTakesNoVideo");
  if (size === 0) return t("emptyFile");
  // The limit itself is already too much: a file of exactly that size is refused, one byte less
  // passes.
  const isTooLarge = size >= PROMPT_CORVANTA_VIDEO_REFERENCE_MAX_BYTES[kind];
  return isTooLarge ? t("fileTooLarge", { kind: t(`kind.${kind}`) }) : null;
}

function setStatus(studio: VideoStudio, statusText: string): void {
  studio.state = { ...studio.state, statusText };
}

/** Unique in the draft. */
export const createVideoReferenceId = (role: VideoReferenceRole): string => `${role}-${crypto.randomUUID()}`;
