import { isCount } from "../../../../shared/rules.ts";

export interface CaptureRequest {
  /** A local file, with the frame in its query. */
  url: string;
  frame: number;
  /** The element to capture. It is ready when both attributes have their values. */
  selector: string;
  readyAttribute: string;
  readyValue: string;
  frameAttribute: string;
  frameValue: string;
  /** Where the PNG is written. */
  output: string;
}

export const FRAME_PARAMETER = "corvantaProbeFrame";

export function validateRequest({ url, frame, frameValue }: CaptureRequest): void {
  const address = URL.parse(url);
  // The parser drops the host "localhost", so the text is tested too.
  const isLocalFile = address?.protocol === "file:" && address.host === "" && !/^\s*file:\/\/[^/]/i.test(url);
  const asked = address?.searchParams.getAll(FRAME_PARAMETER) ?? [];
  const namesFrame = isCount(frame) && asked.length === 1 && asked[0] === `${frame}` && frameValue === `${frame}`;
  if (!isLocalFile || !namesFrame) throw new Error("Player request is invalid");
}
