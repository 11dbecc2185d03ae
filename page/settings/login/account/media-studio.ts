/** The studio for pictures and videos, which works through the same account. */
export interface MediaStudio {
  open(view: "image" | "video"): void;
  /** From now on it asks nothing, and drops what it has asked, until `resumeAccount`. */
  suspendAccount(): void;
  resumeAccount(): void;
  /** Forgets whose pictures and favourites it shows. */
  forgetAccount(): void;
}

/** Empty until the studio has joined from its `glue.ts`. */
export const mediaStudio: Partial<MediaStudio> = {};

export function joinMediaStudio(members: MediaStudio): void {
  Object.assign(mediaStudio, members);
}
