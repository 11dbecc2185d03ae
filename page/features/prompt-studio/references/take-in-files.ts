// Pictures that the user picks, drops or pastes, and pictures that the host already has, become references. They travel
// as files and never inside a request.
import type { CorvantaApi } from "../../../../bridge/bridge-api.ts";
import {
  type ImageReferenceRole,
  PROMPT_CORVANTA_REFERENCE_MAX_BYTES,
} from "../../../../shared/media/reference-limits.ts";
import type { ReferenceImage } from "../tasks/image-task.ts";
import { isPromptCorvantaCompressionEnvironmentUnavailable } from "./compress-image.ts";
import { compressPromptCorvantaReferenceFile } from "./compress-in-worker.ts";
import { createReferenceImage } from "./reference-image.ts";

type FileApi = Pick<CorvantaApi, "getPathForFile" | "materializeComposerAttachments" | "readImageDataUrl">;

export type ReferenceFailure = "too_large" | "compression";
export type OnReferenceFailure = (fileName: string, reason: ReferenceFailure) => void;

const TYPES = ["image/png", "image/jpeg", "image/webp"];

/** PNG, JPEG and WebP. The name decides for a file whose type the system doesn't know. */
export const looksLikePromptCorvantaReference = ({ type, name }: File): boolean =>
  type === "" ? /\.(?:png|jpe?g|webp)$/i.test(name) : TYPES.includes(type);

/** Leaves out the files of other types and those that fail. */
export async function resolvePromptCorvantaReferenceFiles(
  api: FileApi,
  files: readonly File[],
  onFailure: OnReferenceFailure,
  role: ImageReferenceRole = "other",
): Promise<ReferenceImage[]> {
  const pictures = files.filter(looksLikePromptCorvantaReference);
  const references = await Promise.all(
    pictures.map((file) => materializePromptCorvantaReferenceFile(api, file, onFailure, role)),
  );
  return references.filter((reference) => reference !== null);
}

/** Null after a failure, which `onFailure` has heard of. */
export async function materializePromptCorvantaReferenceFile(
  api: FileApi,
  file: File,
  onFailure: OnReferenceFailure,
  role: ImageReferenceRole = "other",
): Promise<ReferenceImage | null> {
  const { name } = file;
  if (file.size >= PROMPT_CORVANTA_REFERENCE_MAX_BYTES) {
    onFailure(name || UNNAMED, "too_large");
    return null;
  }
  const compressed = await takeInCompressed(api, file, { name, onFailure, role });
  return compressed === undefined ? takeInAsItIs(api, file, role) : compressed;
}

/** The same for a picture on disk, which may be larger: the studio's own 4K results are. */
export async function materializePromptCorvantaReferenceFromPath(
  api: FileApi,
  path: string,
  name: string,
  onFailure: OnReferenceFailure,
  role: ImageReferenceRole = "other",
): Promise<ReferenceImage | null> {
  const asItIs = createReferenceImage(path, { name, role });
  const address = await api.readImageDataUrl(path).catch(() => "");
  if (!address) return asItIs;
  const compressed = await takeInCompressed(api, address, { name: asItIs.name, onFailure, role });
  return compressed === undefined ? asItIs : compressed;
}

interface Intake {
  name: string;
  onFailure: OnReferenceFailure;
  role: ImageReferenceRole;
}

const UNNAMED = "参考图";

/** Undefined if pictures can't be compressed here at all, or if the host wrote no file. */
async function takeInCompressed(
  api: FileApi,
  picture: Blob | string,
  { name, onFailure, role }: Intake,
): Promise<ReferenceImage | null | undefined> {
  try {
    const { blob } = await compressPromptCorvantaReferenceFile(picture);
    if (blob.size >= PROMPT_CORVANTA_REFERENCE_MAX_BYTES) {
      onFailure(name || UNNAMED, "too_large");
      return null;
    }
    const stem = (name || "reference-image").replace(/\.[^.]*$/, "");
    const upload = { name: `${stem}.jpg`, mimeType: blob.type, bytes: new Uint8Array(await blob.arrayBuffer()) };
    const [attachment] = await api.materializeComposerAttachments([upload], "picker");
    if (!attachment) return undefined;
    return createReferenceImage(attachment.path, { name, dataUrl: await dataUrlOf(blob), role });
  } catch (error) {
    if (isPromptCorvantaCompressionEnvironmentUnavailable(error)) return undefined;
    onFailure(name || UNNAMED, "compression");
    return null;
  }
}

async function takeInAsItIs(api: FileApi, file: File, role: ImageReferenceRole): Promise<ReferenceImage | null> {
  const { name, type } = file;
  const path = (await api.getPathForFile(file)).trim();
  if (path !== "") return createReferenceImage(path, { name, role });
  const upload = {
    name: name || "reference-image",
    mimeType: type || null,
    bytes: new Uint8Array(await file.arrayBuffer()),
  };
  const [attachment] = await api.materializeComposerAttachments([upload], "picker");
  return attachment ? createReferenceImage(attachment.path, { name: attachment.name, role }) : null;
}

/** Null if the browser can't convert it: the preview is then read from the file. */
function dataUrlOf(blob: Blob): Promise<string | null> {
  return new Promise((resolve) => {
    const reader = new FileReader();
    reader.addEventListener("loadend", () => resolve(reader.result as string | null));
    reader.readAsDataURL(blob);
  });
}
