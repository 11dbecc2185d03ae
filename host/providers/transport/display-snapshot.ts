/*
 * Turns a value into plain JSON data for a log, with a count of the media strings replaced by a
 * note of their length.
 */
import { isRecord, isText } from "../../../shared/rules.ts";

export interface DisplaySnapshot {
  value: unknown;
  omitted: number;
}

const base64DataUrl = /^data:[\w.+-]+\/[\w.+-]+(?:;[\w-]+=[^;,]*)*;base64,/i;

/** A copy fit for a log: of images and other media only the length remains. */
export function displaySnapshot(value: unknown): DisplaySnapshot {
  let omitted = 0;
  const omit = (media: string) => {
    omitted += 1;
    return `[base64 media omitted: ${media.length} characters]`;
  };
  const json = JSON.stringify(value, (_, member: unknown) => {
    if (isText(member)) return base64DataUrl.test(member) ? omit(member) : member;
    const isMediaSource = isRecord(member) && member.type === "base64" && isText(member.data);
    return isMediaSource ? { ...member, data: omit(member.data as string) } : member;
  });
  // `JSON.stringify` answers undefined for undefined itself or a function, which `JSON.parse`
  // would refuse, so such a value becomes null.
  return { value: json === undefined ? null : JSON.parse(json), omitted };
}
