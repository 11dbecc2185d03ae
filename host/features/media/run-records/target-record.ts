// The facts of one image task or video job as an article. What wasn't generated never appears beside an output path.
import { posix, win32 } from "node:path";
import type { MediaKind } from "../../../../shared/account/media-models.ts";
import type { PromptCorvantaRevisionContext } from "../../../../shared/media/revision/records.ts";
import { revisionsOf } from "../../../../shared/media/targets/change-targets.ts";
import { getPromptCorvantaRevisionTarget, targetIdOfSelector } from "../../../../shared/media/targets/read-targets.ts";
import type { PromptCorvantaRevisionTarget } from "../../../../shared/media/targets/records.ts";
import { isRecord } from "../../../../shared/rules.ts";
import type { GalleryItem } from "../../../../shared/session/message-block.ts";
import type { RevisionTargetSelector } from "../../../../shared/session/queue/submission.ts";
import type { Session } from "../../../../shared/session/session.ts";
import { nowIso } from "../../../core/clock.ts";
import { writeFrontMatter } from "../../../core/front-matter.ts";
import type { AgentRunRecord } from "../../knowledge/intents/agent-run-note.ts";
import { galleryReferenceLines, isGalleryIdentifier, matchingGalleryItems, TARGET_ID_KEYS } from "./gallery-targets.ts";
import { redactPrompt } from "./redact-secrets.ts";

/**
 * Writes to ids that begin with this are recognized as run records and get the recorded facts.
 */
export const RUN_ARTICLE_PREFIX = "40_AgentRuns/prompt-corvanta-";

const DRAFT_SETTINGS = { image: ["model", "aspectRatio"], video: ["ratio", "durationSeconds"] };
/**
 * Generated videos also name their provider, which drafts don't list.
 */
const ARTIFACT_SETTINGS = { image: DRAFT_SETTINGS.image, video: ["providerId", ...DRAFT_SETTINGS.video] };
const ARTIFACT_IDS = { image: ["taskId", "batchId"], video: ["jobId"] };

/** Undefined for a target that is missing, stale, without its references or of another thread. */
export function usableTarget(
  session: Session,
  selector: RevisionTargetSelector,
): PromptCorvantaRevisionTarget | undefined {
  const found = getPromptCorvantaRevisionTarget(revisionsOf(session), selector.mediaType, targetIdOfSelector(selector));
  // A target whose context names another thread is treated like a missing one.
  return found.ok && found.target.context.sessionId === session.id ? found.target : undefined;
}

/**
 * Either source is enough: gallery items are recorded without a usable target, and a draft without
 * items. Null means that there is neither.
 */
export function recordForTarget(session: Session, selector: RevisionTargetSelector): AgentRunRecord | null {
  const target = usableTarget(session, selector);
  const items = matchingGalleryItems(session, selector);
  if (!target && items.length === 0) return null;

  const { mediaType } = selector;
  const targetId = targetIdOfSelector(selector);
  // The first item speaks for the whole target; a draft without items leaves both undefined.
  const { batchId, inspiration } = items[0]?.promptCorvanta ?? {};
  const title = `Prompt Corvanta ${mediaType} run: ${targetId}`;
  // The draft is compared with the last item. "A cat at noon" against "First cat" is pending, an
  // equal prompt isn't, and without items there is no prompt to equal, so the draft is pending
  // too.
  const isPending = target && target.context.prompt !== items.at(-1)?.prompt;
  const lines = [
    `# ${title}`,
    "",
    "## Session",
    `- sessionId: ${session.id}`,
    `- workspacePath: ${session.workspacePath}`,
    `- ${TARGET_ID_KEYS[mediaType]}: ${targetId}`,
    ...(batchId ? [`- batchId: ${batchId}`] : []),
    ...(isPending ? draftLines(target.context) : []),
    ...section("## 未应用修订提案（尚未生成）", proposalLines(target)),
    ...section("## Inspiration", isRecord(inspiration) ? facts(inspiration, ["slug", "title", "sourceUrl"]) : []),
    "",
    "## Generated Media Facts",
    ...items.flatMap((item) => artifactLines(mediaType, item)),
    ...(items.length === 0 ? ["No generated output is recorded for this target.", ""] : []),
  ];
  // Gives "image-b1-cat" for a task in batch b1, "image-draft-cat" for one without a batch and
  // "video-sea" for a job.
  const name = mediaType === "image" ? `image-${batchPart(batchId)}-${targetId}` : `video-${targetId}`;
  // This pass over the whole body is the one that covers the proposal's prompt. Text redacted
  // earlier survives it: "password=[redacted]" turns into itself.
  return runRecord(session, name, title, [mediaType], redactPrompt(lines.join("\n")));
}

/**
 * Shared by the single target and the whole thread, so both get the same prefix, front matter and
 * base tags.
 */
export function runRecord(
  session: Session,
  name: string,
  title: string,
  moreTags: string[],
  body: string,
): AgentRunRecord {
  const tags = ["prompt-corvanta", "agentRun", ...moreTags];
  // The time of the thread's last runtime summary is preferred; the clock is read if there is
  // none.
  const updated = session.runtimeSummary?.updatedAt ?? nowIso();
  const data = { name: title, kind: "agentRun", tags, updated, source: "prompt-corvanta" };
  return { articleId: RUN_ARTICLE_PREFIX + name, title, content: writeFrontMatter({ data, body }), tags };
}

/**
 * Tells a missing batch ("draft") from one whose id can't go into a file name ("unrecorded").
 */
function batchPart(batchId: unknown): string {
  if (!batchId) return "draft";
  return isGalleryIdentifier(batchId) ? batchId : "unrecorded";
}

/**
 * References are listed by role and name, without a path, and each part drops out when it has no
 * lines.
 */
function draftLines(context: PromptCorvantaRevisionContext): string[] {
  const { mediaType, prompt, settings, preservedConstraints, references } = context;
  return [
    ...section("## Draft Awaiting Generation", ["This draft has not been applied to the generated artifacts below."]),
    ...section("### Prompt", [redactPrompt(prompt)]),
    ...section("### Settings", facts({ ...settings }, DRAFT_SETTINGS[mediaType])),
    ...section(
      "### Preserved Constraints",
      preservedConstraints.map((constraint) => `- ${redactPrompt(constraint)}`),
    ),
    ...section(
      "### References",
      references.map(({ role, name }) => `- referenceRole: ${role}; name: ${name}`),
    ),
  ];
}

/**
 * The first line warns the reader that the prompt isn't a fact of generation. The prompt is
 * returned as it is and redacted by recordForTarget.
 */
function proposalLines(target: PromptCorvantaRevisionTarget | undefined): string[] {
  const prompt = target?.proposal?.proposal.prompt;
  return prompt ? ["以下 Prompt 不是生成事实，不能与下方产物路径关联。", prompt, ""] : [];
}

function artifactLines(mediaType: MediaKind, item: GalleryItem): string[] {
  const { id, status, path, prompt, promptCorvanta: info = {} } = item;
  // The path itself decides which rules apply, not the system that the host runs on:
  // "C:\art\cat.png" gives "C:\art" everywhere, and "/art/cat.png" gives "/art". Two leading
  // backslashes also count as Windows.
  const { dirname } = /^(?:[a-z]:|\\\\)/i.test(path) ? win32 : posix;
  // An item without a path, such as one that failed, keeps its state and ids but gets no path or
  // folder line.
  return [
    `### Artifact ${id}`,
    `- state: ${status}`,
    ...(path ? [`- path: ${path}`, `- outputDirectory: ${dirname(path)}`] : []),
    ...facts(info, ARTIFACT_IDS[mediaType], "未记录"),
    ...section("#### Submitted Prompt", [prompt ? redactPrompt(prompt) : "Not recorded in gallery metadata."]),
    ...section("#### Settings", facts(info, ARTIFACT_SETTINGS[mediaType])),
    ...section("#### References", galleryReferenceLines(item)),
    "",
  ];
}

/**
 * Only null and undefined count as absent; 0 or an empty string is printed as it stands.
 */
const facts = (record: Record<string, unknown>, keys: string[], absent = "unknown") =>
  keys.map((key) => `- ${key}: ${record[key] ?? absent}`);

/** Nothing without lines. */
const section = (heading: string, lines: string[]) => (lines.length > 0 ? ["", heading, ...lines] : []);
