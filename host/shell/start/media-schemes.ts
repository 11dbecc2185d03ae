import type { Schemes } from "../../../desktop/desktop-runtime.ts";

/** Films on this machine that a page plays, under "corvanta-media://video/…". */
export const LOCAL_VIDEO_PREVIEW_SCHEME = "corvanta-media";
/** The library of example prompts, under "corvanta-data://prompt-library/…". */
export const PROMPT_LIBRARY_SCHEME = "corvanta-data";

/** Schemes can only be registered at start-up. These two belong to features that aren't built yet. */
export function registerMediaSchemes(schemes: Schemes): void {
  const answer = () => new Response("", { status: 404, headers: { "access-control-allow-origin": "*" } });
  for (const scheme of [LOCAL_VIDEO_PREVIEW_SCHEME, PROMPT_LIBRARY_SCHEME]) schemes.register(scheme, answer);
}
