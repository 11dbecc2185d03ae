import type { z } from "zod";
import { isRecord } from "../../../../shared/rules.ts";
import {
  GenerationPayload,
  HostPrivatePayload,
  PROJECTION_BUDGETS,
  projection,
  RecommendationPayload,
  type VideoCorvantaProjection,
} from "../../../../shared/video/context/frozen-context.ts";
import { mentionsLocalPath } from "../../../../shared/video/local-paths.ts";

const payloads = { recommendation: RecommendationPayload, generation: GenerationPayload, host: HostPrivatePayload };
type Kind = keyof typeof payloads;
type Parsed<Of extends Kind> = VideoCorvantaProjection<z.infer<(typeof payloads)[Of]>>;

/** The projection, if its payload is valid and its hash and serialisation are those of the payload. */
export function parseProjection<Of extends Kind>(value: unknown, kind: Of): Parsed<Of> | undefined {
  if (!isRecord(value)) return undefined;
  const { projectionHash, serialized, ...members } = value;
  const payload: object | undefined = payloads[kind].safeParse(members).data;
  // Tested on the texts themselves: in their serialisation, any escaped backslash looks like a network path.
  if (!payload || mentionsLocalPath(payload)) return undefined;
  const rebuilt = projection(payload);
  const isSame = rebuilt.serialized === serialized && rebuilt.projectionHash === projectionHash;
  return isSame && rebuilt.serialized.length <= PROJECTION_BUDGETS[kind] ? (rebuilt as Parsed<Of>) : undefined;
}
