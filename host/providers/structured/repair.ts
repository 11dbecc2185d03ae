// An invalid answer may be repaired once, by the model that gave it.
import { StructuredProviderError, type StructuredResponseDiagnostics } from "../provider-errors.ts";

export function buildStructuredRepairPrompt(prompt: string, invalidText: string, error: Error): string {
  return [
    prompt,
    "",
    "This is the single allowed repair attempt.",
    "Return exactly one corrected JSON document. Do not include Markdown fences, prose, or a second document.",
    `Validation error: ${error.message}`,
    `Invalid response: ${invalidText}`,
  ].join("\n");
}

/** The same failure with further diagnostics; any other failure stays as it is. */
export function withStructuredDiagnostics(error: unknown, diagnostics: StructuredResponseDiagnostics): unknown {
  if (!(error instanceof StructuredProviderError)) return error;
  const { code, message, status, responseShape, responseBytes, repairCount } = error;
  return new StructuredProviderError(code, message, status, {
    responseShape: diagnostics.responseShape ?? responseShape,
    responseBytes: diagnostics.responseBytes ?? responseBytes,
    repairCount: diagnostics.repairCount ?? repairCount,
  });
}
