// The figures of one image generation, as the relay measures them.
import { z } from "zod";
import { isRecord } from "../../../shared/rules.ts";

const duration = z.int().min(0).max(86_400_000);
const amount = z.int().min(0).max(1_000);
const bytes = z
  .int()
  .min(0)
  .max(128 * 1024 * 1024);
const httpStatus = z.int().min(100).max(599);
/**
 * Takes the bare type alone: "image/png" passes, while "image/png; charset=utf-8" fails at the
 * semicolon.
 */
const contentType = z.string().regex(/^(?:image|application|text)\/[a-z0-9.+-]{1,80}$/);

/**
 * The keys double as the list of names that may pass, and each form is tested by itself. A new
 * figure needs an entry here, or the parser drops it.
 */
const members = {
  upstreamHeadersMs: duration,
  upstreamBodyMs: duration,
  outputFetchMs: duration,
  parseMs: duration,
  referenceCount: amount,
  dataCount: amount,
  inlineImageCount: amount,
  urlImageCount: amount,
  attempt: z.int().min(1).max(32),
  outputBytes: bytes,
  outputHttpStatus: httpStatus,
  referenceBytes: z.array(bytes).max(8),
  jsonParsed: z.boolean(),
  providerErrorPresent: z.boolean(),
  upstreamContentType: contentType,
  outputContentType: contentType,
  outputHost: z.string().regex(/^[a-z0-9.-]{1,253}$/),
  diagnosticAction: z.enum(["none", "retry", "check_references", "check_provider", "allow_output_host"]),
  needsAllowlist: z.boolean(),
  requestedSize: z.string().regex(/^\d{2,5}x\d{2,5}$/),
  upstreamCfRay: z.string().regex(/^[0-9a-f]{16,32}-[A-Z]{3}$/),
  sourceRevision: z.string().regex(/^[0-9a-f]{40}$/),
  workerVersionId: z.string().regex(/^[0-9a-f]{8}(?:-[0-9a-f]{4}){3}-[0-9a-f]{12}$/),
  route: z.enum(["generations", "edits"]),
  reason: z.enum([
    "upstream_failed",
    "upstream_timeout",
    "invalid_json",
    "image_missing",
    "output_unreachable",
    "output_host_blocked",
    "output_too_large",
  ]),
  transportError: z.enum(["AbortError", "TimeoutError", "TypeError", "Error"]),
};

/**
 * Each figure may be absent, so a reader can rely on schemaVersion alone.
 */
export type PromptImageDiagnostics = { schemaVersion: 1 } & Partial<z.infer<z.ZodObject<typeof members>>>;

/** Keeps every figure that has its form. */
export function parsePromptImageDiagnostics(value: unknown): PromptImageDiagnostics | undefined {
  if (!isRecord(value) || value.schemaVersion !== 1) return undefined;
  // A missing figure fails its form just as a wrong one does, and costs only itself: an attempt of
  // 33 is left out while a valid outputHost beside it stays. A list fails as a whole, so nine
  // referenceBytes leave none.
  const valid = Object.entries(members).filter(([name, form]) => form.safeParse(value[name]).success);
  // Built from the names that passed, so unknown members of the input don't get through.
  return { schemaVersion: 1, ...Object.fromEntries(valid.map(([name]) => [name, value[name]])) };
}
