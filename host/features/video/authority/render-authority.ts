// Whether a turn may render, and whether a call asks for exactly what the user confirmed.
import type { ToolPolicyContext } from "../../../../shared/agent/tool-records.ts";
import { canonicalJson } from "../../../../shared/canonical-json.ts";
import { confirmedRequestOf } from "../../../../shared/video/confirmed-request.ts";
import type {
  VideoCorvantaRenderAuthority as Authority,
  VideoCorvantaRenderRequest,
} from "../../../../shared/video/render.ts";
import { isExplicitVideoCorvantaPrompt } from "../../../../shared/video/skill-prompt.ts";
import { parseVideoCorvantaRenderRequest } from "./render-request.ts";
import { renderableSpec } from "./template-authority.ts";

export function hasVideoCorvantaRenderAuthority({
  currentPrompt,
  videoCorvantaRenderAuthority: authority,
}: Pick<ToolPolicyContext, "currentPrompt" | "videoCorvantaRenderAuthority">): boolean {
  if (authority?.generationConsent !== "confirmed" || !isExplicitVideoCorvantaPrompt(currentPrompt)) return false;
  const { clipCustomization, selectedStyle, confirmedAttachmentBindings } = authority;
  return renderableSpec(clipCustomization, selectedStyle.styleKey, confirmedAttachmentBindings) !== undefined;
}

/** Members may come in any order, since some providers sort them. */
const isAbsentOrSame = (value: unknown, confirmed: unknown): boolean =>
  value === undefined || canonicalJson(value) === canonicalJson(confirmed);

export const videoCorvantaSelectedStyleMatches = (value: unknown, authority: Authority): boolean =>
  isAbsentOrSame(value, authority.selectedStyle);

export const videoCorvantaAttachmentBindingsMatch = (value: unknown, authority: Authority): boolean =>
  isAbsentOrSame(value, authority.confirmedAttachmentBindings);

/**
 * The request that a tool call stands for: its scene, and everything else as the user confirmed it. A member that
 * differs throws here, before the one permitted render is spent on a mistyped digest.
 */
export function authorizedRequest(input: Record<string, unknown>, authority: Authority): VideoCorvantaRenderRequest {
  const confirmed = confirmedRequestOf(authority);
  const { compositionSource } = parseVideoCorvantaRenderRequest({ ...confirmed, ...input });
  const { selectedStyle: _style, attachmentBindings: _bindings, ...others } = confirmed;
  const matches = [
    ["selectedStyle", videoCorvantaSelectedStyleMatches(input.selectedStyle, authority)],
    ["attachmentBindings", videoCorvantaAttachmentBindingsMatch(input.attachmentBindings, authority)],
    ...Object.entries(others).map(([name, value]) => [name, isAbsentOrSame(input[name], value)]),
  ];
  const differing = matches.filter(([, isSame]) => !isSame).map(([name]) => name);
  if (differing.length > 0) throw new TypeError(`${differing.join(", ")} must equal what the user confirmed`);
  return { ...confirmed, compositionSource };
}
