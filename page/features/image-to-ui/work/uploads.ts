/*
 * Takes the user's pictures, mode and ready sentences into the form. Files pass a check of type,
 * number and size, then one for damage, and only then are read and sent; the earlier pictures give
 * way only after the upload has succeeded. Refusals and failures end as a message in the
 * workbench's status.
 */
import { IMAGE_TO_UI_INPUT_LIMITS, IMAGE_TO_UI_TEXT_LIMITS } from "../../../../shared/image-to-ui/limits.ts";
import type { ImageToUiUpload } from "../../../../shared/image-to-ui/operations.ts";
import { damageIn } from "../../../controls/damaged-picture.ts";
import { t } from "../texts.ts";
import type { Workbench } from "./workbench.ts";

export const acceptedPictures = "image/png,image/jpeg,image/webp";
const types = acceptedPictures.split(",");

/** The chosen files take the place of the earlier ones. */
export async function selectFiles(workbench: Workbench, files: readonly File[]): Promise<void> {
  if (workbench.isBusy || files.length === 0) return;
  const refusal = refusalOf(files);
  if (refusal) return workbench.say(refusal, "error");
  await workbench.whileBusy(async () => {
    workbench.isUploading = true;
    workbench.say(t("preparingUploads"));
    try {
      const damage = await damageIn(files);
      if (damage) workbench.say(damage, "error");
      else await upload(workbench, files);
    } finally {
      workbench.isUploading = false;
    }
  });
}

function refusalOf(files: readonly File[]): string {
  const { files: most, fileBytes, batchBytes } = IMAGE_TO_UI_INPUT_LIMITS;
  // Asked first, because a video would otherwise get the wrong-type message.
  if (files.some(({ type }) => type === "video/mp4")) return t("comingSoon");
  if (files.some(({ type }) => !types.includes(type))) return t("wrongType");
  if (files.length > most) return t("tooMany");
  const total = files.reduce((sum, { size }) => sum + size, 0);
  return files.some(({ size }) => size > fileBytes) || total > batchBytes ? t("tooLarge") : "";
}

async function upload(workbench: Workbench, files: readonly File[]): Promise<void> {
  const { api, environment } = workbench;
  // The files are read inside the call, so an unreadable one is reported like a failed upload.
  const uploaded = await workbench.ask(async () => {
    const uploads = await Promise.all(files.map(readUpload));
    workbench.say(t("sendingUploads"));
    return api.uploadInputs({ files: uploads });
  }, "uploadFailed");
  if (!uploaded) return;
  // Releases the addresses of the old pictures before the list is replaced; those made below are
  // released by the same method later.
  workbench.dropInputs();
  workbench.inputs = uploaded.value;
  workbench.pictures = files.map((file) => URL.createObjectURL(file));

  const able = await api.capabilities().catch(() => undefined);
  // The pictures are sent by now, so they stay in the form even if the capabilities can't be read.
  if (!able?.ok) return workbench.say(t("uploadedUnsure"), "error");
  environment.update(able.value);
  const reason = environment.reasonAgainst(workbench.mode);
  workbench.say(reason || t("uploaded"), reason ? "error" : "success");
}

/**
 * From data:image/png;base64,iVBO only iVBO is passed on, since the type travels in its own field.
 */
function readUpload(file: File): Promise<ImageToUiUpload> {
  return new Promise((resolve, reject) => {
    const reader = new FileReader();
    reader.onerror = () => reject(reader.error);
    // What comes before the comma names the type.
    reader.onload = () =>
      resolve({ name: file.name, mimeType: file.type, data: String(reader.result).replace(/^[^,]*,/, "") });
    reader.readAsDataURL(file);
  });
}

export function chooseMode(workbench: Workbench, mode: Workbench["mode"]): void {
  if (workbench.isBusy || workbench.mode === mode) return;
  workbench.mode = mode;
  workbench.dropInputs();
  // An empty reason simply clears the status line.
  workbench.say(workbench.environment.reasonAgainst(mode), "error");
}

/** Adds a ready sentence to the requirements, unless it is there already. */
export function addPreset(workbench: Workbench, preset: string): void {
  const { prompt } = workbench;
  if (workbench.isBusy || prompt.includes(preset)) return;
  const text = prompt.trim() ? `${prompt}\n\n${preset}` : preset;
  // The limit is held against UTF-8 bytes, not characters: é takes two. A text that is too long
  // leaves the prompt unchanged.
  if (new TextEncoder().encode(text).length > IMAGE_TO_UI_TEXT_LIMITS.prompt) {
    workbench.say(t("promptTooLong"), "error");
    return;
  }
  workbench.tools.invalidate();
  workbench.requirement = text;
}
