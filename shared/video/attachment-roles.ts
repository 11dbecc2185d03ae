export const VIDEO_CORVANTA_ATTACHMENT_ROLES = ["logo", "ui_image", "image", "data", "audio", "font", "other"] as const;
export type VideoCorvantaAttachmentRole = (typeof VIDEO_CORVANTA_ATTACHMENT_ROLES)[number];

/** The roles of a picture that the user picks for a logo field or a media slot. */
export const PICTURE_ROLES = ["image", "ui_image", "logo"] as const;
export type PictureRole = (typeof PICTURE_ROLES)[number];

export interface VideoCorvantaAttachmentBinding {
  role: VideoCorvantaAttachmentRole;
  attachmentId: string;
}

export const isAttachmentRole = (value: unknown): value is VideoCorvantaAttachmentRole =>
  VIDEO_CORVANTA_ATTACHMENT_ROLES.includes(value as VideoCorvantaAttachmentRole);

export const isSameBinding = (one: VideoCorvantaAttachmentBinding, other: VideoCorvantaAttachmentBinding): boolean =>
  one.role === other.role && one.attachmentId === other.attachmentId;

/** True if every requirement is among the bindings, in any order. */
export const areAllBound = (
  requirements: readonly VideoCorvantaAttachmentBinding[],
  bindings: readonly VideoCorvantaAttachmentBinding[],
): boolean => requirements.every((required) => bindings.some((binding) => isSameBinding(binding, required)));
