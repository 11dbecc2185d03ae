/*
 * Turns a video input into the request body that its model expects. The input and then its
 * references go through their checks before one of three shapes is built: a media list, content
 * nested under metadata, or content at the top level. In all three, the bytes of a reference
 * travel as a Base64Text data URL.
 */
import type { VelmoraReference, VelmoraVideoInput } from "../media/media-input.ts";
import { validateVelmoraInput } from "../media/validate-input.ts";
import { checkedReferences } from "./checked-references.ts";
import { Base64Text } from "./json-body.ts";

/** The body of a creation. Each family of models wants the same things under other names. */
export function videoPayload(input: VelmoraVideoInput): object {
  validateVelmoraInput(input, "video");
  const references = checkedReferences(input.references, "video");
  const { model, prompt, durationSeconds: duration, resolution, aspectRatio: ratio, mode } = input;
  const head = { model, prompt, duration };
  const changesVideo = mode === "edit" || mode === "extend";
  if (model === "wan3.0-video") {
    const media = references.map((reference) => ({ type: reference.role, url: dataUrl(reference) }));
    return { ...head, resolution, ratio, ...(media.length > 0 && { media }), ...(changesVideo && { mode }) };
  }
  const content = [{ type: "text", text: prompt }, ...references.map(contentEntry)];
  if (model === "MiniMax-H3") return { ...head, size: resolution, metadata: { resolution, ratio, content } };
  // Both frame modes give start_end_frames and every other mode full_reference, so the finer
  // distinction has to travel separately. For seedance-2.5, "edit" is sent as
  // omni_reference_task_type and as mode, "reference" only as the former.
  return {
    ...head,
    resolution,
    ratio,
    video_mode: mode === "first-frame" || mode === "first-last-frame" ? "start_end_frames" : "full_reference",
    content,
    ...(model === "seedance-2.5" && (changesVideo || mode === "reference") && { omni_reference_task_type: mode }),
    ...(changesVideo && { mode }),
  };
}

const dataUrl = ({ mimeType, bytes }: VelmoraReference) => new Base64Text(bytes, `data:${mimeType};base64,`);

function contentEntry(reference: VelmoraReference): object {
  // A reference of type image/png gives "image_url", which serves both as the type and as the key
  // that holds the url.
  const type = `${reference.mimeType.split("/")[0]}_url`;
  return { type, [type]: { url: dataUrl(reference) }, role: reference.role };
}
