// A write that could draw on a local file must cite what was read, so that the model can't make that file's content up.
import type { ToolCallUse } from "../../../shared/agent/tool-records.ts";
import { isNonBlank } from "../../../shared/rules.ts";
import { isPackedDocument } from "../../actions/local/read-file.ts";
import { hostPlatform } from "../../core/platform.ts";
import { textAtStart } from "../../core/storage/text-at-start.ts";
import { isSamePath } from "./path-policy.ts";
import { type FilePolicyContext, resolveToolPath } from "./policy-context.ts";
import { diskProbes, scanExistingExplicitLocalFilePaths } from "./prompt-paths.ts";
import { reject, type ToolCallValidation } from "./validation.ts";

/** What the policy needs of the turn's evidence ledger. */
export interface EvidenceResolver {
  hasUsableEvidence(observationId: string): boolean;
  getUsableEvidenceRefs(): readonly string[];
}

const readFirst = "Read or inspect the local source first and include successful current-turn evidence_refs.";

/** Returns the rejection, or null for a write that may go on. */
export function validateWriteProvenance(
  toolCall: ToolCallUse,
  targetPath: string,
  replacementText: string,
  context: FilePolicyContext,
  evidence?: EvidenceResolver | null,
  platform: NodeJS.Platform = hostPlatform(),
): ToolCallValidation | null {
  const refuse = (reason: string, guidance: string) =>
    reject(
      toolCall,
      `${guidance} reason=${reason}; available_evidence_refs=${JSON.stringify(evidence?.getUsableEvidenceRefs() ?? [])}. ` +
        "Use only IDs from successful current-turn source reads or inspections.",
    );

  const cited = parseEvidenceRefs(toolCall);
  if ("error" in cited) return refuse("evidence_refs_invalid", cited.error);
  if (cited.refs.some((ref) => !evidence?.hasUsableEvidence(ref))) return refuse("evidence_refs_unusable", readFirst);
  const isGrounded =
    cited.refs.length > 0 ||
    context.currentPrompt.includes(replacementText.trim()) ||
    !hasDistinctLocalSource(targetPath, context, platform);
  return isGrounded ? null : refuse("evidence_refs_required", readFirst);
}

export function parseEvidenceRefs({ input }: ToolCallUse): { refs: string[] } | { error: string } {
  const { evidence_refs: refs = [] } = input;
  return Array.isArray(refs) && refs.every(isNonBlank)
    ? { refs: refs.map((ref) => ref.trim()) }
    : { error: "Provide evidence_refs as an array of non-empty successful current-turn evidence IDs." };
}

/** True when the turn has an attachment, or its prompt names a file, that `read_file` can read and that isn't the target. */
export function hasDistinctLocalSource(
  targetPath: string,
  { currentPrompt, attachmentPaths, workspacePath }: FilePolicyContext,
  platform: NodeJS.Platform = hostPlatform(),
): boolean {
  const { paths, ambiguous } = scanExistingExplicitLocalFilePaths(currentPrompt, diskProbes.isFile, platform);
  const attachments = attachmentPaths
    .filter(isNonBlank)
    .map((path) => resolveToolPath(path, workspacePath, platform) ?? path);
  const isReadable = (source: string) => isPackedDocument(source) || textAtStart(source) !== null;
  return (
    ambiguous ||
    [...attachments, ...paths].some((source) => !isSamePath(source, targetPath, platform) && isReadable(source))
  );
}
