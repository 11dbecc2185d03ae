// One image to make, and what becomes of it. All these records are replaced, never changed in place.
import type { VelmoraBilling, VelmoraSupport } from "../../../../shared/account/media-billing.ts";
import type { ImageResolution } from "../../../../shared/media/image-sizes.ts";
import type { ImageReferenceRole } from "../../../../shared/media/reference-limits.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";

export type ImageTaskStatus = "draft" | "queued" | "generating" | "completed" | "failed";

/** The case of the library that a task came from. */
export interface ImageInspiration {
  slug: string;
  title: string;
  /** A web address or the path of a local file. */
  previewUrl: string;
  sourceUrl: string;
  recommendedModels: string[];
}

export interface ReferenceImage {
  id: string;
  path: string;
  name: string;
  /** Null until the preview has been read. */
  dataUrl: string | null;
  role: ImageReferenceRole;
}

/** Present on whatever the gateway account pays. */
export interface GatewayMarks {
  billingMode?: "velmora";
  billingVersion?: 1;
  resolution?: ImageResolution;
}

export interface ImageTask extends GatewayMarks {
  /** Also names the thread of its revision draft and the host's receipt. */
  id: string;
  /** As typed; it is sent trimmed. */
  prompt: string;
  aspectRatio: string;
  referenceImages: ReferenceImage[];
  inspiration: ImageInspiration | null;
  /** The thread of the result or draft that the task goes on from. */
  continuationSessionId: string | null;
  model: string;
  status: ImageTaskStatus;
  /** The batch that the task was last sent in. */
  batchId: string | null;
  /** Its own latest result, or the one that it started from. */
  result: ImageResultItem | null;
  errorMessage: string | null;
}

export interface ImageResultInfo extends GatewayMarks {
  batchId: string;
  batchItemIndex?: number;
  taskId: string;
  aspectRatio: string;
  referenceImagePath: string | null;
  referenceImageName: string | null;
  /** Only with two or more. */
  referenceImagePaths?: string[];
  inspiration: ImageInspiration | null;
  model: string;
  /** The provider's number of the request, for support. */
  supportId?: string;
  errorCode?: string;
  support?: VelmoraSupport;
  billing?: VelmoraBilling;
}

/** One picture of a batch, as the host keeps it in a thread's gallery. Its path is empty until the picture exists. */
export type ImageResultItem = Omit<GalleryItem, "promptCorvanta"> & {
  /** Results of older versions may lack any member. */
  promptCorvanta?: Partial<ImageResultInfo>;
};

export const PROMPT_CORVANTA_PENDING_TASK_LIMIT = 4;

export const createPromptCorvantaTaskId = (): string => `image-${crypto.randomUUID()}`;

export function createPromptCorvantaTask(overrides: Partial<ImageTask> = {}): ImageTask {
  return {
    id: createPromptCorvantaTaskId(),
    prompt: "",
    aspectRatio: "1:1",
    referenceImages: [],
    inspiration: null,
    continuationSessionId: null,
    model: "auto",
    status: "draft",
    batchId: null,
    result: null,
    errorMessage: null,
    ...overrides,
  };
}

export const isPromptCorvantaTaskEditable = ({ status }: ImageTask): boolean =>
  status === "draft" || status === "failed";

export const isPendingTask = ({ status }: ImageTask): boolean => status !== "completed" && status !== "failed";

export const isActiveTask = ({ status }: ImageTask): boolean => status === "queued" || status === "generating";

export const hasPrompt = ({ prompt }: ImageTask): boolean => prompt.trim() !== "";

export const promptCorvantaPendingTaskCount = (tasks: readonly ImageTask[]): number =>
  tasks.filter(isPendingTask).length;

export const promptCorvantaHasActiveTasks = (tasks: readonly ImageTask[]): boolean => tasks.some(isActiveTask);

export const promptCorvantaTaskUsesVelmoraBilling = ({ billingMode }: ImageTask): boolean => billingMode === "velmora";
